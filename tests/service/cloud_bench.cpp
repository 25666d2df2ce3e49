/*
 * Measures the processor time that one configuration request takes on the calling thread, with a
 * small and a large answer from a local port. The work goes through spend(), which adds up its
 * time, while the waits for the network and the workers lie outside it. The log and the cloud
 * address are global, so they are swapped before the game is built and put back after it is gone.
 */
#include <benchmark/benchmark.h>

#include <ctime>

#include "cloud/api/Content.h"
#include "cloud/api/RequestFactory.h"
#include "engine/core/App.h"
#include "engine/core/Workers.h"
#include "foundation/boot/Boot.h"
#include "foundation/boot/Constants.h"
#include "foundation/composition/Container.h"
#include "foundation/fibers/FiberCtrl.h"
#include "player/settings/DeviceSynchronization.h"
#include "service/Port.h"

namespace {

using namespace QuellarModules;

// This clock stands still while the thread sleeps and leaves out other threads, so the work of the
// workers is not counted.
double spentByThisThread() {  // seconds
  timespec t{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
  return double(t.tv_sec) + double(t.tv_nsec) * 1e-9;
}

// What a request costs the main thread, from its start to its typed answer; the time on the way isn't
// counted.
void Requests(benchmark::State& state) {
  std::string answer = R"({"returnCode":0,"device":{"_id":"d"},"configuration":{"texts":[)";
  const std::size_t size = std::size_t(state.range(0));
  // For size 0 no entry is added and the list holds just "end". For 1 << 20 it grows until the
  // text has at least that many bytes.
  while (answer.size() < size)
    answer += R"({"id":"reef","text":"Thank you for the lives, see you at the reef"},)";
  // The last element carries no comma, which closes the list properly after entries that each end
  // in one.
  answer += R"("end"]}})";
  service::Port port([&](const service::Incoming&) { return service::Outgoing{.body = answer}; });

  engine::App::current().start({.offscreen = true});
  auto log = std::exchange(engine::environment().log, [](auto, auto, auto) {});
  const std::string before = std::exchange(Constants::CLOUD_URL, port.address());
  {
    // The inner block ends the fibers and the container before the globals are restored.
    DIContainer game;
    Dunmere::BootStrapping::Boot::Configure(game);
    FiberRunner fibers;
    double longest = 0, spent = 0;
    auto spend = [&](auto&& work) {
      const double start = spentByThisThread();
      work();
      const double took = spentByThisThread() - start;
      spent += took;
      longest = std::max(longest, took);
    };
    auto run = [&](Step step) {
      spend([&] { fibers.Run(std::move(step)); });
      while (!fibers.IsDone()) {
        engine::web::waitForNew();
        engine::workers::waitForNew();
        spend([] { FiberCtrl::ForceUpdate(); });
      }
    };
    // The device registers ahead of the measured requests, and the longest time is then set back
    // so that it leaves no trace.
    run(game.Resolve<DeviceSynchronization::IDeviceRegistrator>()->CreateOrUpdateDevice());
    auto* factory = game.Resolve<QuellarCloud::Api::IRequestFactory>();
    longest = 0;
    for (auto _ : state) {
      spent = 0;
      auto request = factory->CreateConfigurationGetRequest({}, QuellarCloud::Api::RequestPriority::Default);
      run(request->Execute());
      if (!request->GetResponse().WasSuccessful()) state.SkipWithError("no answer");
      // Freeing the request with its typed answer is part of the cost as well.
      spend([&] { request.reset(); });
      state.SetIterationTime(spent);
    }
    // The longest unbroken piece of work over all iterations, so a single long hold-up shows even
    // when the total is small.
    state.counters["longest_ms"] = longest * 1000;
  }
  Constants::CLOUD_URL = before;
  engine::environment().log = log;
  engine::App::current().reset();
}
BENCHMARK(Requests)->Arg(0)->Arg(1 << 20)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
