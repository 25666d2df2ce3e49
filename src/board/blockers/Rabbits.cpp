#include "board/blockers/Rabbits.h"

namespace DunmereGameBoard {

TYPE(RabbitBushState, JsonId{"RabbitBushState"})
TYPE(RabbitBush)

void RabbitBush::PieceInitialized(Piece&) const {}

IGoalData* RabbitBush::CreateLogic(GameBoard&, const LevelGoal&) const {
  return nullptr;
}

}  // namespace DunmereGameBoard
