/*
 * Registers the duel record's type under the JSON id "pvp".
 */
#include "board/battles/PvpLevelData.h"

namespace DunmereGameBoard {

TYPE(PvpLevelData, JsonId{"pvp"})

}  // namespace DunmereGameBoard
