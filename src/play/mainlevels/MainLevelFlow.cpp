#include "play/mainlevels/MainLevelFlow.h"

#include "foundation/fibers/FiberHelper.h"

namespace Dunmere::MainLevels {

namespace {

// An error in a level ends the level, not the flow: whoever waits for it gets the screen back.
Step RunAndTellFailure(Step step, EnumeratorResult<bool> failed) {
  EnumeratorResult<std::exception_ptr> error;
  co_yield FiberHelper::RunAndCatch(std::move(step), error);
  if (!error.value()) co_return;
  failed.set(true);
  engine::logError("The level ends early: " + engine::describe(error));
}

}  // namespace

Step WonLevelFlow::Run() {
  services_.unpaidLevel->CountAsWon();
  services_.rewardModel->SetAmount(services_.unpaidLevel->Coins());
  auto chestFlow = services_.chests->CreateFlow(services_.rewardModel->GetReward());
  co_yield RunAndTellFailure(chestFlow->Run(), {});
}

Step MainLevelFlow::Run() {
  const Running running(services_.running);
  lastFailedAttempt_.reset();
  bool hasLostLife = false;
  while (BoardEngine::LevelAsset* level = services_.levels->TryGetCurrentLevel()) {
    attempt_ = std::make_shared<MainLevelAttemptFlow>(
        services_, *level, lastFailedAttempt_ ? lastFailedAttempt_->PlayLevelFlow() : nullptr, hasLostLife);
    std::int32_t number;
    services_.levels->TryGetLevelNumber(number);
    SessionResultHolder holder;
    EnumeratorResult<bool> failed;
    co_yield RunAndTellFailure(RunSession(holder), failed);
    if (failed) co_yield RunAndTellFailure(attempt_->ExitFullscreen(), {});
    const LevelSessionResult result =
        holder.value() ? holder.value()->SessionResult() : LevelSessionResult::Invalid;

    // It is won even if what follows has failed.
    if (services_.unpaidLevel->Number() == number) {
      WonLevelFlow pays(services_);
      co_yield pays.Run();
      break;
    }
    if (failed) break;
    if (result == LevelSessionResult::LeftPreAttempt) break;
    // Who has lost the last one learns it where he is asked to get more.
    hasLostLife = services_.livesConsumer->TryConsume(
                      holder.value()->Data().GetCustomData<AttemptTimeClock>()->GetSecondsPlayed()) &&
                  !services_.lives->IsOutOfLives();
    if (result == LevelSessionResult::Abandoned) break;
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

}  // namespace Dunmere::MainLevels
