/*
 * Times one Fiber::Step on a step that merely waits, and on one that also runs a nested step in
 * each frame.
 */
#include <benchmark/benchmark.h>

#include "foundation/fibers/Fiber.h"

namespace {

Step forever() {
  for (;;) co_yield nullptr;
}
// Ends without yielding, so it costs nests no frame.
Step leaf() {
  co_return;
}
Step nests() {
  for (;;) {
    co_yield leaf();
    co_yield nullptr;
  }
}

// One frame of a waiting step: under 50 ns.
void FiberStep(benchmark::State& state) {
  Fiber fiber;
  fiber.Start(forever());
  for (auto _ : state) benchmark::DoNotOptimize(fiber.Step());
}
BENCHMARK(FiberStep);

void FiberNestedStep(benchmark::State& state) {
  Fiber fiber;
  fiber.Start(nests());
  for (auto _ : state) benchmark::DoNotOptimize(fiber.Step());
}
BENCHMARK(FiberNestedStep);

}  // namespace
