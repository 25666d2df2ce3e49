/*
 * Lets a level be played through a list of rectangles, one at a time. Loading keeps those that
 * hold a cell and registers this system as gravity filter and as disabled-cell predicate. Tick
 * waits for a resting board and moves on when no enabled cell serves a goal. gravityEnabledCells_
 * is worked out from the active region, so it must be rebuilt whenever currentRegion_ changes.
 */
#include "board/areas/LevelRegions.h"

#include <algorithm>

#include "board/rules/Goals.h"
#include "board/rules/Gravity.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(LevelRegion, JsonId{"LevelRegion"})
TYPE(LevelRegions, JsonId{"LevelRegions"})

void LevelRegionSystem::LoadLevelData(const LevelData& levelData) {
  SetRegions(levelData.GetData<LevelRegions>());
}

void LevelRegionSystem::SetRegions(const LevelRegions* regions) {
  if (!regions) return;
  for (const LevelRegion& region : regions->Regions) {
    auto cells = gameBoard_.Cells.List(AllCells);
    if (std::any_of(cells.begin(), cells.end(), [&](Cell* c) { return region.Contains(c->coord); }))
      regions_.push_back(region);
    else
      engine::logError("A region of the level holds no cell of the board");
  }
  if (regions_.empty()) return;
  gravitySystem_.RegisterGravityCellsFilter(this);
  gameBoard_.Cells.RegisterDisabledCellPredicate(this);
  currentRegion_ = 0;
}

void LevelRegionSystem::Start() {
  goalsTracker_ = gameBoard_.GetSystem<IGoalsTracker>();
  stability_ = gameBoard_.Stability();
  if (regions_.empty()) return;
  // Sets the remembered count to a value the change counter does not reach in practice, so the
  // next Tick asks again.
  auto askAgain = [this] { changesWhenAsked_ = ~std::uint64_t{0}; };
  for (IGoalData* goal : goalsTracker_->CollectGoals()) goal->GoalStateChanged.add(askAgain);
  RebuildGravityFilter();
  ActiveRegionChanged(*ActiveRegion());
}

void LevelRegionSystem::Tick() {
  // Without regions both sides of the first test are -1, so Tick leaves here. The last region is
  // never left either.
  if (currentRegion_ >= NumRegions() - 1 || changesWhenAsked_ == gameBoard_.Cells.Changes) return;
  if (!stability_->IsBoardStable() || gravitySystem_.AnyFalling()) return;
  changesWhenAsked_ = gameBoard_.Cells.Changes;
  if (!CanActiveCellContributeToAnyGoals()) AdvanceRegion();
}

// Only the cells of the active region are enabled.
bool LevelRegionSystem::CanActiveCellContributeToAnyGoals() const {
  bool any = false;
  gameBoard_.Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    return any = goalsTracker_->CellContributesTowardsActiveGoal(cell);
  });
  return any;
}

void LevelRegionSystem::AdvanceRegion() {
  if (currentRegion_ >= NumRegions() - 1) return;
  // Must come before the increment, because it clears the region that ActiveRegion() still names.
  ClearGravityBlockingPiecesCurrentRegion();
  ++currentRegion_;
  RebuildGravityFilter();
  ActiveRegionChanged(*ActiveRegion());
  gameBoard_.Cells.InvokeEnabledCellsChanged();
}

// Nothing fixed may stop what falls through a room that is left.
void LevelRegionSystem::ClearGravityBlockingPiecesCurrentRegion() {
  const LevelRegion& left = *ActiveRegion();
  if (!left.AllowGravityWhenInactive) return;
  for (Piece* piece : gameBoard_.Pieces.IteratePieces(AllCells))
    if (Cell* cell = piece->GetCell();
        cell && left.Contains(cell->coord) && !piece->Definition().HasComponent<Gravity>())
      gameBoard_.Pieces.Remove(piece);
}

bool LevelRegionSystem::CanCellBeUsedForGravity(const Cell* cell) const {
  if (regions_.empty()) return true;
  // With 9 columns, column 2 of row 3 is entry 2 + 3 * 9 = 29. A negative sum becomes a huge index
  // and fails the size test.
  auto index = static_cast<std::size_t>(cell->coord.x + cell->coord.y * gameBoard_.Cells.Columns());
  return index < gravityEnabledCells_.size() && gravityEnabledCells_[index];
}

void LevelRegionSystem::RebuildGravityFilter() {
  const Cells& cells = gameBoard_.Cells;
  gravityEnabledCells_.assign(static_cast<std::size_t>(cells.Columns() * cells.Rows()), false);
  cells.Iterate(AllCells, [&](Cell* cell) {
    // Where regions overlap, one that allows gravity is enough; cells outside every region stay
    // false.
    for (const LevelRegion& region : regions_)
      if (region.Contains(cell->coord) && (region.AllowGravityWhenInactive || &region == ActiveRegion()))
        gravityEnabledCells_[static_cast<std::size_t>(cell->coord.x + cell->coord.y * cells.Columns())] =
            true;
  });
}

engine::Vec2 LevelRegionSystem::GetLargestRegionBounds() const {
  // Returned when no region has an area above 0. A region of 5 columns and 4 rows measures 4 by 3,
  // area 12; a single column measures 0.
  engine::Vec2 largest(1, 1);
  float most = 0;
  for (const LevelRegion& region : regions_)
    if (engine::Vec2 size = region.GetSize(); size.x * size.y > most) {
      largest = size;
      most = size.x * size.y;
    }
  return largest;
}

}  // namespace DunmereGameBoard
