/*
 * Keeps the spawn mask mesh in step with the board's enabled cells. Joining a board stores the
 * pointers that Rebuild reads, then switches the mask on, subscribes to cell changes and builds
 * once; a later change runs the same full Rebuild.
 */
#include "board/view/core/VisualBoardSpawnMask.h"

#include <algorithm>

#include "board/rules/ISpawnerSystem.h"
#include "board/rules/PortalSystem.h"
#include "board/view/core/VisualBoardBackground.h"

namespace DunmereGameBoard {

TYPE(VisualBoardSpawnMask)

void VisualBoardSpawnMask::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  gameBoard_ = &gameBoard, visualBoard_ = &visualBoard;
  EnableSpawnMask();
  changed_ = gameBoard.Cells.EnabledCellsChanged.add(Ref<Component>(this), [this] { Rebuild(); });
  Rebuild();
}

void VisualBoardSpawnMask::Rebuild() {
  auto* spawner = gameBoard_->GetSystem<ISpawnerSystem>();
  auto* portals = gameBoard_->GetSystem<PortalSystem>();
  std::vector<Point> mask = spawner ? spawner->BuildSpawnMaskPoints() : std::vector<Point>();
  // The loop below adds to mask, so the portal test reads this copy; otherwise a point added
  // beside one portal could pass for a spawn point at the next.
  const std::vector<Point> spawnPoints = mask;
  gameBoard_->Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    auto isHere = [&](Point p) { return p.x == cell->coord.x && p.y == cell->coord.y; };
    if (!portals || !portals->IsPortal(cell) || std::any_of(spawnPoints.begin(), spawnPoints.end(), isHere))
      return;
    // A portal at (3, 4) adds (3, 3) and (3, 5).
    for (std::int32_t side : {-1, 1}) mask.emplace_back(cell->coord.x, cell->coord.y + side);
  });
  if (boardSurround) boardSurround->Build(VisibleCells(*gameBoard_, OnlyEnabledCells), mask, *visualBoard_);
}

}  // namespace DunmereGameBoard
