/*
 * Forwards the item collections reported by the board's MegaBlockerSystem to the VisualMegaBlocker
 * of the piece concerned, while collected_ holds the subscription.
 */
#include "boardview/blockers/VisualMegaBlockerSystem.h"

#include "board/blockers/MegaBlocker.h"
#include "boardview/blockers/VisualMegaBlocker.h"
#include "boardview/core/VisualBoard.h"

namespace DunmereGameBoard {

TYPE(VisualMegaBlockerSystem)

void VisualMegaBlockerSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  auto* crates = gameBoard.GetSystem<MegaBlockerSystem>();
  if (!crates) return;
  collected_ = crates->ItemsCollectedOnPiece.add(
      [board = &visualBoard](Piece* piece, std::int32_t previous, std::int32_t current, std::int32_t items) {
        VisualPiece* visual = board->GetVisualPiece(piece);
        // A piece without a visual, or with one that is no crate, is passed over.
        if (auto* crate = visual ? visual->object()->get<VisualMegaBlocker>() : nullptr)
          crate->AnimateChangeOfHitPoints(previous, current, items);
      });
}

}  // namespace DunmereGameBoard
