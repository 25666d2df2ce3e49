#include "board/blockers/Launchers.h"

namespace DunmereGameBoard {

TYPE(LauncherState, JsonId{"LauncherState"})
TYPE(Launcher)

}  // namespace DunmereGameBoard
