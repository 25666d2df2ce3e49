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
  IAPLogger::Log([&] { return fmt::format(text, std::forward<A>(values)...); });
}

std::string Told(const StorePurchase& purchase) {
  static constexpr const char* names[] = {"Purchased", "Cancelled", "Refunded"};
  const auto state = std::size_t(purchase.State);
  return fmt::format("ProductID: {}, PurchaseStatus: {}, DeveloperPayload: {}", purchase.ProductId,
                     state < std::size(names) ? names[state] : "?", purchase.DeveloperPayload);
}

PurchaseEventData Succeeded(const StorePurchase& purchase) {
  return {purchase.ProductId, purchase.DeveloperPayload, std::make_shared<PlayStoreTransactionData>(purchase),
          PurchaseStatus::Succeeded};
}

}  // namespace

std::optional<std::string> PlayStoreTransactionData::OrderId() const {
  return purchase.OrderId ? *purchase.OrderId : "SandboxOrder." + engine::codecs::randomGuid();
}

// --- the connection ---------------------------------------------------------------------------------------

PlayStoreInitializer::PlayStoreInitializer(std::string publicKey, IGoogleIABWrapper& billing, Timeout timeout)
    : publicKey(std::move(publicKey)), billing(billing), timeout(timeout) {}

void PlayStoreInitializer::Initialize() {
  supported_ = billing.BillingSupportedEvent.add([this] {
    Log("[IAPPlayStore::BillingSupportedHandler]");
    billingSupported = isInitialized = true;
    status.SetReadyState();
  });
  notSupported_ = billing.BillingNotSupportedEvent.add([this](const std::string& error) {
    Log("[IAPPlayStore::BillingNotSupportedHandler] Error: {}", error);
    billingSupported = false, isInitialized = true;
    status.SetErrorState(error);
  });
  billing.Init(publicKey);
}

Step PlayStoreInitializer::WaitForStoreInitialization(float maxWaitTime, EnumeratorResult<IResult> result) {
  if (!isInitialized) {
    timeout.CountDownSeconds(maxWaitTime);
    while (!timeout.TimedOut() && !status.IsReady) co_yield nullptr;
  }
  result.set({status.IsReady, status.Error});
}

// Hears of a purchase before the request that made it.
PlayStoreEventListener::PlayStoreEventListener(IGoogleIABWrapper& billing, const IProducts& products) {
  bought_ = billing.PurchaseSucceededEvent.add([this, &products](const StorePurchase& purchase) {
    Log("[IAPPlayStore::PurchaseSucceeded] {}", purchase.ToString());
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
      : billing(billing), queue(queue), processor(processor), unhandledPurchases(unhandledPurchases) {}

  Step Execute(std::vector<std::string> expectedProductIds,
               EnumeratorResult<IRequestProductsResult> result) override {
    data.reset(), expected = expectedProductIds;
    const engine::ScopedToken failed =
        billing.QueryInventoryFailedEvent.add([this](const std::string& error) {
          Log("[IAPPlayStore::queryInventoryFailedHandler] Error: {}", error);
          data = IRequestProductsResult{{false, error}, {}};
        });
    const engine::ScopedToken succeeded =
        billing.QueryInventorySucceededEvent.add<&PlayStoreProductsRequest::Succeeded>(this);
    Log("[IAPPlayStore::RequestProductData] Products: {}",
        jsonEncode(engine::List(expectedProductIds.begin(), expectedProductIds.end())));
    billing.QueryInventory(std::move(expectedProductIds));
    while (!data) co_yield nullptr;
    result.set(*data);
  }

 private:
  void Succeeded(const std::vector<StorePurchase>& purchases, const std::vector<StoreProduct>& products) {
    Log("[IAPPlayStore::queryInventorySucceededHandler] Number of products: {}, number of purchases: {}",
        products.size(), purchases.size());
    data = IRequestProductsResult{{true, ""}, {}};
    for (const StoreProduct& p : products) {
      Log("{}", p.ToString());
      data->StoreProductsReceived.push_back(
          {p.ProductId, p.Title, p.Description, p.Price, "", p.PriceCurrencyCode, p.FormattedPrice});
    }
    for (const StorePurchase& purchase : purchases) {
      Log("{}", purchase.ToString());
      const bool isKnown = std::ranges::find(expected, purchase.ProductId) != expected.end();
      if (!isKnown || purchase.State != PurchaseState::Purchased)
        engine::logWarning(fmt::format("The store lists a purchase of {}, which {}", purchase.ProductId,
                                       isKnown ? "was taken back" : "the game does not sell"));
      if (purchase.State == PurchaseState::Purchased)
        unhandledPurchases.Notify(InAppPurchase::Succeeded(purchase));
    }
    for (const StorePurchase& purchase : purchases)
      if (purchase.State == PurchaseState::Purchased)
        queue.Add(std::make_shared<PlayStoreConsumable>(purchase, billing));
    processor.ProcessQueue();
  }

  IGoogleIABWrapper& billing;
  ConsumableQueue& queue;
  ConsumableQueueProcessor& processor;
  IUnhandledPurchasesNotifier& unhandledPurchases;
  std::vector<std::string> expected;
  std::optional<IRequestProductsResult> data;  // once there is an answer
};

// --- a purchase -------------------------------------------------------------------------------------------

class PlayStorePurchaseRequest final : public IStorePurchaseRequest {
 public:
  PlayStorePurchaseRequest(IGoogleIABWrapper& billing, ConsumableQueueProcessor& processor,
                           ConsumeOnPurchaseCompleted& consumeOnCompletion)
      : billing(billing), processor(processor), consumeOnCompletion(consumeOnCompletion) {}

  Step Execute(IPurchaseSession session, EnumeratorResult<IPurchaseResult> result) override {
    purchase.reset(), status = PurchaseStatus::Failed, receivedCallback = isUnanswered = false, error = "";
    sessionId = session.Id;
    // The store sells nothing again that was not consumed.
    processor.ProcessQueue();
    while (processor.IsProcessing()) co_yield nullptr;

    engine::ScopedToken heard[] = {
        billing.PurchaseFailedEvent.add<&PlayStorePurchaseRequest::Failed>(this),
        billing.PurchaseSucceededEvent.add<&PlayStorePurchaseRequest::Succeeded>(this),
        billing.OnResumeNeverIgnoredEvent().add([this] {
          Log("IAPPlayStore/Purchase/handleOnResume");
          isUnanswered = !receivedCallback;
          receivedCallback = true;
        })};
    billing.PushIgnoreNextOnResumeEventIfNoNewIntent();
    billing.PurchaseProduct(session.Product->Identifier(), session.Id);
    while (!receivedCallback) co_yield nullptr;
    for (engine::ScopedToken& token : heard) token.remove();

    if (status == PurchaseStatus::Succeeded && purchase && session.Product->Consumable())
      consumeOnCompletion.HoldConsumableUntilPurchaseCompleted(
          std::make_shared<PlayStoreConsumable>(*purchase, billing));
    IPurchaseResult outcome{status, error, session.Id};
    outcome.IsUnanswered = isUnanswered;
    if (purchase) outcome.TransactionData = std::make_shared<PlayStoreTransactionData>(*purchase);
    result.set(std::move(outcome));
  }

 private:
  void Succeeded(const StorePurchase& bought) {
    if (bought.DeveloperPayload != sessionId)
      return Log("[IAPPlayStore::purchaseSucceededHandler] IGNORED - ProductID: {}, DeveloperPayload: {}",
                 bought.ProductId, bought.DeveloperPayload);
    Log("[IAPPlayStore::purchaseSucceededHandler] {}", Told(bought));
    receivedCallback = true;
    const bool isPurchased = bought.State == PurchaseState::Purchased;
    status = isPurchased ? PurchaseStatus::Succeeded : PurchaseStatus::Cancelled;
    if (isPurchased) purchase = bought;
  }
  void Failed(const std::string& text, std::int32_t) {
    if (purchase) return;  // it is paid for
    auto tells = [&](const char* part) { return text.find(part) != text.npos; };
    if (tells("response: 1:User Canceled") || tells("response: -1005:User cancelled"))
      status = PurchaseStatus::Cancelled;
    error = text;
    receivedCallback = true;
  }

  IGoogleIABWrapper& billing;
  ConsumableQueueProcessor& processor;
  ConsumeOnPurchaseCompleted& consumeOnCompletion;
  std::optional<StorePurchase> purchase;
  PurchaseStatus status = PurchaseStatus::Failed;
  bool receivedCallback = false, isUnanswered = false;
  std::string error, sessionId;
};

}  // namespace

std::shared_ptr<IStoreProductsRequest> PlayStoreRequestFactory::CreateProductsRequest() {
  return std::make_shared<PlayStoreProductsRequest>(billing, queue, processor, unhandledPurchases);
}
std::shared_ptr<IStorePurchaseRequest> PlayStoreRequestFactory::CreatePurchaseRequest() {
  return std::make_shared<PlayStorePurchaseRequest>(billing, processor, consumeOnCompletion);
}

// --- consuming --------------------------------------------------------------------------------------------

Step PlayStoreConsumable::Consume(EnumeratorResult<IResult> result) {
  IResult data{false, "Consume already in progress."};
  result.set(data);
  if (isProcessing) co_return;
  isProcessing = true;
  co_yield Fiber::OnExit{[this] { isProcessing = false; }};
  bool receivedCallback = false;
  const engine::ScopedToken succeeded =
      billing.ConsumePurchaseSucceededEvent.add([&, this](const StorePurchase& consumed) {
        if (consumed.DeveloperPayload != purchase.DeveloperPayload)
          return Log(
              "[IAPPlayStore::consumePurchaseSucceededHandler] IGNORED - ProductID: {}, DeveloperPayload: {}",
              consumed.ProductId, consumed.DeveloperPayload);
        Log("[IAPPlayStore::consumePurchaseSucceededHandler] {}", Told(consumed));
        data = {true, ""}, receivedCallback = true;
      });
  const engine::ScopedToken failed = billing.ConsumePurchaseFailedEvent.add([&](const std::string& error) {
    Log("[IAPPlayStore::consumePurchaseFailedHandler] Error: {}", error);
    data = {false, error}, receivedCallback = true;
  });
  for (; iterations >= 1 && !data.Succeeded; --iterations) {
    Log("[IAPPlayStore::ConsumePurchase] ProductID: {}, {}", purchase.ProductId, purchase.ToString());
    receivedCallback = false;
    billing.ConsumeProduct(purchase.ProductId);
    // Without an answer it gives up for now: the next purchase waits for this one.
    const double patience = engine::environment().real + Store::MAX_WAIT_TIME;
    while (!receivedCallback && engine::environment().real < patience) co_yield nullptr;
    if (!receivedCallback) {
      data = {false, "The store does not answer"}, --iterations;
      break;
    }
  }
  result.set(data);
}

}  // namespace QuellarModules::InAppPurchase
