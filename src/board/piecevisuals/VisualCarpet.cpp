/*
 * Draws sand as stacked sheets, one mesh for each layer. A piece that starts with n hit points is
 * listed in layers 0 to n-1 and leaves them from 0 upwards as it loses points. Board events only
 * edit these lists; Redraw then rebuilds the meshes of layers whose count has changed.
 */
#include "board/piecevisuals/VisualCarpet.h"

#include <algorithm>

#include "board/blockers/Carpets.h"
#include "board/engine/Health.h"
#include "board/piecevisuals/TileMesh.h"

namespace DunmereGameBoard {

TYPE(VisualCarpet)
TYPE(VisualCarpetSystem)

void VisualCarpetSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) {
  added_ = gameBoard.Pieces.PieceAdded.add(Ref<Component>(this), [this](Piece* p) { HandleNewPiece(p); });
  removed_ =
      gameBoard.Pieces.PieceRemoved.add(Ref<Component>(this), [this](Piece* p) { HandlePieceDestroyed(p); });
  // The events tell of later changes, so pieces already on the board are taken in here.
  for (Piece* piece : gameBoard.Pieces.IteratePieces(AllCells)) HandleNewPiece(piece);
  Redraw();
}

void VisualCarpetSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  added_.remove(), removed_.remove();
  for (const SandLayer& layer : std::exchange(sandLayers_, {})) layer.TileMesh->Clear();
}

void VisualCarpetSystem::HandleNewPiece(Piece* piece) {
  if (!piece->Definition().HasComponent<Carpet>()) return;
  auto* health = piece->States.GetState<HealthState>();
  if (!health) return;
  const auto most = static_cast<std::int32_t>(tileMeshes.size());
  if (health->hitPoints > most)
    engine::logError("Sand of " + std::to_string(health->hitPoints) + " hit points; there are sheets for " +
                     std::to_string(most));
  // What lies too thick shows as the thickest there is.
  const std::int32_t initial = std::clamp(health->hitPoints, 0, most);
  // Captures the clamped number, so with 3 sheets a piece of 5 points loses no layer until it
  // falls below 3.
  health->HitPointsChanged.add(Ref<Component>(this), [this, piece, initial](std::int32_t, std::int32_t to) {
    OnHitPointsChanged(piece, initial, to);
  });
  EnsureSandLayerAmount(initial);
  for (std::int32_t i = 0; i < initial; ++i) sandLayers_[static_cast<std::size_t>(i)].Pieces.push_back(piece);
}

void VisualCarpetSystem::EnsureSandLayerAmount(std::int32_t amount) {
  // Layer i takes mesh i. The amount must not exceed the number of meshes, which the clamp in
  // HandleNewPiece ensures.
  while (static_cast<std::int32_t>(sandLayers_.size()) < amount)
    sandLayers_.emplace_back(tileMeshes[sandLayers_.size()].get());
}

void VisualCarpetSystem::OnHitPointsChanged(Piece* piece, std::int32_t initialHitPoints,
                                            std::int32_t currentHitPoints) {
  // From 3 points to 1, layers 0 and 1 lose the piece. The bound by the layer count keeps the
  // index valid when the list has been emptied.
  const auto lost = std::min<std::size_t>(
      sandLayers_.size(), static_cast<std::size_t>(std::max(0, initialHitPoints - currentHitPoints)));
  for (std::size_t i = 0; i < lost; ++i) std::erase(sandLayers_[i].Pieces, piece);
}

void VisualCarpetSystem::HandlePieceDestroyed(Piece* piece) {
  for (SandLayer& layer : sandLayers_) std::erase(layer.Pieces, piece);
}

void VisualCarpetSystem::Redraw() {
  for (SandLayer& layer : sandLayers_) {
    const auto count = static_cast<std::int32_t>(layer.Pieces.size());
    // The exchange stores the new count as it compares.
    if (count != std::exchange(layer.PieceCountWhenLastUpdated, count)) DrawSandLayer(layer);
  }
}

void VisualCarpetSystem::DrawSandLayer(const SandLayer& layer) {
  std::vector<Point> points;
  for (const Piece* piece : layer.Pieces)
    if (const Cell* cell = piece->GetCell()) points.emplace_back(cell->coord.x, cell->coord.y);
  // Cleared even when no points remain, or the last sand would stay visible.
  layer.TileMesh->Clear();
  if (!points.empty()) layer.TileMesh->Build(points);
}

}  // namespace DunmereGameBoard
