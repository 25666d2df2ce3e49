/*
 * Turns the stages of a purchase into analytics events. The event types build up their fields by
 * inheritance, and the reporter fills them from a product, a session and the store's transaction
 * data. The calls for started, failed, cancelled and succeeded purchases are given the product;
 * the unvalidated and deferred ones have just its identifier and look it up through
 * GetInAppProduct. An unvalidated purchase goes to the external analytics as well.
 */
#include "store/iap/PurchaseAnalytics.h"

#include <algorithm>

#include "diagnostics/analytics/CommonEvents.h"
#include "engine/core/Environment.h"
#include "engine/types/Types.h"

namespace QuellarModules::InAppPurchase::Analytics {

using QuellarAnalytics::EventAttribute;
using QuellarAnalytics::OptionalParam;
using QuellarAnalytics::RequiredParam;

struct PurchaseBasicEvent : BasicEvent {
  // The constructor below takes away the implicit default one; this line keeps the derived events
  // default-constructible.
  PurchaseBasicEvent() = default;
  PurchaseBasicEvent(const std::string& purchaseSessionId, const InAppProduct& product)
      : PurchaseSessionId(purchaseSessionId),
        ProductId(product.Identifier()),
        Price(product.GetIntConvertedQuellarInfoPrice()),
        LocalCurrencyCode(product.GetCurrencyCode()),
        LocalPrice(product.GetParsedLocalPrice()) {}
  RequiredParam<std::string> PurchaseSessionId, ProductId;
  // Hundredths of the configured price, while LocalPrice is the store's amount in the store's
  // currency. A product configured at 5 and sold for 45.5 gives Price 500 and LocalPrice 45.5.
  RequiredParam<std::int32_t> Price;
  OptionalParam<std::string> LocalCurrencyCode;
  // Also 0 when the store has given no price or one that doesn't parse, so 0 need not mean a free
  // product.
  OptionalParam<double> LocalPrice;
  void fields(Fields& f) {
    // This function stands in for the base's, so each level has to call the one beneath it, or the
    // shared fields are left out.
    BasicEvent::fields(f);
    f("PurchaseSessionId", PurchaseSessionId), f("ProductId", ProductId), f("Price", Price);
    f("LocalCurrencyCode", LocalCurrencyCode), f("LocalPrice", LocalPrice);
  }
};
struct PurchaseStartedEvent : PurchaseBasicEvent {
  using PurchaseBasicEvent::PurchaseBasicEvent;
};
struct PurchaseErrorEvent : PurchaseBasicEvent {
  // Filled by position after the base, so a member added before it would shift the values given in
  // LogPurchaseFailed and LogPurchaseCancelled.
  RequiredParam<std::string> Error;
  void fields(Fields& f) {
    PurchaseBasicEvent::fields(f);
    f("Error", Error);
  }
};
// It has the same fields as PurchaseCancelledEvent; they are separate types because the event name
// belongs to the type.
struct PurchaseFailedEvent : PurchaseErrorEvent {};
struct PurchaseCancelledEvent : PurchaseErrorEvent {};
struct PurchaseSucceededEvent : PurchaseBasicEvent {
  RequiredParam<std::string> TransactionId;
  void fields(Fields& f) {
    PurchaseBasicEvent::fields(f);
    f("TransactionId", TransactionId);
  }
};
struct PurchaseDeferredEvent : PurchaseBasicEvent {
  RequiredParam<std::string> TransactionId;
  RequiredParam<std::int32_t> NumObservers;
  void fields(Fields& f) {
    PurchaseBasicEvent::fields(f);
    f("TransactionId", TransactionId), f("NumObservers", NumObservers);
  }
};
struct PurchaseSuccessfulUnknownIdentifier : BasicEvent {
  // The order counts: GetInAppProduct fills these four texts by position, and two of them swapped
  // would still compile. The product comes first here, whereas PurchaseBasicEvent starts with the
  // session.
  RequiredParam<std::string> ProductId, PurchaseSessionId, TransactionId, TransactionData;
  void fields(Fields& f) {
    BasicEvent::fields(f);
    f("ProductId", ProductId), f("PurchaseSessionId", PurchaseSessionId), f("TransactionId", TransactionId);
    f("TransactionData", TransactionData);
  }
};

struct TransactionBasicEvent : BasicEvent {
  TransactionBasicEvent() = default;
  // The purchase must carry its TransactionData, which is read here without a check;
  // PurchaseEventData leaves the pointer null until someone sets it.
  TransactionBasicEvent(const InAppProduct& product, const PurchaseEventData& purchase, std::string store)
      : TransactionName("IAP - " + product.Title()),
        ProductId(product.Identifier()),
        PurchaseSessionId(purchase.SessionId),
        TransactionId(purchase.TransactionData->Id()),
        TransactionReceipt(purchase.TransactionData->Receipt()),
        Price(product.GetIntConvertedQuellarInfoPrice()),
        ClientPurchasedTimestamp(engine::environment().utc()),
        LocalCurrencyCode(product.GetCurrencyCode()),
        LocalPrice(product.GetParsedLocalPrice()),
        OrderId(purchase.TransactionData->OrderId()),
        Store(std::move(store)) {}
  RequiredParam<std::string> TransactionName, ProductId, PurchaseSessionId, TransactionId, TransactionReceipt;
  RequiredParam<std::int32_t> Price;
  // The moment at which this event is built, not one taken from the transaction. A purchase that
  // the store tells of late gets the later time.
  RequiredParam<engine::DateTime> ClientPurchasedTimestamp;
  OptionalParam<std::string> LocalCurrencyCode;
  OptionalParam<double> LocalPrice;
  OptionalParam<std::string> OrderId;
  RequiredParam<std::string> Store;
  void fields(Fields& f) {
    BasicEvent::fields(f);
    f("TransactionName", TransactionName), f("ProductId", ProductId);
    f("PurchaseSessionId", PurchaseSessionId), f("TransactionId", TransactionId);
    f("TransactionReceipt", TransactionReceipt), f("Price", Price);
    f("ClientPurchasedTimestamp", ClientPurchasedTimestamp), f("LocalCurrencyCode", LocalCurrencyCode);
    f("LocalPrice", LocalPrice), f("OrderId", OrderId), f("Store", Store);
  }
};
struct UnvalidatedTransactionEvent : TransactionBasicEvent {
  // LogUnvalidatedPurchase sets this to true and fills the four texts after it by position, so
  // their order has to match the call.
  OptionalParam<bool> ValidateTransaction;
  OptionalParam<std::string> TransactionSignature, IAPProvider, BundleIdentifier, AdvertisingId;
  void fields(Fields& f) {
    TransactionBasicEvent::fields(f);
    f("ValidateTransaction", ValidateTransaction), f("TransactionSignature", TransactionSignature);
    f("IAPProvider", IAPProvider), f("BundleIdentifier", BundleIdentifier);
    f("AdvertisingId", AdvertisingId);
  }
};
// The service makes these of those above; here is only what they look like.
struct TransactionEvent : TransactionBasicEvent {
  OptionalParam<bool> IsSandbox;
  void fields(Fields& f) {
    TransactionBasicEvent::fields(f);
    f("IsSandbox", IsSandbox);
  }
};

// Pairs each event type with its name. A new event needs its own entry here besides its struct.
TYPE(PurchaseStartedEvent, EventAttribute("purchaseStarted"))
TYPE(PurchaseFailedEvent, EventAttribute("purchaseFailed"))
TYPE(PurchaseCancelledEvent, EventAttribute("purchaseCancelled"))
TYPE(PurchaseSucceededEvent, EventAttribute("purchaseSucceeded"))
TYPE(PurchaseDeferredEvent, EventAttribute("purchaseDeferred"))
TYPE(PurchaseSuccessfulUnknownIdentifier, EventAttribute("purchaseSuccessfulUnknownIdentifier", false))
TYPE(UnvalidatedTransactionEvent, EventAttribute("unvalidatedTransaction"))
TYPE(TransactionEvent, EventAttribute("transaction"))

void AnalyticsReporter::LogPurchaseStarted(const std::string& session, const InAppProduct& product) {
  analytics_.LogEvent(PurchaseStartedEvent(session, product));
}
void AnalyticsReporter::LogPurchaseFailed(const std::string& session, const InAppProduct& product,
                                          const std::optional<std::string>& errorMessage) {
  // One pair of braces for each level: the innermost calls the PurchaseBasicEvent constructor, the
  // next adds Error, and the outer one is the failed event itself, which adds no member.
  analytics_.LogEvent(PurchaseFailedEvent{{{session, product}, errorMessage}});
}
void AnalyticsReporter::LogPurchaseCancelled(const std::string& session, const InAppProduct& product,
                                             const std::string& errorMessage) {
  analytics_.LogEvent(PurchaseCancelledEvent{{{session, product}, errorMessage}});
}
void AnalyticsReporter::LogPurchaseSucceeded(const std::string& session, const InAppProduct& product,
                                             const std::string& transactionId) {
  analytics_.LogEvent(PurchaseSucceededEvent{{session, product}, transactionId});
}

// Searches the configured products, not those the store has described, so a purchase can be
// matched even before the store's product data is in. On a miss it logs the purchase as unknown
// and returns null, so callers just stop.
InAppProductPtr AnalyticsReporter::GetInAppProduct(const PurchaseEventData& purchase) {
  for (const InAppProductPtr& product : products_.GetConfigDefinedProducts())
    if (product->Identifier() == purchase.ProductIdentifier) return product;
  // The empty braces stand for the BasicEvent base; without them the product identifier would be
  // taken for it.
  analytics_.LogEvent(PurchaseSuccessfulUnknownIdentifier{{},
                                                          purchase.ProductIdentifier,
                                                          purchase.SessionId,
                                                          purchase.TransactionData->Id(),
                                                          purchase.TransactionData->Info()});
  return nullptr;
}

void AnalyticsReporter::LogUnvalidatedPurchase(const PurchaseEventData& purchase) {
  const InAppProductPtr product = GetInAppProduct(purchase);
  if (!product) return;
  const ITransactionData& transaction = *purchase.TransactionData;
  analytics_.LogEvent(UnvalidatedTransactionEvent{{*product, purchase, systemInfo_.GetStore()},
                                                  true,
                                                  transaction.Signature(),
                                                  providerName_,
                                                  systemInfo_.GetPackageName(),
                                                  systemInfo_.GetAdvertisingId()});
  // Without a price of the store's the configuration's counts, and its currency.
  const double price = product->GetParsedLocalPrice();
  // A store price of "4,99" parses to 0, so the configured price goes out with the configured
  // currency. Both choices below use the same test, which keeps an amount from being paired with
  // the other source's currency.
  const Data::InAppProductQuellarInfo& configured = product->QuellarInfo;
  externalAnalytics_.Track("in_app_purchase",
                           InAppPurchaseDTO{product->Identifier(), product->Title(),
                                            price > 0 ? product->GetCurrencyCode() : configured.CurrencyCode,
                                            price > 0 ? price : configured.Price, transaction.Id(),
                                            transaction.Receipt(), transaction.Signature()});
}

// Goes to the game's analytics alone, not to the external one. With an unknown identifier, the
// event from GetInAppProduct takes the place of this one.
void AnalyticsReporter::LogDeferredPurchase(const PurchaseEventData& purchase,
                                            std::int32_t relevantObservers) {
  if (const InAppProductPtr product = GetInAppProduct(purchase))
    analytics_.LogEvent(PurchaseDeferredEvent{
        {purchase.SessionId, *product}, purchase.TransactionData->Id(), relevantObservers});
}

}  // namespace QuellarModules::InAppPurchase::Analytics
