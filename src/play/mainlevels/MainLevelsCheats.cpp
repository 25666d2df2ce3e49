/*
 * Adds a console command that jumps to a level: it writes the progress first and then has the
 * chests follow it.
 */
#include "play/mainlevels/MainLevelsCheats.h"

#include "engine/core/Errors.h"
#include "foundation/composition/Producer.h"
#include "foundation/console/Console.h"

namespace Dunmere::MainLevelCheats {

SERVICE(MainLevelsCheatsSystem, IMainProgressionModelWriter, IChestsModel)

namespace {

void Level(std::int32_t levelNumber) {
  if (!MainLevelsCheatsSystem::mainProgression) throw engine::Error("There are no main levels yet");
  // Progress is one below the level number: "Level 5" stores 4.
  MainLevelsCheatsSystem::mainProgression->SetProgress(levelNumber - 1);
  MainLevelsCheatsSystem::chests->SyncProgression();
}
CONSOLE_COMMAND("Level", "Goto level number", Level)

}  // namespace
}  // namespace Dunmere::MainLevelCheats
