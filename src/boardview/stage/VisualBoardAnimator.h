/*
 * Offers sliding the board out and in as steps for a fiber to wait on, with the places and the
 * curve set through fields.
 */
#pragma once

#include "boardview/core/VisualSystem.h"

namespace DunmereGameBoard {

class IVisualBoardAnimator {
 public:
  virtual Step AnimateBoardOut() = 0;
  virtual Step AnimateBoardIn() = 0;

 protected:
  ~IVisualBoardAnimator() = default;
};

// Slides the board out and in between two stages.
class VisualBoardAnimator final : public Component, public IVisualBoardAnimator {
 public:
  void fields(engine::Fields& f) override {
    f("boardRoot", boardRoot), f("fadeOutPosition", fadeOutPosition), f("fadeInPosition", fadeInPosition);
    f("neutralPosition", neutralPosition), f("moveCurve", moveCurve);
  }
  Step AnimateBoardOut() override;
  Step AnimateBoardIn() override;
  // Out ends at fadeOutPosition; in runs from fadeInPosition to neutralPosition. Only their x is
  // used.
  Ref<Place> boardRoot, fadeOutPosition, fadeInPosition, neutralPosition;
  Curve moveCurve;
};

}  // namespace DunmereGameBoard
