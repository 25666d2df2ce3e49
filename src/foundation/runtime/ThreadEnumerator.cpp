#include "foundation/runtime/ThreadEnumerator.h"

#include "engine/core/Workers.h"
#include "foundation/fibers/Fiber.h"

namespace {

// Free functions: a step may outlive the enumerator that gave it.
Step onWorker(std::function<void()> code) {
  std::shared_ptr<engine::workers::Item> work = engine::workers::run(std::move(code));
  while (!work->done()) co_yield nullptr;
  work->check();
}

Step atOnce(std::function<void()> code) {
  code();
  co_return;
}

}  // namespace

Step ThreadEnumerator::Run(std::function<void()> code) {
  return onWorker(std::move(code));
}
Step ThreadEnumeratorMainThread::Run(std::function<void()> code) {
  return atOnce(std::move(code));
}
