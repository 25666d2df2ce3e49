/*
 * Takes one attempt at a main level from the pre-attempt screens to its result.
 * RunAttemptUntilFinalResult() asks for a life and the player's consent, puts the level on the
 * screen, plays it with any continues, and ends it according to the state the play flow left in
 * attemptState_. Initialize() must have run before, since it makes the metrics that the later
 * steps fill in. A failed attempt leaves its play flow on the screen for the next one to replace;
 * the other endings clean it up while the screen is covered.
 */
#include "play/mainlevels/MainLevelAttemptFlow.h"

#include "board/levels/LevelDatabase.h"
#include "engine/core/Environment.h"
#include "foundation/fibers/FiberHelper.h"
#include "play/mainlevels/EndScreens.h"

namespace Dunmere::MainLevels {

using Continue::ContinueFlowResult;
using play::LevelAttemptState;

MainLevelAttemptFlow::MainLevelAttemptFlow(const MainLevelServices& services, BoardEngine::LevelAsset& level,
                                           std::shared_ptr<IPlayLevelFlow> previousPlayFlow, bool hasLostLife)
    : services_(services),
      currentLevel_(level),
      previousPlayFlow_(std::move(previousPlayFlow)),
      hasLostLife_(hasLostLife) {}

bool MainLevelAttemptFlow::TryLoadingNextAvailableLevel(ILevelSessionDataWriter&,
                                                        LevelPlayingContext& context) {
  context = MainLevelContextProvider::Create("normal", "normal");
  return true;
}

void MainLevelAttemptFlow::Initialize(ILevelSessionDataWriter& data) {
  metrics_ = std::make_shared<MainLevelAttemptMetrics>();
  metrics_->sessionId = data.SessionId();
  metrics_->levelData = currentLevel_.LevelData();
  services_.levels->TryGetLevelNumber(metrics_->levelNumber);
  metrics_->levelFilename = currentLevel_.Name();
  // Shared, not copied: what later steps write to metrics_, such as the continues used, shows up
  // in the session's data too.
  data.AddCustomData<IMainLevelAttemptMetrics>(metrics_);
}

bool MainLevelAttemptFlow::CompletedLevel() const {
  // Also asked before an attempt has run, when there is no result holder yet; that counts as not
  // completed.
  return lastEndResult_.value() && lastEndResult_.value()->SessionResult() == LevelSessionResult::Won;
}

Step MainLevelAttemptFlow::RunAttemptUntilFinalResult(ILevelSessionEventsInvoker* events,
                                                      ILevelSessionDataWriter* data, IContinueFlowFactory*,
                                                      SessionResultHolder endResult) {
  // Must come first, because SetResult() writes through this holder.
  lastEndResult_ = endResult;
  metrics_->result = endResult.value();
  EnumeratorResult<bool> mayStart;
  co_yield RunPreAttempt(mayStart);
  // Turned back before this attempt took the screen, so there is nothing of its own to take down.
  if (!mayStart) {
    SetResult(LevelSessionResult::LeftPreAttempt);
    co_return;
  }
  co_yield EnterLevel();
  metrics_->levelAttempt = playFlow_->Attempt();
  if (!metrics_->levelAttempt || !metrics_->levelAttempt->CurrentStage()) {
    // It can't be played, and has told why. That costs nobody a life.
    SetResult(LevelSessionResult::LeftPreAttempt);
    // EnterLevel() has already given the level the screen, so unlike the return above this one has
    // to hand it back.
    co_yield ExitFullscreen();
    co_return;
  }
  co_yield Play(events, data);
  co_yield End();
}

// The player needs a life, and may still turn back.
Step MainLevelAttemptFlow::RunPreAttempt(EnumeratorResult<bool> mayStart) {
  EnumeratorResult<bool> hasLives, wasAbandoned;
  auto lives = services_.preAttempts->CreatePreAttemptLivesFlow(hasLives);
  co_yield lives->Run();
  // Leaves mayStart unset, which the caller reads as a no.
  if (!hasLives) co_return;
  auto preAttempt =
      services_.preAttempts->CreatePreAttemptFlow(currentLevel_.LevelData(), wasAbandoned, hasLostLife_);
  co_yield preAttempt->Run();
  mayStart.set(!wasAbandoned);
}

Step MainLevelAttemptFlow::EnterLevel() {
  // Made before the play flow, which gets a plain pointer to it in both responder roles.
  aftermathController_ = std::make_unique<MainLevelAftermathController>(
      metrics_->levelNumber, *services_.unpaidLevel, *services_.rewardModel, *services_.assets);
  playFlow_ =
      services_.playLevelFlows->Create({.Level = currentLevel_.LevelData(),
                                        .AftermathResponder = aftermathController_.get(),
                                        .AftermathVisualResponder = aftermathController_.get(),
                                        .CompletedFlow = [this] { return Completed(); },
                                        .HideInterface = services_.firstTimePlaying->IsFirstTimePlaying()},
                                       attemptState_);
  // The first attempt acquires the full screen. A retry already has it, so it swaps levels under
  // one cover, with the old flow cleaned up before the new one is set up.
  if (!previousPlayFlow_) {
    co_yield services_.transition->TransitionIn(playFlow_->Setup());
    co_return;
  }
  co_yield services_.transition->TransitionInAndOut(
      FiberHelper::RunSerial({previousPlayFlow_->CleanUp(), playFlow_->Setup()}));
  // Dropped once the swap has succeeded. If the transition throws, it is kept, and
  // CleanUpPlayFlow() still finds it.
  previousPlayFlow_.reset();
}

// Until the level is over and no more moves are bought.
Step MainLevelAttemptFlow::Play(ILevelSessionEventsInvoker* events, ILevelSessionDataWriter* data) {
  for (;;) {
    co_yield playFlow_->Run();
    // The other states are for End() to settle; running out of moves is the one that can lead to
    // another round.
    if (attemptState_.value() != LevelAttemptState::OutOfMoves) co_return;
    // Written before the offer, so the result already stands as failed if the player declines.
    // After a purchase it stays so until End() replaces it.
    SetResult(LevelSessionResult::Failed);
    co_yield OutOfMoves();
    EnumeratorResult<ContinueFlowResult> continued;
    auto offer = services_.continues->Create(currentLevel_.LevelData(), playFlow_->Attempt(), continued);
    co_yield offer->Run();
    if (continued.value() != ContinueFlowResult::Continued) co_return;
    // Counted before the event, so that listeners reading the metrics see the new number. Two
    // purchases make continuesUsed 2 and three runs of the play flow.
    ++metrics_->continuesUsed;
    events->InvokeContinue(*data);
  }
}

Step MainLevelAttemptFlow::End() {
  switch (attemptState_.value()) {
    case LevelAttemptState::OutOfMoves:
    case LevelAttemptState::Failed:
      SetResult(LevelSessionResult::Failed);
      // The level keeps the screen: the next attempt takes over from here.
      co_yield playFlow_->Attempt()->CurrentStage()->AttemptRunner().RunFailedAttempt();
      // Returns past ExitFullscreen() below, which would clean up the play flow that the next
      // attempt receives as its previousPlayFlow.
      co_return;
    case LevelAttemptState::CompletedGoals:
      SetResult(LevelSessionResult::Won);
      services_.unpaidLevel->CountAsWon();
      break;
    case LevelAttemptState::Quitted:
      SetResult(LevelSessionResult::Abandoned);
      break;
    case LevelAttemptState::Running:
      break;
  }
  co_yield ExitFullscreen();
}

Step MainLevelAttemptFlow::CleanUpPlayFlow() {
  if (aftermathController_) co_yield aftermathController_->CleanUp();
  if (previousPlayFlow_) co_yield previousPlayFlow_->CleanUp();  // this attempt failed on its way in
  if (playFlow_) co_yield playFlow_->CleanUp();
}

Step MainLevelAttemptFlow::OutOfMoves() {
  co_yield ShowEndView(services_.assets->CreateOutOfMovesView(), 1);
}

// The view stays: it is also what covers the screen on the way out.
Step MainLevelAttemptFlow::Completed() {
  LevelCompleteView* view = services_.assets->CreateLevelCompleteView();
  // Read up front, so that the view is not touched again after the push.
  const float waitTime = view->WaitTime();
  // Named as the next transition before the wait, so that the ExitFullscreen() in End() finds it
  // ready to cover the screen.
  services_.transition->SetNextTransitionView(view);
  co_yield services_.viewStack->PushView(view, true);
  co_yield FiberHelper::Wait(waitTime);
}

Step MainLevelAttemptFlow::ShowEndView(IAttemptEndedView* endedView, float delay) {
  engine::Ref<engine::Object> object(endedView->gameObject());
  EnumeratorResult<bool> skipped;
  endedView->SkipButton().Clicked().add([skipped] { skipped.set(true); });
  co_yield services_.viewStack->PushView(endedView, true);
  // Ends on whichever comes first, the time or the click. With a delay of 1 and frames of 0.25
  // seconds that is four frames; a delay of 0 doesn't wait at all.
  while (delay > 0 && !skipped) {
    delay -= engine::environment().delta;
    co_yield nullptr;
  }
  // The object may have been destroyed during the wait, and endedView with it. The Ref shows that,
  // where the plain pointer could not.
  if (!object) co_return;
  co_yield services_.viewStack->PopView(endedView, true);
  engine::destroy(object.get());
}

}  // namespace Dunmere::MainLevels
