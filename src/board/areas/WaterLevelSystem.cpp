/*
 * Splits the board's gravity at a water line, so enabled cells above it pull down and the rest
 * pull up. Loading a level or moving the line only sets a flag, and the next tick rewrites the
 * cells once.
 */
#include "board/areas/WaterLevelSystem.h"

#include <algorithm>

#include "board/rules/Gravity.h"
#include "board/rules/SpawnerSystem.h"

namespace DunmereGameBoard {

void WaterLevelSystem::LoadLevelData(const LevelData& levelData) {
  const std::vector<CellData>& cells = levelData.Board.Cells;
  if (cells.empty()) return;
  constexpr std::int32_t aboveTheFloor = 4;
  // With a lowest cell row of 0, rows 0 to 4 are under water.
  SetAtRow(std::ranges::min(cells, {}, &CellData::Y).Y + aboveTheFloor);
}

void WaterLevelSystem::Tick() {
  if (needUpdate_) UpdateCells();
}

void WaterLevelSystem::UpdateCells() {
  needUpdate_ = false;
  gameBoard_.Cells.Iterate(OnlyEnabledCells, [this](Cell* cell) {
    const Coord direction = cell->coord.y > atRow_ ? Coord::Down : Coord::Up;
    auto* gravity = cell->Traits.Get<GravityInfo>();
    if (!gravity || gravity->direction == direction) return;
    cell->Traits.Remove(gravity);
    cell->Traits.Add(gameBoard_.Make<GravityInfo>(direction));
  });
  if (auto* spawners = gameBoard_.GetSystem<TopSpawnerSystem>()) spawners->CellsOnEnabledCellsChanged();
}

}  // namespace DunmereGameBoard
