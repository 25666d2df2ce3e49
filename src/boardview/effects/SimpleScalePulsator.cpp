/*
 * Swings an object's scale along a sine wave between BeginPulsator and StopPulsate, which restores
 * the size it had before.
 */
#include "boardview/effects/SimpleScalePulsator.h"

#include <cmath>
#include <utility>

#include "engine/core/Environment.h"
#include "engine/math/Math.h"

namespace DunmereGameBoard {

TYPE(SimpleScalePulsator)

void SimpleScalePulsator::BeginPulsator(float pulsesPerSecond, float amplitude) {
  // Restarting in mid-pulse keeps the first size; taking the current one would make the object
  // drift.
  if (!pulsate_) originalScale_ = place()->scale();
  // A random start keeps several objects from pulsing in step.
  elapsed_ = engine::environment().random.value();
  speed_ = pulsesPerSecond;
  scaleMultiplier_ = amplitude;
  pulsate_ = true;
}
void SimpleScalePulsator::StopPulsate() {
  if (std::exchange(pulsate_, false)) place()->setScale(originalScale_);
}
void SimpleScalePulsator::frame() {
  if (!pulsate_) return;
  // An amplitude of 0.1 swings between 0.9 and 1.1 times the original size.
  place()->setScale(originalScale_ * (1 + std::sin(elapsed_ * speed_ * 2 * engine::pi) * scaleMultiplier_));
  elapsed_ += engine::environment().delta;
}

}  // namespace DunmereGameBoard
