/*
 * Gives VisualHint its TYPE entry and defines nothing more.
 */
#include "board/view/hints/VisualHint.h"

namespace DunmereGameBoard {

TYPE(VisualHint)

}  // namespace DunmereGameBoard
