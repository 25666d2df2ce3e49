/*
 * Gathers the services that the lives logic needs into one struct and hands back its working
 * interfaces in another, with a single Build call between them. Both structs carry raw pointers,
 * and ownership of what was built sits in one shared handle.
 */
#pragma once

#include "diagnostics/timers/TimeTracker.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/economy/lives/Lives.h"
#include "meta/economy/shop/Purchasing.h"
#include "meta/economy/shop/ShopCatalog.h"
#include "player/account/Account.h"

namespace QuellarModules::Lives {

// Nothing here is owned. Build takes the struct by value, so the pointers are copied while the
// services behind them stay where they are.
struct LivesNeeds {
  ITimeTracker* timeTracker;
  Configuration::IConfigurationGetterFactory* configurationGetterFactory;
  IInventoryService* inventoryService;
  IAccount* account;
  Foundation::IApplicationLifeCycleEvents* applicationLifeCycleEvents;
  IUnlimitedItemsService* unlimitedItemsService;
  IRegenerationItemService* regenerationItemService;
  IShop* shop;
  IShopCatalog* shopCatalog;
};
struct LivesSystem {
  // The pointers below keep nothing alive themselves, so some copy of this handle has to last as
  // long as they are used.
  std::shared_ptr<void> parts;  // owns the rest
  ILivesManager* livesManager;
  IUnlimitedLivesStateController* unlimitedLivesStateController;
  IUncompletedLevelAttemptLivesConsumer* uncompletedLevelAttemptLivesConsumer;
  IUnlimitedLives* unlimitedLives;
  ILives* lives;
  IMaxLives* maxLives;
  ILivesRegeneration* livesRegeneration;
  IAccountLoginHandler* accountLoginHandler;
  IMaxLivesRegistry* maxLivesRegistry;
  ILivesPurchaser* livesPurchaser;
};
struct LivesSystemBuilder {
  static constexpr const char* PLAYER_PREFS_ACCOUNT_LOGIN_STORAGE_KEY =
      "livesManagerHasConnectedFacebookPrev";
  static LivesSystem Build(LivesNeeds needs);
};

}  // namespace QuellarModules::Lives
