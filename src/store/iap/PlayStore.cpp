/*
 * Turns the billing client's events into the answers that coroutines wait for. A request
 * subscribes, calls the client, yields until a handler has stored an answer, and then sets its
 * result. An inventory answer first reports the purchases that it lists and then queues them for
 * consuming. A purchase first waits for that queue, then opens the store's screen, and holds back
 * the consuming of what was bought until the purchase is completed. The session id travels as
 * developer payload and ties a bought product to its request.
 */
#include "store/iap/PlayStore.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/storage/Codecs.h"
#include "foundation/json/MiniJSON.h"
#include "store/iap/IAPLogger.h"
#include "store/iap/Store.h"

namespace QuellarModules::InAppPurchase {

namespace {

template <class... A>
void Log(fmt::format_string<A...> text, A&&... values) {
  // The text is formatted only when the logger calls the lambda. It captures by reference, so it
  // must be called before Log returns.
  IAPLogger::Log([&] { return fmt::format(text, std::forward<A>(values)...); });
}

std::string Told(const StorePurchase& purchase) {
  static constexpr const char* names[] = {"Purchased", "Cancelled", "Refunded"};
  // The cast makes a negative state a huge index, so -1 as well as 3 fails the range check below
  // and is shown as "?".
  const auto state = std::size_t(purchase.State);
  return fmt::format("ProductID: {}, PurchaseStatus: {}, DeveloperPayload: {}", purchase.ProductId,
                     state < std::size(names) ? names[state] : "?", purchase.DeveloperPayload);
}

// The status is Succeeded whatever the purchase's state, so callers must check for Purchased
// first. The payload fills the second field.
PurchaseEventData Succeeded(const StorePurchase& purchase) {
  return {purchase.ProductId, purchase.DeveloperPayload, std::make_shared<PlayStoreTransactionData>(purchase),
          PurchaseStatus::Succeeded};
}

}  // namespace

std::optional<std::string> PlayStoreTransactionData::OrderId() const {
  // The optional is filled in either case. Without an order id two calls give two different
  // values, so it can't serve as a key; Id can.
  return purchase_.OrderId ? *purchase_.OrderId : "SandboxOrder." + engine::codecs::randomGuid();
}

// --- the connection ---------------------------------------------------------------------------------------

PlayStoreInitializer::PlayStoreInitializer(std::string publicKey, IGoogleIABWrapper& billing, Timeout timeout)
    : publicKey_(std::move(publicKey)), billing_(billing), timeout_(timeout) {}

void PlayStoreInitializer::Initialize() {
  // Both handlers must be in place before Init, because its answer comes only as one of these two
  // events.
  supported_ = billing_.BillingSupportedEvent.add([this] {
    Log("[IAPPlayStore::BillingSupportedHandler]");
    billingSupported_ = isInitialized_ = true;
    status_.SetReadyState();
  });
  notSupported_ = billing_.BillingNotSupportedEvent.add([this](const std::string& error) {
    Log("[IAPPlayStore::BillingNotSupportedHandler] Error: {}", error);
    billingSupported_ = false;
    // A refusal counts as initialized too: the flag says that the store has answered, not that it
    // can sell. A later wait then returns without yielding.
    isInitialized_ = true;
    status_.SetErrorState(error);
  });
  billing_.Init(publicKey_);
}

Step PlayStoreInitializer::WaitForStoreInitialization(float maxWaitTime, EnumeratorResult<IResult> result) {
  if (!isInitialized_) {
    // The countdown starts with the wait, not with Initialize. After a time-out the result is
    // simply the status as it stands, so it succeeds only if the store is ready.
    timeout_.CountDownSeconds(maxWaitTime);
    while (!timeout_.TimedOut() && !status_.IsReady) co_yield nullptr;
  }
  result.set({status_.IsReady, status_.Error});
}

// Hears of a purchase before the request that made it.
PlayStoreEventListener::PlayStoreEventListener(IGoogleIABWrapper& billing, const IProducts& products) {
  // The lambda keeps a reference to the products, so they must outlive this listener.
  bought_ = billing.PurchaseSucceededEvent.add([this, &products](const StorePurchase& purchase) {
    Log("[IAPPlayStore::PurchaseSucceeded] {}", purchase.ToString());
    // A purchase of a product that is not configured, or one cancelled or refunded, is logged but
    // raises no event here. A purchase request that is waiting still gets it through its own
    // subscription.
    if (products.GetProductFromIdentifier(purchase.ProductId) && purchase.State == PurchaseState::Purchased)
      PurchaseSucceededEvent(Succeeded(purchase));
  });
}

// --- products ---------------------------------------------------------------------------------------------

namespace {

class PlayStoreProductsRequest final : public IStoreProductsRequest {
 public:
  PlayStoreProductsRequest(IGoogleIABWrapper& billing, ConsumableQueue& queue,
                           ConsumableQueueProcessor& processor,
                           IUnhandledPurchasesNotifier& unhandledPurchases)
      : billing_(billing), queue_(queue), processor_(processor), unhandledPurchases_(unhandledPurchases) {}

  Step Execute(std::vector<std::string> expectedProductIds,
               EnumeratorResult<IRequestProductsResult> result) override {
    // An answer left from an earlier run would end the wait below at once.
    data_.reset();
    // A copy, since the list itself is moved into the query, and Succeeded needs it to tell which
    // purchases are known.
    expected_ = expectedProductIds;
    const engine::ScopedToken failed =
        billing_.QueryInventoryFailedEvent.add([this](const std::string& error) {
          Log("[IAPPlayStore::queryInventoryFailedHandler] Error: {}", error);
          data_ = IRequestProductsResult{{false, error}, {}};
        });
    const engine::ScopedToken succeeded =
        billing_.QueryInventorySucceededEvent.add<&PlayStoreProductsRequest::Succeeded>(this);
    Log("[IAPPlayStore::RequestProductData] Products: {}",
        jsonEncode(engine::List(expectedProductIds.begin(), expectedProductIds.end())));
    // Asked only after both handlers are subscribed. The wait has no time limit: it relies on the
    // client to answer each query, and either event ends it.
    billing_.QueryInventory(std::move(expectedProductIds));
    while (!data_) co_yield nullptr;
    result.set(*data_);
  }

 private:
  void Succeeded(const std::vector<StorePurchase>& purchases, const std::vector<StoreProduct>& products) {
    Log("[IAPPlayStore::queryInventorySucceededHandler] Number of products: {}, number of purchases: {}",
        products.size(), purchases.size());
    // Set before the loops, which append to it. An empty inventory is a success too, with no
    // products.
    data_ = IRequestProductsResult{{true, ""}, {}};
    for (const StoreProduct& p : products) {
      Log("{}", p.ToString());
      data_->StoreProductsReceived.push_back(
          {p.ProductId, p.Title, p.Description, p.Price, "", p.PriceCurrencyCode, p.FormattedPrice});
    }
    for (const StorePurchase& purchase : purchases) {
      Log("{}", purchase.ToString());
      const bool isKnown = std::ranges::find(expected_, purchase.ProductId) != expected_.end();
      // This only warns. A Purchased item that is not in the expected list is still reported and
      // queued below, while a refunded one is left out of both.
      if (!isKnown || purchase.State != PurchaseState::Purchased)
        engine::logWarning(fmt::format("The store lists a purchase of {}, which {}", purchase.ProductId,
                                       isKnown ? "was taken back" : "the game does not sell"));
      // The qualified name is needed, because the member function Succeeded hides the free one.
      if (purchase.State == PurchaseState::Purchased)
        unhandledPurchases_.Notify(InAppPurchase::Succeeded(purchase));
    }
    // A second pass, so that every purchase has been reported before the first one is queued for
    // consuming.
    for (const StorePurchase& purchase : purchases)
      if (purchase.State == PurchaseState::Purchased)
        queue_.Add(std::make_shared<PlayStoreConsumable>(purchase, billing_));
    processor_.ProcessQueue();
  }

  IGoogleIABWrapper& billing_;
  ConsumableQueue& queue_;
  ConsumableQueueProcessor& processor_;
  IUnhandledPurchasesNotifier& unhandledPurchases_;
  std::vector<std::string> expected_;
  std::optional<IRequestProductsResult> data_;  // once there is an answer
};

// --- a purchase -------------------------------------------------------------------------------------------

class PlayStorePurchaseRequest final : public IStorePurchaseRequest {
 public:
  PlayStorePurchaseRequest(IGoogleIABWrapper& billing, ConsumableQueueProcessor& processor,
                           ConsumeOnPurchaseCompleted& consumeOnCompletion)
      : billing_(billing), processor_(processor), consumeOnCompletion_(consumeOnCompletion) {}

  Step Execute(IPurchaseSession session, EnumeratorResult<IPurchaseResult> result) override {
    // The object may run again, so each run starts clean. A purchase left over from the last one
    // would make Failed ignore a real failure.
    purchase_.reset();
    // Failed is the status until something better is heard, so a purchase that ends without an
    // answer is a failed one.
    status_ = PurchaseStatus::Failed;
    receivedCallback_ = isUnanswered_ = false;
    error_ = "";
    sessionId_ = session.Id;
    // The store sells nothing again that was not consumed.
    processor_.ProcessQueue();
    while (processor_.IsProcessing()) co_yield nullptr;

    // Subscribed only after the wait for the queue: a return to the foreground during that wait
    // would otherwise end a purchase that had not begun.
    engine::ScopedToken heard[] = {
        billing_.PurchaseFailedEvent.add<&PlayStorePurchaseRequest::Failed>(this),
        billing_.PurchaseSucceededEvent.add<&PlayStorePurchaseRequest::Succeeded>(this),
        billing_.OnResumeNeverIgnoredEvent().add([this] {
          Log("IAPPlayStore/Purchase/handleOnResume");
          // With no answer so far the return ends the wait, and the status stays Failed. If an
          // answer came first, the mark stays false; if one comes after the return but before this
          // coroutine runs on, its handler clears the mark again.
          isUnanswered_ = !receivedCallback_;
          receivedCallback_ = true;
        })};
    // Must come before the store's screen opens. This request listens to the event that is never
    // ignored, so it still hears the return itself.
    billing_.PushIgnoreNextOnResumeEventIfNoNewIntent();
    // The session id goes out as payload and comes back with the purchase, where Succeeded
    // compares it.
    billing_.PurchaseProduct(session.Product->Identifier(), session.Id);
    while (!receivedCallback_) co_yield nullptr;
    // An answer that comes from now on no longer reaches this request; a late purchase is still
    // heard by PlayStoreEventListener.
    for (engine::ScopedToken& token : heard) token.remove();

    // Held, not queued at once: the store lists a purchase only until it is consumed, so consuming
    // before completion could lose it if the game stopped in between. A product that is not
    // consumable is not held.
    if (status_ == PurchaseStatus::Succeeded && purchase_ && session.Product->Consumable())
      consumeOnCompletion_.HoldConsumableUntilPurchaseCompleted(
          std::make_shared<PlayStoreConsumable>(*purchase_, billing_));
    IPurchaseResult outcome{status_, error_, session.Id};
    outcome.IsUnanswered = isUnanswered_;
    // Transaction data goes with the result only if something was bought.
    if (purchase_) outcome.TransactionData = std::make_shared<PlayStoreTransactionData>(*purchase_);
    result.set(std::move(outcome));
  }

 private:
  void Succeeded(const StorePurchase& bought) {
    // Another payload means another purchase, such as a late one from an earlier session. It must
    // not end this wait.
    if (bought.DeveloperPayload != sessionId_)
      return Log("[IAPPlayStore::purchaseSucceededHandler] IGNORED - ProductID: {}, DeveloperPayload: {}",
                 bought.ProductId, bought.DeveloperPayload);
    Log("[IAPPlayStore::purchaseSucceededHandler] {}", Told(bought));
    receivedCallback_ = true;
    isUnanswered_ = false;
    const bool isPurchased = bought.State == PurchaseState::Purchased;
    // Cancelled and Refunded both end as Cancelled, and without a purchase kept.
    status_ = isPurchased ? PurchaseStatus::Succeeded : PurchaseStatus::Cancelled;
    if (isPurchased) purchase_ = bought;
  }
  // The event names no purchase, so a failure is taken as the answer to the one now running. The
  // response code is not used; the text decides.
  void Failed(const std::string& text, std::int32_t) {
    if (purchase_) return;  // it is paid for
    auto tells = [&](const char* part) { return text.find(part) != text.npos; };
    // A text with "response: 1:User Canceled" in it gives Cancelled; one without either phrase
    // leaves the status at Failed. The error text is kept in both cases.
    if (tells("response: 1:User Canceled") || tells("response: -1005:User cancelled"))
      status_ = PurchaseStatus::Cancelled;
    error_ = text;
    receivedCallback_ = true;
    isUnanswered_ = false;
  }

  IGoogleIABWrapper& billing_;
  ConsumableQueueProcessor& processor_;
  ConsumeOnPurchaseCompleted& consumeOnCompletion_;
  std::optional<StorePurchase> purchase_;
  PurchaseStatus status_ = PurchaseStatus::Failed;
  bool receivedCallback_ = false, isUnanswered_ = false;
  std::string error_, sessionId_;
};

}  // namespace

std::shared_ptr<IStoreProductsRequest> PlayStoreRequestFactory::CreateProductsRequest() {
  return std::make_shared<PlayStoreProductsRequest>(billing_, queue_, processor_, unhandledPurchases_);
}
std::shared_ptr<IStorePurchaseRequest> PlayStoreRequestFactory::CreatePurchaseRequest() {
  return std::make_shared<PlayStorePurchaseRequest>(billing_, processor_, consumeOnCompletion_);
}

// --- consuming --------------------------------------------------------------------------------------------

Step PlayStoreConsumable::Consume(EnumeratorResult<IResult> result) {
  IResult data{false, "Consume already in progress."};
  // Set before the check below, so a second caller gets this refusal while the first is still at
  // work.
  result.set(data);
  if (isProcessing_) co_return;
  isProcessing_ = true;
  // The only place that clears the mark. Without it each later call would stop at the check above.
  co_yield Fiber::OnExit{[this] { isProcessing_ = false; }};
  bool receivedCallback = false;
  const engine::ScopedToken succeeded =
      billing_.ConsumePurchaseSucceededEvent.add([&, this](const StorePurchase& consumed) {
        // The answer to another item's consumption is not this one's, so the wait goes on.
        if (consumed.DeveloperPayload != purchase_.DeveloperPayload)
          return Log(
              "[IAPPlayStore::consumePurchaseSucceededHandler] IGNORED - ProductID: {}, DeveloperPayload: {}",
              consumed.ProductId, consumed.DeveloperPayload);
        Log("[IAPPlayStore::consumePurchaseSucceededHandler] {}", Told(consumed));
        data = {true, ""};
        receivedCallback = true;
      });
  // A failure carries no purchase to compare, so any failure heard now counts as this one's.
  // Consumptions must therefore run one at a time.
  const engine::ScopedToken failed = billing_.ConsumePurchaseFailedEvent.add([&](const std::string& error) {
    Log("[IAPPlayStore::consumePurchaseFailedHandler] Error: {}", error);
    data = {false, error};
    receivedCallback = true;
  });
  // The counter is a member, so attempts spent in one call are missing in the next. Two failures
  // and a success take it from 3 to 0. Once it is 0, a call no longer asks the store and does not
  // succeed.
  for (; iterations_ >= 1 && !data.Succeeded; --iterations_) {
    Log("[IAPPlayStore::ConsumePurchase] ProductID: {}, {}", purchase_.ProductId, purchase_.ToString());
    // Cleared for each attempt, or the answer to the last one would end the new wait at once.
    receivedCallback = false;
    billing_.ConsumeProduct(purchase_.ProductId);
    // Without an answer it gives up for now: the next purchase waits for this one.
    const double patience = engine::environment().real + Store::MAX_WAIT_TIME;
    while (!receivedCallback && engine::environment().real < patience) co_yield nullptr;
    if (!receivedCallback) {
      data = {false, "The store does not answer"};
      // The break skips the loop's own decrement, so the attempt is counted here: silence at the
      // first try leaves 2 for later calls.
      --iterations_;
      break;
    }
  }
  result.set(data);
}

}  // namespace QuellarModules::InAppPurchase
