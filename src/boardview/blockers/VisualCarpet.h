#pragma once

#include "boardview/core/VisualBoard.h"

namespace DunmereGameBoard {

class TileMesh;

// One sheet of sand and the pieces that lie under it.
struct SandLayer {
  explicit SandLayer(DunmereGameBoard::TileMesh* tileMesh) : TileMesh(tileMesh) {}
  std::vector<Piece*> Pieces;
  std::int32_t PieceCountWhenLastUpdated = 0;
  DunmereGameBoard::TileMesh* TileMesh;
};

// Sand: draws nothing by itself: VisualCarpetSystem draws all of it.
class VisualCarpet final : public VisualComponent {
 public:
  void OnInitialized() override {}
};

// Draws the sand of a board as sheets, one for each hit point, each over the cells that still have it.
class VisualCarpetSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("tileMeshes", tileMeshes); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override;
  void frame() override { Redraw(); }

  std::vector<Ref<TileMesh>> tileMeshes;  // the sheet that goes first comes first

 private:
  void HandleNewPiece(Piece* piece);
  void HandlePieceDestroyed(Piece* piece);
  void OnHitPointsChanged(Piece* piece, std::int32_t currentHitPoints);
  void EnsureSandLayerAmount(std::size_t amount);
  static void DrawSandLayer(const SandLayer& layer);
  void Redraw();

  std::vector<SandLayer> sandLayers_;
  engine::ScopedToken added_, removed_;
};

}  // namespace DunmereGameBoard
