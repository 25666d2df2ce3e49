/*
 * Keeps the grid, the traits and piece slots of its cells, and the link between a piece and its
 * cell. A piece moves through SetPrimaryCell, which detaches it from the old cell and attaches it
 * to the new one. Changes to slots, traits and the grid raise one shared counter, by which rules
 * can tell whether to look again. SupposedSwap goes round all this on purpose and leaves the
 * counter alone.
 */
#include "board/kernel/Cells.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

#include "board/kernel/Piece.h"
#include "engine/core/Environment.h"
#include "engine/types/Types.h"

namespace BoardEngine {

void CellTraitSpawningOverrides::fields(engine::Fields& f) {
  f("match", AllowSpawningToMakeMatches);
}

TYPE(CellTraitBlockDownwardsGravity, JsonId{"CTBG"})
TYPE(CellTraitBlockSpawning, JsonId{"CTBS"})
TYPE(CellTraitSpawningOverrides, JsonId{"CTSO"})

void CellTraitsCollection::Add(const CellTrait* trait) {
  auto same = std::find_if(traits_.begin(), traits_.end(),
                           [&](const CellTrait* t) { return t->traitClass == trait->traitClass; });
  // Replacing in place keeps the order of adding and the limit of one trait per class.
  if (same != traits_.end())
    *same = trait;
  else
    traits_.push_back(trait);
  // One bit per class lets Has and Get answer without a search; 32 bits are enough for
  // MostClasses.
  has_ |= 1u << trait->traitClass;
  ++changes_;
}

void CellTraitsCollection::Remove(std::uint8_t traitClass) {
  std::erase_if(traits_, [&](const CellTrait* t) { return t->traitClass == traitClass; });
  has_ &= ~(1u << traitClass);
  ++changes_;
}

// --- cells ----------------------------------------------------------------------------------------------

Cell::Cell(Cells& cells) : Traits(cells.Changes), cells_(cells) {}

bool Cell::IsDisabled() const {
  return cells_.IsCellDisabled(this);
}

void Cell::Attach(Piece* piece) {
  std::int32_t layer = piece->Definition().boardLayer;
  Piece*& slot = pieces_.at(static_cast<std::size_t>(layer));
  // The cell, the grid and the counter all get the same new number, so comparing a remembered
  // value shows whether pieces came or went.
  PiecesChanged = cells_.PiecesChanged = ++cells_.Changes;
  if (slot && slot != piece)
    engine::logError(fmt::format("Attaching piece {0} at layer {1}:{2} already occupied by {3}",
                                 piece->Definition().id, layer, coord.ToString(), slot->Definition().id));
  else
    slot = piece;
}

void Cell::Detach(Piece* piece) {
  pieces_.at(static_cast<std::size_t>(piece->Definition().boardLayer)) = nullptr;
  PiecesChanged = cells_.PiecesChanged = ++cells_.Changes;
}

Piece* Cell::GetTopPiece() const {
  // Searched from the back, because the highest layer comes last in the array.
  auto top = std::find_if(pieces_.rbegin(), pieces_.rend(), [](Piece* p) { return p != nullptr; });
  return top == pieces_.rend() ? nullptr : *top;
}

bool Cell::HasPieceAboveLayer(std::int32_t layer) const {
  for (auto l = static_cast<std::size_t>(layer + 1); l < pieces_.size(); ++l)
    if (pieces_[l]) return true;
  return false;
}

Cell* Cell::GetNeighbor(Coord offset, CellsFilter filter) const {
  return cells_.Get(coord + offset, filter);
}

// --- the grid -------------------------------------------------------------------------------------------

Cell* Cells::CreateCell(Coord at) {
  if (!IsInBounds(at)) return nullptr;
  // The cell is made in the board's region, so nothing here deletes it.
  Cell* cell = region_.make<Cell>(*this);
  cell->coord = at;
  Set(cell, at);
  return cell;
}

void Cells::Set(Cell* cell, Coord at) {
  if (!IsInBounds(at)) throw engine::IndexError("There is no place for a cell at " + at.ToString());
  lookup_[static_cast<std::size_t>(at.x + at.y * columns_)] = cell;
  ++Changes;
}

void Cells::Resize(std::int32_t columns, std::int32_t rows) {
  // The list must be taken before the width changes, as the index depends on it: [1,2] is at 11
  // with 5 columns but at 7 with 3.
  std::vector<Cell*> kept = List(AllCells);
  columns_ = columns;
  rows_ = rows;
  lookup_.assign(static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows), nullptr);
  // Cells outside the new size or at a disabled location are not put back into the grid.
  for (Cell* cell : kept)
    if (IsInBounds(cell->coord) && !IsLocationDisabled(cell->coord)) Set(cell, cell->coord);
}

std::vector<Cell*> Cells::List(CellsFilter filter) const {
  std::vector<Cell*> list;
  Iterate(filter, [&](Cell* cell) { list.push_back(cell); });
  return list;
}

Cell* Cells::FindNextCell(const Cell* origin, Coord direction, CellsFilter filter) const {
  // GetAll passes over holes; the first cell found ends the walk, and Get turns it into null if
  // the filter rejects it.
  for (Coord at = origin->coord + direction; IsInBounds(at); at = at + direction)
    if (GetAll(at)) return Get(at, filter);
  return nullptr;
}

void Cells::Measure(Coord& min, Coord& max) const {
  constexpr std::int32_t most = std::numeric_limits<std::int32_t>::max();
  min = {most, most};
  max = {0, 0};
  Iterate(AllCells, [&](Cell* cell) {
    min = {std::min(min.x, cell->coord.x), std::min(min.y, cell->coord.y)};
    max = {std::max(max.x, cell->coord.x), std::max(max.y, cell->coord.y)};
  });
  // The start value is still there only when there are no cells.
  if (min.x == most) min = {0, 0};
}

engine::Vec2 Cells::GetCellBounds() const {
  Coord min, max;
  Measure(min, max);
  // Both ends count, hence the added one: cells from [1,0] to [4,2] span 4 by 3.
  return (max - min + Coord(1, 1)).ToVector2();
}

engine::Vec2 Cells::GetBoardCentre() const {
  Coord min, max;
  Measure(min, max);
  // For cells from [1,0] to [4,2] this gives 2.5 and 1.
  return min.ToVector2() + (max - min).ToVector2() * 0.5f;
}

void SupposedSwap::Exchange() {
  Piece *&first = a_.pieces_[BoardLayers::Main], *&second = b_.pieces_[BoardLayers::Main];
  // Both slots are empty or hold the same piece, so there is nothing to exchange.
  if (first == second) return;
  std::swap(first, second);
  // The primary cell is written directly, so no event fires. A piece whose primary cell is a third
  // one keeps it. Running this again restores both slots and primary cells.
  if (first && first->GetCell() == &b_) first->CellOccupancy()->primaryCell_ = &a_;
  if (second && second->GetCell() == &a_) second->CellOccupancy()->primaryCell_ = &b_;
}

void SingleCellOccupancy::SetPrimaryCell(Cell* cell) {
  if (primaryCell_) primaryCell_->Detach(piece_);
  primaryCell_ = cell;
  if (cell) cell->Attach(piece_);
  // Fired last, so listeners already see the new cell, or none when the piece was taken off.
  PrimaryCellChanged();
}

}  // namespace BoardEngine
