/*
 * Runs the registered loading steps, in parallel or one after the other as configured, and logs
 * how long each took. Apart from that, a background runner advances its tasks step by step in a
 * fiber that ends when no task is left and is started again by the next AddTask. The end of the
 * file wires both up and supplies the client's pause control.
 */
#include "bundles/SystemContentLoader.h"

#include <fmt/format.h>

#include "bundles/BackgroundTasks.h"
#include "diagnostics/profiling/LiveProfiler.h"
#include "engine/core/Environment.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"

namespace QuellarModules::SystemContentLoader {

using LiveProfiling::LiveProfilerHooks;
using LiveProfiling::Stopwatch;

Step ContentLoadingTask::Run() {
  LiveProfilerHooks::BeginSample("SystemLoad", Id, Id, Id);
  const Stopwatch stopwatch;
  co_yield Step(task);
  // Elapsed time, including the time the step spent suspended. In a parallel run the durations
  // overlap, so they can add up to more than the total.
  DurationMS = stopwatch.ElapsedMilliseconds();
  LiveProfilerHooks::EndSample("SystemLoad", Id);
}

Step SystemContentLoader::Run() {
  LiveProfilerHooks::BeginSample("SystemContentLoader", "", "", "");
  const Stopwatch stopwatch;
  std::vector<Step> steps;
  for (const auto& task : tasks_) steps.push_back(task->Run());
  if (configuration_.RunTasksInParallel())
    co_yield FiberHelper::RunParallel(std::move(steps));
  else
    co_yield FiberHelper::RunSerial(std::move(steps));
  durationMs_ = stopwatch.ElapsedMilliseconds();
  LiveProfilerHooks::EndSample("SystemContentLoader", "");

  std::string report = fmt::format("-- System Content Loader Report --\nTotal duration: {}ms\n", durationMs_);
  for (const auto& task : tasks_) report += fmt::format("{} Took {}ms\n", task->Id, task->DurationMS);
  engine::logInfo(report);
}

void BackgroundTaskRunner::AddTask(const std::string& id, Step step) {
  tasks_.push_back(std::make_shared<BackgroundTask>(id, std::move(step)));
  // The task is added first, because Run ends at once on an empty list. A runner that is still
  // going picks the task up in its next pass.
  if (runner_->IsTerminated()) runner_->Start(Run());
}

Step BackgroundTaskRunner::Run() {
  while (!tasks_.empty()) {
    if (control_.IsPaused()) co_yield nullptr;
    const auto pass = tasks_;  // a task may add another
    for (const auto& task : pass) task->Step();
    // Works on tasks_ itself, not on the copy, so a task added during the pass is kept and gets
    // its first step in the next one.
    std::erase_if(tasks_, [](const auto& task) { return task->IsDone(); });
    co_yield nullptr;
  }
}

struct SystemContentLoaderSystem {
  std::unique_ptr<ISystemContentLoader> systemContentLoader;
  std::unique_ptr<IBackgroundTaskRunner> backgroundTaskRunner;
};
struct SystemContentLoaderSystemComposer {
  // Both pointers must be non-null. The loader keeps a reference to the configuration, which has
  // to outlive it.
  static SystemContentLoaderSystem Build(ISystemContentLoaderConfiguration* configuration,
                                         IBackgroundTaskControl* control) {
    return {std::make_unique<SystemContentLoader>(*configuration),
            std::make_unique<BackgroundTaskRunner>(*control)};
  }
};
BUILDER(SystemContentLoaderSystemComposer)
SERVICE(SystemContentLoaderConfiguration)

}  // namespace QuellarModules::SystemContentLoader

namespace Dunmere {

class ClientBackgroundTaskControl final : public QuellarModules::SystemContentLoader::IBackgroundTaskControl {
 public:
  // The client never holds background tasks back.
  bool IsPaused() const override { return false; }
};
struct ClientSystemContentLoaderSystem {
  std::unique_ptr<QuellarModules::SystemContentLoader::IBackgroundTaskControl> backgroundTaskControl;
  static ClientSystemContentLoaderSystem Build() { return {std::make_unique<ClientBackgroundTaskControl>()}; }
};
BUILDER(ClientSystemContentLoaderSystem)

}  // namespace Dunmere
