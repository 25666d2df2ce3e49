/*
 * Surrounds a piece that carries Snowman with new pieces as soon as its death sequence starts.
 * Start hooks up the pieces already on enabled cells and, through PieceAdded, those that come
 * later.
 */
#include "board/blockers/Snowman.h"

#include <algorithm>

namespace DunmereGameBoard {

TYPE(Snowman)

void SnowmanSystem::Start() {
  pieces_.PieceAdded.add([this](Piece* piece) { HandlePiece(piece); });
  for (Piece* piece : pieces_.IteratePieces(OnlyEnabledCells)) HandlePiece(piece);
}

void SnowmanSystem::HandlePiece(Piece* piece) {
  if (piece->GetComponent<Snowman>())
    piece->DeathSequenceStarted.add(
        [this, piece] { CreatePiecesAtCells(IterateCellsToSpreadSandTo(piece)); });
}

std::vector<Cell*> SnowmanSystem::IterateCellsToSpreadSandTo(const Piece* snowman) const {
  if (!snowman->GetCell()) return {};
  // Grows a box over the cells the piece occupies and then widens it by one on each side. A piece
  // covering (3, 3) to (4, 4) gives corners (2, 2) and (5, 5), so diagonal neighbours and its own
  // cells are included.
  Coord low = snowman->GetCell()->coord, high = low;
  for (Coord offset : snowman->CellOccupancy()->IterateCoords()) {
    const Coord at = snowman->GetCell()->coord + offset;
    low = {std::min(low.x, at.x), std::min(low.y, at.y)};
    high = {std::max(high.x, at.x), std::max(high.y, at.y)};
  }
  std::vector<Cell*> cells;
  for (Coord at : CoordTransformation::GetSquare(low - Coord(1, 1), high + Coord(1, 1)))
    cells.push_back(cells_.Get(at, OnlyEnabledCells));
  return cells;
}

// Sand has a layer of its own, which must be free too: the cell would refuse it.
void SnowmanSystem::CreatePiecesAtCells(const std::vector<Cell*>& cells) {
  const PieceDefinition* sand = pieces_.Definitions.Get(PIECE_ID_TO_SPAWN);
  if (!sand) return;
  for (Cell* cell : cells)
    if (cell && !cell->HasPieceInLayer(BOARD_LAYER_TO_CHECK) && !cell->HasPieceInLayer(sand->boardLayer))
      pieces_.CreatePieceAt(PIECE_ID_TO_SPAWN, cell->coord);
}

}  // namespace DunmereGameBoard
