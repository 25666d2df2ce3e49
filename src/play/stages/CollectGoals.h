/*
 * Holds the shared machinery for stages of any kind, and the plug-ins of the ordinary kind.
 * LevelAttemptsSystem owns the registries and the factories that work from them. CollectGoalSystem
 * owns its plug-ins as members and enters them in the registries it is given, which is the pattern
 * that other kinds of stages can follow.
 */
#pragma once

#include "board/factory/GameBoardFactory.h"
#include "engine/resources/Resources.h"
#include "play/mainlevels/Continue.h"
#include "play/mainlevels/PlayButton.h"
#include "play/mainlevels/PreAttempt.h"
#include "play/stages/AttemptMetrics.h"
#include "play/stages/Interface.h"
#include "play/stages/LevelStage.h"

// How the kinds of stages come together, and the ordinary kind: collect the goals within the moves.
namespace play {

// Members are destroyed in reverse order, so each factory goes before the registry or factory it
// was given. Keep the registries at the top.
struct LevelAttemptsSystem {
  std::unique_ptr<StageTypeRegistry<ILevelStageAttemptRunnerFactory>> levelStageAttemptRunnerFactoryRegistry;
  std::unique_ptr<StageTypeRegistry<ICustomStageMetricsFactory>> customStageMetricsFactoryRegistry;
  std::unique_ptr<ICustomLevelMetricsFactory> customLevelMetricsFactory;
  std::unique_ptr<LevelStageFactory> levelStageFactory;
  std::unique_ptr<LevelAttemptFactory> levelAttemptFactory;
  std::unique_ptr<IVisualLevelAttemptFactory> visualLevelAttemptFactory;
  // Each pointer is dereferenced, so none may be null. The struct does not own these three
  // objects.
  static LevelAttemptsSystem Build(IGameBoardFactory* gameBoardFactory, PlayFlow::IBoosterModel* boosterModel,
                                   IPerformanceTierProvider* performanceTierProvider);
};

}  // namespace play

namespace DunmereGameBoard::CollectGoals {

class CollectGoalInGameUIProvider final : public IInGameUIProvider {
 public:
  InGameUIInfo GetUIInfo() override {
    // Loaded directly from the engine's resources, not through AssetModels like the views.
    return {engine::resources::load<RectPlace>("CollectGoals/CollectGoalUI"), false};
  }
};

// The pop-up before a level tells how hard it is.
class CollectGoalPreAttemptViewFactory final : public Dunmere::PreAttempts::IPreAttemptViewFactory {
 public:
  Dunmere::PreAttempts::IPreAttemptView* Create(const LevelData& levelData) override;
};
class CollectGoalContinueViewFactory final : public Dunmere::Continue::IContinueViewFactory {
 public:
  Dunmere::Continue::IContinueView* Create(const LevelData&) override;
};
class CollectGoalPlayButtonFactory final : public Dunmere::IPlayButtonFactory {
 public:
  // Reads the difficulty from the level's data, as the pop-up does, so both show the same grade.
  Dunmere::IPlayButton* Create(const LevelData& levelData) override;
};

// Registers the ordinary kind of stage with everything that asks for kinds.
class CollectGoalSystem {
 public:
  CollectGoalSystem(StageTypeRegistry<IGameBoardFactory>* boards,
                    StageTypeRegistry<IInGameUIProvider>* interfaces,
                    StageTypeRegistry<play::ILevelStageAttemptRunnerFactory>* runners,
                    StageTypeRegistry<Dunmere::PreAttempts::IPreAttemptViewFactory>* preAttemptViews,
                    StageTypeRegistry<Dunmere::IPlayButtonFactory>* playButtons,
                    StageTypeRegistry<Dunmere::Continue::IContinueViewFactory>* continueViews);

 private:
  // The registries keep pointers to these members, so their lifetime is that of the system.
  CollectGoalGameBoardFactory board_;
  CollectGoalInGameUIProvider interface_;
  play::CollectGoalLevelStageAttemptRunnerFactory runner_;
  CollectGoalPreAttemptViewFactory preAttemptView_;
  CollectGoalPlayButtonFactory playButton_;
  CollectGoalContinueViewFactory continueView_;
};

}  // namespace DunmereGameBoard::CollectGoals
