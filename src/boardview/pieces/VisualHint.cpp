/*
 * Holds the TYPE line for VisualHint; the code is in the header.
 */
#include "boardview/pieces/VisualHint.h"

namespace DunmereGameBoard {

TYPE(VisualHint)

}  // namespace DunmereGameBoard
