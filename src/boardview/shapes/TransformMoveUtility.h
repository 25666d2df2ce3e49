#pragma once

#include <functional>

#include "engine/math/Curve.h"
#include "engine/scene/Place.h"
#include "foundation/fibers/Fiber.h"

namespace DunmereGameBoard {

using engine::Curve;
using engine::Place;
using engine::Ref;
using engine::Vec2;
using engine::Vec3;

// Curves through space for things that fly.
struct QuadraticBezier {
  Curve animationCurve;
  Vec3 startPoint, intermediatePoint, endPoint;
};

// Its middle point lies beside the middle of the way, at a share of its flat length.
struct QuadraticMidPointBezier final : QuadraticBezier {
  void SetIntermediateMidPoint(float distanceWeight);  // to the right of the way; negative: to the left
  void SetIntermediateMidPointWithDirection(float distanceWeight, Vec3 direction);
};

struct CubicBezier {
  Curve animationCurve;
  Vec3 startPoint, intermediatePoint, secondIntermediatePoint, endPoint;
};

namespace TransformMoveUtility {
Vec3 QuadraticBezierInterpolation(const QuadraticBezier& data, float t);
Vec3 CubicBezierInterpolation(const CubicBezier& data, float t);
// None of them sets the end point after its last frame.
Step MoveOnQuadraticBezierCurve(Ref<Place> place, std::function<QuadraticBezier()> data, float duration);
Step MoveOnCubicBezierCurve(Ref<Place> place, std::function<CubicBezier()> data, float duration);
Step MoveFromToWorld(Ref<Place> place, Vec3 from, Vec3 to, Curve curve, float duration);
Step MoveFromToLocal(Ref<Place> place, Vec3 from, Vec3 to, Curve curve, float duration);
}  // namespace TransformMoveUtility

}  // namespace DunmereGameBoard
