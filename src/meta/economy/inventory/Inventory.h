#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Event.h"
#include "engine/core/TimeSpan.h"
#include "engine/types/Fields.h"

class GameItemId;

// The id of an inventory item where it is authored or passed on its own; None has no text.
class InventoryItem {
 public:
  static constexpr const char *BoosterRocket = "BoosterRocket",
                              *BoosterRocket_Unlimited = "BoosterRocket_Unlimited",
                              *BoosterBomb = "BoosterBomb", *BoosterBomb_Unlimited = "BoosterBomb_Unlimited",
                              *BoosterMagic = "BoosterMagic",
                              *BoosterMagic_Unlimited = "BoosterMagic_Unlimited",
                              *BoosterCross = "BoosterCross",
                              *BoosterCross_Unlimited = "BoosterCross_Unlimited",
                              *BoosterHelperMissile = "BoosterMissile",
                              *BoosterHelperMissile_Unlimited = "BoosterMissile_Unlimited",
                              *BoosterClearCross = "BoosterClearCross",
                              *BoosterClearSingle = "BoosterClearSingle",
                              *BoosterClearVertical = "BoosterClearVertical",
                              *BoosterClearHorizontal = "BoosterClearHorizontal",
                              *BoosterShuffle = "BoosterShuffle", *Moves = "Moves", *Coin = "Coin",
                              *Life = "Life", *UnlimitedLives = "UnlimitedLives";
  static const InventoryItem None;

  InventoryItem() = default;
  InventoryItem(std::string id) : value(std::move(id)) {}
  InventoryItem(const char* id) : value(id) {}
  operator std::string() const { return ToString(); }
  std::string ToString() const { return value.value_or(""); }
  friend bool operator==(const InventoryItem&, const InventoryItem&) = default;

  std::optional<std::string> value;
};
inline const InventoryItem InventoryItem::None;
inline engine::Value toValue(const InventoryItem& item) {
  return item.value ? engine::Value(*item.value) : engine::Value();
}
inline bool fromValue(const engine::Value& from, InventoryItem& item) {
  if (!from.isText() && !from.isNull()) return false;
  item.value = from.isText() ? std::optional(*from.asText()) : std::nullopt;
  return true;
}

// Counted items: what the player owns of coins, lives, boosters.
namespace QuellarModules::Inventory {

// The definition of one item; an item without one is never granted. The asset's name is the item's id.
class InventoryItemMetaData {
 public:
  virtual ~InventoryItemMetaData() = default;
  virtual void fields(Fields& f) {
    f("Title", Title), f("Description", Description), f("IconSpriteName", IconSpriteName);
  }
  virtual std::string Id() const;
  virtual std::string GetFormattedString(std::int32_t value) const;  // "x5"

  std::string Title, Description, IconSpriteName;
};

// An item that lets the player use another one without spending it, for a while.
class UnlimitedItemMetaData : public InventoryItemMetaData {
 public:
  void fields(Fields& f) override {
    InventoryItemMetaData::fields(f);
    f("CorrespondingItem", CorrespondingItem);
  }
  std::string GetFormattedString(std::int32_t value) const override;  // of seconds

  std::string CorrespondingItem;
};

class IInventoryItemsDefinitions {
 public:
  virtual ~IInventoryItemsDefinitions() = default;
  virtual void Initialize() = 0;
  virtual bool HasItem(const std::string& item) const = 0;
  // Null when there is none, or none of that kind.
  template <class T>
  const T* GetItemMetaData(const std::string& item) const {
    return dynamic_cast<const T*>(FindItem(item));
  }
  template <class T>
  std::vector<const T*> GetAllItemsMetaData() const {
    std::vector<const T*> found;
    for (const InventoryItemMetaData* one : AllItems())
      if (auto* t = dynamic_cast<const T*>(one)) found.push_back(t);
    return found;
  }
  virtual const InventoryItemMetaData* FindItem(const std::string& item) const = 0;
  virtual std::vector<const InventoryItemMetaData*> AllItems() const = 0;
};

// One change of a count, as it is told.
struct ItemChangeInfo {
  std::string Item;
  std::int32_t ChangeByAmount = 0;
  std::optional<std::string> ProductOrCause;  // none: not worth an analytics event; an empty text is
  std::optional<std::string> PurchaseSessionId, TransactionId;
};

class IInventoryService {
 public:
  virtual ~IInventoryService() = default;
  engine::Event<const ItemChangeInfo&> InventoryChanged;

  // An item without a definition is ignored; a negative amount is an ArgumentError.
  virtual void Add(const std::string& item, std::int32_t amount,
                   const std::optional<std::string>& analyticsTag,
                   const std::optional<std::string>& purchaseSessionId,
                   const std::optional<std::string>& purchaseTransactionId) = 0;
  void Add(const std::string& item, std::int32_t amount, const std::optional<std::string>& analyticsTag) {
    Add(item, amount, analyticsTag, "", "");
  }
  // Does nothing when the player has less: ask GetAmount first.
  virtual void Consume(const std::string& item, std::int32_t amount,
                       const std::optional<std::string>& analyticsTag) = 0;
  virtual std::int32_t GetAmount(const std::string& item) const = 0;
  virtual void Set(const std::string& item, std::int32_t amount,
                   const std::optional<std::string>& analyticsTag) = 0;
  virtual bool DoesItemExist(const std::string& item) const = 0;
  template <class T>
  const T* GetItemMetaData(const std::string& item) const {
    return Definitions().GetItemMetaData<T>(item);
  }
  template <class T>
  std::vector<const T*> GetAllItemsMetaData() const {
    return Definitions().GetAllItemsMetaData<T>();
  }

 protected:
  virtual const IInventoryItemsDefinitions& Definitions() const = 0;
};

// Items that are owned for a span of time and not counted.
class IUnlimitedItemsService {
 public:
  virtual ~IUnlimitedItemsService() = default;
  engine::Event<const std::string&> UnlimitedItemAdded, UnlimitedItemExpired;  // (item)
  // Starts the time or adds to what is left. A negative time and an unknown item are ArgumentErrors.
  virtual void Add(const std::string& item, TimeSpan time, const std::string& analyticsTag,
                   const std::string& purchaseSessionId, const std::string& purchaseTransactionId) = 0;
  void Add(const std::string& item, TimeSpan time) { Add(item, time, "", "", ""); }
  virtual bool Exists(const std::string& item) const = 0;
  virtual TimeSpan GetTimeLeft(const std::string& item) const = 0;
};

// Items that come back by themselves, one after each interval, up to a maximum.
class IRegenerationItemService {
 public:
  virtual ~IRegenerationItemService() = default;
  engine::Event<const std::string&> RegenerationCompleted;  // (item)
  virtual void Register(const std::string& item, std::int32_t maxItems, TimeSpan generationTime) = 0;
  virtual TimeSpan GetTimeLeft(const std::string& item) const = 0;  // until the next one
  virtual void SetMaxItems(const std::string& item, std::int32_t amount) = 0;
  virtual std::int32_t GetMaxItems(const std::string& item) const = 0;
  virtual void OverrideDuration(const std::string& item, std::int32_t newDuration) = 0;  // seconds, from now
};

}  // namespace QuellarModules::Inventory

using QuellarModules::Inventory::IInventoryService;
using QuellarModules::Inventory::IRegenerationItemService;
using QuellarModules::Inventory::IUnlimitedItemsService;

namespace Larkspire::ClientInventory {

// Tells items owned for a time from counted ones.
class IUnlimitedItemsProvider {
 public:
  virtual ~IUnlimitedItemsProvider() = default;
  virtual bool IsUnlimitedType(const InventoryItem& inventoryItem) const = 0;
  virtual bool IsUnlimitedType(const GameItemId& gameItemId) const = 0;
  virtual InventoryItem GetCorrespondingNonUnlimitedItem(const InventoryItem& unlimitedItem) const = 0;
  virtual std::vector<InventoryItem> GetItemsThatCouldBeUnlimited() const = 0;
};

}  // namespace Larkspire::ClientInventory

using Larkspire::ClientInventory::IUnlimitedItemsProvider;
