/*
 * Adds up the time between paired Begin and End calls and logs the sum when End comes in a frame
 * whose number is a multiple of the interval.
 */
#include "board/kernel/TimeProfiler.h"

#include <fmt/format.h>

#include <utility>

#include "engine/core/Environment.h"

namespace BoardEngine::Profiling {

void TimeProfiler::Begin() {
  if (!std::exchange(running_, true)) begun_ = Clock::now();
}

void TimeProfiler::End() {
  if (std::exchange(running_, false)) total_ += Clock::now() - begun_;
  std::int32_t frame = engine::environment().frameNumber;
  // Only the first End of a frame can log: with 60, frame 120 logs once.
  if (std::exchange(lastLoggedFrame_, frame) == frame || frame % logEveryFrame_ != 0) return;
  double milliseconds = std::chrono::duration<double, std::milli>(std::exchange(total_, {})).count();
  engine::logInfo(fmt::format("{0} running for {1} frames: {2}ms, frame avg: {3}", name_, logEveryFrame_,
                              milliseconds, milliseconds / logEveryFrame_));
}

}  // namespace BoardEngine::Profiling
