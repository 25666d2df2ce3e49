#pragma once

#include "engine/math/Curve.h"
#include "engine/types/Types.h"

namespace engine {

// A value drawn anew for each particle. Written as a number or [least, most].
struct Range {
  float min = 0, max = 0;
  Range() = default;
  Range(float both) : min(both), max(both) {}
  Range(float min, float max) : min(min), max(max) {}
  float at(float share) const { return min + (max - min) * share; }
  friend bool operator==(const Range&, const Range&) = default;
};
Value toValue(const Range& range);
bool fromValue(const Value& from, Range& to);

// A value over a particle's life, in one of four modes, each with a factor. Written as a number, [least,
// most], a curve, two curves, or {"value": any of these, "factor": 2}.
struct ParticleValue {
  enum class Mode : std::int8_t { Constant, TwoConstants, Curve, TwoCurves };
  Mode mode = Mode::Constant;
  Range constants;  // both the same for one
  Curve curves[2];
  float factor = 1;

  ParticleValue() = default;
  ParticleValue(float constant) : constants(constant) {}
  // `draw`: the particle's own share, from 0 to 1, between the two.
  float evaluate(float life, float draw) const;
  bool isZero() const { return factor == 0 || (mode <= Mode::TwoConstants && constants == Range(0)); }
  friend bool operator==(const ParticleValue&, const ParticleValue&) = default;
};
Value toValue(const ParticleValue& value);
bool fromValue(const Value& from, ParticleValue& to);

}  // namespace engine
