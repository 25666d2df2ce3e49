/*
 * Lays a dark mesh over the cells outside the active region and moves the camera along when that
 * region changes. A change rebuilds the mask first, then starts two fibers, one fading the shade
 * in and one panning the view; frame() advances both. During a reveal the mask is hidden and a
 * running pan is stopped, so that the reveal alone moves the view.
 */
#include "boardview/stage/VisualLevelRegionSystem.h"

#include <algorithm>

#include "board/areas/LevelRegions.h"
#include "boardview/core/Feedback.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/shapes/TileMesh.h"
#include "boardview/stage/VisualBoardCamera.h"
#include "boardview/stage/VisualBoardRevealSystem.h"
#include "engine/render/MeshRenderer.h"
#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

TYPE(VisualLevelRegionSystem)

void VisualLevelRegionSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  gameBoard_ = &gameBoard;
  visualBoard_ = &visualBoard;
  levelRegionSystem_ = gameBoard.GetSystem<LevelRegionSystem>();
  visualBoardCamera_ = object()->get<VisualBoardCamera>();
  if (levelRegionSystem_)
    regionChanged_ = levelRegionSystem_->ActiveRegionChanged.add(
        Ref<Component>(this), [this](const LevelRegion&) { OnActiveRegionChanged(); });
  RebuildMask();
  if (auto* reveal = object()->get<VisualBoardRevealSystem>()) {
    revealStarts_ = reveal->OnRevealStart.add(Ref<Component>(this), [this] {
      SetVisible(false);
      cameraFiber_.Terminate();
    });
    revealCompletes_ = reveal->OnRevealComplete.add(Ref<Component>(this), [this] { SetVisible(true); });
  }
  const bool hasRooms = levelRegionSystem_ && levelRegionSystem_->NumRegions() > 1;
  // Several rooms get masks of 0.16 of the view's width at either side; otherwise zero takes away
  // those of an earlier board.
  if (visualBoardCamera_) visualBoardCamera_->SetSafeArea({hasRooms ? 0.16f : 0, 0});
}

void VisualLevelRegionSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  regionChanged_.remove();
  cameraFiber_.Terminate();
  // OnBoardRealigned returns early from now on, as there is no active region to be found.
  levelRegionSystem_ = nullptr;
  tileMesh->Clear();
}

void VisualLevelRegionSystem::SetVisible(bool visible) {
  tileMesh->object()->setActive(visible);
}

void VisualLevelRegionSystem::RebuildMask() {
  const LevelRegion* active = levelRegionSystem_ ? levelRegionSystem_->ActiveRegion() : nullptr;
  if (!active) return tileMesh->Clear();
  const auto& regions = levelRegionSystem_->IterateRegions();
  std::vector<Point> dark;
  gameBoard_->Cells.Iterate(AllCells, [&](const Cell* cell) {
    // A cell is bright if it lies in the active region or in one that does not darken when
    // inactive. One bright region is enough where several overlap, and a cell in no region at all
    // is dark.
    const bool isBright = std::ranges::any_of(regions, [&](const LevelRegion& region) {
      return region.Contains(cell->coord) && (&region == active || !region.DarkenWhenInactive);
    });
    if (!isBright) dark.emplace_back(cell->coord.x, cell->coord.y);
  });
  if (dark.empty()) return tileMesh->Clear();
  tileMesh->Build(dark, nullptr, false);
}

void VisualLevelRegionSystem::OnActiveRegionChanged() {
  // Comes before the fade, so the shade that fades in already has the new room's shape.
  RebuildMask();
  const LevelRegion* active = levelRegionSystem_->ActiveRegion();
  // Compares addresses, so returning to the first region plays no sound and starts no fade.
  if (active != &levelRegionSystem_->IterateRegions().front()) {
    visualBoard_->SoundPlayer().Play(openSound.get());
    shadeFiber_.Start(FallDark());
  }
  if (active && visualBoardCamera_)
    cameraFiber_.Start(visualBoardCamera_->PanViewToPoint(active->GetRegionCentre(), 1));
}

// The new room lies in the light at once, the one before it dims while the view moves on.
Step VisualLevelRegionSystem::FallDark() {
  constexpr float duration = 0.6f;
  const Ref<engine::MeshRenderer> shade = tileMesh->object()->get<engine::MeshRenderer>();
  if (!shade) return {};
  // Read only once, as a later change may come in mid-fade. With an authored alpha of 0.6 a second
  // read halfway would find 0.3 and make that the new full darkness.
  if (!darkness_) darkness_ = shade->color.a;
  return FiberAnimation::Animate(duration, [shade, dark = *darkness_](float t) {
    if (shade) shade->color.a = dark * t;
  });
}

// The board was fitted with its present room in the middle; the view may have been at another one. A pan
// finds its way by itself.
void VisualLevelRegionSystem::OnBoardRealigned() {
  const LevelRegion* active = levelRegionSystem_ ? levelRegionSystem_->ActiveRegion() : nullptr;
  // A running pan measures its way anew in each step, so it copes with the new alignment and must
  // not be cut short by a jump.
  if (!active || !visualBoardCamera_ || !cameraFiber_.IsTerminated()) return;
  auto* reveal = object()->get<VisualBoardRevealSystem>();
  // Before the first reveal the view belongs on the last region, where the reveal sets out from.
  const bool begins = reveal && !reveal->HasAlreadyRevealedBoardOnce();
  visualBoardCamera_->CentreViewOnPoint(
      (begins ? levelRegionSystem_->LastRegion() : active)->GetRegionCentre());
}

}  // namespace DunmereGameBoard
