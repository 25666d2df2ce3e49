/*
 * Turns the hit points of carpet pieces into stacked sheets, each a list of pieces and a mesh.
 * Events about pieces and hit points only change the lists and mark the sheets they touch; Redraw,
 * run each frame, rebuilds the marked meshes. Several changes within a frame thus cost one rebuild
 * for each sheet.
 */
#include "boardview/blockers/VisualCarpet.h"

#include <algorithm>

#include "board/kernel/Health.h"
#include "board/rules/Carpets.h"
#include "boardview/shapes/TileMesh.h"

namespace DunmereGameBoard {

TYPE(VisualCarpet)
TYPE(VisualCarpetSystem)

void VisualCarpetSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) {
  added_ = gameBoard.Pieces.PieceAdded.add(Ref<Component>(this), [this](Piece* p) { HandleNewPiece(p); });
  removed_ =
      gameBoard.Pieces.PieceRemoved.add(Ref<Component>(this), [this](Piece* p) { HandlePieceDestroyed(p); });
  // Pieces already on the board take the same path as those that are added later.
  for (Piece* piece : gameBoard.Pieces.IteratePieces(AllCells)) HandleNewPiece(piece);
  Redraw();
}

void VisualCarpetSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  added_.remove();
  removed_.remove();
  // The meshes belong to the system and outlast the board, so they are emptied here, and the next
  // board starts without layers.
  for (const SandLayer& layer : std::exchange(sandLayers_, {})) layer.TileMesh->Clear();
}

void VisualCarpetSystem::HandleNewPiece(Piece* piece) {
  if (!piece->Definition().HasComponent<Carpet>()) return;
  auto* health = piece->States.GetState<HealthState>();
  if (!health) return;
  if (health->hitPoints > static_cast<std::int32_t>(tileMeshes.size()))
    engine::logError("Sand of " + std::to_string(health->hitPoints) + " hit points; there are sheets for " +
                     std::to_string(tileMeshes.size()));
  health->HitPointsChanged.add(
      Ref<Component>(this), [this, piece](std::int32_t, std::int32_t to) { OnHitPointsChanged(piece, to); });
  OnHitPointsChanged(piece, health->hitPoints);
}

// Layer i draws with tileMeshes[i], so the amount must not exceed the number of meshes; the caller
// caps it.
void VisualCarpetSystem::EnsureSandLayerAmount(std::size_t amount) {
  while (sandLayers_.size() < amount) sandLayers_.emplace_back(tileMeshes[sandLayers_.size()].get());
}

// The piece lies in an unbroken run of sheets that ends at the last one it was in. With 3 hit
// points it lies in sheets 0, 1 and 2; at 2, end stays 3 and sheet 0 lets go; at 1 only sheet 2 is
// left.
void VisualCarpetSystem::OnHitPointsChanged(Piece* piece, std::int32_t currentHitPoints) {
  // What lies too thick shows as the thickest there is.
  const std::size_t shown =
      std::min(static_cast<std::size_t>(std::max(0, currentHitPoints)), tileMeshes.size());
  EnsureSandLayerAmount(shown);
  auto liesIn = [piece](const SandLayer& layer) { return std::ranges::count(layer.Pieces, piece) > 0; };
  // The first sheets go first, so the last one in which it lies tells how thick it was.
  std::size_t end = shown;
  for (std::size_t i = shown; i < sandLayers_.size(); ++i)
    if (liesIn(sandLayers_[i])) end = i + 1;
  for (std::size_t i = 0; i < sandLayers_.size(); ++i) {
    SandLayer& layer = sandLayers_[i];
    const bool lies = i + shown >= end && i < end;
    if (lies == liesIn(layer)) continue;
    if (lies)
      layer.Pieces.push_back(piece);
    else
      std::erase(layer.Pieces, piece);
    layer.PieceCountWhenLastUpdated = -1;  // as many as before may lie elsewhere
  }
}

// Runs for pieces of any kind; one that lies in no sheet changes nothing. Taking the piece out
// matters because DrawSandLayer follows these pointers.
void VisualCarpetSystem::HandlePieceDestroyed(Piece* piece) {
  OnHitPointsChanged(piece, 0);
}

void VisualCarpetSystem::Redraw() {
  for (SandLayer& layer : sandLayers_) {
    const auto count = static_cast<std::int32_t>(layer.Pieces.size());
    if (count != std::exchange(layer.PieceCountWhenLastUpdated, count)) DrawSandLayer(layer);
  }
}

void VisualCarpetSystem::DrawSandLayer(const SandLayer& layer) {
  std::vector<Point> points;
  for (const Piece* piece : layer.Pieces)
    if (const Cell* cell = piece->GetCell()) points.emplace_back(cell->coord.x, cell->coord.y);
  layer.TileMesh->Clear();
  if (!points.empty()) layer.TileMesh->Build(points);
}

}  // namespace DunmereGameBoard
