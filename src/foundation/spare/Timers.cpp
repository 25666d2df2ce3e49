/*
 * Repeats a method in a fiber as long as its owner lives, and logs how many milliseconds a piece
 * of work took.
 */
#include "foundation/spare/Timers.h"

#include <fmt/format.h>

#include "engine/core/Environment.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/fibers/FiberHelper.h"

namespace {
// Takes its arguments by value, and the coroutine keeps them, so the timer itself may be gone
// while this runs.
Step repeat(Ref<Object> owner, std::function<void()> method, float interval) {
  while (owner) {
    method();
    if (interval > 0)
      co_yield FiberHelper::Wait(interval);
    else
      co_yield nullptr;
  }
}
}  // namespace

void UISafeTimer::Run() const {
  FiberCtrl::Pool().Run(Logic());
}
Step UISafeTimer::Logic() const {
  return repeat(owner_, method_, interval_);
}

void QuellarStopWatch::End() const {
  std::chrono::duration<double, std::milli> elapsed = std::chrono::steady_clock::now() - start_;
  engine::logInfo(fmt::format("{} {}", name_, elapsed.count()));
}
