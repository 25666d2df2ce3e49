/*
 * Holds the TYPE line for HintOutlineParticles; the code is in the header.
 */
#include "boardview/pieces/HintOutlineParticles.h"

namespace DunmereGameBoard {

TYPE(HintOutlineParticles)

}  // namespace DunmereGameBoard
