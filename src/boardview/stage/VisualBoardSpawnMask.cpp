/*
 * Works out which places around the board need a mask and builds one quad for each that no enabled
 * cell occupies. Rebuild gathers the points from the spawner and the portals, and Build turns them
 * into a mesh at the right depth. This runs when a board arrives and again whenever its enabled
 * cells change.
 */
#include "boardview/stage/VisualBoardSpawnMask.h"

#include <algorithm>

#include "board/rules/ISpawnerSystem.h"
#include "board/rules/PortalSystem.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/stage/VisualBoardBackground.h"

namespace DunmereGameBoard {

TYPE(VisualBoardSpawnMask)
TYPE(BoardSurroundMaskMesh)

void BoardSurroundMaskMesh::Build(const std::vector<Point>& occupants, const std::vector<Point>& maskPoints,
                                  const VisualBoard& visualBoard) {
  engine::MeshRenderer* renderer = object()->get<engine::MeshRenderer>();
  if (!renderer) return;
  auto mesh = std::make_shared<engine::Mesh>();
  renderer->setMesh(mesh);
  MeshHelper helper(*mesh);
  const Vec2 uv[4] = {};
  for (Point p : maskPoints) {
    // Only x and y decide whether a place is occupied; such a place gets no quad, so the mask does
    // not cover the cells in play.
    if (std::ranges::any_of(occupants, [&](Point o) { return o.x == p.x && o.y == p.y; })) continue;
    auto x = static_cast<float>(p.x), y = static_cast<float>(p.y);
    helper.AddQuad(x - 0.5f, y - 0.5f, x + 0.5f, y + 0.5f, uv);
    // Depth is sampled once, at the quad's lower right corner, and given to all four vertices,
    // which keeps the quad flat. Point (2, 3) spans 1.5 to 2.5 by 2.5 to 3.5 and is sampled at
    // (2.5, 2.5).
    float z = visualBoard.GetDepth({x + 0.5f, y - 0.5f, 0}, boardLayer) + inFrontOffset;
    // AddQuad has appended its four vertices at the end, so the last four belong to this point.
    for (std::size_t i = helper.Vertices.size() - 4; i < helper.Vertices.size(); ++i)
      helper.Vertices[i].z = z;
  }
  helper.Apply();
}
void BoardSurroundMaskMesh::Clear() {
  if (engine::MeshRenderer* r = object()->get<engine::MeshRenderer>(); r && r->mesh()) r->mesh()->clear();
}

void VisualBoardSpawnMask::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  gameBoard_ = &gameBoard;
  visualBoard_ = &visualBoard;
  EnableSpawnMask();
  changed_ = gameBoard.Cells.EnabledCellsChanged.add(Ref<Component>(this), [this] { Rebuild(); });
  Rebuild();
}

void VisualBoardSpawnMask::Rebuild() {
  auto* spawner = gameBoard_->GetSystem<ISpawnerSystem>();
  auto* portals = gameBoard_->GetSystem<PortalSystem>();
  std::vector<Point> mask = spawner ? spawner->BuildSpawnMaskPoints() : std::vector<Point>();
  // A copy, because mask grows in the loop below. Tested against mask itself, a portal at (3, 6)
  // would pass for a spawn point once the portal at (3, 5) had added its neighbours.
  const std::vector<Point> spawnPoints = mask;
  gameBoard_->Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    auto isHere = [&](Point p) { return p.x == cell->coord.x && p.y == cell->coord.y; };
    if (!portals || !portals->IsPortal(cell) || std::any_of(spawnPoints.begin(), spawnPoints.end(), isHere))
      return;
    // Masks the places below and above the portal; Build later drops those that hold an enabled
    // cell.
    for (std::int32_t side : {-1, 1}) mask.emplace_back(cell->coord.x, cell->coord.y + side);
  });
  if (boardSurround) boardSurround->Build(VisibleCells(*gameBoard_, OnlyEnabledCells), mask, *visualBoard_);
}

}  // namespace DunmereGameBoard
