#pragma once

#include <chrono>
#include <cstdint>
#include <string>

namespace BoardEngine::Profiling {

// Measures a piece of board code by hand: what passes between Begin and End is summed up and logged every so
// many frames.
class TimeProfiler {
 public:
  TimeProfiler(std::string name, std::int32_t logEveryFrame)
      : name_(std::move(name)), logEveryFrame_(logEveryFrame) {}
  void Begin();
  void End();

 private:
  using Clock = std::chrono::steady_clock;

  std::string name_;
  std::int32_t logEveryFrame_, lastLoggedFrame_ = 0;
  Clock::duration total_{};
  Clock::time_point begun_;
  bool running_ = false;
};

}  // namespace BoardEngine::Profiling
