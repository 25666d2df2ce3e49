#pragma once

#include "engine/scene/Object.h"

namespace DunmereGameBoard {

// Lets an object grow and shrink around its size.
class SimpleScalePulsator final : public engine::Component {
 public:
  void BeginPulsator(float pulsesPerSecond, float amplitude);
  void StopPulsate();
  void frame() override;

 private:
  engine::Vec3 originalScale_;
  bool pulsate_ = false;
  float elapsed_ = 0, speed_ = 0, scaleMultiplier_ = 0;
};

}  // namespace DunmereGameBoard
