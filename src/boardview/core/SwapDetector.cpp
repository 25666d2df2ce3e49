#include "boardview/core/SwapDetector.h"

#include <cmath>

#include "boardview/core/VisualBoard.h"
#include "engine/input/Input.h"

namespace DunmereGameBoard {

bool SwapDetector::Detect(SwapInputInfo& info) {
  if (engine::input::primaryWentDown()) fiber_.Start(DetectOnce());
  if (!fiber_.IsTerminated()) fiber_.Step();
  if (!detected_) return false;
  info = *std::exchange(detected_, std::nullopt);
  return true;
}

Step SwapDetector::DetectOnce() {
  const Coord start = visualBoard_.InputToCoord();
  Coord current = start;
  // A quick finger has moved and lifted within one frame: where it left the board counts.
  while (current == start) {
    const bool held = engine::input::primaryHeld();
    current = visualBoard_.InputToCoord();
    if (!held && !engine::input::primaryWentUp()) co_return;  // it lifted while the board took no input
    if (!held) break;
    if (current == start) co_yield nullptr;
  }
  Coord d = current - start;
  if ((d.x && d.y) || std::abs(d.x) > 1 || std::abs(d.y) > 1) co_return;
  detected_ = SwapInputInfo{start, current};
}

}  // namespace DunmereGameBoard
