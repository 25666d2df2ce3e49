#include "play/mainlevels/UnpaidLevel.h"

#include "foundation/composition/Producer.h"

namespace Dunmere::MainLevels {

SERVICE(UnpaidLevel, IMainLevelProvider)

// A paid one is stored too: what is missing in a damaged store comes back from the version before.
void UnpaidLevel::Store(Record record) {
  record_ = record;
  storage_->Save(record);
}

void UnpaidLevel::CountAsWon() {
  for (std::int32_t next; levels_.TryGetLevelNumber(next) && next <= Number();)
    levels_.IncrementToNextLevel();
}

}  // namespace Dunmere::MainLevels
