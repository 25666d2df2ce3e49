/*
 * Weighs control points by powers of t and 1 - t to get a position, and the steps between them to
 * get the velocity per unit of t.
 */
#pragma once

#include "engine/math/Math.h"

// Quadratic and cubic curves through space.
namespace DunmereGameBoard::Bezier {

using engine::Vec3;

inline Vec3 GetPoint(Vec3 p0, Vec3 p1, Vec3 p2, float t) {
  t = engine::clamp01(t);
  const float s = 1 - t;
  return p0 * (s * s) + p1 * (2 * s * t) + p2 * (t * t);
}
inline Vec3 GetFirstDerivative(Vec3 p0, Vec3 p1, Vec3 p2, float t) {  // t may lie outside
  return (p1 - p0) * (2 * (1 - t)) + (p2 - p1) * (2 * t);
}
// At t = 0.5 the weights are 1/8, 3/8, 3/8 and 1/8, which add up to 1.
inline Vec3 GetPoint(Vec3 p0, Vec3 p1, Vec3 p2, Vec3 p3, float t) {
  t = engine::clamp01(t);
  const float s = 1 - t;
  return p0 * (s * s * s) + p1 * (3 * s * s * t) + p2 * (3 * s * t * t) + p3 * (t * t * t);
}
inline Vec3 GetFirstDerivative(Vec3 p0, Vec3 p1, Vec3 p2, Vec3 p3, float t) {
  t = engine::clamp01(t);
  const float s = 1 - t;
  return (p1 - p0) * (3 * s * s) + (p2 - p1) * (6 * s * t) + (p3 - p2) * (3 * t * t);
}

}  // namespace DunmereGameBoard::Bezier
