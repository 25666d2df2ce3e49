/*
 * Splits the drawing of spreading tiles in two: a component on the piece that draws nothing, and a
 * system that gathers the pieces and hands their cells to one TileMesh.
 */
#pragma once

#include "boardview/core/VisualSystem.h"
#include "boardview/stage/VisualBoardRevealSystem.h"
#include "foundation/sound/SoundAsset.h"

namespace DunmereGameBoard {

class TileMesh;

// Moss: draws nothing by itself: VisualSpreadableSystem draws all of it.
class VisualSpreadable final : public VisualComponent, public IVisualPieceDontReveal {
 public:
  void OnInitialized() override {}
};

// Draws the spreading tiles of a board as one surface.
class VisualSpreadableSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("tileMesh", tileMesh), f("spread", spread); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override;
  void frame() override;
  Ref<TileMesh> tileMesh;
  Asset<SoundEffectAsset> spread;

 private:
  // Compares addresses, not contents: a piece counts only if it refers to the very definition that
  // the spreader gave. While that is null, no piece matches.
  bool IsSpreaderPiece(const Piece* piece) const { return &piece->Definition() == spreadableDefinition_; }
  void LogicalPieceCreated(Piece* piece);
  void LogicalPieceDestroyed(Piece* piece);
  void BuildMesh();
  // Not owned; a piece has to leave the list when it is removed from the board, or BuildMesh would
  // read a dead pointer.
  std::vector<const Piece*> spreaderPieces_;
  bool isDirty_ = false;
  const PieceDefinition* spreadableDefinition_ = nullptr;
  engine::ScopedToken added_, removed_;
};

}  // namespace DunmereGameBoard
