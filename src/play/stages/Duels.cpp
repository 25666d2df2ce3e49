/*
 * Runs a duel from its opening banner to its closing one, and registers everything a duel needs.
 * The runner's steps are coroutines: RunPreAttempt shows the start banner, RunAttempt polls the
 * board until there is an outcome, and a win, draw or lose banner follows. RunAttempt leaves a
 * flag behind that RunPostAftermath needs to tell a draw from a win. The metrics read the health
 * of both sides from the same battle system, and PvpSystem::Build keeps the factories alive behind
 * the registered pointers.
 */
#include "play/stages/Duels.h"

#include "board/kernel/Health.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "ui/localization/L.h"

namespace ExposedGameBoard::Pvp {

using play::LevelAttemptState;

TYPE(PvpStageMetricsData, JsonId{"PvpMetrics"})
BUILDER(PvpSystem)

// --- views ------------------------------------------------------------------------------------------------

class PvpSkippableView final : public engine::Component, public ISkippableView {
 public:
  void fields(engine::Fields& f) override { f("skipButton", skipButton); }
  engine::Object* gameObject() const override { return object(); }
  ViewButton& SkipButton() override { return skipButton; }
  ViewButton skipButton;
};
TYPE(PvpSkippableView)

class PvpContinueView final : public engine::Component, public IContinueView {
 public:
  void fields(engine::Fields& f) override {
    f("closeButton", closeButton), f("continueButton", continueButton), f("costLabel", costLabel);
  }
  engine::Object* gameObject() const override { return object(); }
  ViewButton& CloseButton() override { return closeButton; }
  ViewButton& ContinueButton() override { return continueButton; }
  // Nothing in this view depends on the stage; only the cost is filled in, by ShowCost.
  void UpdateUI(play::ILevelStage&) override {}
  void ShowCost(std::int32_t cost) override { costLabel->setText(L::FormatNumber(cost)); }
  ViewButton closeButton, continueButton;
  Ref<engine::Text> costLabel;
};
TYPE(PvpContinueView)

const RectPlace* AssetModel::GetPvpUI() {
  return AssetModels::Get<RectPlace>("Pvp/PvpUI");
}
ISkippableView* AssetModel::CreatePvpStartView() {
  return AssetModels::Create<ISkippableView>("Pvp/StartView/PvpStartView");
}
ISkippableView* AssetModel::CreatePvpWinView() {
  return AssetModels::Create<ISkippableView>("Pvp/WinView/PvpWinView");
}
ISkippableView* AssetModel::CreatePvpLoseView() {
  return AssetModels::Create<ISkippableView>("Pvp/LoseView/PvpLoseView");
}
ISkippableView* AssetModel::CreatePvpDrawView() {
  return AssetModels::Create<ISkippableView>("Pvp/DrawView/PvpDrawView");
}
IPreAttemptView* AssetModel::CreatePreAttemptViewPvp() {
  return AssetModels::Create<IPreAttemptView>("PreAttempts/PreAttemptViewPvp");
}
IContinueView* AssetModel::CreateContinueViewPvp() {
  return AssetModels::Create<IContinueView>("Continue/ContinueViewPvp");
}
Dunmere::IPlayButton* AssetModel::CreatePlayButtonHomeTabPVP() {
  return AssetModels::Create<Dunmere::IPlayButton>("PlayButtons/PlayButtonHomeTabPVP");
}

// --- an attempt -------------------------------------------------------------------------------------------

PvpLevelStageAttemptRunner::PvpLevelStageAttemptRunner(GameBoard& gameBoard, IViewStack& viewStack)
    : movesTracker_(gameBoard.MovesTracker),
      boardStability_(*gameBoard.Stability()),
      battleTargetSystem_(*gameBoard.GetSystem<BattleTargetSystem>()),
      enemy_(*gameBoard.GetSystem<PvpEnemySystem>()),
      battlePiecesAliveCounter_(battleTargetSystem_),
      viewStack_(viewStack) {}

Step PvpLevelStageAttemptRunner::RunPreAttempt() {
  isBlockingInput_ = true;
  // Set up before the banner is shown, so that input is released when this step ends.
  co_yield Fiber::OnExit{[this] { isBlockingInput_ = false; }};
  co_yield ShowSkippableView(AssetModel::CreatePvpStartView);
}

// Nothing is decided while a bullet flies: the last shot may sink either ship, or both. Nor before the enemy
// has answered the last move: nobody shall pay for more moves with a ship that sinks.
Step PvpLevelStageAttemptRunner::RunAttempt(EnumeratorResult<LevelAttemptState> result) {
  // The yield stands in the loop's header so that continue also waits before the next count.
  for (;; co_yield nullptr) {
    std::int32_t friendCount, enemyCount;
    battlePiecesAliveCounter_.CountAlive(friendCount, enemyCount);
    const bool isOutOfMoves = movesTracker_.CurrentMoves() < 1;
    // Input closes as soon as an end is in sight, even if the result must still wait. It is worked
    // out anew each round, so it opens again if moves are added in the meantime.
    isBlockingInput_ = friendCount == 0 || enemyCount == 0 || isOutOfMoves;
    if (!isBlockingInput_ || !boardStability_.IsBoardStable() ||
        !battleTargetSystem_.BulletSimulation().Bullets().empty() || enemy_.IsAboutToFire())
      continue;
    // Stored for RunPostAftermath, because the result has no value for a draw.
    didLastAttemptResolveInADraw_ = friendCount == 0 && enemyCount == 0;
    // The enemy is tested first: with both ships sunk the result is CompletedGoals, with only the
    // player's sunk it is Failed. OutOfMoves is left for two ships afloat and no moves.
    result.set(enemyCount == 0    ? LevelAttemptState::CompletedGoals
               : friendCount == 0 ? LevelAttemptState::Failed
                                  : LevelAttemptState::OutOfMoves);
    co_return;
  }
}

Step PvpLevelStageAttemptRunner::RunPostAftermath() {
  // Reached with the flag from the last RunAttempt, so that must have finished before.
  return ShowSkippableView(didLastAttemptResolveInADraw_ ? AssetModel::CreatePvpDrawView
                                                         : AssetModel::CreatePvpWinView);
}

// A banner stays as long as its way in takes.
Step PvpLevelStageAttemptRunner::ShowSkippableView(ISkippableView* (*create)()) {
  ISkippableView* view = create();
  // Held besides the raw view pointer, so that the code can tell after the waiting whether the
  // object is still there.
  Ref<Object> object(view->gameObject());
  EnumeratorResult<bool> skipped;
  view->SkipButton().Clicked().add([skipped] { skipped.set(true); });
  Fiber comingIn;
  // The fiber is stepped by hand in the loop below, which lets a click on the skip button end the
  // way in early.
  comingIn.Start(viewStack_.PushView(view, true));
  while (comingIn.Step() && !skipped) co_yield nullptr;
  // Ends a way in that was skipped halfway, before the view is popped.
  comingIn.Terminate();
  // With its object gone, the view pointer must not be used any more.
  if (!object) co_return;
  co_yield viewStack_.PopView(view, true);
  engine::destroy(object.get());
}

void PvpLevelStageAttemptRunner::CheatComplete() {
  // The predicate picks the side, here all that is not friendly. No result is set; that remains
  // the task of RunAttempt with its own count.
  for (Piece* ship : battlePiecesAliveCounter_.IterateAllEnemies(
           [this](const Piece* piece) { return !battlePiecesAliveCounter_.IsPieceFriendly(piece); }))
    ship->Die();
}

// --- plug-ins ---------------------------------------------------------------------------------------------

namespace {

class PvpStageMetrics final : public play::ICustomStageMetrics {
 public:
  explicit PvpStageMetrics(const BattleTargetSystem& battleTargetSystem) : counter_(battleTargetSystem) {}
  std::shared_ptr<play::CustomStageMetricsData> CreateData() override {
    auto data = std::make_shared<PvpStageMetricsData>();
    data->EnemyHealth = GetHealth(false);
    data->PlayerHealth = GetHealth(true);
    return data;
  }

 private:
  // Gives the health of the first ship on the wanted side that has a health state, not a sum. With
  // no such ship it gives 0.
  std::int32_t GetHealth(bool friendly) const {
    for (const Piece* ship : counter_.IterateAllEnemies(
             [&](const Piece* piece) { return counter_.IsPieceFriendly(piece) == friendly; }))
      if (auto* health = ship->States.GetState<HealthState>()) return health->hitPoints;
    return 0;
  }
  PvpBattlePiecesAliveCounter counter_;
};

}  // namespace

std::unique_ptr<play::ICustomStageMetrics> PvpStageMetricsFactory::CreateMetrics(
    play::ILevelAttempt&, play::ILevelStage& levelStage) {
  // The battle system is dereferenced, so the stage must have a board with one.
  return std::make_unique<PvpStageMetrics>(*levelStage.GameBoard().GetSystem<BattleTargetSystem>());
}

PvpSystem PvpSystem::Build(PvpNeeds needs) {
  // Local to this function; outside, the factories are known only as an untyped pointer that keeps
  // them alive.
  struct Factories {
    explicit Factories(IViewStack& viewStack) : runner(viewStack) {}
    PvpGameBoardFactory board;
    PvpInGameUIProvider interface;
    PvpLevelStageAttemptRunnerFactory runner;
    PvpPreAttemptViewFactory preAttemptView;
    PvpPlayButtonFactory playButton;
    PvpContinueViewFactory continueView;
    PvpStageMetricsFactory metrics;
  };
  // All factories share one allocation, so the addresses registered below stay valid when the
  // PvpSystem is copied or moved.
  auto factories = std::make_shared<Factories>(*needs.viewStack);
  needs.boards->Register<PvpStageType>(&factories->board);
  needs.interfaces->Register<PvpStageType>(&factories->interface);
  needs.runners->Register<PvpStageType>(&factories->runner);
  needs.preAttemptViews->Register<PvpStageType>(&factories->preAttemptView);
  needs.playButtons->Register<PvpStageType>(&factories->playButton);
  needs.continueViews->Register<PvpStageType>(&factories->continueView);
  needs.metrics->Register<PvpStageType>(&factories->metrics);
  return {factories};
}

}  // namespace ExposedGameBoard::Pvp
