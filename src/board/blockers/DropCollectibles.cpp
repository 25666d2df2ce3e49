#include "board/blockers/DropCollectibles.h"

namespace DunmereGameBoard {

TYPE(DropCollectible)

}  // namespace DunmereGameBoard
