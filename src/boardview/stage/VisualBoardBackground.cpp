/*
 * Builds a mesh over the board's visible cells and lets it flash. OnGameBoardChange makes the mesh
 * and hides it; Highlight shows it, runs the fade and hides it again.
 */
#include "boardview/stage/VisualBoardBackground.h"

#include "board/areas/ScrollingBoard.h"

namespace DunmereGameBoard {

TYPE(VisualBoardBackground)
TYPE(VisualBoardBackgroundHighlight)

std::vector<Point> VisibleCells(const GameBoard& board, CellsFilter filter) {
  auto* visible = board.GetSystem<IVisibleCellsFilter>();
  std::vector<Point> points;
  board.Cells.Iterate(filter, [&](Cell* cell) {
    // Without a visibility system on the board, each cell that passes the filter counts as
    // visible.
    if (!visible || visible->IsCellVisible(cell)) points.emplace_back(cell->coord.x, cell->coord.y);
  });
  return points;
}

void VisualBoardBackgroundHighlight::OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) {
  tileMesh->Build(VisibleCells(gameBoard, AllCells));
  mesh->object()->setActive(false);
}

Step VisualBoardBackgroundHighlight::Highlight() {
  Ref<engine::MeshRenderer> shown = mesh;
  shown->object()->setActive(true);
  // The mesh can vanish while the fiber waits, hence the repeated checks.
  for (std::int32_t i = 0; i < iterations && shown; ++i) {
    for (float t = 0; t < durationPerIteration && shown; t += engine::environment().delta) {
      shown->color.a = fadeCurve.evaluate(t / durationPerIteration);
      co_yield nullptr;
    }
    // Frames seldom hit the end exactly: at 0.3 s each, a duration of 1 stops at 0.9.
    if (shown) shown->color.a = fadeCurve.evaluate(1);
  }
  if (shown) shown->object()->setActive(false);
}

void VisualBoardBackgroundHighlight::Reset() {
  mesh->object()->setActive(false);
  mesh->color.a = 0;
}

}  // namespace DunmereGameBoard
