#include "player/settings/UserSettingsSystem.h"

#include "foundation/composition/Producer.h"
#include "meta/economy/inventory/InventoryState.h"
#include "meta/economy/lives/LivesConfig.h"

namespace QuellarModules::UserSettings {
namespace {

struct NoFriends final : IFriendsCache {
  const std::vector<CloudUser>& GetFriendsCloudUser() const override { return users; }
  const std::vector<FriendsSynchronization::UserSettingsForCloudUser>& GetFriendsSettings() const override {
    return settings;
  }
  std::vector<CloudUser> users;
  std::vector<FriendsSynchronization::UserSettingsForCloudUser> settings;
};

// Until the player's document has a copy in the cloud.
struct NoCloud final : IUserSettingsCloudSynchronizer {
  Step Synchronize(EnumeratorResult<bool>) override { co_return; }
};

}  // namespace

BUILDER(UserSettingsSystemBuilder)

UserSettingsSystem UserSettingsSystemBuilder::Build(UserSettingsInitializationData* initializationData) {
  struct Parts {
    explicit Parts(const UserSettingsInitializationData& data) : settings(0, friends, cloud, data) {}
    NoFriends friends;
    NoCloud cloud;
    Quellar::UserSettingsManager settings;
    UserSettingsGetterFactory getters{&settings};
  };
  auto parts = std::make_shared<Parts>(*initializationData);
  return {parts, &parts->settings, &parts->getters};
}

}  // namespace QuellarModules::UserSettings

namespace Dunmere::Providers {

BUILDER(UserSettingsInitializationSystem)

UserSettingsInitializationSystem UserSettingsInitializationSystem::Build(
    QuellarModules::Configuration::IConfigurationGetterFactory* configuration) {
  auto data = std::make_unique<QuellarModules::UserSettings::UserSettingsInitializationData>();
  auto lives = configuration->GetConfiguration<QuellarModules::Lives::LivesConfig>();
  data->defaultSettingsHandler = [lives](IUserSettings& settings) {
    auto& inventory = *settings.GetSettings<QuellarModules::Inventory::PersistableState>();
    inventory.Set(InventoryItem::Life, lives.Get()->NotLoggedInMaxlives);
    inventory.Set(InventoryItem::Coin, 2000);
  };
  return {std::move(data)};
}

}  // namespace Dunmere::Providers
