/*
 * Builds the tile mesh under the board anew whenever a board arrives, and declares a highlight
 * with a mesh of its own that plays as a Step.
 */
#pragma once

#include "boardview/core/VisualSystem.h"
#include "boardview/shapes/TileMesh.h"

namespace DunmereGameBoard {

// The filter picks the cells: the background passes AllCells, while the spawn mask passes
// OnlyEnabledCells to learn which places are occupied.
std::vector<Point> VisibleCells(const GameBoard& board, CellsFilter filter);

// The surface below the pieces.
class VisualBoardBackground final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("tileMesh", tileMesh); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) override {
    // Needs tileMesh to be set, as it is used without a check.
    tileMesh->Build(VisibleCells(gameBoard, AllCells));
  }
  Ref<TileMesh> tileMesh;
};

class VisualBoardBackgroundHighlight final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("tileMesh", tileMesh), f("mesh", mesh), f("durationPerIteration", durationPerIteration),
        f("iterations", iterations), f("fadeCurve", fadeCurve);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) override;
  Step Highlight();
  void Reset();
  Ref<TileMesh> tileMesh;
  Ref<engine::MeshRenderer> mesh;
  float durationPerIteration = 0;
  std::int32_t iterations = 0;
  Curve fadeCurve;
};

}  // namespace DunmereGameBoard
