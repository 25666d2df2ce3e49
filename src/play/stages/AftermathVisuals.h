#pragma once

#include "engine/particles/ParticleSystem.h"
#include "play/stages/VisualLevelAttempt.h"

namespace DunmereGameBoard {

// In the goal panel: the reward takes the place of the goals once the level is won.
class AftermathRewardWidget final : public Component, public IVisualLevelAttemptListener {
 public:
  void fields(engine::Fields& f) override {
    f("goalLabel", goalLabel), f("rewardLabel", rewardLabel), f("rewardAnchor", rewardAnchor);
  }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  void frame() override { fiberRunner_.Step(); }
  Ref<Object> goalLabel, rewardLabel;
  Ref<RectPlace> rewardAnchor;

 private:
  void Show(play::IAftermath& aftermath);
  Step Fly(play::IAftermathFlyingAnimation* reward, Vec3 from, Vec3 to);
  IVisualLevelAttempt* visualLevelAttempt_ = nullptr;
  play::IAftermathVisualResponder* visualResponder_ = nullptr;
  FiberRunner fiberRunner_{FiberBucket::Manual};
  engine::ScopedToken created_, detonated_;
};

// A reward on its way from the board into the panel.
class AftermathFlyingAnimation final : public Component, public play::IAftermathFlyingAnimation {
 public:
  void fields(engine::Fields& f) override {
    f("baseDuration", baseDuration), f("scaleCurve", scaleCurve), f("movementCurve", movementCurve),
        f("yPositionCurve", yPositionCurve);
    f("startEffect", startEffect), f("impactEffect", impactEffect);
  }
  Step Animate(Place* parent, Vec3 localStartPosition, Vec3 localEndPosition) override;
  Step Impact() override;
  float baseDuration = 0;
  Curve scaleCurve, movementCurve, yPositionCurve;
  Ref<engine::ParticleSystem> startEffect, impactEffect;
};

}  // namespace DunmereGameBoard
