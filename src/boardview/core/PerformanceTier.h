#pragma once

#include <cstdint>

namespace DunmereGameBoard {

enum class PerformanceTier : std::int32_t { Low = 0, Normal = 1, High = 2 };

// How much the board's presentation may ask of the device.
class IPerformanceTierProvider {
 public:
  virtual PerformanceTier GetTier() const = 0;

 protected:
  ~IPerformanceTierProvider() = default;
};

}  // namespace DunmereGameBoard
