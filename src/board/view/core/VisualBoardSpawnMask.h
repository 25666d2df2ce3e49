/*
 * Builds the board's surrounding mask from its spawn points and portals, and lets others switch it
 * on or off.
 */
#pragma once

#include "board/piecevisuals/TileMesh.h"
#include "board/view/core/VisualSystem.h"

namespace DunmereGameBoard {

// Hides pieces until they have dropped into the board.
class VisualBoardSpawnMask final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("boardSurround", boardSurround); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  // Changes only the active state; Rebuild does not look at it.
  void EnableSpawnMask() {
    if (boardSurround) boardSurround->object()->setActive(true);
  }
  void DisableSpawnMask() {
    if (boardSurround) boardSurround->object()->setActive(false);
  }
  Ref<BoardSurroundMaskMesh> boardSurround;

 private:
  void Rebuild();
  // OnGameBoardChange must set both pointers before Rebuild, which uses them unchecked.
  GameBoard* gameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  engine::ScopedToken changed_;
};

}  // namespace DunmereGameBoard
