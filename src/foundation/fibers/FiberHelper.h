#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "foundation/fibers/Fiber.h"

// Ready-made steps for timed and composed behaviour.
namespace FiberHelper {

enum class WaitFlag : std::int32_t { None = 0, StopOnMouseDown = 1 };

// Frame time. A positive duration costs at least one frame; the frame in which the wait starts does not
// count.
Step Wait(float duration, WaitFlag flags = WaitFlag::None);
Step WaitForRealtime(float duration, WaitFlag flags = WaitFlag::None);
Step WaitForFrames(std::int32_t frames, WaitFlag flags = WaitFlag::None);
// Side by side; the waiting step goes on one frame after the last has ended.
Step RunParallel(std::vector<Step> steps);
// One after another; the waiting step goes on in the frame in which the last ends.
Step RunSerial(std::vector<Step> steps);
inline Step Compound(std::vector<Step> steps) {
  return RunParallel(std::move(steps));
}
inline Step Combine(std::vector<Step> steps) {
  return RunSerial(std::move(steps));
}
Step RunWhile(Step step, std::function<bool()> condition);
Step RunDelayed(float delay, std::function<void()> function);
// What the step throws ends only that step, with all its hooks, and is kept here.
Step RunAndCatch(Step step, EnumeratorResult<std::exception_ptr> error);

}  // namespace FiberHelper
