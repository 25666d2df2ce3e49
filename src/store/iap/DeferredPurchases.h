#pragma once

#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "foundation/prefs/LocalStorage.h"
#include "store/iap/PurchaseAnalytics.h"
#include "store/iap/StoreSpecifics.h"

// Purchases that end outside their session: the game was closed while the store asked, or the store's answer
// came late. They reach the player at the next quiet moment.
namespace QuellarModules::InAppPurchase {

class Purchaser;
using Analytics::IAnalyticsReporter;
using Foundation::IApplicationLifeCycleEvents;

namespace Data {
struct CurrentActivePurchases {
  std::vector<std::string> Purchases;
  std::vector<std::string> PaidOut;  // transactions
  void fields(Fields& f) { f("CurrentActivePurchases", Purchases), f("PaidOut", PaidOut); }
};
}  // namespace Data

// The products that the store was asked to sell and has not answered for, and the purchases whose goods the
// player has: each counts once, however often the store tells of it.
class ActivePurchases final {
 public:
  ActivePurchases();
  bool Add(const std::string& identifier);  // whether it is on disk: only then the store may be asked
  void Remove(const std::string& identifier);
  bool HasActivePurchase(const std::string& identifier) const;

  // The store lists a purchase until it is consumed. The last few are known.
  void RememberPaidOut(const std::string& transactionId);
  bool WasPaidOut(const std::string& transactionId) const;

 private:
  std::shared_ptr<ILocalStorageObject<Data::CurrentActivePurchases>> storage_;
  Data::CurrentActivePurchases active_;
};

// Tells that a session is over.
class ActivePurchaseCompletedNotifier final {
 public:
  engine::Event<const PurchaseEventData&> ActivePurchaseCompleted;
  void NotifyAll(const InAppProduct& product, const IPurchaseResult& result);
};

// Takes what the store lists as bought and not yet consumed, on whatever phone: passes on what was not paid
// out.
class IUnhandledPurchasesNotifier {
 public:
  virtual ~IUnhandledPurchasesNotifier() = default;
  engine::Event<const PurchaseEventData&> UnhandledPurchase;
  virtual void Notify(const PurchaseEventData& purchase) = 0;
};
class UnhandledPurchasesNotifier final : public IUnhandledPurchasesNotifier {
 public:
  explicit UnhandledPurchasesNotifier(const ActivePurchases& active) : active_(active) {}
  void Notify(const PurchaseEventData& purchase) override {
    if (!active_.WasPaidOut(purchase.TransactionData->Id())) UnhandledPurchase(purchase);
  }

 private:
  const ActivePurchases& active_;
};

// Holds purchases back until the boot is over and nothing is being bought.
class DeferredPurchaseScheduler final {
 public:
  DeferredPurchaseScheduler(const Purchaser& purchaser, IStoreEventListener& listener,
                            IAnalyticsReporter& reporter, IApplicationLifeCycleEvents& lifeCycle,
                            const ActivePurchases& active, ActivePurchaseCompletedNotifier& completed);
  engine::Event<const PurchaseEventData&> DeferredPurchaseReady;
  void PurchaseSucceeded(const PurchaseEventData& purchase);

 private:
  void OnActivePurchaseCompleted(const PurchaseEventData& purchase);

  const Purchaser& purchaser_;
  IAnalyticsReporter& reporter_;
  const ActivePurchases& active_;
  std::vector<PurchaseEventData> unprocessedPurchases_;
  bool bootCompleted_ = false;
  engine::ScopedToken bought_, booted_, completed_;
};

class IDeferredPurchaseObserver {
 public:
  virtual ~IDeferredPurchaseObserver() = default;
  virtual bool CanHandlePurchase(const PurchaseEventData& purchase) const = 0;
  virtual void GivePurchaseRewards(const PurchaseEventData& purchase) = 0;
};
class IDeferredPurchaseNotifier {
 public:
  virtual ~IDeferredPurchaseNotifier() = default;
  // Whoever pays out late purchases. Without one the boot fails at its end.
  virtual void Register(std::shared_ptr<IDeferredPurchaseObserver> observer) = 0;
};
class DeferredPurchaseNotifier final : public IDeferredPurchaseNotifier {
 public:
  DeferredPurchaseNotifier(DeferredPurchaseScheduler& scheduler, ActivePurchases& active,
                           IAnalyticsReporter& reporter, IApplicationLifeCycleEvents& lifeCycle);
  std::size_t ObserverCount() const { return observers_.size(); }
  void Register(std::shared_ptr<IDeferredPurchaseObserver> observer) override;

 private:
  void NotifyAllObservers(const PurchaseEventData& purchase);

  ActivePurchases& active_;
  IAnalyticsReporter& reporter_;
  std::vector<std::shared_ptr<IDeferredPurchaseObserver>> observers_;
  engine::ScopedToken ready_, booted_;
};

}  // namespace QuellarModules::InAppPurchase
