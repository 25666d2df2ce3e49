/*
 * Flies a collected goal piece from the board to the goal panel along a quadratic curve and
 * reports its arrival. The variants only add something before the shared flight: one starts a
 * skeletal animation, the other waits with its pearl hidden.
 */
#include "boardview/goals/BezierAnimatingGoalPiece.h"

#include "boardview/shapes/TransformMoveUtility.h"
#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

TYPE(BezierAnimatingGoalPiece)
TYPE(JellyfishAnimatingGoalPiece)
TYPE(EndlessCollectorAnimatingGoalPiece)
TYPE(EndlessCollectorGoalPiece)

Step JellyfishAnimatingGoalPiece::Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info,
                                          Done onDone) {
  if (skeletal) SkeletalAnimationExtensions::PlayAnimation(*skeletal, 0, collectAnimation, false);
  return BezierAnimatingGoalPiece::Animate(from, to, goalSize, delay, info, std::move(onDone));
}

Step EndlessCollectorAnimatingGoalPiece::Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay,
                                                 VisualGoalInfo info, Done onDone) {
  pearlVisuals->setActive(false);
  // Placed before the wait, so the piece is already at its start when the pearl appears.
  place()->setWorldPosition(from + fromOffset);
  co_yield Fiber::Wait(initialDelay);
  pearlVisuals->setActive(true);
  co_yield BezierAnimatingGoalPiece::Animate(from, to, goalSize, delay, info, std::move(onDone));
}

Step BezierAnimatingGoalPiece::Animate(Vec3 from, Vec3 to, Vec2, float, VisualGoalInfo info, Done onDone) {
  Vec3 start = from + fromOffset;
  place()->setWorldPosition(start);
  // The middle point lies straight above the start at the target's height. From (2, 0) to (5, 8)
  // it is (2, 8), and half way along the piece is at (2.75, 6), most of the climb done.
  QuadraticBezier path{{}, start, {start.x, to.y, to.z}, to};
  // A checked reference, as the object may be gone while the curve still runs.
  Ref<Place> self = place();
  co_yield FiberAnimation::Animate(duration, movementCurve, [self, path](float t) {
    if (self)
      self->setWorldPosition(TransformMoveUtility::QuadraticBezierInterpolation(path, engine::clamp01(t)));
  });
  // Comes after the whole flight, so the goal is told only on arrival.
  if (onDone) onDone(info);
}

}  // namespace DunmereGameBoard
