/*
 * Moves a grid of heights by the wave equation: each new height comes from the current ones and
 * the one before, held in two buffers that change places after each step.
 */
#include "boardview/shapes/WaterSimulation.h"

#include <algorithm>

namespace DunmereGameBoard {

WaterSimulation::WaterSimulation(WaterSegments segments, float damp, float waveSpeed)
    : segments_{std::max(0, segments.X), std::max(0, segments.Y)},
      row_(static_cast<std::size_t>(segments_.Y) + 1),
      buffer1_((static_cast<std::size_t>(segments_.X) + 1) * row_),
      buffer2_(buffer1_.size()),
      damp_(damp),
      waveSpeed_(waveSpeed) {}

void WaterSimulation::Drop(std::int32_t ix, std::int32_t iy, float dropDepth, std::int32_t radius) {
  for (std::int32_t i = -radius; i <= radius; ++i)
    for (std::int32_t j = -radius; j <= radius; ++j) {
      const std::int32_t x = ix + i, y = iy + j;
      if (i * i + j * j > radius * radius || x < 1 || x >= segments_.X || y < 1 || y >= segments_.Y) continue;
      // Written to both buffers, so the water here starts at rest. Radius 1 sets the centre and
      // its four direct neighbours.
      buffer1_[Index(x, y)] = buffer2_[Index(x, y)] = dropDepth;
    }
}

void WaterSimulation::Simulate(float dt) {
  const float c = waveSpeed_ * dt;
  for (std::int32_t x = 1; x < segments_.X; ++x) {
    const float *left = &buffer1_[Index(x - 1, 0)], *here = left + row_, *right = here + row_;
    float* next = &buffer2_[Index(x, 0)];
    for (std::size_t y = 1; y + 1 < row_; ++y) {
      const float around = left[y - 1] + left[y] + left[y + 1] + here[y - 1] + here[y + 1] + right[y - 1] +
                           right[y] + right[y + 1];
      // next[y] still holds the height before the current one. With c = 0.24 each neighbour weighs
      // 0.12 and the point itself 1.04, before damping.
      next[y] = (c * 0.5f * around + (2 - 4 * c) * here[y] - next[y]) * damp_;
    }
  }
  std::swap(buffer1_, buffer2_);
}

}  // namespace DunmereGameBoard
