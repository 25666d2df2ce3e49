/*
 * Holds the TYPE line for InvalidTapVisualsUsingAnimator; the code is in the header.
 */
#include "boardview/pieces/InvalidTapVisualsUsingAnimator.h"

namespace DunmereGameBoard {

TYPE(InvalidTapVisualsUsingAnimator)

}  // namespace DunmereGameBoard
