/*
 * Small inline helpers for directions, averages, rectangles and ray hits. They hold no state and
 * return their results, except for the sort, which works in place. The y axis points up, so the
 * top edge of a rectangle is at y + height.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "engine/math/Math.h"

namespace MathExtensions {

// From 0 up to 360, against the clock, 0 to the right.
inline float DirectionToDegrees(engine::Vec2 dir) {
  // atan2 gives -180 to 180 degrees once converted from radians; the negative half is moved up by
  // a full turn, so (0, -1) goes from -90 to 270.
  float degrees = std::atan2(dir.y, dir.x) * 57.29578f;
  return degrees < 0 ? degrees + 360 : degrees;
}
// Not a number without any.
template <class Numbers>
float Average(const Numbers& numbers) {
  float sum = 0;
  // Converting before adding keeps fractions: the integers 1 and 2 average 1.5.
  for (auto n : numbers) sum += static_cast<float>(n);
  return numbers.empty() ? std::numeric_limits<float>::quiet_NaN() : sum / static_cast<float>(numbers.size());
}

}  // namespace MathExtensions

namespace RectUtils {

inline engine::Rect GetBounds(const std::vector<engine::Rect>& rects) {
  if (rects.empty()) return {};
  // Starts from a real rectangle, as starting from zero would pull the origin into the bounds.
  engine::Vec2 min = rects[0].min(), max = rects[0].max();
  for (const engine::Rect& r : rects) {
    min = {std::min(min.x, r.min().x), std::min(min.y, r.min().y)};
    max = {std::max(max.x, r.max().x), std::max(max.y, r.max().y)};
  }
  return {min.x, min.y, max.x - min.x, max.y - min.y};
}

}  // namespace RectUtils

namespace RectExtensions {

inline engine::Vec2 BottomLeft(const engine::Rect& r) {
  return r.min();
}
inline engine::Vec2 TopRight(const engine::Rect& r) {
  return r.max();
}
inline engine::Vec2 TopLeft(const engine::Rect& r) {
  return {r.x, r.y + r.height};
}
inline engine::Vec2 BottomRight(const engine::Rect& r) {
  return {r.x + r.width, r.y};
}
inline engine::Vec2 Size(const engine::Rect& r) {
  return {r.width, r.height};
}

}  // namespace RectExtensions

namespace RayCastHitExtensions {

// The nearest first.
template <class Hits>
void SortByDistance(Hits& hits) {
  // Hits at equal distance may end up in any order.
  std::ranges::sort(hits, {}, [](const auto& hit) { return hit.distance; });
}

}  // namespace RayCastHitExtensions

namespace Vector2Extensions {

inline float Aspect(engine::Vec2 v) {
  // A height of zero gives 0 instead of a division by zero.
  return v.y == 0 ? 0 : v.x / v.y;
}
inline engine::Vec2 GetNormal(engine::Vec2 v) {
  // A quarter turn against the clock: (1, 0) becomes (0, 1).
  return engine::normalized(engine::Vec2{-v.y, v.x});
}

}  // namespace Vector2Extensions
