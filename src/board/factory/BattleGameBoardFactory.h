#pragma once

#include "board/factory/GameBoardFactory.h"

namespace DunmereGameBoard::Battles {

// Boards over which targets stand to be shot at.
class BattleGameBoardFactory final : public GameBoardFactoryBase {
  void CreateSystems(GameBoard& gameBoard, GameBoardFactoryDependencyRegistry& dependencyRegistry) override;
};

}  // namespace DunmereGameBoard::Battles
