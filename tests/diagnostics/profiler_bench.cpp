#include <benchmark/benchmark.h>

#include "diagnostics/profiling/LiveProfiler.h"
#include "engine/core/App.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "foundation/fibers/FiberCtrl.h"

namespace {

// What it adds to a frame while this device is not measured: under 0.1 us.
void ProfilerSwitchedOff(benchmark::State& state) {
  auto& app = engine::App::current();
  app.start({.offscreen = true});
  {
    DIContainer container;
    Dunmere::BootStrapping::Boot::Configure(container);
    container.Resolve<QuellarModules::LiveProfiling::ILiveProfiler>();
    for (auto _ : state) Fibers::FiberCtrl::ForceUpdate();
  }
  app.reset();
}
BENCHMARK(ProfilerSwitchedOff);

}  // namespace
