#pragma once

#include "boardview/core/VisualSystem.h"
#include "engine/core/Environment.h"
#include "engine/render/SpriteRenderer.h"

namespace DunmereGameBoard {

// Now and then one of the coloured pieces closes its eyes for a moment.
class VisualBlinkSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("interval", interval), f("duration", duration); }
  void OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) override { visualBoard_ = &visualBoard; }
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override { OpenEyes(); }
  void frame() override;
  Vec2 interval{0.3f, 1.2f};  // seconds from one blink to the next, of the whole board
  float duration = 0.13f;

 private:
  void CloseSomebodysEyes();
  void OpenEyes();
  Ref<VisualBoard> visualBoard_;
  Ref<engine::SpriteRenderer> blinking_;
  Asset<engine::Sprite> open_;
  float wait_ = 1;
  engine::Random random_;  // of its own: what is seen never changes what others draw
};

}  // namespace DunmereGameBoard
