/*
 * Implements the sources of chance behind IRandom: a subtractive generator over a table, the
 * engine's shared source, and a hash of a counter and a seed. The two seeded ones repeat their
 * values only when the same calls come in the same order, so a draw added or left out shifts all
 * that follow. That is why their ranges use up a draw even when both bounds are equal. The
 * factories at the end let callers choose a source without knowing its class.
 */
#include "foundation/random/Random.h"

#include <cmath>
#include <cstdlib>
#include <limits>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"

namespace QuellarModules::Random {
namespace {

constexpr std::int32_t modulus = 2147483647;

// Wraps around where the plain difference of two table entries would overflow.
std::int32_t subtract(std::int32_t a, std::int32_t b) {
  // Unsigned, because overflow of signed numbers is undefined. For 3 and 5 the difference is -2,
  // which becomes 2147483645.
  auto d = static_cast<std::int32_t>(static_cast<std::uint32_t>(a) - static_cast<std::uint32_t>(b));
  return d < 0 ? d + modulus : d;
}

}  // namespace

SubtractiveGenerator::SubtractiveGenerator(std::int32_t seed) {
  // The lowest value has no positive counterpart in 32 bits, so std::abs can't take it. A seed and
  // its negative give the same sequence: 5 and -5 do.
  std::int32_t start = seed == std::numeric_limits<std::int32_t>::min() ? modulus : std::abs(seed);
  std::int32_t mj = 161803398 - start, mk = 1;
  table_[55] = mj;
  for (int i = 1; i < 55; ++i) {
    // 21 and 55 share no factor, so the steps 21, 42, 8 and so on fill each place from 1 to 54
    // once. Place 55 is set above, and place 0 stays unused.
    int at = 21 * i % 55;
    table_[at] = mk;
    mk = static_cast<std::int32_t>(static_cast<std::uint32_t>(mj) - static_cast<std::uint32_t>(mk));
    if (mk < 0) mk += modulus;
    mj = table_[at];
  }
  // Works in place, and the order matters: entry 1 is mixed with entry 32 as it was, while entry
  // 25 already meets the new entry 1.
  for (int round = 0; round < 4; ++round)
    for (int i = 1; i < 56; ++i) table_[i] = subtract(table_[i], table_[1 + (i + 30) % 55]);
}

std::int32_t SubtractiveGenerator::Next() {
  // Both indexes run from 1 to 55 and stay 21 places apart. The first draw takes entries 1 and 22.
  if (++next_ >= 56) next_ = 1;
  if (++nextPair_ >= 56) nextPair_ = 1;
  auto result = static_cast<std::int32_t>(static_cast<std::uint32_t>(table_[next_]) -
                                          static_cast<std::uint32_t>(table_[nextPair_]));
  // Sample multiplies by 1/modulus, so a result equal to modulus would give 1, which has to stay
  // out of reach.
  if (result == modulus) --result;
  if (result < 0) result += modulus;
  return table_[next_] = result;
}

std::int32_t SubtractiveGenerator::Range(std::int32_t minValue, std::int32_t maxValue) {
  if (minValue > maxValue) throw engine::ArgumentError("A range must not end before it begins");
  std::int64_t span = static_cast<std::int64_t>(maxValue) - minValue;
  // The product is cut to a whole number before the minimum is added, so negative ranges round the
  // same way: from -5 to 5, a sample of 0.26 gives 2.6, then 2, then -3.
  if (span <= modulus)
    return static_cast<std::int32_t>(static_cast<std::int64_t>(Sample() * static_cast<double>(span)) +
                                     minValue);
  // A span beyond 31 bits takes two draws, one for the size and one whose parity sets the sign.
  // The sum is then scaled to lie from 0 to just under 1; a `wide` of 0 lands near the middle.
  std::int32_t wide = Next();
  if (Next() % 2 == 0) wide = -wide;
  double sample = (wide + (modulus - 1.0)) / (2.0 * modulus - 1.0);
  return static_cast<std::int32_t>(static_cast<std::int64_t>(sample * static_cast<double>(span)) + minValue);
}

float SeededRandom::RangeFloat(float min, float max) {
  // Drawn before the bounds are compared, so the sequence moves on even when `min` is the answer.
  double draw = random_.Sample();
  return min < max ? static_cast<float>((max - min) * draw + min) : min;
}

float EngineRandom::GetNextFloat() {
  return engine::environment().random.value();
}
std::int32_t EngineRandom::Range(std::int32_t min, std::int32_t max) {
  return engine::environment().random.range(min, max);
}
float EngineRandom::RangeFloat(float min, float max) {
  return engine::environment().random.range(min, max);
}

std::uint32_t NoiseRNG::GetNextValue() {
  // The position goes up first, so the first value belongs to position 1.
  return NoiseRNGMath::Value(++position_, seed_);
}
float NoiseRNG::GetNextFloat() {
  return static_cast<float>(NoiseRNGMath::GetDoubleFromUint(GetNextValue()));
}
std::int32_t NoiseRNG::Range(std::int32_t min, std::int32_t max) {
  std::uint32_t value = GetNextValue();
  return min < max ? NoiseRNGMath::GetIntInRangeFromUint(value, min, max) : min;
}
float NoiseRNG::RangeFloat(float min, float max) {
  std::uint32_t value = GetNextValue();
  return min < max ? NoiseRNGMath::GetFloatInRangeFromUint(value, min, max) : min;
}

namespace NoiseRNGMath {

// Keeps no state and relies on unsigned wrap-around. A change to a constant or to the order of the
// steps changes what every seed gives.
std::uint32_t Value(std::uint32_t position, std::uint32_t seed) {
  std::uint32_t x = seed + position * 0xB529711Du;
  x ^= x >> 8;
  x += 0x5BC2D348u;
  x ^= x << 8;
  x *= 0x1B56C4F5u;
  return x ^ (x >> 8);
}

double GetDoubleFromUint(std::uint32_t value) {
  return value / 4294967295.0;
}

std::int32_t GetIntInRangeFromUint(std::uint32_t value, std::int32_t min, std::int32_t max) {
  // The fraction can reach 1, so rounding up and taking one off keeps `max` out: from 0 to 10, the
  // highest value gives 10, then 9, and 2.5 gives 2. A value of 0 would fall one below `min` and
  // is answered apart.
  double x = GetDoubleFromUint(value) * (static_cast<double>(max) - min) + min;
  return value == 0 ? min : static_cast<std::int32_t>(std::ceil(x) - 1);
}

float GetFloatInRangeFromUint(std::uint32_t value, float min, float max) {
  return (max - min) * static_cast<float>(GetDoubleFromUint(value)) + min;
}

}  // namespace NoiseRNGMath

std::unique_ptr<IRandom> NoiseRNGFactory::MakeRandom(std::int32_t seed) const {
  // The seed's bits are taken as unsigned, so here 5 and -5 are different seeds.
  return std::make_unique<NoiseRNG>(seed);
}
std::unique_ptr<IRandom> SeededRandomFactory::MakeRandom(std::int32_t seed) const {
  return std::make_unique<SeededRandom>(seed);
}
std::unique_ptr<IRandom> EngineRandomFactory::MakeRandom(std::int32_t seed) const {
  // Only the interface's default of 0 is accepted, so nobody relies on a seed that would have no
  // effect.
  if (seed != 0) throw engine::ArgumentError("EngineRandom does not support seeds");
  return std::make_unique<EngineRandom>();
}

}  // namespace QuellarModules::Random
