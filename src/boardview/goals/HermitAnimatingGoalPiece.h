#pragma once

#include "boardview/goals/VisualGoalPiece.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// A hermit crab leaves its shell: both swim to the panel on an arc, each in its own time.
class VisualHermitAnimatingGoalPiece final : public VisualAnimatingGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    VisualGoalPiece::fields(f);
    f("movementCurve", movementCurve), f("skeletonAnimation", skeletonAnimation),
        f("initialAnimation", initialAnimation), f("swimAnimation", swimAnimation),
        f("curveAmplitude", curveAmplitude);
    f("shellSkeletonAnimation", shellSkeletonAnimation), f("initialDelay", initialDelay),
        f("shellMovementDuration", shellMovementDuration), f("shellScaleCurve", shellScaleCurve);
  }
  void Initialize(MatchColors colors) override;
  Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) override;

  Curve movementCurve;
  Ref<engine::SkeletalAnimation> skeletonAnimation, shellSkeletonAnimation;
  std::string initialAnimation, swimAnimation;  // in place, then on the way
  float curveAmplitude = 1;                     // height of the arc, in units of the world
  float initialDelay = 0.1f, shellMovementDuration = 1;
  Curve shellScaleCurve;

 private:
  Step AnimateHat(Vec3 from, Vec3 to);
  Step AnimateCrab(Vec3 from, Vec3 to);
  Vec2 OnArc(Vec3 from, Vec3 to, float time) const;
  static Place* PlaceOf(const Ref<engine::SkeletalAnimation>& skeletal);
};

}  // namespace DunmereGameBoard
