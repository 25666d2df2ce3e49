/*
 * Offers two short forms of a duration, one that can contain zero parts and one that leaves them
 * out; the overloads for whole seconds convert and pass on.
 */
#pragma once

#include <string>

#include "engine/core/TimeSpan.h"

// Lengths of time in few letters, translated: "1h 30m".
struct TimeFormattingUtility {
  static std::string GetShorthandTime(std::int32_t timeInSeconds) {
    return GetShorthandTime(engine::TimeSpan::fromSeconds(timeInSeconds));
  }
  static std::string GetShorthandTime(engine::TimeSpan time);
  static std::string GetShorthandTimeWithNoZeroValues(std::int32_t timeInSeconds) {
    return GetShorthandTimeWithNoZeroValues(engine::TimeSpan::fromSeconds(timeInSeconds));
  }
  static std::string GetShorthandTimeWithNoZeroValues(engine::TimeSpan time);
};
