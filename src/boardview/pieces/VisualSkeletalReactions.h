#pragma once

#include "boardview/core/VisualLanding.h"
#include "boardview/shapes/SkeletalExtensions.h"
#include "boardview/stage/VisualBoardRevealSystem.h"

namespace DunmereGameBoard {

// Snail, and what others are based on: answers what happens to its piece with animations of a figure. One
// with a gravity animation lands in its own way.
class VisualSkeletalReactions : public VisualLandingHandler, public IVisualPieceRevealAnimator {
 public:
  void fields(engine::Fields& f) override {
    f("skeletal", skeletal), f("idleAnimationName", idleAnimationName),
        f("spawnAnimationName", spawnAnimationName);
    f("hitAnimationName", hitAnimationName), f("gravityAnimationName", gravityAnimationName);
  }
  void OnInitialized() override;
  void frame() override;
  bool OverridesDefaultAnimations() const override { return !gravityAnimationName.empty(); }
  void HidePiece() override {}
  void RevealPiece() override { StartFiber(PlaySpawnAnimation(), true); }
  virtual std::string GetGravityAnimationName() const { return gravityAnimationName; }
  virtual std::string GetHitAnimationName() const { return hitAnimationName; }

  Ref<engine::SkeletalRenderer> skeletal;
  std::string idleAnimationName, spawnAnimationName, hitAnimationName, gravityAnimationName;

 private:
  void InitializeGravityAnimation();
  void PieceOnWasHit();
  void StartFiber(Step animation, bool unbreakable);
  void EndReaction();
  Step PlayAnimation(std::string name, bool looping, float startTime);
  Step PlayAnimationWithLoopSegment(std::string name, float loopStart, float loopEnd);
  Step PlayLandAnimation();
  Step PlaySpawnAnimation();

  Fiber fiber_;
  bool unbreakableRunning_ = false;  // it pops up: only a hit may interrupt that
  float gravityLoopStartTime_ = 0, gravityLoopEndTime_ = 1;
};

}  // namespace DunmereGameBoard
