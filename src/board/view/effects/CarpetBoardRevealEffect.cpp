/*
 * Holds nothing but the TYPE line for CarpetBoardRevealEffect.
 */
#include "board/view/effects/CarpetBoardRevealEffect.h"

namespace DunmereGameBoard {

TYPE(CarpetBoardRevealEffect)

}  // namespace DunmereGameBoard
