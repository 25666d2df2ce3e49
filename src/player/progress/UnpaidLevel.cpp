#include "player/progress/UnpaidLevel.h"

#include "engine/storage/Storage.h"
#include "foundation/composition/Producer.h"

namespace Dunmere::MainLevels {

SERVICE(UnpaidLevel, IMainLevelProvider)

// Who doesn't stand there yet has taken over the phone from the one who won it.
UnpaidLevel::UnpaidLevel(IMainLevelProvider* levels) : levels_(*levels) {
  std::int32_t next;
  if (Number() > 0 && levels_.TryGetLevelNumber(next) && next < Number()) Clear();
}

// A paid one is stored too: what is missing in a damaged store comes back from the version before.
// A new one is on disk at once: a crash while the fireworks go off must not cost the win.
void UnpaidLevel::Store(Record record) {
  const bool isNew = record.Number > 0 && record.Number != record_.Number;
  record_ = record;
  storage_->Save(record);
  if (isNew) engine::storage::saveToDisk();
}

void UnpaidLevel::CountAsWon() {
  std::int32_t next;
  if (levels_.TryGetLevelNumber(next) && next == Number()) levels_.IncrementToNextLevel();
}

}  // namespace Dunmere::MainLevels
