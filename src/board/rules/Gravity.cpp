/*
 * Holds the small tests and timers that falling rests on: the board's direction, which cells can
 * be used, and which are shut for a moment. The utility functions keep nothing between calls. The
 * timed blocks do: a closure is entered by coordinate, shifted along with the board, and runs out
 * through Tick, which must be called for cells to open again.
 */
#include "board/rules/Gravity.h"

#include <algorithm>

#include "board/kernel/BoardTime.h"
#include "board/rules/GravityFallLogic.h"
#include "engine/core/Errors.h"

namespace DunmereGameBoard {

TYPE(GravityFeatureData, JsonId{"Gravity"})
TYPE(GravitySystemSettings)
TYPE(GravityState)
TYPE(Gravity)
TYPE(TopSpawnState)
TYPE(GravityBlocker)

GravityDirection::GravityDirection(GravityDirectionOptions option)
    : direction_(option == GravityDirectionOptions::Up ? Coord::Up : Coord::Down) {
  if (option != GravityDirectionOptions::Up && option != GravityDirectionOptions::Down)
    throw engine::ArgumentError("gravityDirectionOptions is out of range");
}

bool GravityCellFilters::CanCellBeUsedForGravity(const Cell* cell) const {
  if (!cell) return false;
  // Registered filters replace this test, so a disabled cell can serve if all of them accept it.
  if (filters_.empty()) return !cell->IsDisabled();
  return std::all_of(filters_.begin(), filters_.end(),
                     [cell](auto* f) { return f->CanCellBeUsedForGravity(cell); });
}

namespace GravityUtility {

bool HasGravityBlocker(const Cell* cell) {
  return cell->HasComponentInAnyLayer<GravityBlocker>();
}

bool CanFallIntoCell(const Cell* target, const IGravityCellsFilter& filter) {
  return target && !target->HasPieceInMainLayer() && filter.CanCellBeUsedForGravity(target);
}

bool IsPieceOrPieceBelowFalling(const Piece* piece, const IGravityDirection& direction) {
  // Goes down the stack in the piece's own layer: if A rests on B and B on a falling C, the answer
  // for A is true. An empty cell ends it with false.
  while (piece && piece->GetCell()) {
    if (piece->Busyness.Get<GravityBusyState>()) return true;
    const std::int32_t layer = piece->Definition().boardLayer;
    Cell* next = piece->GetCell();
    do  // past all cells that it stands in
      next = piece->Board().Cells.FindNextCell(next, direction.Direction(), OnlyEnabledCells);
    while (next && next->GetPiece(layer) == piece);
    piece = next ? next->GetPiece(layer) : nullptr;
  }
  return false;
}

}  // namespace GravityUtility

void TimedCellGravityBlocks::BlockCellForSeconds(Coord at, float seconds) {
  const Cell* cell = seconds > 0 ? cells_.GetAll(at) : nullptr;
  if (!cell) return;
  auto known =
      std::find_if(blocks_.begin(), blocks_.end(), [cell](const TimedCell& b) { return b.cell == cell; });
  // The longer time wins: 0.1 asked for on top of 0.3 leaves 0.3.
  if (known != blocks_.end())
    known->time = std::max(known->time, seconds);
  else
    blocks_.push_back({cell, seconds});
}

bool TimedCellGravityBlocks::IsCellGravityBlocked(const Cell* cell) const {
  return std::any_of(blocks_.begin(), blocks_.end(), [cell](const TimedCell& b) { return b.cell == cell; });
}

void TimedCellGravityBlocks::Move(Coord by) {
  for (TimedCell& b : blocks_) b.cell = cells_.GetAll(b.cell->coord + by);
  std::erase_if(blocks_, [](const TimedCell& b) { return !b.cell; });
}

void TimedCellGravityBlocks::Tick() {
  if (blocks_.empty()) return;
  float step = BoardTime::DeltaTime();
  // Ended blocks count as changes, though no piece moved. With steps of 0.04, a block of 0.1 ends
  // on the third.
  cells_.Changes += std::erase_if(blocks_, [step](TimedCell& b) { return (b.time -= step) <= 0; });
}

}  // namespace DunmereGameBoard
