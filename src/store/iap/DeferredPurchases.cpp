/*
 * Brings purchases that finish outside their session to whoever can pay them out. ActivePurchases
 * stores the products being bought and the transactions already paid out. The scheduler takes each
 * success from the store, holds it while the game boots or a purchase is running, and then raises
 * DeferredPurchaseReady. The notifier answers that by letting its observers give the goods,
 * remembering the transaction and reporting the result. The check against paid-out transactions
 * keeps a purchase that the store lists repeatedly from being rewarded again.
 */
#include "store/iap/DeferredPurchases.h"

#include <algorithm>

#include "engine/storage/Storage.h"
#include "store/iap/Store.h"

namespace QuellarModules::InAppPurchase {

ActivePurchases::ActivePurchases()
    : storage_(SignedStorageObject<Data::CurrentActivePurchases>("QuellarModules.InAppPurchase.Data",
                                                                 "CurrentActivePurchases")),
      active_(storage_->Load()) {}

bool ActivePurchases::Add(const std::string& identifier) {
  if (!HasActivePurchase(identifier)) {
    active_.Purchases.push_back(identifier);
    storage_->Save(active_);
  }
  // The write to disk is tried even if the product was listed already, because the caller relies
  // on the answer to know that the entry would survive a restart.
  return engine::storage::saveToDisk();
}
void ActivePurchases::Remove(const std::string& identifier) {
  auto found = std::ranges::find(active_.Purchases, identifier);
  if (found == active_.Purchases.end()) return;
  active_.Purchases.erase(found);
  storage_->Save(active_);
}
bool ActivePurchases::HasActivePurchase(const std::string& identifier) const {
  return std::ranges::find(active_.Purchases, identifier) != active_.Purchases.end();
}

void ActivePurchases::RememberPaidOut(const std::string& transactionId) {
  // An empty id is not kept, as it would make every other purchase without an id look paid out.
  if (transactionId.empty() || WasPaidOut(transactionId)) return;
  // Twenty transactions are kept: the twenty-first pushes out the oldest, at the front. One that
  // was pushed out counts as not paid out again.
  if (active_.PaidOut.size() >= 20) active_.PaidOut.erase(active_.PaidOut.begin());
  active_.PaidOut.push_back(transactionId);
  storage_->Save(active_);
}
bool ActivePurchases::WasPaidOut(const std::string& transactionId) const {
  return std::ranges::find(active_.PaidOut, transactionId) != active_.PaidOut.end();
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
    : purchaser_(purchaser), reporter_(reporter), active_(active) {
  bought_ = listener.PurchaseSucceededEvent.add<&DeferredPurchaseScheduler::PurchaseSucceeded>(this);
  booted_ = lifeCycle.BootCompleted.add([this] {
    bootCompleted_ = true;
    // The list is taken out before the loop, so a handler that causes another purchase to be held
    // does not change the vector being walked.
    for (const PurchaseEventData& purchase : std::exchange(unprocessedPurchases_, {}))
      DeferredPurchaseReady(purchase);
  });
  completed_ =
      completed.ActivePurchaseCompleted.add<&DeferredPurchaseScheduler::OnActivePurchaseCompleted>(this);
}

void DeferredPurchaseScheduler::PurchaseSucceeded(const PurchaseEventData& purchase) {
  // A purchase whose goods were given needs neither a report nor another round.
  if (active_.WasPaidOut(purchase.TransactionData->Id())) return;
  // What nobody here can pay out, or another phone has bought, is listed at every start: no new income.
  if (active_.HasActivePurchase(purchase.ProductIdentifier)) reporter_.LogUnvalidatedPurchase(purchase);
  // Both conditions must hold. A purchase that arrives during the boot waits for BootCompleted;
  // one that arrives during a session waits for that session's end.
  if (bootCompleted_ && !purchaser_.IsProcessing())
    DeferredPurchaseReady(purchase);
  else
    unprocessedPurchases_.push_back(purchase);
}

// The store tells of a session's own purchase too; that one is paid for already.
void DeferredPurchaseScheduler::OnActivePurchaseCompleted(const PurchaseEventData& completed) {
  // With T1 and T2 held and T2 completed by the session, T1 is passed on and T2 is dropped. The
  // list is empty afterwards in either case.
  for (const PurchaseEventData& purchase : std::exchange(unprocessedPurchases_, {}))
    if (purchase.TransactionData->Id() != completed.TransactionData->Id()) DeferredPurchaseReady(purchase);
}

DeferredPurchaseNotifier::DeferredPurchaseNotifier(DeferredPurchaseScheduler& scheduler,
                                                   ActivePurchases& active, IAnalyticsReporter& reporter,
                                                   IApplicationLifeCycleEvents& lifeCycle)
    : active_(active), reporter_(reporter) {
  ready_ = scheduler.DeferredPurchaseReady.add<&DeferredPurchaseNotifier::NotifyAllObservers>(this);
  // Observers have to be registered before the boot completes, or this throws.
  booted_ = lifeCycle.BootCompleted.add([this] {
    if (observers_.empty())
      throw engine::Error(
          "No Deferred IAP Observer is registered, please add one or more through the "
          "IDeferredPurchaseNotifier.Regiser().");
  });
}

void DeferredPurchaseNotifier::Register(std::shared_ptr<IDeferredPurchaseObserver> observer) {
  // An observer entered twice would give its rewards twice for one purchase.
  if (std::ranges::find(observers_, observer) == observers_.end()) observers_.push_back(std::move(observer));
}

void DeferredPurchaseNotifier::NotifyAllObservers(const PurchaseEventData& purchase) {
  // The store has answered for this product, so it stops counting as active, even if nobody can
  // pay it out.
  active_.Remove(purchase.ProductIdentifier);
  const std::string transaction = purchase.TransactionData->Id();
  std::int32_t relevant = 0;
  // Checked again here because the same transaction may have been held more than once before the
  // first was paid out.
  if (!active_.WasPaidOut(transaction))
    for (const auto& observer : observers_) {
      if (!observer->CanHandlePurchase(purchase)) continue;
      observer->GivePurchaseRewards(purchase);
      ++relevant;
    }
  // Remembered only if someone gave the goods. With three observers of which two can handle the
  // purchase, relevant is 2 and the transaction is stored; with 0 it stays open, so a later
  // listing can be tried again.
  if (relevant > 0) active_.RememberPaidOut(transaction);
  reporter_.LogDeferredPurchase(purchase, relevant);
}

}  // namespace QuellarModules::InAppPurchase
