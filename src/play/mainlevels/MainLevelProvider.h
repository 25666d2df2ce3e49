/*
 * Gives the current main level and moves on to the next, holding no state of its own: each call
 * reads the progress model afresh.
 */
#pragma once

#include "board/levels/LevelDatabase.h"
#include "play/mainlevels/MainLevels.h"
#include "player/progress/MainProgression.h"

namespace Dunmere::MainLevels {

class MainLevelProvider final : public IMainLevelProvider {
 public:
  MainLevelProvider(IMainProgressionModelWriter* mainProgression, BoardEngine::ILevelDatabaseLocator* levels)
      : mainProgression_(*mainProgression), levels_(*levels) {}
  BoardEngine::LevelAsset* TryGetCurrentLevel() override;
  bool TryGetLevelNumber(std::int32_t& number) override;
  // There is no upper limit: with 50 levels, progress 49 becomes 50, and from then on no level is
  // found.
  void IncrementToNextLevel() override { mainProgression_.SetProgress(mainProgression_.Progress() + 1); }

 private:
  bool IsThereALevel();
  std::int32_t Index() const { return mainProgression_.Progress(); }
  IMainProgressionModelWriter& mainProgression_;
  BoardEngine::ILevelDatabaseLocator& levels_;
};

}  // namespace Dunmere::MainLevels
