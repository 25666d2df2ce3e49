/*
 * Plugs battles into the stage registries and measures how much health is left in them. The
 * BattleSystem constructor files one factory per registry under BattleStageType, so later lookups
 * for that kind of stage reach the objects held by the system. The AssetModel functions load the
 * templates that those factories hand out. For metrics, CreateData walks the goals that remain,
 * matches each to a target on the board by piece id and adds up the hit points.
 */
#include "play/stages/Battles.h"

#include <algorithm>

#include "board/battles/BattleTargets.h"
#include "board/kernel/Health.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"

namespace DunmereGameBoard::Battles {

// The JSON id is a string of its own and does not follow a renaming of the struct.
TYPE(BattleStageMetricsData, JsonId{"BattleMetrics"})
SERVICE(BattleSystem, StageTypeRegistry<IGameBoardFactory>, StageTypeRegistry<IInGameUIProvider>,
        StageTypeRegistry<play::ILevelStageAttemptRunnerFactory>,
        StageTypeRegistry<Dunmere::PreAttempts::IPreAttemptViewFactory>,
        StageTypeRegistry<Dunmere::IPlayButtonFactory>,
        StageTypeRegistry<Dunmere::Continue::IContinueViewFactory>,
        StageTypeRegistry<play::ICustomStageMetricsFactory>)

const RectPlace* AssetModel::GetBattleUI() {
  return AssetModels::Get<RectPlace>("Battles/BattleUI");
}
IPreAttemptView* AssetModel::CreatePreAttemptViewBoss() {
  return AssetModels::Create<IPreAttemptView>("PreAttempts/PreAttemptViewBoss");
}
Dunmere::IPlayButton* AssetModel::CreatePlayButtonHomeTabBoss() {
  return AssetModels::Create<Dunmere::IPlayButton>("PlayButtons/PlayButtonHomeTabBoss");
}
IContinueView* AssetModel::CreateContinueViewBoss() {
  return AssetModels::Create<IContinueView>("Continue/ContinueViewBoss");
}

namespace {

// Keeps references only and reads them when CreateData is called, so the stage and its board must
// still exist then.
class BattleStageMetrics final : public play::ICustomStageMetrics {
 public:
  BattleStageMetrics(const BattleTargetSystem& battleTargetSystem, const IGameboardGoals& gameboardGoals)
      : battleTargetSystem_(battleTargetSystem), gameboardGoals_(gameboardGoals) {}
  std::shared_ptr<play::CustomStageMetricsData> CreateData() override {
    auto data = std::make_shared<BattleStageMetricsData>();
    // Beaten goals are no longer in this list, so they add nothing. With two goals left whose
    // targets have 30 and 12 hit points, the sum is 42; with none left it stays 0.
    for (const IGoalData* goal : gameboardGoals_.GetRemainingGoals())
      data->RemainingHealth += HealthOf(goal->PieceId());
    return data;
  }

 private:
  // Goals know a piece only by its id, so the target is found by comparing ids. An id without a
  // target, or a target without a health state, counts as 0.
  std::int32_t HealthOf(std::string_view id) const {
    const auto& targets = battleTargetSystem_.BattleTargetPieces();
    const auto found =
        std::ranges::find_if(targets, [id](const Piece* t) { return t->Definition().id == id; });
    const auto* health =
        found == targets.end() ? nullptr : (*found)->States.GetStateImplementing<IHealthState>();
    return health ? health->GetHitPoints() : 0;
  }
  const BattleTargetSystem& battleTargetSystem_;
  const IGameboardGoals& gameboardGoals_;
};

}  // namespace

std::unique_ptr<play::ICustomStageMetrics> BattleStageMetricsFactory::CreateMetrics(
    play::ILevelAttempt& levelAttempt, play::ILevelStage&) {
  play::ILevelStage& stage = *levelAttempt.CurrentStage();
  return std::make_unique<BattleStageMetrics>(*stage.GameBoard().GetSystem<BattleTargetSystem>(),
                                              stage.GameboardGoals());
}

BattleSystem::BattleSystem(StageTypeRegistry<IGameBoardFactory>* boards,
                           StageTypeRegistry<IInGameUIProvider>* interfaces,
                           StageTypeRegistry<play::ILevelStageAttemptRunnerFactory>* runners,
                           StageTypeRegistry<Dunmere::PreAttempts::IPreAttemptViewFactory>* preAttemptViews,
                           StageTypeRegistry<Dunmere::IPlayButtonFactory>* playButtons,
                           StageTypeRegistry<Dunmere::Continue::IContinueViewFactory>* continueViews,
                           StageTypeRegistry<play::ICustomStageMetricsFactory>* metrics) {
  // The registries receive addresses of members, so this object must stay in place for as long as
  // they are used.
  boards->Register<BattleStageType>(&board_);
  interfaces->Register<BattleStageType>(&interface_);
  runners->Register<BattleStageType>(&runner_);
  preAttemptViews->Register<BattleStageType>(&preAttemptView_);
  playButtons->Register<BattleStageType>(&playButton_);
  continueViews->Register<BattleStageType>(&continueView_);
  metrics->Register<BattleStageType>(&metrics_);
}

}  // namespace DunmereGameBoard::Battles
