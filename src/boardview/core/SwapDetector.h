#pragma once

#include <optional>

#include "board/levels/LevelRecording.h"
#include "foundation/fibers/Fiber.h"

namespace DunmereGameBoard {

class VisualBoard;

// Watches the pointer for one gesture: a tap on a cell, or a drag into a neighbour.
class SwapDetector final {
 public:
  explicit SwapDetector(const VisualBoard& visualBoard) : visualBoard_(visualBoard) {}
  bool Detect(SwapInputInfo& info);

 private:
  Step DetectOnce();
  const VisualBoard& visualBoard_;
  Fiber fiber_;
  std::optional<SwapInputInfo> detected_;
};

}  // namespace DunmereGameBoard
