#pragma once

#include <functional>
#include <map>
#include <typeindex>

#include "engine/math/Curve.h"
#include "engine/scene/Object.h"
#include "foundation/fibers/Fiber.h"

// Small authored animations: a component says what to do, one logic for each kind does it, players run them.
namespace QuellarModules::GameObjectAnimations {

using engine::Curve;
using engine::Ref;

class IGameObjectAnimation {
 protected:
  ~IGameObjectAnimation() = default;
};
class GameObjectAnimation : public Component, public IGameObjectAnimation {};

// Animates the object it sits on; the animation may sit elsewhere.
class IGameObjectAnimator {
 public:
  virtual Object* Target() const = 0;
  virtual GameObjectAnimation* Animation() const = 0;
  virtual void SetAnimation(GameObjectAnimation* animation) = 0;

 protected:
  ~IGameObjectAnimator() = default;
};
class GameObjectAnimator final : public Component, public IGameObjectAnimator {
 public:
  void fields(engine::Fields& f) override { f("animation", animation); }
  Object* Target() const override { return object(); }
  GameObjectAnimation* Animation() const override { return animation.get(); }
  void SetAnimation(GameObjectAnimation* a) override { animation = a; }
  Ref<GameObjectAnimation> animation;
};

class GameObjectAnimationContext {
 public:
  static constexpr float longestStep = 0.05f;  // a hitch does not skip an animation
  GameObjectAnimationContext(Object* target, std::function<float()> deltaTimeFunction)
      : target_(target), delta_(std::move(deltaTimeFunction)) {}
  Object* Target() const { return target_.get(); }  // none once it is destroyed
  float DeltaTime() const { return std::min(delta_(), longestStep); }

 private:
  Ref<Object> target_;
  std::function<float()> delta_;
};
using Context = std::shared_ptr<const GameObjectAnimationContext>;

// Shared by all plays of its kind: what one play needs lives in its steps.
class IGameObjectAnimationLogic {
 public:
  virtual ~IGameObjectAnimationLogic() = default;
  virtual const std::type_info& AnimationType() const = 0;
  virtual Step Animate(Context context, GameObjectAnimation* animation) = 0;
};

// Calls `lerpFunc` with the curve's value (without a curve: the share of time) in every step, from the first
// moment to the very end. Without a duration the curve's length counts, without a curve a quarter of a
// second.
Step AnimateCurve(Context context, float duration, Curve curve, std::function<void(float)> lerpFunc);

template <class T>
class GameObjectAnimationLogicBase : public IGameObjectAnimationLogic {
 public:
  const std::type_info& AnimationType() const override { return typeid(T); }
  Step Animate(Context context, GameObjectAnimation* animation) override {
    auto steps = Fiber::Create(AnimateLogic(context, dynamic_cast<T*>(animation)), FiberBucket::Manual);
    co_yield Fiber::OnExit{[steps] { Fiber::TerminateIfAble(steps); }};
    while (context->Target() && steps->Step()) co_yield nullptr;
  }

 protected:
  virtual Step AnimateLogic(Context context, T* animation) = 0;
};

class IGameObjectAnimationLogicRegistry {
 public:
  virtual ~IGameObjectAnimationLogicRegistry() = default;
  virtual void RegisterLogic(std::unique_ptr<IGameObjectAnimationLogic> logic) = 0;
  virtual IGameObjectAnimationLogic& GetLogicForAnimation(const GameObjectAnimation& animation) = 0;
};
class GameObjectAnimationLogicRegistry final : public IGameObjectAnimationLogicRegistry {
 public:
  void RegisterLogic(std::unique_ptr<IGameObjectAnimationLogic> logic) override;
  IGameObjectAnimationLogic& GetLogicForAnimation(const GameObjectAnimation& animation) override;

 private:
  std::map<std::type_index, std::unique_ptr<IGameObjectAnimationLogic>> animationLogicByType_;
};

class IGameObjectAnimationPlayer {
 public:
  virtual ~IGameObjectAnimationPlayer() = default;
  virtual void Play(Object* gameObject,
                    GameObjectAnimation* animation) = 0;  // beside what already runs there
  virtual void Stop(Object* gameObject) = 0;
  virtual void Clear() = 0;
  virtual void Step() = 0;
  virtual bool AnyRunning() const = 0;
};
// Its owner steps it.
class GameObjectAnimationPlayer final : public IGameObjectAnimationPlayer {
 public:
  GameObjectAnimationPlayer(IGameObjectAnimationLogicRegistry& logicRegistry,
                            std::function<float()> deltaTimeFunction)
      : registry_(logicRegistry), delta_(std::move(deltaTimeFunction)) {}
  ~GameObjectAnimationPlayer() override { Clear(); }
  void Play(Object* gameObject, GameObjectAnimation* animation) override;
  void Stop(Object* gameObject) override;
  void Clear() override;
  void Step() override;
  bool AnyRunning() const override;

 private:
  struct Running {
    Ref<Object> target;
    std::vector<std::shared_ptr<Fiber>> fibers;  // ended ones are used again
  };
  Fibers::Step PlayLoop(Ref<Object> target, Ref<GameObjectAnimation> animation);
  IGameObjectAnimationLogicRegistry& registry_;
  std::function<float()> delta_;
  std::vector<Running> running_;
};
// Steps itself once a frame.
class AutonomousAnimationPlayer final : public IGameObjectAnimationPlayer {
 public:
  explicit AutonomousAnimationPlayer(std::unique_ptr<IGameObjectAnimationPlayer> manualPlayer)
      : player_(std::move(manualPlayer)), fiber_(Fiber::Create(FiberBucket::Update)) {}
  ~AutonomousAnimationPlayer() override { Fiber::TerminateIfAble(fiber_); }
  void Play(Object* gameObject, GameObjectAnimation* animation) override;
  void Stop(Object* gameObject) override { player_->Stop(gameObject); }
  void Clear() override;
  void Step() override {}
  bool AnyRunning() const override { return player_->AnyRunning(); }

 private:
  Fibers::Step RunLoop();
  std::unique_ptr<IGameObjectAnimationPlayer> player_;
  std::shared_ptr<Fiber> fiber_;
};

class IGameObjectAnimationPlayerFactory {
 public:
  virtual ~IGameObjectAnimationPlayerFactory() = default;
  virtual std::unique_ptr<IGameObjectAnimationPlayer> CreatePlayer() = 0;
};

struct GameObjectAnimationsSystem {
  std::unique_ptr<IGameObjectAnimationLogicRegistry> LogicRegistry;
  std::unique_ptr<IGameObjectAnimationPlayerFactory> PlayerFactory;
};
struct GameObjectAnimationsSystemBuilder {
  static GameObjectAnimationsSystem Build();
};

}  // namespace QuellarModules::GameObjectAnimations
