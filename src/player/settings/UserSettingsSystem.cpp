/*
 * Builds the objects behind the user settings as one graph and hands out pointers into it. Build
 * creates the graph, registers its source with the cloud synchroniser and returns the shared owner
 * together with the interfaces. From then on account events drive it: a login starts a sync, a
 * change of user can clear the settings, and a logout goes to the compatibility handler.
 */
#include "player/settings/UserSettingsSystem.h"

#include "cloud/api/RequestFactory.h"
#include "foundation/composition/Producer.h"
#include "foundation/device/SystemInfo.h"

namespace QuellarModules::UserSettings {

BUILDER(UserSettingsSystemBuilder)

namespace {

// In the order in which each needs those before it; only the synchroniser is given its collaborators last.
struct Parts {
  // Members are initialised in the order of their declarations, not of this list, so a part that
  // uses another while it is constructed has to be declared below it.
  explicit Parts(const UserSettingsNeeds& needs)
      : compatibility(*needs.provider, compatabilityStore, *needs.systemInfo, *needs.lifeCycle),
        settings(0, *needs.friendsCache, synchronizer, *needs.initializationData),
        patch(*needs.requests, settings, settings),
        create(*needs.requests, settings, settings),
        get(*needs.requests, settings, *needs.lifeCycle),
        reporter(*needs.analytics),
        selector(settings, *needs.account, settings, userStore, *needs.provider, application) {
    // Comes before the handlers are added, so that a login finds the synchroniser with its
    // collaborators in place.
    synchronizer.Inject(
        {patch, create, get, settings, blocker, userStore, measuredSelector, settings, compatibility});
    needs.account->LoggedIn.add([this] { settings.SyncUserSettings(); });
    // The document of another user must not be patched with this one's changes.
    needs.account->UserChanged.add([this](const CloudUser* user) {
      // No user, or one without an id, leaves the settings as they are.
      if (!user || user->CloudId.empty()) return;
      if (UserSwitchedQuery{{user->CloudId, userStore.GetAttachedUserId()}}.DidUserSwitch())
        settings.Set(std::nullopt);
    });
    needs.account->LoggedOut.add([this] { compatibility.OnLogout(); });
  }
  CompatabilityStore compatabilityStore;
  CompatibilityHandler compatibility;
  SynchronizationBlocker blocker{compatabilityStore};
  UserStore userStore;
  UserSettingsCloudSynchronizer synchronizer;
  Quellar::UserSettingsManager settings;
  PatchRequestRunner patch;
  CreateRequestRunner create;
  GetRequestRunner get;
  Analytics::AnalyticsReporter reporter;
  RuntimeTools::EngineApplication application;
  UserSettingsSelector selector;
  UserSettingsSelectorAnalyticsDecorator measuredSelector{selector, reporter};
  UserSettingsSynchronizer source{synchronizer};
  UserSettingsGetterFactory getters{&settings};
  UserSettingsStatus status{compatibility};
};

}  // namespace

UserSettingsSystem UserSettingsSystemBuilder::Build(UserSettingsNeeds needs) {
  auto parts = std::make_shared<Parts>(needs);
  // This hands over a raw pointer into parts, so the returned owner has to be kept while it is in
  // use.
  needs.cloudSynchronizer->RegisterCloudSynchronizable(&parts->source, 0);
  return {parts, &parts->settings, &parts->synchronizer, &parts->getters, &parts->status};
}

}  // namespace QuellarModules::UserSettings
