/*
 * Gives HintOutlineParticles its TYPE entry and defines nothing more.
 */
#include "board/view/hints/HintOutlineParticles.h"

namespace DunmereGameBoard {

TYPE(HintOutlineParticles)

}  // namespace DunmereGameBoard
