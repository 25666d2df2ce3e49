/*
 * Gives the wavy meshes of a board one shared set of parameters and pushes them sideways when a
 * piece is collected. The subscription leads to AddForce, which changes only the velocity of each
 * mesh's spring. AddForce needs the board that OnGameBoardChange stores.
 */
#include "boardview/stage/VisualWavyMeshSystem.h"

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(VisualWavyMeshSystem)

void VisualWavyMeshSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  collected_ = gameBoard.Pieces.PieceCollectedForGoal.add(
      Ref<Component>(this), [this](Piece* piece) { PiecesOnPieceCollectedForGoal(piece); });
  for (VisualPiece* piece : visualBoard.IterateVisualPieces())
    for (auto* mesh : piece->object()->getAllBelow<WavyMesh>(true)) mesh->SetParameters(parameters);
}

void VisualWavyMeshSystem::PiecesOnPieceCollectedForGoal(Piece* piece) {
  if (Cell* cell = piece->GetCell()) AddForce(cell->coord.ToVector2(), strengthWhenPieceCleared);
}

void VisualWavyMeshSystem::AddForce(Vec2 centre, float strength) {
  for (VisualPiece* piece : visualBoard_->IterateVisualPieces()) {
    const Vec2 way = piece->place()->position().xy() - centre;
    const float distance = engine::length(way);
    if (distance < minDistance || distance > radialForceMaxDistance) continue;
    // Only the sideways part of the direction counts, so pieces straight above or below get no
    // push. At distance 2 with direction x 0.6, strength 1 and powerBias 1, it is 0.5 * 0.6 = 0.3,
    // before the random factor.
    const float push = std::pow(1 / distance, powerBias) * strength * engine::normalized(way).x;
    for (auto* mesh : piece->object()->getAllBelow<WavyMesh>()) {
      float& vel = mesh->springAxis.vel;
      vel = engine::clamp(vel + push * engine::environment().random.range(0.8f, 1.2f), -parameters->maxVel,
                          parameters->maxVel);
    }
  }
}

}  // namespace DunmereGameBoard
