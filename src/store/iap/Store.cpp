#include "store/iap/Store.h"

#include "engine/storage/Codecs.h"
#include "foundation/fibers/Fiber.h"
#include "player/settings/UserSettingsManager.h"
#include "store/iap/DeferredPurchases.h"
#include "store/iap/ProductUpdater.h"
#include "store/iap/PurchaseAnalytics.h"

namespace QuellarModules::InAppPurchase {

namespace Data {

PurchaseSession::PurchaseSession(InAppProductPtr product)
    : Id(engine::codecs::randomGuid()), Product(std::move(product)) {}

struct PersistableState final : Quellar::IPersistableState<PersistableState> {
  bool IsPayingUser = false;
  void fields(Fields& f) { f("pu", IsPayingUser); }
  void MergeFromOther(const PersistableState& newest, const PersistableState* last) override {
    IsPayingUser |= newest.IsPayingUser || (last && last->IsPayingUser);
  }
};
using namespace UserSettings::Attributes;
TYPE(PersistableState, Quellar::SettingsProviderAttribute("iap", false),
     CategoryAttribute{"IsPayingUser", "Misc"}, VisibilityAttribute{"IsPayingUser", VisibilityState::Always},
     DescriptionAttribute{"IsPayingUser", "Has the player ever made any purchases"})

}  // namespace Data

bool User::IsPayingUser() const {
  return userSettings.GetSettings<Data::PersistableState>()->IsPayingUser;
}
void User::MarkAsPayingUser() {
  userSettings.GetSettings<Data::PersistableState>()->IsPayingUser = true;
  userSettings.SaveLocalSettings();
}

Step Purchaser::Purchase(IPurchaseSession session, EnumeratorResult<IPurchaseResult> result) {
  if (isProcessing) {
    result.set({PurchaseStatus::Failed, "A purchase is already in progress.", session.Id});
    co_return;
  }
  isProcessing = true;
  co_yield Fiber::OnExit{[this] { isProcessing = false; }};
  std::shared_ptr<IStorePurchaseRequest> request = requests.CreatePurchaseRequest();
  co_yield request->Execute(session, result);
  co_yield nullptr;
  const IPurchaseResult& outcome = result;
  const std::string error = outcome.Error.value_or("");
  if (outcome.Status == PurchaseStatus::Succeeded)
    reporter.LogPurchaseSucceeded(outcome.SessionId, *session.Product, outcome.TransactionData->Id());
  else if (outcome.Status == PurchaseStatus::Cancelled)
    reporter.LogPurchaseCancelled(outcome.SessionId, *session.Product, error);
  else if (outcome.Status == PurchaseStatus::Failed)
    reporter.LogPurchaseFailed(outcome.SessionId, *session.Product, error);
}

IPurchaseResult Store::AnotherPurchaseInProgress() {
  return {PurchaseStatus::AnotherPurchaseInProgress, "In App Purchase already in progress."};
}

Step Store::Purchase(InAppProductPtr product, EnumeratorResult<IPurchaseResult> result) {
  if (IsSessionActive()) {
    result.set(AnotherPurchaseInProgress());
    co_return;
  }
  const IPurchaseSession session(product);
  currentSession = session;
  activeSessionId.Set(session.Id);
  co_yield Fiber::OnExit{[this] {
    currentSession.reset();
    activeSessionId.Set("");
  }};
  reporter.LogPurchaseStarted(session.Id, *product);

  EnumeratorResult<IResult> ready;
  co_yield initializer.WaitForStoreInitialization(MAX_WAIT_TIME, ready);
  if (ready.value().Succeeded) co_yield productUpdater.EnsureStoreProductsIsReceived(MAX_WAIT_TIME, ready);
  if (!ready.value().Succeeded) {
    reporter.LogPurchaseFailed(session.Id, *product, ready.value().Error);
    result.set({PurchaseStatus::Failed, ready.value().Error, session.Id});
    co_return;
  }

  const std::string identifier = product->Identifier();
  // An earlier attempt without an answer may have been paid for; the store then refuses this one.
  const bool isOneUnanswered = activePurchases.HasActivePurchase(identifier);
  activePurchases.Add(identifier);
  co_yield purchaser.Purchase(session, result);
  // From here to the goods nothing waits: they reach the disk together.
  const IPurchaseResult& outcome = result;
  const bool succeeded = outcome.Status == PurchaseStatus::Succeeded;
  if (succeeded || !(isOneUnanswered || outcome.IsUnanswered)) activePurchases.Remove(identifier);
  if (succeeded) activePurchases.RememberPaidOut(outcome.TransactionData->Id());
  if (succeeded && !user.IsPayingUser()) user.MarkAsPayingUser();
  completedNotifier.NotifyAll(*product, outcome);
  if (succeeded)
    PurchaseSucceededEvent({product->Identifier(), float(product->QuellarInfo.Price), outcome.SessionId});
}

Step Store::UpdateStoreProducts(EnumeratorResult<IResult> result) {
  co_yield initializer.WaitForStoreInitialization(MAX_WAIT_TIME, result);
  if (!result.value().Succeeded) co_return;
  // A player may open the shop while the game's start still asks: the store is there all the same.
  co_yield productUpdater.WaitForRunningUpdate(MAX_WAIT_TIME);
  co_yield productUpdater.UpdateProducts(result);
}

}  // namespace QuellarModules::InAppPurchase
