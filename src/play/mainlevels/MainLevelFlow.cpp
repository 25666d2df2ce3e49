#include "play/mainlevels/MainLevelFlow.h"

#include "foundation/fibers/FiberHelper.h"

namespace Dunmere::MainLevels {

namespace {

// For as long as the flow's fiber is in it, however it ends.
class Running final {
 public:
  explicit Running(std::shared_ptr<int> flows) : flows_(std::move(flows)) { ++*flows_; }
  ~Running() { --*flows_; }
  Running(const Running&) = delete;

 private:
  std::shared_ptr<int> flows_;
};

}  // namespace

Step MainLevelFlow::Run() {
  const Running running(services_.running);
  lastFailedAttempt_.reset();
  while (BoardEngine::LevelAsset* level = services_.levels->TryGetCurrentLevel()) {
    attempt_ = std::make_shared<MainLevelAttemptFlow>(
        services_, *level, lastFailedAttempt_ ? lastFailedAttempt_->PlayLevelFlow() : nullptr);
    SessionResultHolder holder;
    EnumeratorResult<bool> failed;
    co_yield RunAndTellFailure(RunSession(holder), failed);
    if (failed) co_yield RunAndTellFailure(attempt_->ExitFullscreen(), {});
    const LevelSessionResult result =
        holder.value() ? holder.value()->SessionResult() : LevelSessionResult::Invalid;

    if (result == LevelSessionResult::Won) {
      auto chestFlow = services_.chests->CreateFlow(services_.rewardModel->GetReward());
      co_yield RunAndTellFailure(chestFlow->Run(), {});
      break;
    }
    if (failed) break;
    if (result != LevelSessionResult::LeftPreAttempt)
      services_.livesConsumer->TryConsume(
          holder.value()->Data().GetCustomData<AttemptTimeClock>()->GetSecondsPlayed());
    if (result == LevelSessionResult::LeftPreAttempt || result == LevelSessionResult::Abandoned) break;
    lastFailedAttempt_ = attempt_;
  }
  if (lastFailedAttempt_) co_yield RunAndTellFailure(lastFailedAttempt_->ExitFullscreen(), {});
  attempt_.reset();
  lastFailedAttempt_.reset();
}

Step MainLevelFlow::RunSession(SessionResultHolder result) {
  auto runner = services_.sessions->CreateRunner(attempt_);
  co_yield runner->Run(result);
}

// An error in a level ends the level, not the flow: whoever waits for it gets the screen back.
Step MainLevelFlow::RunAndTellFailure(Step step, EnumeratorResult<bool> failed) {
  EnumeratorResult<std::exception_ptr> error;
  co_yield FiberHelper::RunAndCatch(std::move(step), error);
  if (!error.value()) co_return;
  failed.set(true);
  engine::logError("The level ends early: " + engine::describe(error));
}

}  // namespace Dunmere::MainLevels
