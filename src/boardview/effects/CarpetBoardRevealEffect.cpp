/*
 * Registers the component's type; its behaviour sits inline in the header.
 */
#include "boardview/effects/CarpetBoardRevealEffect.h"

namespace DunmereGameBoard {

TYPE(CarpetBoardRevealEffect)

}  // namespace DunmereGameBoard
