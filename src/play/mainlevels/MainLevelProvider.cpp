/*
 * Turns the player's progress, a zero-based index, into a level of the database and into the
 * number shown for it, with one range check in front of both.
 */
#include "play/mainlevels/MainLevelProvider.h"

#include "foundation/composition/Producer.h"

namespace Dunmere::MainLevels {

SERVICE(MainLevelProvider, IMainProgressionModelWriter, BoardEngine::ILevelDatabaseLocator)

bool MainLevelProvider::IsThereALevel() {
  try {
    return Index() >= 0 && Index() < levels_.GetLevelDatabase().NumAvailable();
  } catch (const engine::Error& missing) {
    // A database that can't be had counts as one without levels, so callers see no level instead
    // of an error.
    engine::logWarning(std::string("There are no main levels: ") + missing.what());
    return false;
  }
}

// A level whose document can't be read is none: the document has told why.
BoardEngine::LevelAsset* MainLevelProvider::TryGetCurrentLevel() {
  if (!IsThereALevel()) return nullptr;
  BoardEngine::LevelAsset* level = levels_.GetLevelDatabase().LoadLevelAsset(Index());
  return level && level->LevelData() ? level : nullptr;
}

bool MainLevelProvider::TryGetLevelNumber(std::int32_t& number) {
  // Progress 4 gives number 5; without a level the number is still written, as 0.
  number = IsThereALevel() ? Index() + 1 : 0;
  return number > 0;
}

}  // namespace Dunmere::MainLevels
