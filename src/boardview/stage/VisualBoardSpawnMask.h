#pragma once

#include "boardview/core/VisualSystem.h"
#include "boardview/shapes/TileMesh.h"

namespace DunmereGameBoard {

// Hides pieces where new ones appear. Its material only fills the depth buffer, so whatever lies behind the
// board shows.
class BoardSurroundMaskMesh final : public Component {
 public:
  void fields(engine::Fields& f) override { f("inFrontOffset", inFrontOffset), f("boardLayer", boardLayer); }
  void Build(const std::vector<Point>& occupants, const std::vector<Point>& maskPoints,
             const VisualBoard& visualBoard);
  void Clear();

  float inFrontOffset = -1;
  std::int32_t boardLayer = 0;
};

// Hides pieces until they have dropped into the board.
class VisualBoardSpawnMask final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("boardSurround", boardSurround); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void EnableSpawnMask() {
    if (boardSurround) boardSurround->object()->setActive(true);
  }
  void DisableSpawnMask() {
    if (boardSurround) boardSurround->object()->setActive(false);
  }
  Ref<BoardSurroundMaskMesh> boardSurround;

 private:
  void Rebuild();
  GameBoard* gameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  engine::ScopedToken changed_;
};

}  // namespace DunmereGameBoard
