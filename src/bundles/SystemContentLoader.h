/*
 * Declares the loader that collects named steps through RegisterInitializer and runs them all in
 * Run. Each step is wrapped in a task that measures itself, and the configuration decides between
 * parallel and serial running.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "foundation/fibers/Fiber.h"

// Content that modules want loaded at the start of the game, each load timed.
namespace QuellarModules::SystemContentLoader {

struct ContentLoadingTask {
  ContentLoadingTask(std::string id, Step task) : Id(std::move(id)), task(std::move(task)) {}
  Step Run();

  std::string Id;
  Step task;
  std::int64_t DurationMS = -1;  // until it has ended
};

class ISystemContentLoaderConfiguration {
 public:
  virtual ~ISystemContentLoaderConfiguration() = default;
  virtual bool RunTasksInParallel() const = 0;
};
struct SystemContentLoaderConfiguration final : ISystemContentLoaderConfiguration {
  // Serial unless asked otherwise.
  explicit SystemContentLoaderConfiguration(bool parallel = false) : runTasksInParallel(parallel) {}
  bool RunTasksInParallel() const override { return runTasksInParallel; }
  bool runTasksInParallel;
};

class ISystemContentLoader {
 public:
  virtual ~ISystemContentLoader() = default;
  virtual void RegisterInitializer(std::string id, Step step) = 0;
  virtual Step Run() = 0;  // all of them; its report goes to the log
};

class SystemContentLoader final : public ISystemContentLoader {
 public:
  // The configuration is kept by reference and read when Run executes, not here, so it must live
  // until then.
  explicit SystemContentLoader(const ISystemContentLoaderConfiguration& configuration)
      : configuration_(configuration) {}
  // The order of registration is the order in which Run collects the steps and lists them in the
  // report. Ids aren't checked for duplicates.
  void RegisterInitializer(std::string id, Step step) override {
    tasks_.push_back(std::make_unique<ContentLoadingTask>(std::move(id), std::move(step)));
  }
  Step Run() override;

 private:
  const ISystemContentLoaderConfiguration& configuration_;
  // Held by pointer so that a task keeps its address when the vector grows; its Run coroutine
  // works through this.
  std::vector<std::unique_ptr<ContentLoadingTask>> tasks_;
  std::int64_t durationMs_ = -1;
};

}  // namespace QuellarModules::SystemContentLoader
