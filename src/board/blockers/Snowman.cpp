#include "board/blockers/Snowman.h"

namespace DunmereGameBoard {

TYPE(Snowman)

}  // namespace DunmereGameBoard
