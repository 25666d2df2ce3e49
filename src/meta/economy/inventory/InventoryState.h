#pragma once

#include <map>

#include "foundation/prefs/UserSettings.h"
#include "meta/economy/inventory/Inventory.h"

namespace QuellarModules::Inventory {

// Sums of amounts and seconds stay within 32 bits.
constexpr std::int32_t WithinInt32(std::int64_t sum) {
  constexpr std::int64_t most = 2147483647;
  return std::int32_t(sum > most ? most : sum < -most - 1 ? -most - 1 : sum);
}

// How many of each item the player owns; part of the player's document.
class PersistableState final : public Quellar::IPersistableState<PersistableState> {
 public:
  void fields(Fields& f) { f("it", items); }
  void Add(const std::string& item, std::int32_t amount) {
    items[item] = WithinInt32(std::int64_t{items[item]} + amount);
  }
  std::int32_t Get(const std::string& item) const {
    auto found = items.find(item);
    return found == items.end() ? 0 : found->second;
  }
  void Set(const std::string& item, std::int32_t amount) { items[item] = amount; }
  void Consume(const std::string& item, std::int32_t amount) {
    items[item] = WithinInt32(std::int64_t{Get(item)} - amount);
  }
  bool HasItem(const std::string& item) const { return items.contains(item); }
  void MergeFromOther(const PersistableState& newest, const PersistableState* last) override;

  std::map<std::string, std::int32_t> items;
};

class IPersistableStateMerger {
 public:
  virtual ~IPersistableStateMerger() = default;
  virtual void Merge(PersistableState& current, const PersistableState& newest,
                     const PersistableState* last) = 0;
};
// Keeps what both sides have gained and lost since they last met. Lives are no sum: the larger count stays.
class PersistableStateMerger final : public IPersistableStateMerger {
 public:
  void Merge(PersistableState& current, const PersistableState& newest,
             const PersistableState* last) override;
};

// Tells which counts a synchronisation has changed.
class IInventorySettingsSyncController {
 public:
  virtual ~IInventorySettingsSyncController() = default;
  engine::Event<const ItemChangeInfo&> PersistableStateChanged;  // carries the new count as its change
  virtual void CacheItems() = 0;
};
class InventorySettingsSyncController final : public IInventorySettingsSyncController {
 public:
  explicit InventorySettingsSyncController(IUserSettings& userSettings);
  void CacheItems() override { items_ = persistableState_.items; }

 private:
  void OnSynced();
  PersistableState& persistableState_;
  std::map<std::string, std::int32_t> items_;
  engine::ScopedToken synced_;
};

}  // namespace QuellarModules::Inventory
