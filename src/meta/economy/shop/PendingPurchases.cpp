/*
 * Keeps the list of purchases in storage, with a copy in memory that every change is made to
 * first.
 */
#include "meta/economy/shop/PendingPurchases.h"

#include <algorithm>

#include "engine/storage/Storage.h"

namespace QuellarModules::IAPPurchasing {

PersistedPurchases::PersistedPurchases(const std::string& key)
    : storage(SignedStorageObject<SerializablePurchases>("QuellarModules.Purchasing", key)),
      stored(storage->Load()) {
  // Later code reads each record and its items without checking for null, so incomplete ones are
  // dropped on loading.
  std::erase_if(stored.IapPurchases, [](const auto& purchase) { return !purchase || !purchase->GameItems; });
}

void PersistedPurchases::Add(SerializablePurchasePtr purchase) {
  stored.IapPurchases.push_back(std::move(purchase));
  Save();
}
void PersistedPurchases::Remove(const SerializablePurchasePtr& purchase) {
  // Compares pointers, not contents, and saves only if something was removed.
  if (std::erase(stored.IapPurchases, purchase) > 0) Save();
}

// On false the record is still in the list; the caller has to remove it.
bool PersistedPendingDeferredIapPurchases::Add(SerializablePurchasePtr purchase) {
  PersistedPurchases::Add(std::move(purchase));
  return engine::storage::saveToDisk();
}
// With several records for one product, the oldest is returned.
SerializablePurchasePtr PersistedPendingDeferredIapPurchases::Get(const std::string& iapIdentifier) const {
  auto found = std::ranges::find(stored.IapPurchases, iapIdentifier, &SerializablePurchase::IapIdentifier);
  return found == stored.IapPurchases.end() ? nullptr : *found;
}

}  // namespace QuellarModules::IAPPurchasing
