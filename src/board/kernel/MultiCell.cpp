/*
 * Lets one piece occupy several cells, placed as offsets from a given cell. SetPrimaryCell
 * attaches the piece to the whole block or to none of it. The static state takes its offsets from
 * a list, the dynamic one from the size its index selects in the piece's layout.
 */
#include "board/kernel/MultiCell.h"

#include <algorithm>

#include "board/kernel/GameBoardBase.h"
#include "engine/types/Types.h"

namespace BoardEngine {

TYPE(StaticMultiCellState)
TYPE(StaticMultiCellLayout)
TYPE(DynamicMultiCellState, JsonId{"DynamicMultiCellState"})
TYPE(DynamicMultiCellLayout)

void MultiCellOccupancy::SetPrimaryCell(Cell* cell) {
  Piece* piece = Owner();
  // The list is emptied before any cell lets go, so code reached from Detach no longer finds the
  // piece occupying them. The old block is given up even if the new one fails.
  for (Cell* occupied : std::exchange(occupiedCells, {})) occupied->Detach(piece);
  if (cell) {
    std::vector<Cell*> block;
    for (Coord offset : IterateCoords()) block.push_back(piece->Board().Cells.GetAll(cell->coord + offset));
    // One missing cell rejects the block: the piece then occupies nothing and its primary cell is
    // null.
    if (std::find(block.begin(), block.end(), nullptr) == block.end()) {
      for (Cell* c : block) c->Attach(piece);
      occupiedCells = std::move(block);
    }
  }
  // The primary cell is that of the first offset, which is the given cell only when that offset is
  // (0,0).
  primaryCell_ = occupiedCells.empty() ? nullptr : occupiedCells.front();
  PrimaryCellChanged();
}

bool MultiCellOccupancy::IsOccupyingCell(const Cell* cell) const {
  return std::find(occupiedCells.begin(), occupiedCells.end(), cell) != occupiedCells.end();
}

Coord StaticMultiCellState::CalculateSize() const {
  // Offsets (0,0), (1,0) and (1,1) give a size of (2,2): the largest x and y, plus one.
  Coord most;
  for (Coord c : coords) most = {std::max(most.x, c.x), std::max(most.y, c.y)};
  return most + Coord(1, 1);
}

engine::Vec2 StaticMultiCellState::CalculateCentroid() const {
  engine::Vec2 sum;
  for (Cell* cell : occupiedCells) sum += cell->coord.ToVector2();
  // An empty block returns the untouched sum and avoids dividing by zero. Cells (2,3) and (3,3)
  // give (2.5,3).
  return occupiedCells.empty() ? sum : sum / static_cast<float>(occupiedCells.size());
}

bool StaticMultiCellState::SameValues(const StaticMultiCellState& o) const {
  return std::all_of(o.occupiedCells.begin(), o.occupiedCells.end(),
                     [this](Cell* c) { return IsOccupyingCell(c); }) &&
         std::all_of(o.coords.begin(), o.coords.end(),
                     [this](Coord c) { return std::find(coords.begin(), coords.end(), c) != coords.end(); });
}

const MultiCellSizeData& DynamicMultiCellState::GetCurrentSizeData() const {
  auto* layout = piece->GetComponent<DynamicMultiCellLayout>();
  // The sign is tested before the cast, which would turn a negative index into a huge one. A piece
  // without the layout throws as well.
  if (!layout || SizeDataIndex < 0 ||
      static_cast<std::size_t>(SizeDataIndex) >= layout->multiCellSizeDatas.size())
    throw engine::IndexError("The piece " + piece->Definition().id + " has no size of that index");
  return layout->multiCellSizeDatas[static_cast<std::size_t>(SizeDataIndex)];
}

std::vector<Coord> DynamicMultiCellState::IterateCoords() const {
  Coord size = CalculateSize();
  // The far corner is the size less one: a size of (2,2) runs from (0,0) to (1,1).
  return CoordTransformation::GetSquare(Coord::Zero, size - Coord(1, 1));
}

bool DynamicMultiCellState::SameValues(const DynamicMultiCellState& o) const {
  return SizeDataIndex == o.SizeDataIndex && std::all_of(o.occupiedCells.begin(), o.occupiedCells.end(),
                                                         [this](Cell* c) { return IsOccupyingCell(c); });
}

}  // namespace BoardEngine
