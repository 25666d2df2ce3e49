#pragma once

#include <cstdint>

namespace QuellarModules::Random {

// Where decisions of chance come from: the board's seeded source, or the engine's shared one.
class IRandom {
 public:
  virtual ~IRandom() = default;
  virtual float GetNextFloat() = 0;                                              // from 0 up to 1
  virtual std::int32_t Range(std::int32_t minValue, std::int32_t maxValue) = 0;  // the upper bound left out
  virtual float RangeFloat(float minValue, float maxValue) = 0;
};

}  // namespace QuellarModules::Random
