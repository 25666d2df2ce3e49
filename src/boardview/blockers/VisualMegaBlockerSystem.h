#pragma once

#include "boardview/core/VisualSystem.h"

namespace DunmereGameBoard {

// Tells the crates how many of their items are gone.
class VisualMegaBlockerSystem final : public VisualSystem {
 public:
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override { collected_.remove(); }

 private:
  engine::ScopedToken collected_;
};

}  // namespace DunmereGameBoard
