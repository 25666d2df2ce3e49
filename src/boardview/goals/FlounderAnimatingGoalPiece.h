#pragma once

#include "boardview/blockers/VisualFlounder.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/goals/VisualGoalPiece.h"

namespace DunmereGameBoard {

// A flounder swims off where it lay. The figure is that of the board's own piece.
class FlounderAnimatingGoalPiece final : public VisualAnimatingGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    VisualGoalPiece::fields(f);
    f("startEffectPrefab", startEffectPrefab), f("zPositionAnimationCurve", zPositionAnimationCurve),
        f("delayBeforeFlounderIsCollected", delayBeforeFlounderIsCollected);
  }
  void Initialize(MatchColors) override {}
  void InitializedFromVisualPiece(VisualPiece* visualPiece) override;
  bool ScaleToCollectGoalArea() const override { return false; }
  Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) override;

  Asset<BoardEffect> startEffectPrefab;
  Curve zPositionAnimationCurve;             // over its whole time
  float delayBeforeFlounderIsCollected = 0;  // seconds

 private:
  Step AnimateZPosition();
  Ref<engine::SkeletalRenderer> skeletonAnimation_;
  std::string collectionAnimationName_;
};

}  // namespace DunmereGameBoard
