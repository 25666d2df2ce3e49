/*
 * Keeps a list of the cherries on the board and lets each die once its cover is gone. Events only
 * mark the list as dirty; the search itself waits for Tick.
 */
#include "board/blockers/Cherries.h"

namespace DunmereGameBoard {

TYPE(Cherry)

CherryCollectorSystem::CherryCollectorSystem(Pieces& pieces, AttackSystem& attackSystem) {
  pieces.PieceAdded.add([this](Piece* piece) {
    if (piece->GetComponent<Cherry>()) {
      cherries_.push_back(piece);
      isDirty_ = true;
    }
  });
  attackSystem.PieceHit.add([this](const HitInfo&) { isDirty_ = true; });
  attackSystem.CellAttacked.add([this](const CellAttackInfo&) { isDirty_ = true; });
}

void CherryCollectorSystem::Tick() {
  if (!isDirty_) return;
  SearchForFreeCherries();
  isDirty_ = false;
}

void CherryCollectorSystem::SearchForFreeCherries() {
  // Backwards, so that erasing an entry does not shift those still to be visited. An entry without
  // a cell is dropped without Die.
  for (std::size_t i = cherries_.size(); i-- > 0;) {
    Piece* cherry = cherries_[i];
    const Cell* cell = cherry->GetCell();  // none: it has left in another way
    if (cell && cell->HasPieceAboveMainLayer()) continue;
    cherries_.erase(cherries_.begin() + static_cast<std::ptrdiff_t>(i));
    if (cell) cherry->Die();
  }
}

}  // namespace DunmereGameBoard
