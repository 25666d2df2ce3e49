/*
 * Invokes TYPE for the two settings types outside their header.
 */
#include "board/view/core/VisualBoardSettings.h"

namespace DunmereGameBoard {

TYPE(VisualBoardSettings)
TYPE(VisualSwapSettings)

}  // namespace DunmereGameBoard
