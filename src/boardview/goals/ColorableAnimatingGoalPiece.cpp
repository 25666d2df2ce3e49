/*
 * Flies a coloured copy of a goal piece to its target on a cubic curve. Initialize picks the
 * sprite and hides the shadow; Animate then sets the curve's points, shows the shadow and runs
 * movement, scaling and shadow offset in parallel over one shared duration.
 */
#include "boardview/goals/ColorableAnimatingGoalPiece.h"

#include <algorithm>

#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(FlyingCubicBezierGoal)
TYPE(ColorableAnimatingGoalPieceConfiguration)
TYPE(ColorableAnimatingGoalPiece)

void FlyingCubicBezierGoal::SetControlPoints(Vec3 from, Vec3 to) {
  // Depth is left out of this length, so ends that differ only in z put both intermediate points
  // on the ends themselves.
  float flat = engine::distance(from.xy(), to.xy());
  curve.startPoint = from;
  curve.endPoint = to;
  curve.intermediatePoint =
      from + engine::normalized(directionToFirstIntermediatePoint) * (flat * fromPercentageWeight);
  // A positive weight lands beyond the end, a negative one short of it: from x 0 to x 10, -0.2
  // gives x 8.
  curve.secondIntermediatePoint = to + engine::normalized(to - from) * (flat * toPercentageWeight);
}

void ColorableAnimatingGoalPiece::Initialize(MatchColors colors) {
  auto found = std::find_if(colorSprites.begin(), colorSprites.end(),
                            [colors](const ColorableSprite& s) { return s.colors == colors; });
  // Colours without an entry keep the sprite already set.
  if (found != colorSprites.end()) {
    icon->setSprite(found->sprite);
    if (shadow) shadow->setSprite(found->sprite);
  }
  if (shadow) shadow->object()->setActive(false);
}

Step ColorableAnimatingGoalPiece::Animate(Vec3 from, Vec3 to, Vec2 size, float delay, VisualGoalInfo info,
                                          Done onDone) {
  Ref<ColorableAnimatingGoalPiece> self = this;
  visualPivot->setSize(size);
  Vec3 startScale = icon->place()->scale();
  bezierData->SetControlPoints(from, to);
  shadow->object()->setActive(true);
  const auto& c = *configuration;
  // Distance 6 over base 4 gives 1.5; a maximum of 1.2 caps it. With moveDuration 1 and delay 0.1
  // the flight takes 1.3, as the delay stretches it.
  float factor = engine::clamp(engine::distance(from.xy(), to.xy()) / c.baseDistanceForDurationCalculation,
                               c.minDurationMultiplier, c.maxDurationMultiplier);
  float duration = c.moveDuration * factor + delay;
  std::vector<Step> parts;
  parts.push_back(TransformMoveUtility::MoveOnCubicBezierCurve(
      place(), [data = bezierData] { return data ? data->curve : CubicBezier{}; }, duration));
  parts.push_back(FiberAnimation::ScaleTransform(scaleContainer, {}, startScale, c.scaleCurve, duration));
  parts.push_back(FiberAnimation::MoveLocalTransform(shadow->place(), {}, c.shadowLocalOffsetPosition,
                                                     c.shadowOffsetCurve, duration));
  co_yield FiberHelper::RunParallel(std::move(parts));
  if (self) icon->place()->setScale(startScale);
  // Reported even when the piece is gone, since info and onDone live in the coroutine.
  if (onDone) onDone(info);
}

}  // namespace DunmereGameBoard
