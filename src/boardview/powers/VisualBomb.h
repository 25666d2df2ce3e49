#pragma once

#include "board/powers/Bomb.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/core/VisualPiece.h"
#include "boardview/powers/PowerPieceBody.h"

namespace DunmereGameBoard {

class VisualBomb final : public PowerPieceBody {
 public:
  void fields(engine::Fields& f) override {
    bodyFields(f);
    f("endEffects", endEffects), f("hapticFeedbackType", hapticFeedbackType),
        f("comboAnimationName", comboAnimationName), f("secondsPerRow", secondsPerRow);
  }
  void OnInitialized() override;
  Step RunComboAnimation();
  void Explode(Vec3 at);
  std::vector<Asset<BoardEffect>> endEffects;
  HapticFeedbackType hapticFeedbackType = HapticFeedbackType::Heavy;
  std::string comboAnimationName;
  float secondsPerRow = 0;  // how much later a row of bombs made by a magic piece is seen to go off
};

// Lets a bomb that has left the board be seen until its turn to go off.
class LateExplosion final : public Component, public IVisualPieceDestructionHandler {
 public:
  void DoDestroy() override {}
  void frame() override;
  float delay = 0;
};

class VisualBombShake final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("shakeAmount", shakeAmount), f("shakeDuration", shakeDuration);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  float shakeAmount = 10, shakeDuration = 0.4f;
};

}  // namespace DunmereGameBoard
