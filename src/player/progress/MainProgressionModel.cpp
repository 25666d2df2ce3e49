/*
 * Stores the number of main levels won in the player's settings, tells subscribers about it, and
 * settles which number counts when two states are merged.
 */
#include "player/progress/MainProgressionModel.h"

#include <algorithm>

#include "cloud/sync/ProfileSynchronization.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "player/settings/UserSettingsManager.h"

namespace QuellarModules::GameCore::MainProgression {

using namespace UserSettings::Attributes;
using MainProgressionRecord = MainProgressionModel::PersistableState;
TYPE(MainProgressionRecord, Quellar::SettingsProviderAttribute("userProgression", false),
     CategoryAttribute{"Progress", "Progress"}, VisibilityAttribute{"Progress", VisibilityState::Always},
     DescriptionAttribute{"Progress", "Main Story Level Progression"})
using MainProgressionPublicData = MainProgressionModel::PublicData;
TYPE(MainProgressionPublicData, ProfileSynchronization::PublicDataAttribute{"userProgression"})
SERVICE(MainProgressionModel, IUserSettings)

void MainProgressionModel::PersistableState::MergeFromOther(const PersistableState& newest,
                                                            const PersistableState*) {
  // The higher number wins, whichever side is newer: 12 here and 9 in the newest state stay 12, so
  // a merge can't take levels away.
  Progress = std::max(Progress, newest.Progress);
}

void MainProgressionModel::SetProgress(std::int32_t progress) {
  userSettings_.GetSettings<PersistableState>()->Progress = progress;
  userSettings_.SaveLocalSettings();
  // Raised last, so a subscriber that calls Progress() reads the new number.
  ProgressChanged();
}

}  // namespace QuellarModules::GameCore::MainProgression
