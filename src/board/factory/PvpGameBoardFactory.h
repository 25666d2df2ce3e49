#pragma once

#include "board/factory/GameBoardFactory.h"

namespace DunmereGameBoard {

// Adds the duel to the common rules.
class PvpGameBoardFactory final : public GameBoardFactoryBase {
  void CreateSystems(GameBoard& gameBoard, GameBoardFactoryDependencyRegistry& dependencies) override;
};

}  // namespace DunmereGameBoard
