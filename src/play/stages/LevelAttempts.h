#pragma once

#include "board/factory/GameBoardFactory.h"
#include "engine/resources/Resources.h"
#include "play/stages/Interface.h"
#include "play/stages/LevelStage.h"

// How the kinds of stages come together, and the ordinary kind: collect the goals within the moves.
namespace play {

struct LevelAttemptsSystem {
  std::unique_ptr<StageTypeRegistry<ILevelStageAttemptRunnerFactory>> levelStageAttemptRunnerFactoryRegistry;
  std::unique_ptr<LevelStageFactory> levelStageFactory;
  std::unique_ptr<LevelAttemptFactory> levelAttemptFactory;
  std::unique_ptr<IVisualLevelAttemptFactory> visualLevelAttemptFactory;
  static LevelAttemptsSystem Build(IGameBoardFactory* gameBoardFactory);
};

}  // namespace play

namespace DunmereGameBoard::CollectGoals {

class CollectGoalInGameUIProvider final : public IInGameUIProvider {
 public:
  InGameUIInfo GetUIInfo() override {
    return {engine::resources::load<RectPlace>("CollectGoals/CollectGoalUI"), false};
  }
};

// Registers the ordinary kind of stage with everything that asks for kinds.
class CollectGoalSystem {
 public:
  CollectGoalSystem(StageTypeRegistry<IGameBoardFactory>* boards,
                    StageTypeRegistry<IInGameUIProvider>* interfaces,
                    StageTypeRegistry<play::ILevelStageAttemptRunnerFactory>* runners);

 private:
  CollectGoalGameBoardFactory board_;
  CollectGoalInGameUIProvider interface_;
  play::CollectGoalLevelStageAttemptRunnerFactory runner_;
};

}  // namespace DunmereGameBoard::CollectGoals
