/*
 * Turns the state of a scrolling board into offsets for drawing, zones for winning and failing,
 * and the rectangle the view is fitted to. The system is looked up when a board comes and
 * forgotten when it leaves; in between the offsets are read from it afresh at each call, and
 * without it they are zero.
 */
#include "boardview/stage/VisualScrollingLevelSystem.h"

#include "board/areas/ScrollingBoard.h"
#include "boardview/core/VisualBoard.h"

namespace DunmereGameBoard {

TYPE(VisualScrollingLevelSystem)

void VisualScrollingLevelSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  scrollingBoardSystem_ = gameBoard.GetSystem<ScrollingBoardSystem>();
  setEnabled(scrollingBoardSystem_ != nullptr);
  if (!scrollingBoardSystem_) return;
  // The fail zone is shown on any scrolling board, the win zone only where clearing can win.
  if (scrollingBoardSystem_->CanWinByClearing())
    ShowZone(winZone, scrollingBoardSystem_->WinZone(), visualBoard);
  ShowZone(failZone, scrollingBoardSystem_->FailZone(), visualBoard);
}

void VisualScrollingLevelSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  scrollingBoardSystem_ = nullptr;
  for (const auto& zone : std::exchange(zones_, {}))
    if (zone) engine::destroy(zone.get());
}

void VisualScrollingLevelSystem::ShowZone(const Asset<Object>& zone, const ScrollingBoardGoalArea& area,
                                          const VisualBoard& board) {
  if (!zone) return;
  Object* made = engine::instantiate(zone.get(), board.BoardRoot());
  made->setLayer(object()->layer(), true);
  made->place()->setScale({area.Size(), 0});
  made->place()->setPosition({area.Centre(), 9.5f});
  zones_.emplace_back(made);
}

Vec3 VisualScrollingLevelSystem::NormalPieceOffset() const {
  return scrollingBoardSystem_ ? Vec3{scrollingBoardSystem_->VisualOffset()} : Vec3{};
}

void VisualScrollingLevelSystem::ModifyBoardRect(GameBoard& gameBoard, VisualBoard&, Rect& rect) {
  // Asks the board passed in, not the member, so the result doesn't depend on OnGameBoardChange
  // having run.
  const auto* scrolling = gameBoard.GetSystem<ScrollingBoardSystem>();
  if (!scrolling || scrolling->OriginalBoardSize() == Coord::Zero) return;
  // The corner lies half a size from the centre: size 9 by 9 around (4, 4) gives (-0.5, -0.5).
  const Vec2 size = scrolling->OriginalBoardSize().ToVector2(),
             corner = scrolling->ScrollAreaCentre().xy() - size / 2;
  rect = {corner.x, corner.y, size.x, size.y};
}

Vec3 VisualScrollingLevelSystem::TravelledWay() const {
  if (!scrollingBoardSystem_) return {};
  // Cells already carried plus the present offset between steps.
  return Vec3{scrollingBoardSystem_->CarriedSoFar().ToVector2()} + NormalPieceOffset();
}

}  // namespace DunmereGameBoard
