/*
 * Declares what a battle brings to each registry of stage kinds: a board factory, the interface,
 * the runner, three views and the metrics. Most of the factories are thin and pass straight on to
 * an AssetModel function. BattleSystem owns one of each as a member and registers them while it is
 * constructed.
 */
#pragma once

#include "board/factory/BattleGameBoardFactory.h"
#include "play/stages/CollectGoals.h"

// Battles: stages whose goals are targets above the board.
namespace DunmereGameBoard::Battles {

using Dunmere::Continue::IContinueView;
using Dunmere::PreAttempts::IPreAttemptView;

namespace AssetModel {
const RectPlace* GetBattleUI();
IPreAttemptView* CreatePreAttemptViewBoss();
IContinueView* CreateContinueViewBoss();
Dunmere::IPlayButton* CreatePlayButtonHomeTabBoss();
}  // namespace AssetModel

// A snapshot filled by CreateData; it does not follow the battle afterwards.
struct BattleStageMetricsData final : play::CustomStageMetricsData {
  std::int32_t RemainingHealth = 0;  // of the targets that were still to be beaten
  void fields(engine::Fields& f) override { f("RemainingHealth", RemainingHealth); }
};

class BattleInGameUIProvider final : public IInGameUIProvider {
 public:
  InGameUIInfo GetUIInfo() override { return {AssetModel::GetBattleUI(), true}; }
};
class BattlePreAttemptViewFactory final : public Dunmere::PreAttempts::IPreAttemptViewFactory {
 public:
  // The level's data is ignored, so battles look alike at any difficulty, unlike the ordinary
  // stages, which choose a template by it.
  IPreAttemptView* Create(const LevelData&) override { return AssetModel::CreatePreAttemptViewBoss(); }
};
class BattlePlayButtonFactory final : public Dunmere::IPlayButtonFactory {
 public:
  Dunmere::IPlayButton* Create(const LevelData&) override {
    return AssetModel::CreatePlayButtonHomeTabBoss();
  }
};
class BattleContinueViewFactory final : public Dunmere::Continue::IContinueViewFactory {
 public:
  IContinueView* Create(const LevelData&) override { return AssetModel::CreateContinueViewBoss(); }
};
class BattleStageMetricsFactory final : public play::ICustomStageMetricsFactory {
 public:
  // Defined in the source file, because the metrics class it makes is local to that file.
  std::unique_ptr<play::ICustomStageMetrics> CreateMetrics(play::ILevelAttempt& levelAttempt,
                                                           play::ILevelStage&) override;
};

// Registers battles with everything that asks for kinds of stages.
class BattleSystem {
 public:
  BattleSystem(StageTypeRegistry<IGameBoardFactory>* boards, StageTypeRegistry<IInGameUIProvider>* interfaces,
               StageTypeRegistry<play::ILevelStageAttemptRunnerFactory>* runners,
               StageTypeRegistry<Dunmere::PreAttempts::IPreAttemptViewFactory>* preAttemptViews,
               StageTypeRegistry<Dunmere::IPlayButtonFactory>* playButtons,
               StageTypeRegistry<Dunmere::Continue::IContinueViewFactory>* continueViews,
               StageTypeRegistry<play::ICustomStageMetricsFactory>* metrics);

 private:
  // Registered by address, so these members must live as long as the registries may hand them out.
  BattleGameBoardFactory board_;
  BattleInGameUIProvider interface_;
  // The same runner factory as for ordinary stages: a battle has no runner of its own.
  play::CollectGoalLevelStageAttemptRunnerFactory runner_;
  BattlePreAttemptViewFactory preAttemptView_;
  BattlePlayButtonFactory playButton_;
  BattleContinueViewFactory continueView_;
  BattleStageMetricsFactory metrics_;
};

}  // namespace DunmereGameBoard::Battles
