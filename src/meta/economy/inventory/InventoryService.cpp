/*
 * Carries out changes to the item counts and answers questions about the items that are defined.
 * Add, Consume and Set first change the persistable state and then all pass through FinishChange,
 * which refreshes the sync cache, reports, tells listeners and saves, in that order. Changes that
 * come from a synchronisation take a shorter way: they are only passed on to the service's
 * listeners. The item definitions are found through a dictionary that Initialize must have built.
 */
#include "meta/economy/inventory/InventoryService.h"

#include <algorithm>

#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "ui/localization/L.h"

namespace QuellarModules::Inventory {

TYPE(InventoryItemMetaData)
TYPE(UnlimitedItemMetaData)
TYPE(InventoryItemsDefinitions)

std::string InventoryItemMetaData::Id() const {
  // The id is the name of the asset itself, so renaming an asset changes the key under which its
  // item is found.
  return engine::resources::nameOf(this);
}
std::string InventoryItemMetaData::GetFormattedString(std::int32_t value) const {
  return Localization::Fill(L::Get("x{0}"), {std::to_string(value)});
}
// Here the value is a duration in seconds, not a count.
std::string UnlimitedItemMetaData::GetFormattedString(std::int32_t value) const {
  return L::FormatSecondsAsColumnSeparated(value, "", TimeFormatOptions::DetailedHoursFormatting);
}

void InventoryItemsDefinitions::Initialize() {
  // Emptied first, so that a repeated call leaves no pointers to items that are no longer listed.
  // Of two assets with the same id the later one wins.
  itemsDictionary_.clear();
  for (const Asset<InventoryItemMetaData>& item : items)
    if (item) itemsDictionary_[item->Id()] = item.get();
}

const InventoryItemMetaData* InventoryItemsDefinitions::FindItem(const std::string& item) const {
  auto found = itemsDictionary_.find(item);
  return found == itemsDictionary_.end() ? nullptr : found->second;
}

std::vector<const InventoryItemMetaData*> InventoryItemsDefinitions::AllItems() const {
  std::vector<const InventoryItemMetaData*> all;
  // Drops empty entries and those displaced by a later asset with the same id: if the first and
  // third of three entries share an id, the second and third are returned, in list order.
  for (const Asset<InventoryItemMetaData>& item : items)
    if (item && FindItem(item->Id()) == item.get()) all.push_back(item.get());
  return all;
}

InventoryService::InventoryService(const IInventoryItemsDefinitions& definitions, IUserSettings& userSettings,
                                   IAnalyticsReporter& analyticsReporter,
                                   IInventorySettingsSyncController& syncController)
    : definitions_(definitions),
      userSettings_(userSettings),
      persistableState_(*userSettings.GetSettings<PersistableState>()),
      analyticsReporter_(analyticsReporter),
      inventorySettingsSyncController_(syncController) {
  // Listeners need to follow only the service to hear of merges too. Nothing is reported or saved
  // here, as FinishChange is not involved.
  merged_ = syncController.PersistableStateChanged.add(
      [this](const ItemChangeInfo& info) { InventoryChanged(info); });
}

void InventoryService::Add(const std::string& item, std::int32_t amount,
                           const std::optional<std::string>& analyticsTag,
                           const std::optional<std::string>& purchaseSessionId,
                           const std::optional<std::string>& purchaseTransactionId) {
  if (amount < 0) throw engine::ArgumentError("Should not Add Negative amount");
  // An item without a definition is ignored silently: no count, no event, no save.
  if (!definitions_.HasItem(item)) return;
  persistableState_.Add(item, amount);
  FinishChange({item, amount, analyticsTag, purchaseSessionId, purchaseTransactionId});
}

void InventoryService::Consume(const std::string& item, std::int32_t amount,
                               const std::optional<std::string>& analyticsTag) {
  // Too small a count leaves everything as it is, without an error: with 3 owned, consuming 5 does
  // nothing. A caller who must know has to compare the amounts beforehand.
  if (persistableState_.Get(item) < amount) return;
  persistableState_.Consume(item, amount);
  // Widened before negating, because the smallest 32-bit number has no positive counterpart.
  FinishChange({item, WithinInt32(-std::int64_t{amount}), analyticsTag, {}, {}});
}

void InventoryService::Set(const std::string& item, std::int32_t amount,
                           const std::optional<std::string>& analyticsTag) {
  persistableState_.Set(item, amount);
  FinishChange({item, amount, analyticsTag, {}, {}});
}

void InventoryService::FinishChange(ItemChangeInfo info) {
  // Comes first, so that the next synchronisation does not take this change for one of its own.
  // The report follows before the listeners run, since they may change the count again, and saving
  // last includes what they did to the state.
  inventorySettingsSyncController_.CacheItems();
  analyticsReporter_.HandleInventoryChanged(GetAmount(info.Item), info);
  InventoryChanged(info);
  userSettings_.SaveLocalSettings();
}

std::int32_t ItemAmount::GetAmount(const std::vector<ItemAmount>& list, const std::string& item) {
  for (const ItemAmount& one : list)
    if (one.ItemId == item) return one.Amount;
  return 0;
}

std::vector<ItemAmount> ItemAmount::GetMergedItems(const std::vector<ItemAmount>& list) {
  std::vector<ItemAmount> merged;
  for (const ItemAmount& one : list) {
    // The first entry of an item fixes its place and later ones add to it: A 2, B 1, A 3 becomes A
    // 5, B 1.
    auto same = std::find_if(merged.begin(), merged.end(),
                             [&](const ItemAmount& other) { return other.ItemId == one.ItemId; });
    if (same == merged.end())
      merged.push_back(one);
    else
      same->Amount = WithinInt32(std::int64_t{same->Amount} + one.Amount);
  }
  return merged;
}

}  // namespace QuellarModules::Inventory
