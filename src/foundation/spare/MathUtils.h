#pragma once

#include "engine/math/Math.h"

// Neither is clamped.
namespace MathUtils {

// How far along the way from a to b a point lies: 0 at a, 1 at b.
inline float InverseLerp(engine::Vec3 a, engine::Vec3 b, engine::Vec3 value) {
  const engine::Vec3 way{b.x - a.x, b.y - a.y, b.z - a.z}, done{value.x - a.x, value.y - a.y, value.z - a.z};
  return (done.x * way.x + done.y * way.y + done.z * way.z) / (way.x * way.x + way.y * way.y + way.z * way.z);
}
inline float Remap(float value, float from1, float to1, float from2, float to2) {
  return (value - from1) / (to1 - from1) * (to2 - from2) + from2;
}

}  // namespace MathUtils
