/*
 * Holds the type entry for a piece defined wholly in its header.
 */
#include "boardview/goals/SimpleSpriteGoalPiece.h"

namespace DunmereGameBoard {

TYPE(SimpleSpriteGoalPiece)

}  // namespace DunmereGameBoard
