/*
 * Declares the duel's runner, its plug-in factories and the system that registers them. The runner
 * factory combines the view stack, given once at the start, with the game board of each stage. The
 * runner then watches the board through references and shows its banners on the stack. PvpNeeds
 * gathers the registries and the stack that Build works with.
 */
#pragma once

#include "board/battles/PvpEnemySystem.h"
#include "board/factory/PvpGameBoardFactory.h"
#include "play/stages/CollectGoals.h"

// The duel: a stage that is won when the enemy's ship sinks and lost when the player's does.
namespace ExposedGameBoard::Pvp {

using namespace DunmereGameBoard;
using Dunmere::Continue::IContinueView;
using Dunmere::PreAttempts::IPreAttemptView;
using QuellarModules::ViewFramework::IView;
using QuellarModules::ViewFramework::IViewStack;

// A banner that can be cut short.
class ISkippableView : public virtual IView {
 public:
  virtual ViewButton& SkipButton() = 0;

 protected:
  // Protected, so nobody deletes a banner through this interface; the runner destroys the engine
  // object behind it instead.
  ~ISkippableView() = default;
};

namespace AssetModel {
const RectPlace* GetPvpUI();
ISkippableView* CreatePvpStartView();
ISkippableView* CreatePvpWinView();
ISkippableView* CreatePvpLoseView();
ISkippableView* CreatePvpDrawView();
IPreAttemptView* CreatePreAttemptViewPvp();
IContinueView* CreateContinueViewPvp();
Dunmere::IPlayButton* CreatePlayButtonHomeTabPVP();
}  // namespace AssetModel

class PvpLevelStageAttemptRunner final : public play::ILevelStageAttemptRunner {
 public:
  // The board must have its stability, a BattleTargetSystem and a PvpEnemySystem, as all three are
  // dereferenced.
  PvpLevelStageAttemptRunner(GameBoard& gameBoard, IViewStack& viewStack);
  bool IsBlockingInput() const override { return isBlockingInput_; }
  Step RunPreAttempt() override;
  Step RunAttempt(EnumeratorResult<play::LevelAttemptState> result) override;
  Step RunPostAftermath() override;
  Step RunFailedAttempt() override { return ShowSkippableView(AssetModel::CreatePvpLoseView); }
  void CheatComplete() override;
  // Takes away what is left: with 7 moves it adds -7. While both ships are afloat, RunAttempt then
  // reports OutOfMoves, not Failed.
  void CheatFail() override { movesTracker_.AddMoves(-movesTracker_.CurrentMoves()); }

 private:
  // Takes the function that makes the banner, so the view is created only when the step runs.
  Step ShowSkippableView(ISkippableView* (*create)());

  // Borrowed from the board, which must outlive the runner.
  IMovesTracker& movesTracker_;
  const IBoardStability& boardStability_;
  const BattleTargetSystem& battleTargetSystem_;
  const PvpEnemySystem& enemy_;
  // Built from battleTargetSystem_, so it must stay declared below it: members are initialized in
  // the order of declaration.
  PvpBattlePiecesAliveCounter battlePiecesAliveCounter_;
  IViewStack& viewStack_;
  // The first is written when RunAttempt decides, the second on each of its rounds and around the
  // opening banner.
  bool didLastAttemptResolveInADraw_ = false, isBlockingInput_ = false;
};

struct PvpStageMetricsData final : play::CustomStageMetricsData {
  std::int32_t EnemyHealth = 0, PlayerHealth = 0;  // 0 once a ship has sunk
  void fields(engine::Fields& f) override { f("EnemyHealth", EnemyHealth), f("PlayerHealth", PlayerHealth); }
};

class PvpInGameUIProvider final : public IInGameUIProvider {
 public:
  InGameUIInfo GetUIInfo() override { return {AssetModel::GetPvpUI(), true}; }
};
class PvpLevelStageAttemptRunnerFactory final : public play::ILevelStageAttemptRunnerFactory {
 public:
  explicit PvpLevelStageAttemptRunnerFactory(IViewStack& viewStack) : viewStack_(viewStack) {}
  std::unique_ptr<play::ILevelStageAttemptRunner> Create(GameBoard& gameBoard, const LevelData&) override {
    return std::make_unique<PvpLevelStageAttemptRunner>(gameBoard, viewStack_);
  }

 private:
  // Passed on to each runner by reference, so the stack must outlive them as well as this factory.
  IViewStack& viewStack_;
};
class PvpPreAttemptViewFactory final : public Dunmere::PreAttempts::IPreAttemptViewFactory {
 public:
  IPreAttemptView* Create(const LevelData&) override { return AssetModel::CreatePreAttemptViewPvp(); }
};
class PvpPlayButtonFactory final : public Dunmere::IPlayButtonFactory {
 public:
  Dunmere::IPlayButton* Create(const LevelData&) override { return AssetModel::CreatePlayButtonHomeTabPVP(); }
};
class PvpContinueViewFactory final : public Dunmere::Continue::IContinueViewFactory {
 public:
  IContinueView* Create(const LevelData&) override { return AssetModel::CreateContinueViewPvp(); }
};
class PvpStageMetricsFactory final : public play::ICustomStageMetricsFactory {
 public:
  std::unique_ptr<play::ICustomStageMetrics> CreateMetrics(play::ILevelAttempt&,
                                                           play::ILevelStage& levelStage) override;
};

// Build dereferences each of these pointers, so all must be set. None of them is owned.
struct PvpNeeds {
  StageTypeRegistry<IGameBoardFactory>* boards;
  StageTypeRegistry<IInGameUIProvider>* interfaces;
  StageTypeRegistry<play::ILevelStageAttemptRunnerFactory>* runners;
  StageTypeRegistry<Dunmere::PreAttempts::IPreAttemptViewFactory>* preAttemptViews;
  StageTypeRegistry<Dunmere::IPlayButtonFactory>* playButtons;
  StageTypeRegistry<Dunmere::Continue::IContinueViewFactory>* continueViews;
  StageTypeRegistry<play::ICustomStageMetricsFactory>* metrics;
  IViewStack* viewStack;
};
// Registers the duel with everything that asks for kinds of stages.
struct PvpSystem {
  // Keeps the registered factories alive. The type is hidden, but the shared pointer still
  // destroys them properly when its last copy goes, so hold on to one while the registries are in
  // use.
  std::shared_ptr<void> factories;
  static PvpSystem Build(PvpNeeds needs);
};

}  // namespace ExposedGameBoard::Pvp
