/*
 * Makes one piece at a time blink by swapping its sprite for the one with closed eyes. A single
 * timer alternates between closing and opening, and blinking_ tells which comes next.
 */
#include "boardview/pieces/VisualBlinkSystem.h"

#include "boardview/core/VisualBoard.h"
#include "boardview/core/VisualPiece.h"
#include "boardview/pieces/VisualNormalPiece.h"

namespace DunmereGameBoard {

TYPE(VisualBlinkSystem)

void VisualBlinkSystem::frame() {
  if ((wait_ -= engine::environment().delta) > 0) return;
  if (blinking_) {
    OpenEyes();
    wait_ = random_.range(interval.x, interval.y);
  } else {
    CloseSomebodysEyes();
    // Also set when nobody could blink: blinking_ is then still null, so the next try comes after
    // this short wait.
    wait_ = duration;
  }
}

void VisualBlinkSystem::CloseSomebodysEyes() {
  if (!visualBoard_ || visualBoard_->IterateVisualPieces().empty()) return;
  const auto& pieces = visualBoard_->IterateVisualPieces();
  VisualPiece* chosen =
      pieces[static_cast<std::size_t>(random_.range(0, static_cast<std::int32_t>(pieces.size())))];
  auto* piece = chosen->object()->get<VisualNormalPiece>();
  const auto* shown = piece && !chosen->Piece().IsBusy() ? piece->ActivePivot() : nullptr;
  // Busy pieces and those without a closed sprite are passed over, with no second pick this time.
  if (!shown || !shown->sprite || !shown->closedEyes) return;
  blinking_ = shown->sprite;
  // Keeps the open sprite, which OpenEyes puts back.
  open_ = std::exchange(blinking_->sprite, shown->closedEyes);
}

void VisualBlinkSystem::OpenEyes() {
  if (blinking_) blinking_->sprite = open_;
  blinking_ = nullptr;
}

}  // namespace DunmereGameBoard
