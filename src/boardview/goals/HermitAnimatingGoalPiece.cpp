/*
 * Moves a hermit crab and its shell along the same arc with separate timing. Initialize centres
 * both skeletons and hides the shell; Animate runs one step for each and reports the goal when the
 * slower has ended. Both steps get their positions from OnArc.
 */
#include "boardview/goals/HermitAnimatingGoalPiece.h"

#include "engine/core/Environment.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualHermitAnimatingGoalPiece)

Place* VisualHermitAnimatingGoalPiece::PlaceOf(const Ref<engine::SkeletalAnimation>& skeletal) {
  // The animation interface is cast across to Component to reach its place; an object that is not
  // a Component throws std::bad_cast.
  return dynamic_cast<Component&>(*skeletal).place();
}

void VisualHermitAnimatingGoalPiece::Initialize(MatchColors) {
  for (const auto& skeletal : {skeletonAnimation, shellSkeletonAnimation}) {
    Place* at = PlaceOf(skeletal);
    at->setPosition({0, 0, at->position().z});
  }
  PlaceOf(shellSkeletonAnimation)->object()->setActive(false);
}

Step VisualHermitAnimatingGoalPiece::Animate(Vec3 from, Vec3 to, Vec2, float, VisualGoalInfo info,
                                             Done onDone) {
  co_yield FiberHelper::RunParallel({AnimateHat(from, to), AnimateCrab(from, to)});
  if (onDone) onDone(info);
}

// The arc bulges upwards, whichever way it leads.
Vec2 VisualHermitAnimatingGoalPiece::OnArc(Vec3 from, Vec3 to, float time) const {
  const float share = engine::clamp01(movementCurve.evaluate(time));
  const Vec2 way = (to - from).xy(), ahead = engine::normalized(way);
  // Turns the direction by a quarter so that y is never negative: (1, 0) and (-1, 0) both give (0,
  // 1).
  const Vec2 up = from.x <= to.x ? Vec2{-ahead.y, ahead.x} : Vec2{ahead.y, -ahead.x};
  // The sine is 0 at both ends and 1 at share 0.5, where the arc reaches its full amplitude.
  return from.xy() + way * share + up * (std::sin(engine::pi * share) * curveAmplitude);
}

Step VisualHermitAnimatingGoalPiece::AnimateHat(Vec3 from, Vec3 to) {
  const Ref<VisualHermitAnimatingGoalPiece> self = this;
  co_yield FiberHelper::Wait(initialDelay);
  // The piece may have been destroyed during the wait, so nothing of it is touched before this
  // check.
  if (!self) co_return;
  Place *shell = PlaceOf(shellSkeletonAnimation), *crab = PlaceOf(skeletonAnimation);
  shell->object()->setActive(true);
  // Measured from the crab, so the shell appears where the crab is and not exactly at from.
  const Vec2 offset = (crab->worldPosition() - from).xy();
  const float size = crab->scale().x;
  for (float timer = 0; self && timer < shellMovementDuration; timer += engine::environment().delta) {
    const float time = timer / shellMovementDuration;
    shell->setScale(size * shellScaleCurve.evaluate(time));
    shell->setWorldPosition(OnArc(from, to, time) + offset);
    co_yield nullptr;
  }
}

Step VisualHermitAnimatingGoalPiece::AnimateCrab(Vec3 from, Vec3 to) {
  const Ref<VisualHermitAnimatingGoalPiece> self = this;
  const auto initial = skeletonAnimation->set(0, initialAnimation, false);
  while (self && !initial->complete()) co_yield nullptr;
  if (!self) co_return;
  // The swim animation's own length sets the travel time, so a longer clip makes a slower crab.
  const float duration = skeletonAnimation->set(0, swimAnimation, false)->duration();
  Place* crab = PlaceOf(skeletonAnimation);
  const Vec2 offset = (crab->worldPosition() - from).xy();
  for (float timer = 0; self && timer < duration; timer += engine::environment().delta) {
    crab->setWorldPosition(OnArc(from, to, timer / duration) + offset);
    co_yield nullptr;
  }
}

}  // namespace DunmereGameBoard
