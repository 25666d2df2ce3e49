/*
 * Collects pieces with DropCollectible once they rest in a cell from which they can fall no
 * further. A change of the enabled cells rebuilds the list of collection cells; a swap or the end
 * of a fall checks that list and starts a delayed death for each piece found.
 */
#include "board/blockers/DropCollectibles.h"

#include "board/kernel/BoardTime.h"
#include "board/rules/GravityFallLogic.h"

namespace DunmereGameBoard {

TYPE(DropCollectible)

DropCollectorSystem::DropCollectorSystem(Cells& cells, Pieces& pieces, BoardInput& input)
    : cells_(cells), pieces_(pieces) {
  input.OnSwap.add([this] { CheckForCollection(); });
}

void DropCollectorSystem::Start() {
  cells_.EnabledCellsChanged.add([this] { BuildCollectingCellsList(); });
  pieces_.PieceAdded.add([this](Piece* piece) { WatchPiece(piece); });
  cells_.Iterate(AllCells, [this](const Cell* cell) {
    if (cell->GetPiece()) WatchPiece(cell->GetPiece());
  });
  BuildCollectingCellsList();
}

void DropCollectorSystem::WatchPiece(Piece* piece) {
  if (piece->GetComponent<DropCollectible>())
    piece->Busyness.BusyStateChanged.add([this, piece] { OnBusyStateChanged(piece); });
}

void DropCollectorSystem::OnBusyStateChanged(Piece* piece) {
  const bool falls = piece->Busyness.Get<GravityBusyState>() != nullptr;
  // The first report only records the state. After that, falling then not falling starts a check,
  // while two reports of not falling in a row do nothing.
  auto [known, isNew] = pieceFallingStates_.emplace(piece, falls);
  if (isNew) return;
  if (std::exchange(known->second, falls) && !falls) CheckForCollection();
}

bool DropCollectorSystem::ShouldCellBeCollectionPoint(const Cell* cell) const {
  if (cells_.HasCell(cell->coord + Coord::Down, AllCells) ||
      cell->Traits.HasImplementation<ICellTraitCollectorBlocker>())
    return false;
  if (cell->Traits.Has<CellTraitBlockDownwardsGravity>()) return true;
  // A gap does not end the fall if an enabled cell lies under it. From y 3 with no cell at y 2, an
  // enabled cell at y 1 gives false; none down to y 0 gives true.
  for (Coord at = cell->coord + Coord::Down; at.y >= 0; at = at + Coord::Down)
    if (cells_.HasCell(at, OnlyEnabledCells)) return false;
  return true;
}

void DropCollectorSystem::BuildCollectingCellsList() {
  collectingCells_.clear();
  cells_.Iterate(OnlyEnabledCells, [this](Cell* cell) {
    if (ShouldCellBeCollectionPoint(cell)) collectingCells_.push_back(cell);
  });
}

// The board counts as unstable until they are home.
void DropCollectorSystem::CheckForCollection() {
  for (const Cell* cell : collectingCells_)
    if (Piece* piece = cell->GetPiece(); piece && piece->GetComponent<DropCollectible>())
      piece->Board().RunLogic(DieWithDelay(piece));
}

Step DropCollectorSystem::DieWithDelay(Piece* piece) {
  co_yield nullptr;
  co_yield BoardTime::Wait(0.25f);
  // Several checks may have started this for the same piece during the wait.
  if (!piece->IsDying()) piece->Die();
}

}  // namespace DunmereGameBoard
