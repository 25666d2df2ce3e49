#include "board/blockers/CrumblingWall.h"

namespace DunmereGameBoard {

TYPE(CrumblingWallState, JsonId{"CrumblingWallState"})
TYPE(CrumblingWall)

}  // namespace DunmereGameBoard
