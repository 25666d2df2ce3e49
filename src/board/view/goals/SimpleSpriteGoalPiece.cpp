/*
 * Gives SimpleSpriteGoalPiece its TYPE entry and defines nothing more.
 */
#include "board/view/goals/SimpleSpriteGoalPiece.h"

namespace DunmereGameBoard {

TYPE(SimpleSpriteGoalPiece)

}  // namespace DunmereGameBoard
