/*
 * Measures waits in fixed steps of the environment and draws floats below 1 from a seeded
 * generator.
 */
#include "board/kernel/BoardTime.h"

#include "engine/core/Environment.h"

namespace BoardEngine {

namespace BoardTime {

float DeltaTime() {
  return engine::environment().fixedStep;
}

Step Wait(float seconds) {
  // One second at a step of 0.25 yields 4 times; zero or less finishes without yielding.
  for (float elapsed = 0; elapsed < seconds; elapsed += DeltaTime()) co_yield nullptr;
}

Step DoUntilSeconds(float seconds, std::function<void(float)> callback) {
  for (float elapsed = 0; elapsed < seconds; elapsed += DeltaTime()) {
    callback(elapsed / seconds);
    co_yield nullptr;
  }
}

}  // namespace BoardTime

// Rounded to a float the highest samples would be exactly 1.
float SeededRandom::GetNextFloat() {
  auto sample = static_cast<float>(random_.Sample());
  return sample < 1 ? sample : 0x1.fffffep-1f;
}

float SeededRandom::RangeFloat(float minValue, float maxValue) {
  // Returning before the draw leaves the generator's sequence where it was.
  if (minValue >= maxValue) return minValue;
  return minValue + (maxValue - minValue) * GetNextFloat();
}

}  // namespace BoardEngine
