/*
 * Takes the skeleton figure over from a board piece and plays its collection animation where it
 * lay. InitializedFromVisualPiece has to run before Animate, which relies on the figure and
 * animation name stored there. The goal is reported after its own delay, independent of the
 * animation's length.
 */
#include "boardview/goals/FlounderAnimatingGoalPiece.h"

#include "boardview/core/VisualBoard.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(FlounderAnimatingGoalPiece)

void FlounderAnimatingGoalPiece::InitializedFromVisualPiece(VisualPiece* visualPiece) {
  auto* flounder = visualPiece->object()->get<VisualFlounder>();
  skeletonAnimation_ = flounder->skeletonAnimation;
  collectionAnimationName_ = flounder->GetCollectionAnimation();
  Place* figure = flounder->SkeletonTransform();
  // Read before the change of parent, so the same offset can be set again under the new one.
  const Vec3 before = figure->position();
  figure->setParent(place());
  // Several that leave together never share a depth.
  const Cell* cell = visualPiece->Piece().GetCell();
  const Vec2 at = cell ? cell->coord.ToVector2() : Vec2{};
  // Cell (3, 5) adds 0.3 + 0.005 = 0.305; a piece without a cell adds 0.
  figure->setPosition(before + Vec3{0, 0, at.x * 0.1f + at.y * 0.001f});
  visualPiece->VisualBoard().Pool().SpawnEffectInstance(
      startEffectPrefab.get(),
      visualPiece->place()->position() + before + Vec3{0, 0, zPositionAnimationCurve.evaluate(1)},
      visualPiece->object()->layer());
}

Step FlounderAnimatingGoalPiece::Animate(Vec3 from, Vec3, Vec2, float, VisualGoalInfo info, Done onDone) {
  place()->setWorldPosition(from);
  skeletonAnimation_->clearTracks();
  const Ref<engine::SkeletalRenderer> figure = skeletonAnimation_;
  co_yield FiberHelper::RunParallel(
      {AnimateZPosition(), FiberHelper::RunDelayed(delayBeforeFlounderIsCollected, [info, onDone] {
         if (onDone) onDone(info);
       })});
  // Waits for both parallel steps, so an early report does not cut the animation short.
  if (figure) engine::destroy(figure->object());
}

Step FlounderAnimatingGoalPiece::AnimateZPosition() {
  const Ref<engine::SkeletalRenderer> figure = skeletonAnimation_;
  const Curve depth = zPositionAnimationCurve;
  const float duration =
      SkeletalAnimationExtensions::PlayAnimation(*figure, 0, collectionAnimationName_, false)->duration();
  const float start = figure->place()->position().z;
  for (float timer = 0; figure && timer < duration; timer += engine::environment().delta) {
    const Vec3 at = figure->place()->position();
    // x and y are read afresh each frame; only the depth is driven here.
    figure->place()->setPosition({at.x, at.y, start + depth.evaluate(timer / duration)});
    co_yield nullptr;
  }
}

}  // namespace DunmereGameBoard
