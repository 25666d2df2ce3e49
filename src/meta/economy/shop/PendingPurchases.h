#pragma once

#include "foundation/prefs/LocalStorage.h"
#include "meta/economy/items/GameItems.h"

// What players have bought, or may have bought, without having it yet; and what they then got late.
namespace QuellarModules::IAPPurchasing {

struct SerializablePurchase {
  std::string IapIdentifier;  // as the store knows the product
  std::shared_ptr<GameItemsPackage> GameItems;
  std::string AnalyticsTag;
  void fields(Fields& f) {
    f("iapIdentifier", IapIdentifier), f("gameItems", GameItems), f("tag", AnalyticsTag);
  }
};
using SerializablePurchasePtr = std::shared_ptr<SerializablePurchase>;

struct SerializablePurchases {
  std::vector<SerializablePurchasePtr> IapPurchases;
  void fields(Fields& f) { f("pendingIapPurchases", IapPurchases); }
};

// A list that is written back after every change.
class PersistedPurchases {
 public:
  explicit PersistedPurchases(const std::string& key);
  void Add(SerializablePurchasePtr purchase);
  void Remove(const SerializablePurchasePtr& purchase);  // this very one

 protected:
  void Save() { storage->Save(stored); }
  std::shared_ptr<ILocalStorageObject<SerializablePurchases>> storage;
  SerializablePurchases stored;
};

class PersistedPendingDeferredIapPurchases final : public PersistedPurchases {
 public:
  PersistedPendingDeferredIapPurchases() : PersistedPurchases("PendingIAPPurchases") {}
  bool Add(SerializablePurchasePtr purchase);                           // whether it is on disk
  SerializablePurchasePtr Get(const std::string& iapIdentifier) const;  // the oldest one; none without
};
using IPersistedPendingIapPurchases = PersistedPendingDeferredIapPurchases;

class PersistedCompletedDeferredPurchases final : public PersistedPurchases {
 public:
  PersistedCompletedDeferredPurchases() : PersistedPurchases("CompletedIAPPurchases") {}
  const std::vector<SerializablePurchasePtr>& GetCompletedDeferredIapPurchases() const {  // oldest first
    return stored.IapPurchases;
  }
  void RemoveAll() {
    stored.IapPurchases.clear();
    Save();
  }
};
using ICompletedDeferredPurchases = PersistedCompletedDeferredPurchases;

}  // namespace QuellarModules::IAPPurchasing
