/*
 * Keeps the progress writer and the chests in static pointers, so that a plain console function
 * can reach them; both are null before the system is built and after it is destroyed.
 */
#pragma once

#include "meta/economy/chests/Chests.h"
#include "player/progress/MainProgression.h"

namespace Dunmere::MainLevelCheats {

// Gives developers the run of the levels.
class MainLevelsCheatsSystem final {
 public:
  MainLevelsCheatsSystem(IMainProgressionModelWriter* progression, IChestsModel* chestsModel) {
    mainProgression = progression;
    chests = chestsModel;
  }
  ~MainLevelsCheatsSystem() {
    mainProgression = nullptr;
    chests = nullptr;
  }
  static inline IMainProgressionModelWriter* mainProgression = nullptr;
  static inline IChestsModel* chests = nullptr;
};

}  // namespace Dunmere::MainLevelCheats
