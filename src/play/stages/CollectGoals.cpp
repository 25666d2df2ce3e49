/*
 * Builds the objects that level attempts are made from, and registers the ordinary kind of stage.
 * Build wires registries into factories and returns them all in one struct. The registries start
 * out empty; systems such as CollectGoalSystem fill them by stage type afterwards. The views of
 * the ordinary kind are loaded by path, and for two of them the path depends on the level's
 * difficulty.
 */
#include "play/stages/CollectGoals.h"

#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "play/boosters/Boosters.h"

namespace play {

BUILDER(LevelAttemptsSystem)

LevelAttemptsSystem LevelAttemptsSystem::Build(IGameBoardFactory* gameBoardFactory,
                                               PlayFlow::IBoosterModel* boosterModel,
                                               IPerformanceTierProvider* performanceTierProvider) {
  LevelAttemptsSystem system;
  // Comes before the stage factory, which takes a reference to it. Since the registry lives on the
  // heap, its address stays the same when the struct is returned.
  system.levelStageAttemptRunnerFactoryRegistry =
      std::make_unique<StageTypeRegistry<ILevelStageAttemptRunnerFactory>>();
  system.levelStageFactory =
      std::make_unique<LevelStageFactory>(*gameBoardFactory, *system.levelStageAttemptRunnerFactoryRegistry);
  system.customStageMetricsFactoryRegistry =
      std::make_unique<StageTypeRegistry<ICustomStageMetricsFactory>>();
  // The chain runs from registry to level metrics to attempt factory, so these steps cannot change
  // places.
  system.customLevelMetricsFactory =
      std::make_unique<CustomLevelMetricsFactory>(*system.customStageMetricsFactoryRegistry);
  system.levelAttemptFactory =
      std::make_unique<LevelAttemptFactory>(*boosterModel, *system.customLevelMetricsFactory);
  system.visualLevelAttemptFactory = std::make_unique<VisualLevelAttemptFactory>(*performanceTierProvider);
  return system;
}

}  // namespace play

namespace DunmereGameBoard::CollectGoals {

using Dunmere::Continue::IContinueView;
using Dunmere::Continue::IContinueViewFactory;
using Dunmere::PreAttempts::IPreAttemptView;
using Dunmere::PreAttempts::IPreAttemptViewFactory;

SERVICE(CollectGoalSystem, StageTypeRegistry<IGameBoardFactory>, StageTypeRegistry<IInGameUIProvider>,
        StageTypeRegistry<play::ILevelStageAttemptRunnerFactory>, StageTypeRegistry<IPreAttemptViewFactory>,
        StageTypeRegistry<Dunmere::IPlayButtonFactory>, StageTypeRegistry<IContinueViewFactory>)

namespace {

// The path of the template that shows how hard the level is.
std::string ForDifficulty(const char* path, const LevelData& levelData) {
  // A level without basic data is treated as normal.
  auto* basic = levelData.GetData<LevelBasicData>();
  const LevelDifficulty difficulty = basic ? basic->Difficulty : LevelDifficulty::Normal;
  // "PlayButtons/PlayButtonHomeTab" becomes "PlayButtons/PlayButtonHomeTabSuperHard" for VeryHard
  // and "PlayButtons/PlayButtonHomeTabHard" for Hard. Any other difficulty keeps the bare path, so
  // a template must exist under each of the three names.
  return std::string(path) + (difficulty == LevelDifficulty::VeryHard ? "SuperHard"
                              : difficulty == LevelDifficulty::Hard   ? "Hard"
                                                                      : "");
}

}  // namespace

IPreAttemptView* CollectGoalPreAttemptViewFactory::Create(const LevelData& levelData) {
  return AssetModels::Create<IPreAttemptView>(
      ForDifficulty("PreAttempts/PreAttemptViewCollectGoal", levelData));
}
// One template serves all difficulties here, so the path gets no suffix.
IContinueView* CollectGoalContinueViewFactory::Create(const LevelData&) {
  return AssetModels::Create<IContinueView>("Continue/ContinueViewCollectGoal");
}
Dunmere::IPlayButton* CollectGoalPlayButtonFactory::Create(const LevelData& levelData) {
  return AssetModels::Create<Dunmere::IPlayButton>(ForDifficulty("PlayButtons/PlayButtonHomeTab", levelData));
}

CollectGoalSystem::CollectGoalSystem(StageTypeRegistry<IGameBoardFactory>* boards,
                                     StageTypeRegistry<IInGameUIProvider>* interfaces,
                                     StageTypeRegistry<play::ILevelStageAttemptRunnerFactory>* runners,
                                     StageTypeRegistry<IPreAttemptViewFactory>* preAttemptViews,
                                     StageTypeRegistry<Dunmere::IPlayButtonFactory>* playButtons,
                                     StageTypeRegistry<IContinueViewFactory>* continueViews) {
  // Addresses of members are stored, so the system must not move or go away while the registries
  // are in use. No metrics factory is registered for this kind.
  boards->Register<CollectGoalStageType>(&board_);
  interfaces->Register<CollectGoalStageType>(&interface_);
  runners->Register<CollectGoalStageType>(&runner_);
  preAttemptViews->Register<CollectGoalStageType>(&preAttemptView_);
  playButtons->Register<CollectGoalStageType>(&playButton_);
  continueViews->Register<CollectGoalStageType>(&continueView_);
}

}  // namespace DunmereGameBoard::CollectGoals
