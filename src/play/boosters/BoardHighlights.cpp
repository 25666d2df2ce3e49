/*
 * Shows a mesh over chosen board cells on a layer of its own, and clears and hides it when the
 * game board changes.
 */
#include "play/boosters/BoardHighlights.h"

#include "engine/render/MeshRenderer.h"

namespace DunmereGameBoard {

TYPE(BoardHighlightSystem)

void BoardHighlightSystem::OnGameBoardChange(GameBoard&, VisualBoard&) {
  tileMesh->Clear();
  Hide();
}

void BoardHighlightSystem::frame() {
  // Set again each frame while shown, since the mesh would otherwise keep any other layer it was
  // given in the meantime.
  if (isActive_) tileMesh->object()->setLayer(preserveLayer_, true);
}

engine::Material* BoardHighlightSystem::Material() const {
  auto* renderer = tileMesh ? tileMesh->object()->get<engine::MeshRenderer>() : nullptr;
  return renderer ? renderer->material() : nullptr;
}

void BoardHighlightSystem::Show(const std::vector<Point>& points) {
  // Old cells go first, so each call replaces the previous selection.
  tileMesh->Clear();
  tileMesh->Build(points);
  tileMesh->object()->setActive(true);
  preserveLayer_ = engine::layerNumber("TutorialHighlights");
  tileMesh->object()->setLayer(preserveLayer_, true);
  isActive_ = true;
}

void BoardHighlightSystem::Hide() {
  if (tileMesh) tileMesh->object()->setActive(false);
  isActive_ = false;
}

}  // namespace DunmereGameBoard
