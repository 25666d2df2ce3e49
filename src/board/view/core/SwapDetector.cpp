/*
 * Turns a press into a pair of cells for a tap or swap. Detect has to be called regularly, as it
 * both starts and advances the coroutine that watches the pointer.
 */
#include "board/view/core/SwapDetector.h"

#include <cmath>

#include "board/view/core/VisualBoard.h"
#include "engine/input/Input.h"

namespace DunmereGameBoard {

bool SwapDetector::Detect(SwapInputInfo& info) {
  if (engine::input::primaryWentDown()) fiber_.Start(DetectOnce());
  if (!fiber_.IsTerminated()) fiber_.Step();
  if (!detected_) return false;
  // Taking the result clears it, so a gesture is reported once.
  info = *std::exchange(detected_, std::nullopt);
  return true;
}

Step SwapDetector::DetectOnce() {
  Coord start = visualBoard_.InputToCoord(), current = start;
  while (engine::input::primaryHeld()) {
    current = visualBoard_.InputToCoord();
    if (!(current == start)) break;
    co_yield nullptr;
  }
  Coord d = current - start;
  // From (2,3), a drag to (3,3) counts and one to (3,4) is dropped; an unchanged cell passes as a
  // tap.
  if ((d.x && d.y) || std::abs(d.x) > 1 || std::abs(d.y) > 1) co_return;
  detected_ = SwapInputInfo{start, current};
}

}  // namespace DunmereGameBoard
