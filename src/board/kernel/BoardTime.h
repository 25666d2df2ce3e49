#pragma once

#include <functional>

#include "foundation/fibers/Step.h"
#include "foundation/random/Random.h"

namespace BoardEngine {

// The board's clock counts fixed steps, never real time.
namespace BoardTime {
float DeltaTime();
Step Wait(float seconds);
// Calls back on every board step with the progress: from 0, never 1.
Step DoUntilSeconds(float seconds, std::function<void(float)> callback);
}  // namespace BoardTime

// The board's source of chance: the same seed gives the same level again.
class SeededRandom final : public QuellarModules::Random::IRandom {
 public:
  explicit SeededRandom(std::int32_t seed) : random_(seed) {}
  void Seed(std::int32_t seed) { random_ = QuellarModules::Random::SubtractiveGenerator(seed); }
  float GetNextFloat() override;
  std::int32_t Range(std::int32_t minValue, std::int32_t maxValue) override {
    return random_.Range(minValue, maxValue);
  }
  float RangeFloat(float minValue, float maxValue) override;  // draws nothing for an empty range

 private:
  QuellarModules::Random::SubtractiveGenerator random_;
};

}  // namespace BoardEngine
