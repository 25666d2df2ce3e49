/*
 * Holds the spring's settings and its fiber, which moves on only when UpdateVisuals() is called,
 * one step for each call.
 */
#pragma once

#include "boardview/core/VisualComponent.h"

namespace DunmereGameBoard {

// Swings for a while after a hit.
class VisualWiggleWhenHit final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("rotationPivot", rotationPivot), f("TIGHTNESS", TIGHTNESS), f("DAMP", DAMP), f("hitAngle", hitAngle);
  }
  void OnInitialized() override;
  void UpdateVisuals() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  Ref<Place> rotationPivot;
  float TIGHTNESS = 1, DAMP = 0.5f, hitAngle = 10;

 private:
  Step Wiggle();
  Fiber fiber_;
};

}  // namespace DunmereGameBoard
