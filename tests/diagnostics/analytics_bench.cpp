#include <benchmark/benchmark.h>

#include "diagnostics/analytics/DefaultEvents.h"
#include "engine/core/App.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "foundation/device/SystemInfo.h"

namespace {

// An event of twenty parameters, beside those that all have: under 50 us.
void LogEvent(benchmark::State& state) {
  auto& app = engine::App::current();
  app.start({.offscreen = true, .scene = "Boot"});
  app.step(5);
  DIContainer& built = *Dunmere::BootStrapping::Boot::Container();
  auto* analytics = built.Resolve<IAnalytics>();
  const QuellarModules::Analytics::Events::ClientDeviceEvent event(*built.Resolve<ISystemInfo>());
  for (auto _ : state) analytics->LogEvent(event);
  app.reset();
}
BENCHMARK(LogEvent)->Unit(benchmark::kMicrosecond);

}  // namespace
