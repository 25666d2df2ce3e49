#include "foundation/composition/Producer.h"
#include "foundation/configuration/Configuration.h"
#include "meta/economy/inventory/InventoryState.h"
#include "meta/economy/lives/LivesConfig.h"
#include "player/settings/CloudSettings.h"

namespace Dunmere::Providers {

// What a new player starts with.
struct UserSettingsInitializationSystem {
  std::unique_ptr<QuellarModules::UserSettings::UserSettingsInitializationData> initializationData;
  static UserSettingsInitializationSystem Build(
      QuellarModules::Configuration::IConfigurationGetterFactory* configuration);
};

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
