#pragma once

#include "engine/core/Environment.h"

namespace engine {

// A length of time in the 100 ns ticks of DateTime; negative ones point backwards.
struct TimeSpan {
  std::int64_t ticks = 0;

  static constexpr std::int64_t ticksPerSecond = 10'000'000;
  static constexpr TimeSpan fromSeconds(double seconds) {
    return {static_cast<std::int64_t>(seconds * ticksPerSecond)};
  }
  constexpr double totalSeconds() const { return static_cast<double>(ticks) / ticksPerSecond; }
  constexpr std::int64_t wholeSeconds() const { return ticks / ticksPerSecond; }  // cut toward zero

  // Its parts, as a clock would show them.
  constexpr std::int64_t days() const { return wholeSeconds() / 86400; }
  constexpr std::int64_t hours() const { return wholeSeconds() / 3600 % 24; }
  constexpr std::int64_t minutes() const { return wholeSeconds() / 60 % 60; }
  constexpr std::int64_t seconds() const { return wholeSeconds() % 60; }

  friend constexpr auto operator<=>(const TimeSpan&, const TimeSpan&) = default;
  friend constexpr TimeSpan operator+(TimeSpan a, TimeSpan b) { return {a.ticks + b.ticks}; }
  friend constexpr TimeSpan operator-(TimeSpan a, TimeSpan b) { return {a.ticks - b.ticks}; }
};

inline TimeSpan operator-(const DateTime& a, const DateTime& b) {
  return {a.ticks - b.ticks};
}
inline DateTime operator+(const DateTime& time, TimeSpan span) {
  return {time.ticks + span.ticks, time.kind};
}

}  // namespace engine

using engine::TimeSpan;
