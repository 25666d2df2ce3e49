/*
 * Computes points on quadratic and cubic Bezier curves and moves places along them, or along a
 * straight line, one step per frame. The movers are coroutines that set a position, yield, and add
 * the new frame's time when resumed. They end when the duration is used up or the place is gone.
 */
#include "boardview/shapes/TransformMoveUtility.h"

#include "engine/core/Environment.h"
#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

using AnimationCurveExtension::EvaluateNormalized;

void QuadraticMidPointBezier::SetIntermediateMidPoint(float distanceWeight) {
  // From (0, 0) to (10, 0) with weight 0.2 the middle point is (5, -2); with linear timing the
  // path itself passes through (5, -1).
  Vec2 way = endPoint.xy() - startPoint.xy();
  SetIntermediateMidPointWithDirection(distanceWeight, engine::normalized(Vec2{way.y, -way.x}));
}

void QuadraticMidPointBezier::SetIntermediateMidPointWithDirection(float distanceWeight, Vec3 direction) {
  // Depth takes no part in the distance, though the midpoint averages it. The direction is not
  // normalized here, so its length scales the offset.
  intermediatePoint = (startPoint + endPoint) * 0.5f +
                      direction * (engine::distance(startPoint.xy(), endPoint.xy()) * distanceWeight);
}

namespace TransformMoveUtility {

Vec3 QuadraticBezierInterpolation(const QuadraticBezier& d, float t) {
  float s = d.animationCurve.empty() ? t : EvaluateNormalized(d.animationCurve, t), r = 1 - s;
  return d.startPoint * (r * r) + d.intermediatePoint * (2 * s * r) + d.endPoint * (s * s);
}
Vec3 CubicBezierInterpolation(const CubicBezier& d, float t) {
  float s = d.animationCurve.empty() ? t : EvaluateNormalized(d.animationCurve, t), r = 1 - s;
  return d.startPoint * (r * r * r) + d.intermediatePoint * (3 * s * r * r) +
         d.secondIntermediatePoint * (3 * s * s * r) + d.endPoint * (s * s * s);
}

Step MoveOnQuadraticBezierCurve(Ref<Place> place, std::function<QuadraticBezier()> data, float duration) {
  // The curve data is fetched anew each frame, so the ends may move during the flight. A duration
  // of zero skips the loop and with it the division.
  for (float t = 0; t < duration && place; t += engine::environment().delta) {
    place->setWorldPosition(QuadraticBezierInterpolation(data(), t / duration));
    co_yield nullptr;
  }
}
Step MoveOnCubicBezierCurve(Ref<Place> place, std::function<CubicBezier()> data, float duration) {
  for (float t = 0; t < duration && place; t += engine::environment().delta) {
    place->setWorldPosition(CubicBezierInterpolation(data(), t / duration));
    co_yield nullptr;
  }
}
Step MoveFromToWorld(Ref<Place> place, Vec3 from, Vec3 to, Curve curve, float duration) {
  for (float t = 0; t < duration && place; t += engine::environment().delta) {
    // Only the time is clamped: a curve value of 1.2 overshoots the target by a fifth of the way.
    place->setWorldPosition(from + (to - from) * curve.evaluate(engine::clamp01(t / duration)));
    co_yield nullptr;
  }
}
Step MoveFromToLocal(Ref<Place> place, Vec3 from, Vec3 to, Curve curve, float duration) {
  for (float t = 0; t < duration && place; t += engine::environment().delta) {
    place->setPosition(from + (to - from) * curve.evaluate(engine::clamp01(t / duration)));
    co_yield nullptr;
  }
}

}  // namespace TransformMoveUtility

}  // namespace DunmereGameBoard
