#pragma once

#include "engine/core/Environment.h"
#include "engine/types/Fields.h"

namespace DunmereGameBoard {

// Whole numbers between two, both included. Written as [least, most].
struct IntRange {
  std::int32_t min = 0, max = 0;
  void fields(engine::Fields& f) { f("min", min), f("max", max); }
  bool Contains(std::int32_t value) const { return min <= value && value <= max; }
  std::int32_t Random() const { return engine::environment().random.range(min, max + 1); }
};

}  // namespace DunmereGameBoard
