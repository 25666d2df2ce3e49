/*
 * Moves the board's root along x, out from wherever it stands or in from the entry place to the
 * neutral one, as fibers driven by the curve.
 */
#include "boardview/stage/VisualBoardAnimator.h"

#include "boardview/stage/IBoardRootAlignerListener.h"
#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

TYPE(VisualBoardAnimator)

Step VisualBoardAnimator::AnimateBoardOut() {
  // The fiber may outlast this component or the board, so each step checks both before moving
  // anything.
  Ref<VisualBoardAnimator> self = this;
  float start = boardRoot->worldPosition().x;
  co_yield FiberAnimation::Animate(0, moveCurve, [self, start](float t) {
    if (!self || !self->boardRoot) return;
    Vec3 at = self->boardRoot->worldPosition();
    // From 0 to a target at 10, a t of 0.5 gives 5. Height and depth are read afresh, so other
    // movement in them is kept.
    self->boardRoot->setWorldPosition(
        Vec3{start + (self->fadeOutPosition->worldPosition().x - start) * t, at.y, at.z});
  });
}

// Whatever of the sea scene follows the board comes in with it.
Step VisualBoardAnimator::AnimateBoardIn() {
  Ref<VisualBoardAnimator> self = this;
  float rest = neutralPosition->worldPosition().x;
  co_yield FiberAnimation::Animate(0, moveCurve, [self, rest](float t) {
    if (!self || !self->boardRoot) return;
    Vec3 at = self->boardRoot->worldPosition();
    float from = self->fadeInPosition->worldPosition().x;
    self->boardRoot->setWorldPosition(Vec3{from + (rest - from) * t, at.y, at.z});
    // Told after the move, so that listeners see the board's new position.
    for (auto* listener : self->boardRoot->object()->getAllBelow<IBoardRootAlignerListener>())
      listener->OnBoardRealigned();
  });
}

}  // namespace DunmereGameBoard
