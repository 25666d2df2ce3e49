#include "boardview/core/SwapDetector.h"

#include <cmath>

#include "board/kernel/CarriedWay.h"
#include "boardview/core/VisualBoard.h"
#include "engine/canvas/Pointer.h"
#include "engine/input/Input.h"

namespace DunmereGameBoard {

bool SwapDetector::Detect(SwapInputInfo& info) {
  // What lies above the board takes the finger for itself.
  if (engine::input::primaryWentDown() && !engine::pointer::hit(engine::input::pointer()))
    fiber_.Start(DetectOnce());
  if (!fiber_.IsTerminated()) fiber_.Step();
  if (!detected_) return false;
  info = *std::exchange(detected_, std::nullopt);
  return true;
}

Step SwapDetector::DetectOnce() {
  const BoardEngine::CarriedWay carried(*visualBoard_.Board());
  const Vec2 offset = visualBoard_.PieceOffset().xy();
  // Only the finger's own way counts where the board moves on under it.
  auto cellOfFinger = [&] {
    const Vec2 slid = visualBoard_.PieceOffset().xy() - offset;
    return VisualBoard::CoordAt(visualBoard_.ScreenPosToBoardPos(engine::input::pointer()) + slid);
  };
  const Coord start = cellOfFinger();
  Coord current = start;
  // A quick finger has moved and lifted within one frame: where it left the board counts.
  while (current == start) {
    const bool held = engine::input::primaryHeld();
    current = cellOfFinger();
    if (!held && !engine::input::primaryWentUp()) co_return;  // it lifted while the board took no input
    if (!held) break;
    if (current == start) co_yield nullptr;
  }
  Coord d = current - start;
  if ((d.x && d.y) || std::abs(d.x) > 1 || std::abs(d.y) > 1) co_return;
  detected_ = SwapInputInfo{start + carried(), current + carried()};
}

}  // namespace DunmereGameBoard
