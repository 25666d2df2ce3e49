#pragma once

#include "engine/types/Fields.h"
#include "foundation/prefs/UserSettings.h"
#include "player/progress/MainProgression.h"

namespace QuellarModules::GameCore::MainProgression {

// The number lives in the player's document; this keeps no copy.
class MainProgressionModel final : public IMainProgressionModelWriter {
 public:
  // What others may see of it.
  struct PublicData {
    std::int32_t Progress = 0;
    void fields(Fields& f) { f("progress", Progress); }
  };
  struct PersistableState final : PublicData, Quellar::IPersistableState<PersistableState> {
    using PublicData::fields;
    void MergeFromOther(const PersistableState& newest, const PersistableState* last) override;
  };

  explicit MainProgressionModel(IUserSettings* userSettings) : userSettings_(*userSettings) {}
  std::int32_t Progress() const override { return userSettings_.GetSettings<PersistableState>()->Progress; }
  void SetProgress(std::int32_t progress) override;

 private:
  IUserSettings& userSettings_;
};

}  // namespace QuellarModules::GameCore::MainProgression
