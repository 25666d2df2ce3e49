/*
 * Carries a purchase from the player's request to the handing out of goods. Store::Purchase opens
 * a session, waits for the store and its products, notes the purchase as active and lets Purchaser
 * put the request to the store. It then settles the notes, marks the player as paying and tells
 * the observers. The session is cleared on each way out.
 */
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
    // Once true on either side, the mark stays true: a merge can add it but not take it away.
    IsPayingUser |= newest.IsPayingUser || (last && last->IsPayingUser);
  }
};
using namespace UserSettings::Attributes;
TYPE(PersistableState, Quellar::SettingsProviderAttribute("iap", false),
     CategoryAttribute{"IsPayingUser", "Misc"}, VisibilityAttribute{"IsPayingUser", VisibilityState::Always},
     DescriptionAttribute{"IsPayingUser", "Has the player ever made any purchases"})

}  // namespace Data

bool User::IsPayingUser() const {
  return userSettings_.GetSettings<Data::PersistableState>()->IsPayingUser;
}
void User::MarkAsPayingUser() {
  userSettings_.GetSettings<Data::PersistableState>()->IsPayingUser = true;
  userSettings_.SaveLocalSettings();
}

Step Purchaser::Purchase(IPurchaseSession session, EnumeratorResult<IPurchaseResult> result) {
  if (isProcessing_) {
    result.set({PurchaseStatus::Failed, "A purchase is already in progress.", session.Id});
    co_return;
  }
  isProcessing_ = true;
  co_yield Fiber::OnExit{[this] { isProcessing_ = false; }};
  std::shared_ptr<IStorePurchaseRequest> request = requests_.CreatePurchaseRequest();
  co_yield request->Execute(session, result);
  co_yield nullptr;
  const IPurchaseResult& outcome = result;
  const std::string error = outcome.Error.value_or("");
  // Deferred and AnotherPurchaseInProgress are not reported here. The events take the session from
  // the outcome, so the store's request has to fill in SessionId.
  if (outcome.Status == PurchaseStatus::Succeeded)
    reporter_.LogPurchaseSucceeded(outcome.SessionId, *session.Product, outcome.TransactionData->Id());
  else if (outcome.Status == PurchaseStatus::Cancelled)
    reporter_.LogPurchaseCancelled(outcome.SessionId, *session.Product, error);
  else if (outcome.Status == PurchaseStatus::Failed)
    reporter_.LogPurchaseFailed(outcome.SessionId, *session.Product, error);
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
  currentSession_ = session;
  activeSessionId_.Set(session.Id);
  // Set up before the waits below, so a fiber that is ended during one of them leaves no session
  // behind.
  co_yield Fiber::OnExit{[this] {
    currentSession_.reset();
    activeSessionId_.Set("");
  }};
  reporter_.LogPurchaseStarted(session.Id, *product);

  EnumeratorResult<IResult> ready;
  co_yield initializer_.WaitForStoreInitialization(MAX_WAIT_TIME, ready);
  // Runs only if the first wait succeeded, as it would overwrite ready and with it the first
  // error.
  if (ready.value().Succeeded) co_yield productUpdater_.EnsureStoreProductsIsReceived(MAX_WAIT_TIME, ready);
  const std::string identifier = product->Identifier();
  // The purchase is noted before the store is asked to sell. If the note can't be made, nothing is
  // bought.
  if (ready.value().Succeeded && !activePurchases_.Add(identifier)) {
    activePurchases_.Remove(identifier);
    ready.set({false, "The device can't keep what is bought"});
  }
  if (!ready.value().Succeeded) {
    // The start is already logged, and Purchaser, which reports the later failures, is not reached
    // on this path.
    reporter_.LogPurchaseFailed(session.Id, *product, ready.value().Error);
    result.set({PurchaseStatus::Failed, ready.value().Error, session.Id});
    co_return;
  }

  co_yield purchaser_.Purchase(session, result);
  // From here to the goods nothing waits: they reach the disk together.
  const IPurchaseResult& outcome = result;
  const bool succeeded = outcome.Status == PurchaseStatus::Succeeded;
  // An unanswered purchase stays noted, since the store may still complete it.
  if (!outcome.IsUnanswered) activePurchases_.Remove(identifier);
  if (succeeded) activePurchases_.RememberPaidOut(outcome.TransactionData->Id());
  // The check spares saving the settings again with each further purchase.
  if (succeeded && !user_.IsPayingUser()) user_.MarkAsPayingUser();
  completedNotifier_.NotifyAll(*product, outcome);
  if (succeeded)
    PurchaseSucceededEvent({product->Identifier(), float(product->QuellarInfo.Price), outcome.SessionId});
}

Step Store::UpdateStoreProducts(EnumeratorResult<IResult> result) {
  co_yield initializer_.WaitForStoreInitialization(MAX_WAIT_TIME, result);
  if (!result.value().Succeeded) co_return;
  // A player may open the shop while the game's start still asks: the store is there all the same.
  co_yield productUpdater_.WaitForRunningUpdate(MAX_WAIT_TIME);
  // If the running update outlasts the wait, this call is refused and result holds that refusal.
  // Otherwise a fresh request follows, even when another has just ended.
  co_yield productUpdater_.UpdateProducts(result);
}

}  // namespace QuellarModules::InAppPurchase
