/*
 * Merges two versions of the item counts and finds out which counts a synchronisation has changed.
 * The merge works item by item and reports to analytics if a reporter stands. The sync controller
 * compares the state with a copy it cached earlier, which therefore has to be refreshed after each
 * local change.
 */
#include "meta/economy/inventory/InventoryState.h"

#include <algorithm>

#include "engine/types/Types.h"
#include "meta/economy/inventory/InventoryAnalytics.h"

namespace QuellarModules::Inventory {

TYPE(PersistableState, Quellar::SettingsProviderAttribute("in", false))

void PersistableState::MergeFromOther(const PersistableState& newest, const PersistableState* last) {
  PersistableStateMerger().Merge(*this, newest, last);
}

void PersistableStateMerger::Merge(PersistableState& current, const PersistableState& newest,
                                   const PersistableState* last) {
  for (const auto& [item, count] : newest.items) {
    const std::int32_t own = current.Get(item);
    // With 100 at the last meeting, 80 here and 150 there, 20 were spent and 50 gained, which
    // gives 130. Without a last state there is nothing to subtract, so the larger count is taken.
    const std::int64_t merged = item == InventoryItem::Life || !last
                                    ? std::max(own, count)
                                    : std::int64_t{own} + count - last->Get(item);
    // Both sides may have spent the same items: 10 before, 0 here and 3 there gives -7, which is
    // kept as 0.
    current.Set(item, WithinInt32(std::max<std::int64_t>(merged, 0)));
    if (auto* reporter = AnalyticsReporterForPersistableState::Instance)
      reporter->HandleInventoryMergedFromCloud(
          {item, WithinInt32(std::int64_t{current.Get(item)} - own), {}, {}, {}});
  }
}

InventorySettingsSyncController::InventorySettingsSyncController(IUserSettings& userSettings)
    : persistableState_(*userSettings.GetSettings<PersistableState>()) {
  synced_ = userSettings.SettingsSynced.add([this] { OnSynced(); });
  CacheItems();
}

void InventorySettingsSyncController::OnSynced() {
  const auto before = items_;  // whoever hears of one item may change others, and with them what is cached
  for (const auto& [item, count] : std::map(persistableState_.items)) {
    auto known = before.find(item);
    // A new item is told even if its count is 0.
    if (known == before.end() || known->second != count)
      PersistableStateChanged(ItemChangeInfo{item, persistableState_.Get(item), "merge", {}, {}});
  }
  CacheItems();
}

}  // namespace QuellarModules::Inventory
