/*
 * Describes the finished inventory as a set of interface pointers together with the one owner that
 * keeps them valid, and declares the builder that fills it.
 */
#pragma once

#include "meta/economy/inventory/InventoryManager.h"
#include "meta/economy/inventory/RegenerationItems.h"
#include "meta/economy/inventory/UnlimitedItems.h"

namespace QuellarModules::Inventory {

struct InventorySystem {
  // The pointers below are valid only while a copy of this one is held. As it points to void,
  // users need not know the type behind it.
  std::shared_ptr<void> parts;  // owns the rest
  IInventoryManager* inventoryManager;
  IInventoryService* inventoryService;
  IUnlimitedItemsService* unlimitedItemsService;
  IUnlimitedItems* unlimitedItems;
  IRegenerationItemService* regenerationItemService;
};

struct InventorySystemBuilder {
  static InventorySystem Build(IAnalytics* analytics, ITimeTracker* timeTracker, IUserSettings* userSettings,
                               Foundation::IApplicationLifeCycleEvents* applicationLifeCycleEvents,
                               IExternalAnalytics* externalAnalytics,
                               IAnalyticsDataProvider* analyticsDataProvider);
};

}  // namespace QuellarModules::Inventory
