/*
 * Describes how a bomb is shown: a body with end effects, a haptic type and a combo animation
 * name, plus a system that holds the strength and length of a shake. Both give their settings to
 * engine::Fields by name, the bomb after those of its body.
 */
#pragma once

#include "board/powers/Bomb.h"
#include "board/view/effects/BoardEffect.h"
#include "board/view/effects/PowerPieceBody.h"

namespace DunmereGameBoard {

class VisualBomb final : public PowerPieceBody {
 public:
  void fields(engine::Fields& f) override {
    bodyFields(f), f("endEffects", endEffects), f("hapticFeedbackType", hapticFeedbackType),
        f("comboAnimationName", comboAnimationName);
  }
  void OnInitialized() override;
  Step RunComboAnimation();
  std::vector<Asset<BoardEffect>> endEffects;
  HapticFeedbackType hapticFeedbackType = HapticFeedbackType::Heavy;
  std::string comboAnimationName;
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
