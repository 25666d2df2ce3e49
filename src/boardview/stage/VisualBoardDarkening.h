/*
 * Darkens the board behind chosen objects. Enabling and disabling both start a Fade in the same
 * fiber, which advances only through frame().
 */
#pragma once

#include "boardview/core/VisualSystem.h"
#include "engine/render/SpriteRenderer.h"

namespace DunmereGameBoard {

class VisualBoardDarkening final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("darknessSprite", darknessSprite), f("fadeDuration", fadeDuration), f("darknessAmount", darknessAmount);
  }
  void OnGameBoardChange(GameBoard&, VisualBoard&) override;
  void frame() override {
    if (!fadeFiber_.IsTerminated()) fadeFiber_.Step();
  }
  void EnableDarkness() { fadeFiber_.Start(Fade(darknessAmount)); }
  void DisableDarkness() { fadeFiber_.Start(Fade(0)); }
  void PlaceGameObjectInFront(Object* object);
  Ref<engine::SpriteRenderer> darknessSprite;
  // The duration is that of a full fade either way; the amount is the alpha reached, from 0 to 1.
  float fadeDuration = 0.2f, darknessAmount = 0.7f;

 private:
  Step Fade(float to);
  Fiber fadeFiber_;
};

}  // namespace DunmereGameBoard
