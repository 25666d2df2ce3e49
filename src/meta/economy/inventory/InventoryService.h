/*
 * Declares the item definitions, the service that changes the counts, and the item amounts used in
 * configurations. The service takes from the definitions which items exist and from the user
 * settings how many are owned; it owns neither. Its changes go out to analytics, to the sync
 * controller's cache and to listeners.
 */
#pragma once

#include <map>

#include "engine/resources/Asset.h"
#include "meta/economy/inventory/InventoryAnalytics.h"
#include "meta/economy/inventory/InventoryState.h"

namespace QuellarModules::Inventory {

// The asset "InventoryItemsDefinition": all items there are.
class InventoryItemsDefinitions final : public IInventoryItemsDefinitions {
 public:
  void fields(Fields& f) { f("items", items); }
  // Has to run before any lookup and again whenever items changes; until then FindItem finds
  // nothing.
  void Initialize() override;
  bool HasItem(const std::string& item) const override { return FindItem(item); }
  const InventoryItemMetaData* FindItem(const std::string& item) const override;
  std::vector<const InventoryItemMetaData*> AllItems() const override;

  std::vector<Asset<InventoryItemMetaData>> items;

 private:
  // Points to the assets listed in items, by id, and does not own them.
  std::map<std::string, const InventoryItemMetaData*> itemsDictionary_;
};

// Changes the counts: each change is measured, told and saved.
class InventoryService final : public IInventoryService {
 public:
  InventoryService(const IInventoryItemsDefinitions& definitions, IUserSettings& userSettings,
                   IAnalyticsReporter& analyticsReporter, IInventorySettingsSyncController& syncController);
  using IInventoryService::Add;
  void Add(const std::string& item, std::int32_t amount, const std::optional<std::string>& analyticsTag,
           const std::optional<std::string>& purchaseSessionId,
           const std::optional<std::string>& purchaseTransactionId) override;
  void Consume(const std::string& item, std::int32_t amount,
               const std::optional<std::string>& analyticsTag) override;
  // 0 both for an item never owned and for one that is not defined.
  std::int32_t GetAmount(const std::string& item) const override { return persistableState_.Get(item); }
  void Set(const std::string& item, std::int32_t amount,
           const std::optional<std::string>& analyticsTag) override;
  // Asks whether the item is defined, not whether the player owns any.
  bool DoesItemExist(const std::string& item) const override { return definitions_.HasItem(item); }

 protected:
  const IInventoryItemsDefinitions& Definitions() const override { return definitions_; }

 private:
  void FinishChange(ItemChangeInfo info);

  const IInventoryItemsDefinitions& definitions_;
  IUserSettings& userSettings_;
  // The sync controller asks its settings for the same type of state; its cache can follow the
  // changes made here only if both are given the same settings.
  PersistableState& persistableState_;
  IAnalyticsReporter& analyticsReporter_;
  IInventorySettingsSyncController& inventorySettingsSyncController_;
  engine::ScopedToken merged_;
};

// An amount of an item, as configurations list them.
struct ItemAmount {
  std::string ItemId;
  std::int32_t Amount = 0;
  // The key for ItemId is "Type"; existing configurations depend on this spelling, not on the
  // member's name.
  void fields(Fields& f) { f("Type", ItemId), f("Amount", Amount); }
  // For the list A 2, A 3 this gives 2; merge the list first to get 5. An item that is not listed
  // gives 0.
  static std::int32_t GetAmount(const std::vector<ItemAmount>& list,
                                const std::string& item);                              // of the first
  static std::vector<ItemAmount> GetMergedItems(const std::vector<ItemAmount>& list);  // one for each item
};

}  // namespace QuellarModules::Inventory
