#include "board/blockers/Mirror.h"

namespace DunmereGameBoard {

TYPE(Mirror)

}  // namespace DunmereGameBoard
