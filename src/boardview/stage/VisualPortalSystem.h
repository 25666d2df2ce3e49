/*
 * Holds what one board needs for its portals: the visual board to spawn effects on, the marks
 * made, and the subscription that leads to OnPortalUsed.
 */
#pragma once

#include "boardview/core/VisualSystem.h"

namespace DunmereGameBoard {

class BoardEffect;

// Marks the portals of a board and shows each passage.
class VisualPortalSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("sourcePortal", sourcePortal), f("destinationPortal", destinationPortal),
        f("portalEntryEffect", PortalEntryEffect), f("portalExitEffect", PortalExitEffect);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override;

  Asset<Object> sourcePortal, destinationPortal;  // none: no mark
  Asset<BoardEffect> PortalEntryEffect, PortalExitEffect;

 private:
  void OnPortalUsed(Coord at, bool isExit);
  // Set before the subscription is made, because OnPortalUsed uses it without a check.
  VisualBoard* visualBoard_ = nullptr;
  std::vector<Ref<Object>> marks_;
  engine::ScopedToken used_;
};

}  // namespace DunmereGameBoard
