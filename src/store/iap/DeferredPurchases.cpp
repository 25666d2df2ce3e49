#include "store/iap/DeferredPurchases.h"

#include <algorithm>

#include "engine/storage/Storage.h"
#include "store/iap/Store.h"

namespace QuellarModules::InAppPurchase {

ActivePurchases::ActivePurchases()
    : storage(SignedStorageObject<Data::CurrentActivePurchases>("QuellarModules.InAppPurchase.Data",
                                                                "CurrentActivePurchases")),
      active(storage->Load()) {}

void ActivePurchases::Add(const std::string& identifier) {
  if (HasActivePurchase(identifier)) return;
  active.Purchases.push_back(identifier);
  storage->Save(active);
  engine::storage::saveToDisk();
}
void ActivePurchases::Remove(const std::string& identifier) {
  auto found = std::ranges::find(active.Purchases, identifier);
  if (found == active.Purchases.end()) return;
  active.Purchases.erase(found);
  storage->Save(active);
}
bool ActivePurchases::HasActivePurchase(const std::string& identifier) const {
  return std::ranges::find(active.Purchases, identifier) != active.Purchases.end();
}

void ActivePurchases::RememberPaidOut(const std::string& transactionId) {
  if (transactionId.empty() || WasPaidOut(transactionId)) return;
  if (active.PaidOut.size() >= 20) active.PaidOut.erase(active.PaidOut.begin());
  active.PaidOut.push_back(transactionId);
  storage->Save(active);
}
bool ActivePurchases::WasPaidOut(const std::string& transactionId) const {
  return std::ranges::find(active.PaidOut, transactionId) != active.PaidOut.end();
}

void ActivePurchaseCompletedNotifier::NotifyAll(const InAppProduct& product, const IPurchaseResult& result) {
  ActivePurchaseCompleted({product.Identifier(), result.SessionId, result.TransactionData, result.Status});
}

DeferredPurchaseScheduler::DeferredPurchaseScheduler(const Purchaser& purchaser,
                                                     IStoreEventListener& listener,
                                                     IAnalyticsReporter& reporter,
                                                     IApplicationLifeCycleEvents& lifeCycle,
                                                     const ActivePurchases& active,
                                                     ActivePurchaseCompletedNotifier& completed)
    : purchaser(purchaser), reporter(reporter), active(active) {
  bought_ = listener.PurchaseSucceededEvent.add<&DeferredPurchaseScheduler::PurchaseSucceeded>(this);
  booted_ = lifeCycle.BootCompleted.add([this] {
    bootCompleted = true;
    for (const PurchaseEventData& purchase : std::exchange(unprocessedPurchases, {}))
      DeferredPurchaseReady(purchase);
  });
  completed_ =
      completed.ActivePurchaseCompleted.add<&DeferredPurchaseScheduler::OnActivePurchaseCompleted>(this);
}

void DeferredPurchaseScheduler::PurchaseSucceeded(const PurchaseEventData& purchase) {
  if (!active.HasActivePurchase(purchase.ProductIdentifier)) return;
  reporter.LogUnvalidatedPurchase(purchase);
  if (bootCompleted && !purchaser.IsProcessing())
    DeferredPurchaseReady(purchase);
  else
    unprocessedPurchases.push_back(purchase);
}

// The store tells of a session's own purchase too; that one is paid for already.
void DeferredPurchaseScheduler::OnActivePurchaseCompleted(const PurchaseEventData& completed) {
  for (const PurchaseEventData& purchase : std::exchange(unprocessedPurchases, {}))
    if (purchase.TransactionData->Id() != completed.TransactionData->Id()) DeferredPurchaseReady(purchase);
}

DeferredPurchaseNotifier::DeferredPurchaseNotifier(DeferredPurchaseScheduler& scheduler,
                                                   ActivePurchases& active, IAnalyticsReporter& reporter,
                                                   IApplicationLifeCycleEvents& lifeCycle)
    : active(active), reporter(reporter) {
  ready_ = scheduler.DeferredPurchaseReady.add<&DeferredPurchaseNotifier::NotifyAllObservers>(this);
  booted_ = lifeCycle.BootCompleted.add([this] {
    if (observers.empty())
      throw engine::Error(
          "No Deferred IAP Observer is registered, please add one or more through the "
          "IDeferredPurchaseNotifier.Regiser().");
  });
}

void DeferredPurchaseNotifier::Register(std::shared_ptr<IDeferredPurchaseObserver> observer) {
  if (std::ranges::find(observers, observer) == observers.end()) observers.push_back(std::move(observer));
}

void DeferredPurchaseNotifier::NotifyAllObservers(const PurchaseEventData& purchase) {
  active.Remove(purchase.ProductIdentifier);
  const std::string transaction = purchase.TransactionData->Id();
  std::int32_t relevant = 0;
  if (!active.WasPaidOut(transaction))
    for (const auto& observer : observers) {
      if (!observer->CanHandlePurchase(purchase)) continue;
      observer->GivePurchaseRewards(purchase);
      ++relevant;
    }
  if (relevant > 0) active.RememberPaidOut(transaction);
  reporter.LogDeferredPurchase(purchase, relevant);
}

}  // namespace QuellarModules::InAppPurchase
