/*
 * Declares an attempt at a main level, the metrics it publishes and the services it draws on. The
 * session runner drives the attempt through ILevelAttemptFlow; much of that interface is empty
 * here, because the pre-attempt screens, the play and the ending all happen inside
 * RunAttemptUntilFinalResult(). The metrics object is shared with the session data, so its readers
 * follow the attempt as it goes. Between attempts the play flow is the link: a failed attempt's
 * flow is passed to the next one's constructor.
 */
#pragma once

#include "foundation/boot/GameStart.h"
#include "meta/economy/chests/Chests.h"
#include "meta/economy/lives/Lives.h"
#include "play/flow/PlayLevelFlow.h"
#include "play/mainlevels/Continue.h"
#include "play/mainlevels/MainFlowTransitionController.h"
#include "play/mainlevels/MainLevelRewards.h"
#include "play/mainlevels/PreAttempt.h"
#include "play/sessions/LevelSessionFactory.h"

namespace Dunmere::MainLevels {

using namespace QuellarModules::LevelSessionRunner;

class MainLevelAttemptMetrics final : public IMainLevelAttemptMetrics {
 public:
  const std::string& SessionId() const override { return sessionId; }
  const std::shared_ptr<BoardEngine::LevelData>& LevelData() const override { return levelData; }
  play::ILevelAttempt* LevelAttempt() const override { return levelAttempt; }
  std::int32_t ContinuesUsed() const override { return continuesUsed; }
  // Null before RunAttemptUntilFinalResult() has set the result, and again once the result data is
  // gone.
  const ILevelSessionResultData* Result() const override { return result.lock().get(); }
  std::int32_t LevelNumber() const override { return levelNumber; }
  const std::string& LevelFilename() const override { return levelFilename; }

  std::string sessionId, levelFilename;
  std::shared_ptr<BoardEngine::LevelData> levelData;
  play::ILevelAttempt* levelAttempt = nullptr;
  std::int32_t continuesUsed = 0, levelNumber = 0;
  // Weak, because a shared pointer back to its holder would make a cycle that keeps both alive.
  std::weak_ptr<ILevelSessionResultData> result;  // which holds this
};

// Plain pointers that own nothing: the services must outlive each flow that holds a copy of this
// struct.
struct MainLevelsNeeds {
  IMainLevelProvider* levels;
  IAssetModel* assets;
  IMainLevelRewardModel* rewardModel;
  UnpaidLevel* unpaidLevel;
  LevelSessions::ILevelSessionFactory* sessions;
  IViewStack* viewStack;
  IFullScreenStack* fullScreenStack;
  IFlowRunner* flowRunner;
  IPreAttemptFlowFactory* preAttempts;
  DunmereGameBoard::PlayLevel::IPlayLevelFlowFactory* playLevelFlows;
  IUncompletedLevelAttemptLivesConsumer* livesConsumer;
  ILives* lives;
  Continue::IContinueFlowFactory* continues;
  IFirstTimePlayingProvider* firstTimePlaying;
  IFullscreenTransitionController* fullscreenTransition;
  IFullscreenTransitionViewFactory* transitionViews;
  IChestFlowFactory* chests;
  IMainProgressionModel* mainProgression;
  play::LevelAttemptFactory* levelAttempts;
  play::LevelStageFactory* levelStages;
};
// What main levels and the attempts at them are made with.
struct MainLevelServices : MainLevelsNeeds {
  IMainFlowTransitionController* transition;
  // Shared by the copies of this struct, so an attempt flow holds a part of it through services_
  // for as long as it lives.
  std::shared_ptr<int> running;  // flows of this game
};

// One attempt at a main level: the looks before it, the level on the full screen, continues, and its result.
class MainLevelAttemptFlow final : public ILevelAttemptFlow {
 public:
  using IPlayLevelFlow = DunmereGameBoard::PlayLevel::IPlayLevelFlow;

  // `previousPlayFlow`: of the failed attempt that still has the screen; may be none. `hasLostLife`: it has
  // cost one, and the player does not know yet.
  MainLevelAttemptFlow(const MainLevelServices& services, BoardEngine::LevelAsset& level,
                       std::shared_ptr<IPlayLevelFlow> previousPlayFlow, bool hasLostLife);

  // The level was already chosen in the constructor, so this just fills in the context and
  // succeeds.
  bool TryLoadingNextAvailableLevel(ILevelSessionDataWriter& data, LevelPlayingContext& context) override;
  void Initialize(ILevelSessionDataWriter& data) override;
  Step SetupAttempt(ILevelSessionDataWriter*) override { co_return; }
  Step RunAnyAvailableTutorial() override { co_return; }
  Step RunPrePlayerInteraction(IPreAttemptData*) override { co_return; }
  Step RunAttemptUntilFinalResult(ILevelSessionEventsInvoker* events, ILevelSessionDataWriter* data,
                                  IContinueFlowFactory*, SessionResultHolder endResult) override;
  Step RunFailedLevel(std::shared_ptr<IFailedLevelFlow> failedFlow, ILevelSessionDataWriter* data) override {
    co_yield failedFlow->Run(data, nullptr);
  }
  Step RunCompletedLevel(std::shared_ptr<ICompletedLevelFlow>, ILevelSessionDataWriter*) override {
    co_return;
  }
  // Nothing to do here: the play flow is cleaned up by ExitFullscreen(), or by the next attempt
  // after a failure.
  Step CleanUp() override { co_return; }
  bool CompletedLevel() const override;

  // Null until EnterLevel() has made the flow. After a failed attempt this is the flow that still
  // has the screen.
  const std::shared_ptr<IPlayLevelFlow>& PlayLevelFlow() const { return playFlow_; }
  // The clean-up is handed over to run while the screen is covered, so the player doesn't see the
  // level being taken apart. If this controller isn't on top of the stack, TransitionOut() returns
  // without taking it.
  Step ExitFullscreen() { return services_.transition->TransitionOut(CleanUpPlayFlow()); }
  Step CleanUpPlayFlow();
  Step OutOfMoves();
  Step Completed();
  Step ShowEndView(IAttemptEndedView* endedView, float delay);

 private:
  Step RunPreAttempt(EnumeratorResult<bool> mayStart);
  Step EnterLevel();
  Step Play(ILevelSessionEventsInvoker* events, ILevelSessionDataWriter* data);
  Step End();
  // Needs the holder that RunAttemptUntilFinalResult() stores. The last call wins: a Failed set
  // before a continue becomes Won if the goals are then met.
  void SetResult(LevelSessionResult result) { lastEndResult_.value()->SetSessionResult(result); }

  MainLevelServices services_;
  // A reference, so the level asset has to stay loaded for as long as the attempt exists.
  BoardEngine::LevelAsset& currentLevel_;
  std::shared_ptr<IPlayLevelFlow> previousPlayFlow_;
  // Just passed on to the pre-attempt flow; no life is taken or given back for it here.
  const bool hasLostLife_;
  std::shared_ptr<MainLevelAttemptMetrics> metrics_;
  SessionResultHolder lastEndResult_;
  // Written by the play flow, which gets it in EnterLevel(), and read by Play() and End() after
  // each run.
  EnumeratorResult<play::LevelAttemptState> attemptState_;
  std::unique_ptr<MainLevelAftermathController> aftermathController_;  // outlives the flow that tells it
  // Declared last of these, so this share of the flow is released before the controller it reports
  // to.
  std::shared_ptr<IPlayLevelFlow> playFlow_;
};

}  // namespace Dunmere::MainLevels
