/*
 * Declares the store that sells products for real money and the helpers it works with. A caller
 * hands Store a product, while Purchaser deals in sessions; both answer through the
 * EnumeratorResult passed to the Step. Store keeps references to its eight collaborators and owns
 * none of them, so they must all outlive it. The only state it holds itself is the optional
 * session, which is also what IsSessionActive reports.
 */
#pragma once

#include "foundation/prefs/UserSettings.h"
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
  // The settings are kept by reference and must outlive the User.
  explicit User(IUserSettings& userSettings) : userSettings_(userSettings) {}
  bool IsPayingUser() const;
  void MarkAsPayingUser();

 private:
  IUserSettings& userSettings_;
};
using IUser = User;

// The identifier of the session in progress; empty without one.
class ActiveSessionId final {
 public:
  // Hands out a reference to the stored string, so a later Set changes what the holder sees. Copy
  // it to keep an identifier beyond that.
  const std::string& SessionId() const { return sessionId_; }
  void Set(std::string id) { sessionId_ = std::move(id); }

 private:
  std::string sessionId_;
};
using IActiveSessionId = ActiveSessionId;

// Hands a session to the store and waits for what becomes of it.
class Purchaser final {
 public:
  Purchaser(IStoreRequestFactory& requests, IAnalyticsReporter& reporter)
      : requests_(requests), reporter_(reporter) {}
  bool IsProcessing() const { return isProcessing_; }
  Step Purchase(IPurchaseSession session, EnumeratorResult<IPurchaseResult> result);

 private:
  IStoreRequestFactory& requests_;
  IAnalyticsReporter& reporter_;
  bool isProcessing_ = false;
};
using IPurchaser = Purchaser;

class IStore {
 public:
  virtual ~IStore() = default;
  engine::Event<const Results::SucceededPurchase&> PurchaseSucceededEvent;
  virtual bool IsSessionActive() const = 0;
  // Within this class the name User means this method, so the type has to be written through its
  // alias IUser.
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
      : initializer_(initializer),
        purchaser_(purchaser),
        productUpdater_(productUpdater),
        user_(user),
        reporter_(reporter),
        activePurchases_(activePurchases),
        completedNotifier_(completedNotifier),
        activeSessionId_(activeSessionId) {}
  bool IsSessionActive() const override { return currentSession_.has_value(); }
  IUser& User() const override { return user_; }
  Step Purchase(InAppProductPtr product, EnumeratorResult<IPurchaseResult> result) override;
  Step UpdateStoreProducts(EnumeratorResult<IResult> result) override;

  // Needs no Store instance, since the result doesn't depend on one.
  static IPurchaseResult AnotherPurchaseInProgress();

 private:
  IStoreInitializer& initializer_;
  IPurchaser& purchaser_;
  IProductUpdater& productUpdater_;
  IUser& user_;
  IAnalyticsReporter& reporter_;
  ActivePurchases& activePurchases_;
  ActivePurchaseCompletedNotifier& completedNotifier_;
  IActiveSessionId& activeSessionId_;
  // Empty after construction, so IsSessionActive starts out false.
  std::optional<IPurchaseSession> currentSession_;
};

}  // namespace QuellarModules::InAppPurchase

using QuellarModules::InAppPurchase::IStore;
