#include "play/mainlevels/EndScreens.h"

namespace Dunmere::MainLevels {

TYPE(AttemptEndedView)
TYPE(LevelCompleteView)
TYPE(MainLevelAftermathView)
TYPE(MainLevelRewardView)

}  // namespace Dunmere::MainLevels
