/*
 * Plays the idle sway of a honey and its leaves, and interrupts it with a single rustle.
 * PlayRustlingAnimation starts a fiber that waits, sets off leaves and honey together, and then
 * stays alive for the rest of the rustle. While it lives, IsPlayingAnimations is true and a tap
 * starts no second one.
 */
#include "boardview/blockers/VisualHoney.h"

#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualHoneyLeaf)
TYPE(VisualHoney)

using namespace SkeletalAnimationExtensions;

void VisualHoneyLeaf::started() {
  randomLeafIndex_ = static_cast<std::size_t>(
      engine::environment().random.range(0, static_cast<std::int32_t>(rustlingLeafVariations.size())));
  PlayAnimation(*skeletonAnimation, 0, idleLeafVariations.at(randomLeafIndex_), true);
}

void VisualHoneyLeaf::PlayRustlingAnimation() {
  PlayAnimation(*skeletonAnimation, 0, rustlingLeafVariations.at(randomLeafIndex_), false);
  AddAnimationInQueue(*skeletonAnimation, 0, idleLeafVariations.at(randomLeafIndex_), true);
}

void VisualHoney::OnInitialized() {
  if (engine::environment().random.range(0, 2)) {
    const Vec3 scale = skeletonAnimation->place()->scale();
    skeletonAnimation->place()->setScale({-scale.x, scale.y, scale.z});
  }
  PlayAnimation(*skeletonAnimation, 0, idleAnimation, true);
}

void VisualHoney::PlayRustlingAnimation(float initialDelay) {
  animationFiber_.Start(Rustle(initialDelay));
  animationFiber_.Step();
}

Step VisualHoney::Rustle(float initialDelay) {
  if (initialDelay > 0) co_yield FiberHelper::Wait(initialDelay);
  for (const auto& leaf : ParentedLeaves)
    if (leaf) leaf->PlayRustlingAnimation();
  PlayAnimation(*skeletonAnimation, 0, rustlingAnimation, false);
  AddAnimationInQueue(*skeletonAnimation, 0, idleAnimation, true);
  // With the default duration of 1 and a delay of 0.14 this waits 0.86, so honeys started with
  // different delays finish together.
  co_yield FiberHelper::Wait(fallAnimationTotalDuration - initialDelay);
}

}  // namespace DunmereGameBoard
