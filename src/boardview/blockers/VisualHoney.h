#pragma once

#include "boardview/pieces/VisualInvalidInputs.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// Kelp: one of the leaves that grow between two of its pieces.
class VisualHoneyLeaf final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("skeletonAnimation", skeletonAnimation), f("idleLeafVariations", idleLeafVariations),
        f("rustlingLeafVariations", rustlingLeafVariations);
  }
  void started() override;
  void PlayRustlingAnimation();

  Ref<engine::SkeletalRenderer> skeletonAnimation;
  std::vector<std::string> idleLeafVariations, rustlingLeafVariations;  // in pairs

 private:
  std::size_t randomLeafIndex_ = 0;
};

// Kelp: sways over the piece beneath it, and rustles with all its leaves.
class VisualHoney final : public VisualComponent, public ICustomInvalidTapVisuals {
 public:
  void fields(engine::Fields& f) override {
    f("skeletonAnimation", skeletonAnimation), f("fallAnimationTotalDuration", fallAnimationTotalDuration),
        f("idleAnimation", idleAnimation), f("rustlingAnimation", rustlingAnimation);
  }
  void OnInitialized() override;
  void frame() override {
    if (IsPlayingAnimations()) animationFiber_.Step();
  }
  void PlayRustlingAnimation(float initialDelay);
  bool IsPlayingAnimations() const { return !animationFiber_.IsTerminated(); }
  void VisualizeInvalidTap() override {
    if (!IsPlayingAnimations()) PlayRustlingAnimation(0);
  }

  Ref<engine::SkeletalRenderer> skeletonAnimation;
  float fallAnimationTotalDuration = 1;  // of one rustle, its delay included
  std::string idleAnimation, rustlingAnimation;
  std::vector<Ref<VisualHoneyLeaf>> ParentedLeaves;

 private:
  Step Rustle(float initialDelay);
  Fiber animationFiber_;
};

}  // namespace DunmereGameBoard
