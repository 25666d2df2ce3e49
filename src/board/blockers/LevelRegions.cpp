/*
 * Declares both level region types through TYPE, each with a JsonId.
 */
#include "board/blockers/LevelRegions.h"

namespace DunmereGameBoard {

TYPE(LevelRegion, JsonId{"LevelRegion"})
TYPE(LevelRegions, JsonId{"LevelRegions"})

}  // namespace DunmereGameBoard
