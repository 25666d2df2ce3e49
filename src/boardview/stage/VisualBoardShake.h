/*
 * Moves a pivot to make the board shake, one shake at a time. The fiber itself serves as the lock,
 * and frame() advances it.
 */
#pragma once

#include "boardview/core/VisualSystem.h"

namespace DunmereGameBoard {

class VisualBoardShake final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("pivot", pivot), f("curve", curve), f("tremor", tremor),
        f("minDelayBetweenShakes", minDelayBetweenShakes);
  }
  void OnGameBoardChange(GameBoard&, VisualBoard&) override {}
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  // Dropped while another goes on, or has just ended.
  void Shake(float amount, float duration) {
    // Run ends with the wait for minDelayBetweenShakes, so the fiber is still busy during that
    // pause too.
    if (fiber_.IsTerminated()) fiber_.Start(Run(amount, duration));
  }
  Ref<Place> pivot;
  Curve curve;
  float tremor = 30, minDelayBetweenShakes = 0;

 private:
  Step Run(float amount, float duration);
  Fiber fiber_;
};

}  // namespace DunmereGameBoard
