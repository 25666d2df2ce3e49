/*
 * Prepares the handler that gives fresh settings their first lives and coins; lives come from the
 * configuration, coins from an asset.
 */
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/configuration/Configuration.h"
#include "meta/economy/inventory/InventoryState.h"
#include "meta/economy/lives/LivesConfig.h"
#include "player/settings/CloudSettings.h"

namespace Dunmere::Providers {

// What a new player starts with, besides his lives: an asset, for a configuration that was received may not
// say.
struct NewPlayer {
  std::int32_t coins = 0;
  void fields(Fields& f) { f("coins", coins); }
};
TYPE(NewPlayer)

struct UserSettingsInitializationSystem {
  std::unique_ptr<QuellarModules::UserSettings::UserSettingsInitializationData> initializationData;
  static UserSettingsInitializationSystem Build(
      QuellarModules::Configuration::IConfigurationGetterFactory* configuration) {
    auto data = std::make_unique<QuellarModules::UserSettings::UserSettingsInitializationData>();
    auto lives = configuration->GetConfiguration<QuellarModules::Lives::LivesConfig>();
    // The configuration getter is captured by value and asked only when the handler runs, so the
    // handler uses the configuration of that moment.
    data->defaultSettingsHandler = [lives](IUserSettings& settings) {
      auto& inventory = *settings.GetSettings<QuellarModules::Inventory::PersistableState>();
      // Writes to the state directly, not through InventoryService, so no event or report arises.
      // Set replaces the counts, so running the handler on settings in use would reset them.
      inventory.Set(InventoryItem::Life, lives.Get()->NotLoggedInMaxlives);
      inventory.Set(InventoryItem::Coin, AssetModels::Get<NewPlayer>("Inventory/NewPlayer")->coins);
    };
    return {std::move(data)};
  }
};
BUILDER(UserSettingsInitializationSystem)

}  // namespace Dunmere::Providers
