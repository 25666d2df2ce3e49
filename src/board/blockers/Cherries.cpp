#include "board/blockers/Cherries.h"

namespace DunmereGameBoard {

TYPE(Cherry)

}  // namespace DunmereGameBoard
