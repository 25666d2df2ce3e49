#pragma once

#include "boardview/effects/BoardSkeletalEffect.h"
#include "boardview/pieces/VisualInvalidInputs.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// Jelly: a figure with one animation for each number of hit points, and perhaps one for taps that were no
// move.
class VisualSkeletalHitStates final : public VisualComponent, public ICustomInvalidTapVisuals {
 public:
  void fields(engine::Fields& f) override { f("animationNames", animationNames), f("skeletal", skeletal); }
  void OnInitialized() override;
  void VisualizeInvalidTap() override;

  std::vector<AnimNameAtHitPoint> animationNames;
  Ref<engine::SkeletalRenderer> skeletal;

 private:
  void ShowHitPoints();
  const AnimNameAtHitPoint* Current() const;  // none: nothing is authored for it
};

}  // namespace DunmereGameBoard
