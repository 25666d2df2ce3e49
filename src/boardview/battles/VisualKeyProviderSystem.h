#pragma once

#include "boardview/core/VisualBoard.h"

namespace DunmereGameBoard {

// Lets the keys of a dying piece fly to the padlock. They arrive when the rules
// hand them over.
class VisualKeyProviderSystem final : public VisualSystem {
 public:
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override { started_.remove(); }

 private:
  void OnStartedProvidingKeys(const Piece* from, const Piece* to, float delay);
  static Step AnimateKeyToPadlock(Ref<Object> keyVisuals, Vec3 from, Vec3 to, float duration);
  VisualBoard* visualBoard_ = nullptr;
  engine::ScopedToken started_;
};

}  // namespace DunmereGameBoard
