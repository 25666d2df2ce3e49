/*
 * Runs authored animations as fibers, several at once on one object if asked. Play wraps an
 * animation in a fiber, which looks up the logic for its type and runs the steps that logic
 * returns. The manual player advances its fibers when its owner calls Step; the autonomous one
 * wraps it in a frame loop that lasts while something runs. The registry must outlive the players,
 * because they keep a reference to it.
 */
#include "ui/animations/GameObjectAnimations.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberAnimation.h"

namespace QuellarModules::GameObjectAnimations {

TYPE(GameObjectAnimator)
BUILDER(GameObjectAnimationsSystemBuilder)

Step AnimateCurve(Context context, float duration, Curve curve, std::function<void(float)> lerpFunc) {
  const float length = curve.empty() ? 1 : curve.duration();
  if (duration <= 0) duration = curve.empty() ? 0.25f : length;
  for (float timer = 0;; timer += context->DeltaTime()) {
    // The test guards the division when the curve has a length of 0.
    const float share = duration > 0 ? engine::clamp01(timer / duration) : 1;
    if (!context->Target()) co_return;
    // Called before the end test, so the last call gets a share of exactly 1. With a duration of
    // 0.1 and steps of 0.04 the shares are 0, 0.4, 0.8 and 1.
    lerpFunc(FiberAnimation::Interpolate(length * share, curve));
    if (timer > duration) co_return;
    co_yield nullptr;
  }
}

void GameObjectAnimationLogicRegistry::RegisterLogic(std::unique_ptr<IGameObjectAnimationLogic> logic) {
  // The reference stays good after logic is moved away, since type_info objects live as long as
  // the program.
  const std::type_info& type = logic->AnimationType();
  if (!animationLogicByType_.emplace(type, std::move(logic)).second)
    throw engine::Error(fmt::format("Animation logic is already registered for action type {}.",
                                    engine::shortTypeName(type)));
}
IGameObjectAnimationLogic& GameObjectAnimationLogicRegistry::GetLogicForAnimation(
    const GameObjectAnimation& animation) {
  // typeid gives the exact dynamic type, so a class derived from a registered one needs a logic of
  // its own.
  auto found = animationLogicByType_.find(typeid(animation));
  if (found == animationLogicByType_.end())
    throw engine::Error(fmt::format(
        "No animator logic is registered for animation type {}. Did you forget to register it at boot?",
        engine::shortTypeName(typeid(animation))));
  return *found->second;
}

// --- players ----------------------------------------------------------------------------------------------

void GameObjectAnimationPlayer::Play(Object* gameObject, GameObjectAnimation* animation) {
  if (!animation || !gameObject) return;
  auto entry = std::ranges::find_if(running_, [&](const Running& r) { return r.target.get() == gameObject; });
  if (entry == running_.end()) entry = running_.insert(entry, {Ref<Object>(gameObject), {}});
  auto free = std::ranges::find_if(entry->fibers, [](const auto& fiber) { return fiber->IsTerminated(); });
  if (free == entry->fibers.end()) free = entry->fibers.insert(free, Fiber::Create(FiberBucket::Manual));
  (*free)->Start(PlayLoop(Ref<Object>(gameObject), Ref<GameObjectAnimation>(animation)));
}
// The lookup is part of the steps, so a missing logic throws out of whatever runs them; both
// references are tested there again.
Step GameObjectAnimationPlayer::PlayLoop(Ref<Object> target, Ref<GameObjectAnimation> animation) {
  if (animation && target)
    co_yield registry_.GetLogicForAnimation(*animation)
        .Animate(std::make_shared<GameObjectAnimationContext>(target.get(), delta_), animation.get());
}
void GameObjectAnimationPlayer::Stop(Object* gameObject) {
  auto entry = std::ranges::find_if(running_, [&](const Running& r) { return r.target.get() == gameObject; });
  if (entry == running_.end()) return;
  // Taken out of the list before its fibers end, so exit actions that run meanwhile no longer find
  // it.
  Running stopped = std::move(*entry);
  running_.erase(entry);
  for (const auto& fiber : stopped.fibers) Fiber::TerminateIfAble(fiber);
}
void GameObjectAnimationPlayer::Clear() {
  for (const Running& stopped : std::exchange(running_, {}))
    for (const auto& fiber : stopped.fibers) Fiber::TerminateIfAble(fiber);
}
void GameObjectAnimationPlayer::Step() {
  // Indices, because a step may call Play and grow these vectors, which would invalidate
  // iterators. The copied pointer keeps a fiber alive through its own step.
  for (std::size_t i = 0; i < running_.size(); ++i)
    for (std::size_t k = 0; k < running_[i].fibers.size(); ++k)
      std::shared_ptr(running_[i].fibers[k])->Step();
  // An entry with a living target stays even when idle, so that its fibers can be used again.
  std::erase_if(running_, [](const Running& r) {
    return !r.target && std::ranges::all_of(r.fibers, &Fiber::IsTerminated);
  });
}
bool GameObjectAnimationPlayer::AnyRunning() const {
  return std::ranges::any_of(
      running_, [](const Running& r) { return !std::ranges::all_of(r.fibers, &Fiber::IsTerminated); });
}

void AutonomousAnimationPlayer::Play(Object* gameObject, GameObjectAnimation* animation) {
  // Must come before the start: RunLoop ends at once when nothing is running.
  player_->Play(gameObject, animation);
  if (fiber_->IsTerminated()) fiber_->Start(RunLoop());
}
// One animation that can't be played must not stop the others.
Step AutonomousAnimationPlayer::RunLoop() {
  while (player_->AnyRunning()) {
    try {
      player_->Step();
    } catch (const std::exception&) {
      engine::logError(engine::describe(std::current_exception()));
    }
    co_yield nullptr;
  }
}
void AutonomousAnimationPlayer::Clear() {
  player_->Clear();
  Fiber::TerminateIfAble(fiber_);
}

GameObjectAnimationsSystem GameObjectAnimationsSystemBuilder::Build() {
  class Factory final : public IGameObjectAnimationPlayerFactory {
   public:
    explicit Factory(IGameObjectAnimationLogicRegistry& registry) : registry_(registry) {}
    std::unique_ptr<IGameObjectAnimationPlayer> CreatePlayer() override {
      return std::make_unique<GameObjectAnimationPlayer>(registry_,
                                                         [] { return engine::environment().delta; });
    }

   private:
    IGameObjectAnimationLogicRegistry& registry_;
  };
  auto registry = std::make_unique<GameObjectAnimationLogicRegistry>();
  // Moving the unique_ptr below leaves the registry at its address, so the factory's reference
  // holds.
  auto factory = std::make_unique<Factory>(*registry);
  return {std::move(registry), std::move(factory)};
}

}  // namespace QuellarModules::GameObjectAnimations
