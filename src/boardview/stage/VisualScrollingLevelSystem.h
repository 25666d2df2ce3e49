#pragma once

#include "boardview/core/VisualSystem.h"

namespace DunmereGameBoard {

class ScrollingBoardSystem;
struct ScrollingBoardGoalArea;

// Lets everything on a scrolling board glide between two of its steps, and draws where it is won and lost.
class VisualScrollingLevelSystem final : public VisualSystem,
                                         public IVisualPositionOffsetSystem,
                                         public IBoardRectModifier {
 public:
  void fields(engine::Fields& f) override { f("winZone", winZone), f("failZone", failZone); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override;
  Vec3 NormalPieceOffset() const override;
  Vec3 CameraLookupOffset() const override { return NormalPieceOffset(); }
  Vec3 TravelledWay() const override;
  // The line in which new pieces wait takes no room.
  void ModifyBoardRect(GameBoard& gameBoard, VisualBoard& visualBoard, Rect& rect) override;

  Asset<Object> winZone, failZone;

 private:
  void ShowZone(const Asset<Object>& zone, const ScrollingBoardGoalArea& area, const VisualBoard& board);
  const ScrollingBoardSystem* scrollingBoardSystem_ = nullptr;
  std::vector<Ref<Object>> zones_;
};

}  // namespace DunmereGameBoard
