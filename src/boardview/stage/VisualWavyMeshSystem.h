#pragma once

#include "boardview/core/VisualBoard.h"
#include "boardview/shapes/WavyMesh.h"

namespace DunmereGameBoard {

// Lets everything on the board that sways do so alike, and lean away from a piece that is collected.
class VisualWavyMeshSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("parameters", parameters), f("strengthWhenPieceCleared", strengthWhenPieceCleared);
    f("radialForceMaxDistance", radialForceMaxDistance), f("minDistance", minDistance),
        f("powerBias", powerBias);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void AddForce(Vec2 centre, float strength);  // in cells

  std::shared_ptr<WavyMeshParameters> parameters = std::make_shared<WavyMeshParameters>();
  float strengthWhenPieceCleared = 1, radialForceMaxDistance = 3, minDistance = 0.5f;
  float powerBias = 1;  // how fast the push fades with the distance

 private:
  void PiecesOnPieceCollectedForGoal(Piece* piece);
  VisualBoard* visualBoard_ = nullptr;
  engine::ScopedToken collected_;
};

}  // namespace DunmereGameBoard
