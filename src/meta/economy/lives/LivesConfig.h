#pragma once

#include <cstdint>

#include "engine/types/Fields.h"

namespace QuellarModules::Lives {

// How many lives a player has, and how many seconds each takes to come back.
struct LivesConfig {
  std::int32_t LifeRegenerationTime = 0, NotLoggedInMaxlives = 0, LoggedInMaxlives = 0;
  // Kept for documents that have them.
  std::int32_t InfiniteLivesDurationInSeconds = 0, InfiniteLivesPopupInterval = 0,
               LevelRequiredForInfiniteLivesPopup = 0, MinSecondsBetweenShowSendLivesAtStart = 0;
  void fields(Fields& f) {
    f("LifeRegenerationTime", LifeRegenerationTime), f("NotLoggedInMaxlives", NotLoggedInMaxlives),
        f("LoggedInMaxlives", LoggedInMaxlives),
        f("InfiniteLivesDurationInSeconds", InfiniteLivesDurationInSeconds),
        f("InfiniteLivesPopupInterval", InfiniteLivesPopupInterval),
        f("LevelRequiredForInfiniteLivesPopup", LevelRequiredForInfiniteLivesPopup),
        f("MinSecondsBetweenShowSendLivesAtStart", MinSecondsBetweenShowSendLivesAtStart);
  }
};

}  // namespace QuellarModules::Lives
