/*
 * Keeps the player's progress in the user settings and raises an event whenever it is set. Merging
 * takes the higher of two states, so 7 merged with 5 stays 7.
 */
#include "play/mainlevels/MainProgressionModel.h"

#include <algorithm>

#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules::GameCore::MainProgression {

using MainProgressionRecord = MainProgressionModel::PersistableState;
TYPE(MainProgressionRecord, Quellar::SettingsProviderAttribute("userProgression", false))
SERVICE(MainProgressionModel, IUserSettings)

void MainProgressionModel::PersistableState::MergeFromOther(const PersistableState& newest,
                                                            const PersistableState*) {
  Progress = std::max(Progress, newest.Progress);
}

void MainProgressionModel::SetProgress(std::int32_t progress) {
  userSettings.GetSettings<PersistableState>()->Progress = progress;
  userSettings.SaveLocalSettings();
  // Raised last, so that listeners who read the settings find the new value.
  ProgressChanged();
}

}  // namespace QuellarModules::GameCore::MainProgression
