/*
 * Lays covers over the locked areas of a board and opens them as their goals are met. The system
 * makes one cover for each area when a board arrives, destroys those left when it goes, and widens
 * the board's rectangle to make room for them. Each cover shows its goal from its first frames on,
 * lets collected pieces fly into the slot and follows the area's unlock animation until it removes
 * itself. The covers keep plain pointers to area and goal, which must therefore outlive them.
 */
#include "play/stages/VisualUnlockableArea.h"

#include <algorithm>

#include "board/areas/UnlockableAreas.h"
#include "board/rules/Clusters.h"
#include "boardview/core/Feedback.h"

namespace DunmereGameBoard {

TYPE(VisualUnlockableArea)
TYPE(VisualUnlockableAreaSystem)

void VisualUnlockableAreaSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  auto* goals = object()->get<VisualCollectGoalsSystem>();
  auto* locked = gameBoard.GetSystem<UnlockableAreasSystem>();
  // Both are needed: without locked areas there is nothing to cover, and without the goals system
  // a cover could not show its goal.
  if (!locked || !goals) return;
  for (UnlockableArea* area : locked->IterateAreas()) {
    auto* shown = engine::instantiate(visualUnlockableArea.get(), visualBoard.BoardRoot());
    shown->place()->setScale(1);
    shown->object()->setLayer(object()->layer(), true);
    shown->Initialize(*area, *goals, visualBoard);
    areas_.emplace_back(shown);
  }
}

void VisualUnlockableAreaSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  // The list is emptied before anything is destroyed. A cover whose area was unlocked has
  // destroyed itself already, hence the check.
  for (const auto& area : std::exchange(areas_, {}))
    if (area) engine::destroyNow(area->object());
}

void VisualUnlockableAreaSystem::ModifyBoardRect(GameBoard& gameBoard, VisualBoard&, Rect& rect) {
  auto* locked = gameBoard.GetSystem<UnlockableAreasSystem>();
  if (!locked) return;
  for (const UnlockableArea* area : locked->IterateAreas()) {
    // Coordinates name the middles of cells, so the edge lies half a cell further out. An area
    // with left 3, bottom -2 and size 4 by 2 reaches from (2.5, -2.5) to (6.5, -0.5). A rectangle
    // from (-0.5, -0.5) to (8.5, 8.5) then grows downwards to 9 by 11.
    const Vec2 low{static_cast<float>(area->Left()) - 0.5f, static_cast<float>(area->Bottom()) - 0.5f},
        high = low + area->Size().xy(), min{std::min(rect.x, low.x), std::min(rect.y, low.y)},
        max{std::max(rect.max().x, high.x), std::max(rect.max().y, high.y)};
    // Written back for each area, so that the next one extends the result. The rectangle never
    // shrinks.
    rect = {min.x, min.y, max.x - min.x, max.y - min.y};
  }
}

void VisualUnlockableArea::Initialize(UnlockableArea& area,
                                      VisualCollectGoalsSystem& visualCollectGoalsSystem,
                                      VisualBoard& visualBoard) {
  area_ = &area;
  visualCollectGoalsSystem_ = &visualCollectGoalsSystem;
  visualBoard_ = &visualBoard;
  const Vec3 top = area.TopCenter(), size = area.Size();
  place()->setPosition({top.x, top.y + 0.5f, -2});
  scalePivot->setScale({size.x, size.y, 1});
  goalPivot->setPosition({0, static_cast<float>(area.Bottom() - area.Top()) * 0.5f, -0.5f});
  for (const auto& surface : surfaces) {
    Vec2& drawn = surface->drawnSize;
    // Only a side without an authored size takes that of the area.
    drawn = {drawn.x > 0 ? drawn.x : size.x, drawn.y > 0 ? drawn.y : size.y};
    // Cancels the scale of the pivot above: for an area of 4 by 2 it is 1/4 by 1/2, so the picture
    // is drawn at its true size. When the pivot shrinks later, the picture still shrinks with it.
    surface->place()->setScale({1 / size.x, 1 / size.y, 1});
  }
}

void VisualUnlockableArea::ShowGoal(IGoalData& goal) {
  // Set before anything can fail, so that a missing picture is logged once and not in each frame.
  goal_ = &goal;
  VisualGoalPiece* picture = visualCollectGoalsSystem_->CreateGoalPiece(goal.PieceId());
  if (!picture) return engine::logError("No goal piece was set up for piece id: " + goal.PieceId());
  picture->Initialize(goal.Colors());
  goalSlot->Initialize(&goal, picture);
  collected_ = goal.PieceCollected.add(Ref<Component>(this), [this](Piece* piece) { PieceCollected(piece); });
  added_ = goal.PieceAdded.add(Ref<Component>(this), [this](Piece*) { goalSlot->UpdateGoalAmount(-1); });
}

// Spreads out pieces that leave in the same frame. With 0.1 per piece, three of one cluster start
// after 0, 0.1 and 0.2 seconds, while another cluster starts again at 0. Pieces that cannot be
// matched share one counter.
float VisualUnlockableArea::NextDelay(const Piece& piece) {
  std::int32_t before = 0;
  if (auto* matchable = piece.States.GetState<MatchableState>()) {
    auto known = std::ranges::find(clusterIdCounter_, matchable->clusterId,
                                   &std::pair<std::int32_t, std::int32_t>::first);
    // Inserting may move the vector's storage, so the iterator is taken anew from the result.
    if (known == clusterIdCounter_.end()) known = clusterIdCounter_.insert(known, {matchable->clusterId, 0});
    before = known->second++;
  } else {
    before = ++nonMatchableGoalsThisFrame_;
  }
  return static_cast<float>(before) * visualCollectGoalsSystem_->delayPerClusterPiece;
}

void VisualUnlockableArea::PieceCollected(const Piece* piece) {
  VisualPiece* visual = visualBoard_->GetVisualPiece(piece);
  VisualAnimatingGoalPiece* flying =
      visual ? visualCollectGoalsSystem_->AcquireAnimatingGoalPiece(piece->Definition().id) : nullptr;
  // With nothing to fly, the slot is updated at once, so that the piece is not lost from the
  // count.
  if (!flying) return goalSlot->UpdateGoalAmount(1);
  flying->Initialize(ColorableState::TryGetColour(piece));
  flying->place()->setParent(goalCanvas.get());
  flying->place()->setScale(flyingPieceScale);
  flying->object()->setLayer(object()->layer(), true);
  // In front of the cover, like the slot to which it goes.
  Vec3 from = visual->place()->worldPosition();
  from.z = goalCanvas->worldPosition().z;
  flying->place()->setWorldPosition(from);
  fiberRunner_.Run(Fly(flying, from, NextDelay(*piece), goal_));
}

// The flying piece is held by a Ref because it may be destroyed on the way. The slot is updated
// even then.
Step VisualUnlockableArea::Fly(Ref<VisualAnimatingGoalPiece> flying, Vec3 from, float delay,
                               IGoalData* goal) {
  const Vec3 to{goalSlot->place()->worldPosition().xy(), from.z};
  co_yield flying->Animate(from, to, goalSlot->GetVisualPivotSize().xy(), delay, {goal, flying.get()},
                           [](const VisualGoalInfo&) {});
  if (flying) {
    // Taken off this cover's canvas before its release, or it would stay attached to a cover that
    // is about to vanish.
    flying->place()->setParent(visualCollectGoalsSystem_->place());
    visualCollectGoalsSystem_->ReleaseGoalPiece(flying.get());
  }
  goalSlot->UpdateGoalAmount(1);
}

void VisualUnlockableArea::frame() {
  if (!area_) return;
  if (auto* canvas = object()->getBelow<engine::Canvas>()) {
    if (canvas->mode() != engine::Canvas::Mode::World) canvas->setMode(engine::Canvas::Mode::World);
    canvas->ownOrder = true;
    canvas->order = 0;
  }
  if (!goal_ && area_->Goal()) ShowGoal(*area_->Goal());
  fiberRunner_.Step();
  if (area_->UnlockAnimation > 0) {
    // The active pivot serves as the mark that opening has just begun: it is switched off right
    // after, so the sound plays once.
    if (goalPivot->object()->active()) visualBoard_->SoundPlayer().Play(openSound.get());
    goalPivot->object()->setActive(false);
    const Vec3 size = area_->Size();
    // With a height of 4 and the animation at 0.25, a height of 3 remains.
    scalePivot->setScale({size.x, size.y * (1 - area_->UnlockAnimation), 1});
  }
  if (area_->IsUnlocked()) engine::destroy(object());
}

void VisualUnlockableArea::late() {
  // The delays count only pieces of one frame; without this, those of later frames would wait
  // longer and longer.
  clusterIdCounter_.clear();
  nonMatchableGoalsThisFrame_ = 0;
}

}  // namespace DunmereGameBoard
