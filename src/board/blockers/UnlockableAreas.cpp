/*
 * Gives the records of unlockable areas their ids in JSON.
 */
#include "board/blockers/UnlockableAreas.h"

namespace DunmereGameBoard {

TYPE(UnlockableAreaData, JsonId{"UnlockableArea"})
TYPE(UnlockableAreasData, JsonId{"UnlockableAreas"})

}  // namespace DunmereGameBoard
