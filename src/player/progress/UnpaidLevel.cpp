#include "player/progress/UnpaidLevel.h"

#include "foundation/composition/Producer.h"

namespace Dunmere::MainLevels {

SERVICE(UnpaidLevel, IMainLevelProvider)

// Who doesn't stand there yet has taken over the phone from the one who won it.
UnpaidLevel::UnpaidLevel(IMainLevelProvider* levels) : levels_(*levels) {
  std::int32_t next;
  if (Number() > 0 && levels_.TryGetLevelNumber(next) && next < Number()) Clear();
}

// A paid one is stored too: what is missing in a damaged store comes back from the version before.
void UnpaidLevel::Store(Record record) {
  record_ = record;
  storage_->Save(record);
}

void UnpaidLevel::CountAsWon() {
  std::int32_t next;
  if (levels_.TryGetLevelNumber(next) && next == Number()) levels_.IncrementToNextLevel();
}

}  // namespace Dunmere::MainLevels
