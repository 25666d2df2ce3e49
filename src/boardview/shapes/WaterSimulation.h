#pragma once

#include <cstdint>
#include <vector>

namespace DunmereGameBoard {

// A pair of whole numbers, along x and y.
struct WaterSegments {
  template <class F>
  void fields(F& f) {
    f("x", X), f("y", Y);
  }
  std::int32_t X = 0, Y = 0;
};

// Heights of water on a grid: waves run through it and die away. The border stays at 0.
class WaterSimulation {
 public:
  WaterSimulation(WaterSegments segments, float damp, float waveSpeed);
  WaterSegments Segments() const { return segments_; }
  float Get(std::int32_t x, std::int32_t y) const { return buffer1_[Index(x, y)]; }
  void Drop(std::int32_t ix, std::int32_t iy, float dropDepth, std::int32_t radius);  // sets, doesn't add
  void Simulate(float dt);

 private:
  std::size_t Index(std::int32_t x, std::int32_t y) const {
    return static_cast<std::size_t>(x) * row_ + static_cast<std::size_t>(y);
  }
  WaterSegments segments_;
  std::size_t row_;
  std::vector<float> buffer1_, buffer2_;  // now, and before
  float damp_, waveSpeed_;
};

}  // namespace DunmereGameBoard
