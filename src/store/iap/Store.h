#pragma once

#include "player/settings/UserSettings.h"
#include "store/iap/StoreSpecifics.h"

namespace QuellarModules::InAppPurchase {

namespace Analytics {
class AnalyticsReporter;
}
using IAnalyticsReporter = Analytics::AnalyticsReporter;
class IProductUpdater;
class ActivePurchases;
class ActivePurchaseCompletedNotifier;

// Whether the player has ever paid.
class User final {
 public:
  explicit User(IUserSettings& userSettings) : userSettings(userSettings) {}
  bool IsPayingUser() const;
  void MarkAsPayingUser();

 private:
  IUserSettings& userSettings;
};
using IUser = User;

// The identifier of the session in progress; empty without one.
class ActiveSessionId final {
 public:
  const std::string& SessionId() const { return sessionId; }
  void Set(std::string id) { sessionId = std::move(id); }

 private:
  std::string sessionId;
};
using IActiveSessionId = ActiveSessionId;

// Hands a session to the store and waits for what becomes of it.
class Purchaser final {
 public:
  Purchaser(IStoreRequestFactory& requests, IAnalyticsReporter& reporter)
      : requests(requests), reporter(reporter) {}
  bool IsProcessing() const { return isProcessing; }
  Step Purchase(IPurchaseSession session, EnumeratorResult<IPurchaseResult> result);

 private:
  IStoreRequestFactory& requests;
  IAnalyticsReporter& reporter;
  bool isProcessing = false;
};
using IPurchaser = Purchaser;

class IStore {
 public:
  virtual ~IStore() = default;
  engine::Event<const Results::SucceededPurchase&> PurchaseSucceededEvent;
  virtual bool IsSessionActive() const = 0;
  virtual IUser& User() const = 0;
  virtual Step Purchase(InAppProductPtr product, EnumeratorResult<IPurchaseResult> result) = 0;
  virtual Step UpdateStoreProducts(EnumeratorResult<IResult> result) = 0;
};

// Runs one purchase at a time.
class Store final : public IStore {
 public:
  static constexpr float MAX_WAIT_TIME = 15;
  Store(IStoreInitializer& initializer, IPurchaser& purchaser, IProductUpdater& productUpdater, IUser& user,
        IAnalyticsReporter& reporter, ActivePurchases& activePurchases,
        ActivePurchaseCompletedNotifier& completedNotifier, IActiveSessionId& activeSessionId)
      : initializer(initializer),
        purchaser(purchaser),
        productUpdater(productUpdater),
        user(user),
        reporter(reporter),
        activePurchases(activePurchases),
        completedNotifier(completedNotifier),
        activeSessionId(activeSessionId) {}
  bool IsSessionActive() const override { return currentSession.has_value(); }
  IUser& User() const override { return user; }
  Step Purchase(InAppProductPtr product, EnumeratorResult<IPurchaseResult> result) override;
  Step UpdateStoreProducts(EnumeratorResult<IResult> result) override;

  static IPurchaseResult AnotherPurchaseInProgress();

 private:
  IStoreInitializer& initializer;
  IPurchaser& purchaser;
  IProductUpdater& productUpdater;
  IUser& user;
  IAnalyticsReporter& reporter;
  ActivePurchases& activePurchases;
  ActivePurchaseCompletedNotifier& completedNotifier;
  IActiveSessionId& activeSessionId;
  std::optional<IPurchaseSession> currentSession;
};

}  // namespace QuellarModules::InAppPurchase

using QuellarModules::InAppPurchase::IStore;
