#include <benchmark/benchmark.h>

#include "diagnostics/analytics/DefaultEvents.h"
#include "diagnostics/crash/EmbraceSystem.h"
#include "engine/core/App.h"
#include "engine/types/Types.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "foundation/device/SystemInfo.h"

namespace {

// An event of twenty parameters, beside those that all have, stored and counted on a day that has seen every
// kind: under 100 us.
void LogEvent(benchmark::State& state) {
  auto& app = engine::App::current();
  app.start({.offscreen = true, .scene = "Boot"});
  app.step(5);
  DIContainer& built = *Dunmere::BootStrapping::Boot::Container();
  auto* analytics = built.Resolve<IAnalytics>();
  int kinds = 0;
  for (const engine::TypeEntry* type : engine::types::withAttribute<QuellarAnalytics::EventAttribute>()) {
    if (type->module == "tests" || !type->create) continue;
    void* event = type->create();
    analytics->LogEventObject(*type->info, event, -1, {});
    type->destroy(event);
    kinds++;
  }
  const QuellarModules::Analytics::Events::ClientDeviceEvent event(*built.Resolve<ISystemInfo>());
  for (auto _ : state) analytics->LogEvent(event);
  state.counters["kinds"] = kinds;
  app.reset();
}
// Not more, since no frame passes and each event's upload waits for one.
BENCHMARK(LogEvent)->Unit(benchmark::kMicrosecond)->Iterations(1000)->Repetitions(5);

// What crash reporting adds to a log line: under 1 us.
void LogLine(benchmark::State& state) {
  auto& app = engine::App::current();
  app.start({.offscreen = true});
  const auto log = std::exchange(engine::environment().log, nullptr);
  if (state.range(0)) QuellarModules::Embrace::EmbraceSystemBuilder::PreBootBuild({}, "bench");
  for (auto _ : state) engine::logInfo("A line of about the usual length, as most modules write them");
  engine::environment().log = log;
  app.reset();
}
BENCHMARK(LogLine)->ArgName("reporting")->Arg(0)->Arg(1)->Unit(benchmark::kNanosecond);

}  // namespace
