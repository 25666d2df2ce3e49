#pragma once

#include <memory>
#include <string>
#include <vector>

#include "bundles/SystemContentLoader.h"

// Work that modules want done beside the game, one step of each task a frame.
class IBackgroundTaskRunner {
 public:
  virtual ~IBackgroundTaskRunner() = default;
  virtual void AddTask(const std::string& id, Step step) = 0;
};

namespace QuellarModules::SystemContentLoader {

// The game may hold the tasks back: then each of them is stepped in every second frame only.
class IBackgroundTaskControl {
 public:
  virtual ~IBackgroundTaskControl() = default;
  virtual bool IsPaused() const = 0;
};

class BackgroundTask final {
 public:
  BackgroundTask(std::string id, Fibers::Step step)
      : task_(std::make_unique<ContentLoadingTask>(std::move(id), std::move(step))) {
    fiber_->Start(task_->Run());
  }
  void Step() { fiber_->Step(); }
  bool IsDone() const { return fiber_->IsTerminated(); }

 private:
  std::unique_ptr<ContentLoadingTask> task_;
  std::shared_ptr<Fiber> fiber_ = Fiber::Create(FiberBucket::Manual);
};

class BackgroundTaskRunner final : public IBackgroundTaskRunner {
 public:
  explicit BackgroundTaskRunner(const IBackgroundTaskControl& control) : control_(control) {}
  ~BackgroundTaskRunner() override { Fiber::TerminateIfAble(runner_); }
  void AddTask(const std::string& id, Step step) override;

 private:
  Step Run();

  const IBackgroundTaskControl& control_;
  std::vector<std::shared_ptr<BackgroundTask>> tasks_;
  std::shared_ptr<Fiber> runner_ = Fiber::Create(FiberBucket::Update);
};

}  // namespace QuellarModules::SystemContentLoader
