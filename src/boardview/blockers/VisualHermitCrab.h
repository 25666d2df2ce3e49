#pragma once

#include "boardview/core/VisualBoard.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// Hermit crab: idles in a way of its own, and falls and lands as all of them do.
class VisualHermitCrab final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("skeletonAnimation", skeletonAnimation), f("fallingAnimationName", fallingAnimationName),
        f("landedAnimationName", landedAnimationName);
  }
  void OnInitialized() override {}
  void SetIdleAnimation(std::string idleAnimationName);
  void PlayFallingAnimation();
  void PlayLandedAnimation();

  Ref<engine::SkeletalRenderer> skeletonAnimation;
  std::string fallingAnimationName, landedAnimationName;

 private:
  std::string idleAnimationName_;
};

// Hands out the idles in turn, so that neighbours don't move alike.
class VisualHermitCrabSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("skeletonDataAsset", skeletonDataAsset), f("idleAnimations", idleAnimations);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override { created_.remove(); }
  Asset<engine::SkeletonData> skeletonDataAsset;  // whose idles these are
  std::vector<std::string> idleAnimations;

 private:
  void HandleNewPiece(VisualPiece& visual);
  std::size_t indexOfNextIdleAnimationToUse_ = 0;
  engine::ScopedToken created_;
};

}  // namespace DunmereGameBoard
