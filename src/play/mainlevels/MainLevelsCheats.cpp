#include "engine/core/Errors.h"
#include "foundation/composition/Producer.h"
#include "foundation/console/Console.h"
#include "meta/economy/chests/Chests.h"
#include "play/mainlevels/MainProgression.h"

namespace Dunmere::MainLevelCheats {

// Gives developers the run of the levels.
class MainLevelsCheatsSystem final {
 public:
  MainLevelsCheatsSystem(IMainProgressionModelWriter* progression, IChestsModel* chestsModel) {
    mainProgression = progression, chests = chestsModel;
  }
  ~MainLevelsCheatsSystem() { mainProgression = nullptr, chests = nullptr; }
  static inline IMainProgressionModelWriter* mainProgression = nullptr;
  static inline IChestsModel* chests = nullptr;
};
SERVICE(MainLevelsCheatsSystem, IMainProgressionModelWriter, IChestsModel)

namespace {

void Level(std::int32_t levelNumber) {
  if (!MainLevelsCheatsSystem::mainProgression) throw engine::Error("There are no main levels yet");
  MainLevelsCheatsSystem::mainProgression->SetProgress(levelNumber - 1);
  MainLevelsCheatsSystem::chests->SyncProgression();
}
CONSOLE_COMMAND("Level", "Goto level number", Level)

}  // namespace
}  // namespace Dunmere::MainLevelCheats
