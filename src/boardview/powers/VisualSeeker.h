/*
 * Splits a seeker's appearance into parts that work together on one object: the piece body runs
 * the sequence of events, an IVisualSeekerMovement moves it, and shadow and trail follow. Run
 * looks the movement up by its interface, so another way of flying needs only another component
 * that implements it. VisualSeeker's sequence advances through UpdateVisuals, while
 * SeekerAnimation steps a fiber of its own in frame().
 */
#pragma once

#include "board/powers/Seeker.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/powers/PowerPieceBody.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/render/SpriteRenderer.h"

namespace DunmereGameBoard {

// Run calls Initialize once at lift-off, before the first UpdateFromState, and then the latter in
// each frame until reachedTarget is set.
class IVisualSeekerMovement {
 public:
  virtual void Initialize(const ActivatedSeekerState& state) = 0;
  virtual void UpdateFromState(const ActivatedSeekerState& state) = 0;

 protected:
  // Neither public nor virtual, so outside code cannot delete an implementer through this
  // interface.
  ~IVisualSeekerMovement() = default;
};

namespace VisualSeekerUtility {
Step Run(ActivatedSeekerState* state, Ref<Object> visualSeeker);  // until it has reached its target
}

// A shadow that moves out along direction and changes its alpha as the scale it is given grows.
class VisualSeekerShadow final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("sprite", sprite), f("direction", direction), f("alphaOverScale", alphaOverScale),
        f("shadowToRotate", shadowToRotate), f("shadowPivotToMove", shadowPivotToMove);
  }
  void created() override;
  void UpdateShadow(float scaleValue, engine::Quat rotation);
  Ref<engine::SpriteRenderer> sprite;
  Vec2 direction;
  Curve alphaOverScale;
  Ref<Place> shadowToRotate, shadowPivotToMove;

 private:
  // Its alpha is replaced at each use, so only the colour itself counts.
  engine::Color orgColor_;
};

class VisualPropellerMovement final : public Component, public IVisualSeekerMovement {
 public:
  void fields(engine::Fields& f) override {
    f("pivotForScaleAndRotation", pivotForScaleAndRotation), f("shadow", shadow),
        f("hoverScaleCurve", hoverScaleCurve);
    f("attackXScaleCurve", attackXScaleCurve), f("attackYScaleCurve", attackYScaleCurve);
  }
  void Initialize(const ActivatedSeekerState& state) override;
  void UpdateFromState(const ActivatedSeekerState& state) override;
  Ref<Place> pivotForScaleAndRotation;
  Ref<VisualSeekerShadow> shadow;
  Curve hoverScaleCurve, attackXScaleCurve, attackYScaleCurve;

 private:
  // Set when the object also carries a VisualPiece; otherwise positions are used without the
  // board's offset.
  Ref<VisualBoard> board_;
  // Taken from the pivot in Initialize, so the pivot must have its resting scale by then.
  Vec3 baseScale_{1, 1, 1};
  float scaleModifier_ = 1, z_ = 0;
};

class VisualSeekerTrail final : public BoardEffect {
 public:
  void fields(engine::Fields& f) override { f("particleSystem", particleSystem); }
  Ref<engine::ParticleSystem> particleSystem;

 protected:
  Step AnimationLogic(EffectParameters) override;
};

// Keeps a seeker's body in its idle.
class SeekerAnimation final : public Component {
 public:
  enum class State : std::int32_t { Idle = 0 };
  void fields(engine::Fields& f) override { f("skeletal", skeletal), f("idleAnimation", idleAnimation); }
  void frame() override;
  void destroyed() override { Fiber::TerminateIfAble(fiber_); }
  Ref<engine::SkeletalRenderer> skeletal;
  std::string idleAnimation;

 private:
  Step PlayAnimation(std::string name, bool loop);
  std::shared_ptr<Fiber> fiber_ = std::make_shared<Fiber>();
  std::string currentAnimation_;
  State state_ = State::Idle;
};

// Propeller: lifts off, flies to its target and strikes.
class VisualSeeker final : public PowerPieceBody {
 public:
  void fields(engine::Fields& f) override {
    bodyFields(f);
    f("startSound", startSound), f("impactSound", impactSound), f("spawnSound", spawnSound),
        f("impactEffectPrefab", impactEffectPrefab);
    f("trailEffectPrefab", trailEffectPrefab), f("liftoffEffectPrefabs", liftoffEffectPrefabs),
        f("liftOffFeedback", liftOffFeedback);
    f("impactFeedback", impactFeedback), f("light", light), f("forwardPivot", forwardPivot),
        f("flyingAnimation", flyingAnimation);
  }
  void OnInitialized() override;
  // Drives Logic: a seeker whose visuals are not updated neither lifts off nor reaches its impact
  // by itself.
  void UpdateVisuals() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  // Does nothing the second time, as Logic also calls it after the flight.
  void Exit() override {
    if (!hasPlayedImpactEffect_) PlayImpactEffect();
  }
  Asset<SoundEffectAsset> startSound, impactSound, spawnSound;
  Asset<BoardEffect> impactEffectPrefab, trailEffectPrefab;
  std::vector<Asset<BoardEffect>> liftoffEffectPrefabs;
  HapticFeedbackType liftOffFeedback = HapticFeedbackType::Light, impactFeedback = HapticFeedbackType::Light;
  Ref<Object> light;
  Ref<Place> forwardPivot;
  std::string flyingAnimation;

 private:
  Step Logic();
  BoardEffect* SpawnEffect(const Asset<BoardEffect>& effect, float nearer);
  void PlayImpactEffect();
  Fiber fiber_;
  bool hasPlayedImpactEffect_ = false;
};

}  // namespace DunmereGameBoard
