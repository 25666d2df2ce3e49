/*
 * Remembers the id of the episode the player is in. EpisodeModel holds no copy: it reads the id
 * from the user settings on each call, so a merged state shows at once.
 */
#include "meta/world/customisation/Episodes.h"

#include "foundation/composition/Producer.h"

namespace Dunmere::Episodes {

// The player stays where he is. Only who has come nowhere yet goes on where another phone has left him.
struct EpisodePersistableState final : Quellar::IPersistableState<EpisodePersistableState> {
  std::string CurrentEpisodeId;
  void fields(Fields& f) { f("episodeId", CurrentEpisodeId); }
  void MergeFromOther(const EpisodePersistableState& newest, const EpisodePersistableState*) override {
    // With ep2 here and ep5 coming in, ep2 stays; with nothing here it becomes ep5.
    if (CurrentEpisodeId.empty()) CurrentEpisodeId = newest.CurrentEpisodeId;
  }
};
TYPE(EpisodePersistableState, Quellar::SettingsProviderAttribute("episodes", false))
TYPE(EpisodeDatabase)

class EpisodeModel final : public IEpisodeModel {
 public:
  explicit EpisodeModel(IUserSettings* userSettings) : userSettings_(*userSettings) {}
  std::string CurrentEpisode() const override {
    return userSettings_.GetSettings<EpisodePersistableState>()->CurrentEpisodeId;
  }
  void SetCurrentEpisode(const std::string& id) override {
    userSettings_.GetSettings<EpisodePersistableState>()->CurrentEpisodeId = id;
    // Saved right here, so callers needn't do it, unlike with the looks in ICustomizationModel.
    userSettings_.SaveLocalSettings();
  }

 private:
  IUserSettings& userSettings_;
};
SERVICE(EpisodeModel, IUserSettings)

}  // namespace Dunmere::Episodes
