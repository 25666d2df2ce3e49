#pragma once

#include <algorithm>

#include "engine/math/Math.h"

namespace DunmereGameBoard {

// Well in front of a piece at that place, whatever its depth.
inline engine::Vec3 InFront(engine::Vec3 at) {
  return {at.x, at.y, std::min(at.z - 10, -1.0f)};
}

}  // namespace DunmereGameBoard
