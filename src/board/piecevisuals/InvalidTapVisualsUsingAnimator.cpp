/*
 * Registers the component that answers an invalid tap through an animator.
 */
#include "board/piecevisuals/InvalidTapVisualsUsingAnimator.h"

namespace DunmereGameBoard {

TYPE(InvalidTapVisualsUsingAnimator)

}  // namespace DunmereGameBoard
