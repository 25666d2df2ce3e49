/*
 * Puts together the factories for attempts and stages, and enters the collect-goals kind of stage
 * in the three registries that supply its board, interface and attempt runner.
 */
#include "play/stages/LevelAttempts.h"

#include "foundation/composition/Producer.h"

namespace play {

BUILDER(LevelAttemptsSystem)

LevelAttemptsSystem LevelAttemptsSystem::Build(IGameBoardFactory* gameBoardFactory) {
  LevelAttemptsSystem system;
  system.levelStageAttemptRunnerFactoryRegistry =
      std::make_unique<StageTypeRegistry<ILevelStageAttemptRunnerFactory>>();
  // The factory keeps a reference to the registry. That lives on the heap, so its address stays
  // the same when the system is moved out of here.
  system.levelStageFactory =
      std::make_unique<LevelStageFactory>(*gameBoardFactory, *system.levelStageAttemptRunnerFactoryRegistry);
  system.levelAttemptFactory = std::make_unique<LevelAttemptFactory>();
  system.visualLevelAttemptFactory = std::make_unique<VisualLevelAttemptFactory>();
  return system;
}

}  // namespace play

namespace DunmereGameBoard::CollectGoals {

SERVICE(CollectGoalSystem, StageTypeRegistry<IGameBoardFactory>, StageTypeRegistry<IInGameUIProvider>,
        StageTypeRegistry<play::ILevelStageAttemptRunnerFactory>)

CollectGoalSystem::CollectGoalSystem(StageTypeRegistry<IGameBoardFactory>* boards,
                                     StageTypeRegistry<IInGameUIProvider>* interfaces,
                                     StageTypeRegistry<play::ILevelStageAttemptRunnerFactory>* runners) {
  // The registries receive pointers to members, so this object must stay in place for as long as
  // they are asked.
  boards->Register<CollectGoalStageType>(&board_);
  interfaces->Register<CollectGoalStageType>(&interface_);
  runners->Register<CollectGoalStageType>(&runner_);
}

}  // namespace DunmereGameBoard::CollectGoals
