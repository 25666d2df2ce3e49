#pragma once

#include <array>
#include <memory>

#include "foundation/random/IRandom.h"

namespace QuellarModules::Random {

// A subtractive generator: the same sequence on every machine for the same seed.
class SubtractiveGenerator {
 public:
  explicit SubtractiveGenerator(std::int32_t seed);
  std::int32_t Next();
  double Sample() { return Next() * (1.0 / 2147483647); }
  std::int32_t Range(std::int32_t minValue,
                     std::int32_t maxValue);  // throws when they are the wrong way round

 private:
  std::array<std::int32_t, 56> table_{};
  int next_ = 0, nextPair_ = 21;
};

class SeededRandom final : public IRandom {
 public:
  explicit SeededRandom(std::int32_t seed) : random_(seed) {}
  float GetNextFloat() override { return static_cast<float>(random_.Sample()); }
  std::int32_t Range(std::int32_t min, std::int32_t max) override { return random_.Range(min, max); }
  float RangeFloat(float min, float max) override;

 private:
  SubtractiveGenerator random_;
};

// Draws from the engine's shared source.
class EngineRandom final : public IRandom {
 public:
  float GetNextFloat() override;
  std::int32_t Range(std::int32_t min, std::int32_t max) override;
  float RangeFloat(float min, float max) override;
};

// Values are a hash of position and seed, so any position can be computed directly.
class NoiseRNG final : public IRandom {
 public:
  explicit NoiseRNG(std::int32_t seed = 0) : seed_(static_cast<std::uint32_t>(seed)) {}
  std::uint32_t GetNextValue();
  float GetNextFloat() override;
  std::int32_t Range(std::int32_t minInclusive, std::int32_t maxExclusive) override;
  float RangeFloat(float minInclusive, float maxInclusive) override;

 private:
  std::uint32_t seed_, position_ = 0;
};

namespace NoiseRNGMath {
std::uint32_t Value(std::uint32_t position, std::uint32_t seed);
double GetDoubleFromUint(std::uint32_t value);  // 0 to 1, both reached
std::int32_t GetIntInRangeFromUint(std::uint32_t value, std::int32_t min, std::int32_t max);
float GetFloatInRangeFromUint(std::uint32_t value, float min, float max);
}  // namespace NoiseRNGMath

class IRandomFactory {
 public:
  virtual ~IRandomFactory() = default;
  virtual std::unique_ptr<IRandom> MakeRandom(std::int32_t seed = 0) const = 0;
};
struct NoiseRNGFactory final : IRandomFactory {
  std::unique_ptr<IRandom> MakeRandom(std::int32_t seed) const override;
};
struct SeededRandomFactory final : IRandomFactory {
  std::unique_ptr<IRandom> MakeRandom(std::int32_t seed) const override;
};
struct EngineRandomFactory final : IRandomFactory {
  std::unique_ptr<IRandom> MakeRandom(std::int32_t seed) const override;  // has no seeds of its own
};

}  // namespace QuellarModules::Random
