/*
 * Flashes cells by lending out highlights from a pool. Events of the attack and matching systems
 * lead to StartHighlightAt, which takes a waiting highlight or restarts the one already on that
 * cell. frame() moves and advances the running ones and hands the finished ones back through Free.
 * Each highlight follows the board's movement while its fiber drives the alpha.
 */
#include "boardview/stage/VisualCellHighlightSystem.h"

#include <algorithm>

#include "board/kernel/AttackSystem.h"
#include "board/rules/MatchingSystem.h"
#include "boardview/core/VisualBoard.h"

namespace DunmereGameBoard {

TYPE(VisualCellHighlight)
TYPE(VisualCellHighlightSystem)

void VisualCellHighlight::StartAnimation(Coord coord, const VisualBoard& board) {
  AnimatingAt = coord;
  // The way travelled so far is taken off here and the present one added in each step. A flash
  // begun at 2 and drawn at 5 has thus moved by 3, just as the board has.
  start_ = Vec3{coord.ToVector2()} + board.PieceOffset() - board.TravelledWay();
  place()->setScale(1);
  place()->setPosition(start_ + board.TravelledWay());
  fiber_.Start(Flash());
}

void VisualCellHighlight::StepAnimation(const VisualBoard& board) {
  place()->setPosition(start_ + board.TravelledWay());
  fiber_.Step();
}

void VisualCellHighlight::Reset() {
  fiber_.Terminate();
  Show(0);
}

Step VisualCellHighlight::Flash() {
  // The share runs from 0 to 1 by elapsed time. With duration 0.2 and frames of 0.15 it shows 0
  // and 0.75, then leaves the loop.
  for (float t = 0; t <= duration; t += engine::environment().delta) {
    Show(t / duration);
    co_yield nullptr;
  }
  // Frames seldom land on the exact end, so the curve's last value is set explicitly.
  Show(1);
}

void VisualCellHighlightSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  // Only tops the pool up: highlights kept from an earlier board count towards the amount.
  while (static_cast<std::int32_t>(availableHighlights_.size()) < preSpawnAmount)
    availableHighlights_.emplace_back(Spawn());
  const Cells& cells = gameBoard.Cells;
  if (auto* attack = gameBoard.GetSystem<AttackSystem>())
    attacked_ = attack->CellAttacked.add(Ref<Component>(this), [this, &cells](const CellAttackInfo& info) {
      if (info.hitType == HitType::Power && cells.HasCell(info.at, OnlyEnabledCells))
        StartHighlightAt(info.at);
    });
  if (auto* matching = gameBoard.GetSystem<MatchingSystem>())
    merging_ =
        matching->MergingIntoPowerPiece.add(Ref<Component>(this), [this](const std::vector<Coord>& cluster) {
          for (Coord at : cluster) StartHighlightAt(at);
        });
}

void VisualCellHighlightSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  attacked_.remove();
  merging_.remove();
  // Backwards, since Free erases from the list being walked.
  for (std::size_t i = animatingHighlights_.size(); i-- > 0;) Free(i);
}

VisualCellHighlight* VisualCellHighlightSystem::Spawn() {
  VisualCellHighlight* made = engine::instantiate(highlight.get(), highlightParent.get());
  made->object()->setLayer(highlightParent->object()->layer(), true);
  made->object()->setActive(false);
  return made;
}

void VisualCellHighlightSystem::StartHighlightAt(Coord coord) {
  // A tide carries the last line out of the frame.
  const Rect frame = visualBoard_->GetBoardRectWithModifiers();
  // Both corners must lie in the frame, so a cell partly outside does not flash. The 0.49 leaves a
  // margin of 0.01 for a cell that ends exactly at the frame's edge.
  const Vec2 at = coord.ToVector2() + visualBoard_->PieceOffset().xy(), toCorner{0.49f, 0.49f};
  if (!frame.contains(at - toCorner) || !frame.contains(at + toCorner)) return;
  // A cell already flashing starts over instead of getting a second highlight on top.
  auto running = std::ranges::find_if(animatingHighlights_,
                                      [&](const auto& shown) { return shown->AnimatingAt == coord; });
  VisualCellHighlight* chosen = running == animatingHighlights_.end() ? nullptr : running->get();
  if (!chosen) {
    if (availableHighlights_.empty()) availableHighlights_.emplace_back(Spawn());
    chosen = availableHighlights_.front().get();
    availableHighlights_.erase(availableHighlights_.begin());
    animatingHighlights_.emplace_back(chosen);
    chosen->object()->setActive(true);
  }
  // Needed for a reused highlight, which may hold an unfinished flash: Free does not stop the
  // fiber. It has to come before StartAnimation, or it would end the new flash.
  chosen->Reset();
  chosen->StartAnimation(coord, *visualBoard_);
}

void VisualCellHighlightSystem::Free(std::size_t index) {
  // A copy of the reference, as the erase below removes the entry it came from.
  const Ref<VisualCellHighlight> over = animatingHighlights_[index];
  over->object()->setActive(false);
  animatingHighlights_.erase(animatingHighlights_.begin() + static_cast<std::ptrdiff_t>(index));
  availableHighlights_.push_back(over);
}

void VisualCellHighlightSystem::frame() {
  for (std::size_t i = animatingHighlights_.size(); i-- > 0;) {
    animatingHighlights_[i]->StepAnimation(*visualBoard_);
    if (!animatingHighlights_[i]->IsAnimating()) Free(i);
  }
}

}  // namespace DunmereGameBoard
