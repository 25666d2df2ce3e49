#include "board/battles/BattleData.h"

namespace DunmereGameBoard {

TYPE(BattleData, JsonId{"Battle"})

}  // namespace DunmereGameBoard
