/*
 * Makes steps that wait by time or by frames, and steps that drive other steps. The driving ones
 * wrap what they are given in child fibers and call Step on these by hand, so a child moves only
 * while the outer step does. They yield an exit hook before the first child runs, which ties the
 * end of the children to the end of the outer fiber.
 */
#include "foundation/fibers/FiberHelper.h"

#include "engine/core/Environment.h"
#include "engine/input/Input.h"

namespace FiberHelper {
namespace {

bool stopped(WaitFlag flags) {
  return flags == WaitFlag::StopOnMouseDown && engine::input::primaryHeld();
}

using Fibers = std::vector<std::shared_ptr<Fiber>>;

std::shared_ptr<Fibers> childrenOf(std::vector<Step> steps) {
  auto children = std::make_shared<Fibers>();
  children->reserve(steps.size());
  for (Step& step : steps) children->push_back(Fiber::Create(std::move(step), FiberBucket::Manual));
  return children;
}

// The hook shares the list, so it still reaches the children when the coroutine's own variables
// are gone.
Fiber::OnExit terminateAll(std::shared_ptr<Fibers> children) {
  return {[children] {
    for (const auto& child : *children) child->Terminate();
  }};
}

}  // namespace

Step Wait(float duration, WaitFlag flags) {
  while (duration > 0 && !stopped(flags)) {
    co_yield nullptr;
    // Read after the resume, so it is the delta of the new frame: 0.25 at 0.1 a frame yields three
    // times.
    duration -= engine::environment().delta;
  }
}

Step WaitForRealtime(float duration, WaitFlag flags) {
  double start = engine::environment().real;
  while (engine::environment().real - start < duration && !stopped(flags)) co_yield nullptr;
}

Step WaitForFrames(std::int32_t frames, WaitFlag flags) {
  for (; frames >= 1 && !stopped(flags); --frames) co_yield nullptr;
}

Step RunParallel(std::vector<Step> steps) {
  std::shared_ptr<Fibers> children = childrenOf(std::move(steps));
  co_yield terminateAll(children);
  for (bool running = true; running;) {
    running = false;
    // The |= doesn't short-circuit, so a running child never keeps the later ones from their step.
    for (const auto& child : *children) running |= child->Step();
    co_yield nullptr;
  }
}

Step RunSerial(std::vector<Step> steps) {
  std::shared_ptr<Fibers> children = childrenOf(std::move(steps));
  co_yield terminateAll(children);
  for (const auto& child : *children)
    while (child->Step()) co_yield nullptr;
}

Step RunWhile(Step step, std::function<bool()> condition) {
  std::shared_ptr<Fiber> child = Fiber::Create(std::move(step), FiberBucket::Manual);
  co_yield Fiber::OnExit{[child] { child->Terminate(); }};
  while (condition() && child->Step()) co_yield nullptr;
}

Step RunDelayed(float delay, std::function<void()> function) {
  co_yield Wait(delay);
  function();
}

namespace {

// The error is stored before Terminate, so a hook that throws in turn is only logged and can't
// replace it.
bool StepAndCatch(Fiber& fiber, std::exception_ptr& error) {
  try {
    return fiber.Step();
  } catch (...) {
    error = std::current_exception();
  }
  try {
    fiber.Terminate();
  } catch (...) {
    engine::logCurrentException("Ending a failed step");
  }
  return false;
}

}  // namespace

Step RunAndCatch(Step step, EnumeratorResult<std::exception_ptr> error) {
  std::shared_ptr<Fiber> child = Fiber::Create(std::move(step), FiberBucket::Manual);
  co_yield Fiber::OnExit{[child] { Fiber::TerminateIfAble(child); }};
  while (StepAndCatch(*child, error.value())) co_yield nullptr;
}

}  // namespace FiberHelper
