#include "board/blockers/DeathCountdown.h"

namespace DunmereGameBoard {

TYPE(DeathCountdownState)
TYPE(DeathCountdown)

}  // namespace DunmereGameBoard
