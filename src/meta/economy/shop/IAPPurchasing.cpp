/*
 * Sells products through the app store and pays out purchases that the store reports later. The
 * handler writes a record to the pending list, runs the store's flow and removes the record once
 * the answer is final. If the answer stays open, the record remains, and DeferredIapPurchases pays
 * from it when the store tells of the product. Handler and observer share that one list, which the
 * built system keeps alive. Prices are read from the store's products.
 */
#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/configuration/Configuration.h"
#include "meta/economy/items/GameItemInfos.h"
#include "meta/economy/shop/IAPPurchase.h"
#include "meta/economy/shop/PendingPurchases.h"
#include "meta/economy/shop/Purchasing.h"
#include "meta/economy/shop/Shop.h"
#include "store/iap/DeferredPurchases.h"
#include "store/iap/PurchaseFlow.h"

namespace QuellarModules::IAPPurchasing {

using namespace InAppPurchase;

// Products, pending records and shop offers are all compared by this full identifier; the short
// one from the configuration would match none of them.
std::string IAPPurchase::FullIAPIdentifier() const {
  return Data::InAppProductQuellarInfo::FullIdentifier(IAPIdentifier);
}

namespace {

// Takes the payment for a purchase in the app store. What is being bought is written down before the store is
// asked, for it may answer another day.
class IAPPurchaseHandler final : public IPurchaseHandler {
 public:
  IAPPurchaseHandler(const IProducts& products, IPurchaseFlowFactory& flows,
                     IPersistedPendingIapPurchases& pending)
      : products_(products), flows_(flows), pending_(pending) {}
  Purchasing::PurchaseClass PurchaseType() const override { return typeid(IAPPurchase); }

  Step Purchase(std::shared_ptr<Purchasing::Purchase> purchase, std::string analyticsTag,
                EnumeratorResult<CompletedPurchaseResult> result) override {
    // The cast is unchecked: it relies on purchases reaching this handler by the class that
    // PurchaseType names.
    const std::string identifier = static_cast<const IAPPurchase&>(*purchase).FullIAPIdentifier();
    const InAppProductPtr product = products_.GetProductFromIdentifier(identifier);
    // Fails before anything is recorded, so an unknown product leaves no pending entry behind.
    if (!product) {
      engine::logError("InAppProduct is null. IapIdentifier=" + identifier);
      result.set(CompletedPurchaseResult::FailedPurchaseResult());
      co_return;
    }
    // Holds the rewards as they are now, so a late payment gives what was offered at the time,
    // even if the shop has changed since.
    auto record = std::make_shared<SerializablePurchase>(identifier, purchase->Rewards, analyticsTag);
    // True only if the record has reached the disk. The store is not asked before that, since a
    // payment answered after a restart could otherwise not be matched to its rewards.
    if (pending_.Add(record)) {
      co_yield DoPurchase(product, record, result);
    } else {
      engine::logError("The device can't keep what is bought: nothing is sold");
      // Add puts the record in the list before it tries the disk, so after a failure it has to be
      // taken out again.
      pending_.Remove(record);
    }
  }

 private:
  Step DoPurchase(InAppProductPtr product, SerializablePurchasePtr record,
                  EnumeratorResult<CompletedPurchaseResult> result) {
    // Kept in a local, so the flow lives in the coroutine until the store has answered.
    const std::shared_ptr<IPurchaseFlow> flow = flows_.CreatePurchaseFlow();
    EnumeratorResult<IPurchaseResult> outcome;
    co_yield flow->DoPurchase(product, outcome);
    const IPurchaseResult& bought = outcome;
    // The store may tell of these later: until then the record stays, and nothing is handed out.
    if (bought.Status == PurchaseStatus::Initiated || bought.Status == PurchaseStatus::Deferred ||
        bought.IsUnanswered)
      co_return;
    // The answer is final here, whether paid or not. A record left behind would be found and paid
    // out if the store later told of the same product.
    pending_.Remove(record);
    if (bought.Status == PurchaseStatus::Succeeded)
      result.set({true, product->Identifier(), bought.SessionId, bought.TransactionData->Id()});
  }

  const IProducts& products_;
  IPurchaseFlowFactory& flows_;
  IPersistedPendingIapPurchases& pending_;
};

// Pays out what the store tells of outside a purchase: as it was written down, or as the shop offers it now
// to who has bought it on another phone. What would give nothing stays in the store: it will tell of it
// again.
class DeferredIapPurchases final : public IDeferredPurchaseObserver {
 public:
  DeferredIapPurchases(IPersistedPendingIapPurchases& pending, ICompletedDeferredPurchases& completed,
                       Configuration::IConfigGetter<Shop::ShopConfig> shop,
                       IGameItemsDistributor& distributor,
                       Purchasing::Analytics::IAnalyticsReporter& reporter)
      : pending_(pending),
        completed_(completed),
        shop_(shop),
        distributor_(distributor),
        reporter_(reporter) {}
  // Says yes only if there is something to give; otherwise the purchase is left with the store.
  bool CanHandlePurchase(const PurchaseEventData& purchase) const override {
    return Find(purchase.ProductIdentifier) != nullptr;
  }
  // To be called only after CanHandlePurchase has said yes to the same purchase, as the record
  // found is used without a check for null.
  void GivePurchaseRewards(const PurchaseEventData& purchase) override {
    const SerializablePurchasePtr record = Find(purchase.ProductIdentifier);
    distributor_.Distribute({record->GameItems, record->AnalyticsTag});
    reporter_.LogPurchaseCompleted(IAPPurchase(record->IapIdentifier, record->GameItems),
                                   {record->AnalyticsTag, purchase.SessionId, purchase.TransactionData->Id()},
                                   true);
    // Looks the stored record up again, because the one paid out may have been built from a shop
    // offer, and Remove goes by pointer. This also clears a stored record that could give nothing
    // itself.
    pending_.Remove(pending_.Get(purchase.ProductIdentifier));
    completed_.Add(record);
  }

 private:
  // Tries the written record first, then the shop's current offers for the same product, and
  // returns the first that gives something. If the record holds only an item that no longer exists
  // but the offer now sells 100 coins, the offer is used. Null means there is nothing to give yet.
  SerializablePurchasePtr Find(const std::string& identifier) const {
    SerializablePurchasePtr record = pending_.Get(identifier);
    if (record && GivesAnything(*record)) return record;
    for (const Shop::ShopEntry& offer : shop_.Get()->Entries) {
      const auto* sold = dynamic_cast<const IAPPurchase*>(offer.Purchase.get());
      // Skips offers paid in another way, offers without rewards and other products. Rewards are
      // checked here because GivesAnything reads them unchecked.
      if (!sold || !sold->Rewards || sold->FullIAPIdentifier() != identifier) continue;
      record = std::make_shared<SerializablePurchase>(identifier, sold->Rewards, "Shop");
      if (GivesAnything(*record)) return record;
    }
    // Reached with a record only if one was found or built but gives nothing. After several
    // matching offers it is the last one tried that is logged.
    if (record) {
      const std::string unknown = UnknownItems(*record->GameItems);
      engine::logError(fmt::format("The purchase of {} waits for {}", identifier,
                                   unknown.empty() ? "an amount" : unknown + ", which does not exist"));
    }
    return nullptr;
  }
  // Needs at least one existing item with an amount above 0, and no negative amount at all.
  // Amounts of 5 and 0 pass if the first item exists; 5 and -1 fail, and so does an empty package.
  static bool GivesAnything(const SerializablePurchase& record) {
    const auto& items = record.GameItems->Items;
    return std::ranges::none_of(items, [](const auto& item) { return item.Amount < 0; }) &&
           std::ranges::any_of(items, [](const auto& item) { return item.Amount > 0 && Exists(item.Id); });
  }

  IPersistedPendingIapPurchases& pending_;
  ICompletedDeferredPurchases& completed_;
  Configuration::IConfigGetter<Shop::ShopConfig> shop_;
  IGameItemsDistributor& distributor_;
  Purchasing::Analytics::IAnalyticsReporter& reporter_;
};

// Shows the store's own price for the product. If the product is not found, the text is "-" and
// the number 0, so callers need not check for null.
class IAPPurchasePriceFormatterSource final : public IPurchasePriceFormatterSource {
 public:
  explicit IAPPurchasePriceFormatterSource(const IProducts& products) : products_(products) {}
  Purchasing::PurchaseClass PurchaseType() const override { return typeid(IAPPurchase); }
  std::string GetFormattedPrice(const Purchase* purchase) const override {
    const InAppProductPtr product = Find(purchase);
    return product ? product->FormattedPrice() : "-";
  }
  float GetPrice(const Purchase* purchase) const override {
    const InAppProductPtr product = Find(purchase);
    return product ? float(product->GetParsedLocalPrice()) : 0;
  }
  float GetPricePerItem(const Purchase* purchase) const override {
    return Purchasing::PricePerItem(GetPrice(purchase), purchase);
  }

 private:
  InAppProductPtr Find(const Purchase* purchase) const {
    const auto* iap = dynamic_cast<const IAPPurchase*>(purchase);
    return products_.GetProductFromIdentifier(iap ? iap->FullIAPIdentifier() : "");
  }
  const IProducts& products_;
};

}  // namespace

struct IAPPurchasingNeeds {
  IPurchaseHandlersRegistry* handlers;
  IPurchasePriceFormatter* prices;
  IProducts* products;
  IPurchaseFlowFactory* flows;
  IDeferredPurchaseNotifier* deferredPurchases;
  Configuration::IConfigurationGetterFactory* configuration;
  IGameItemsDistributor* distributor;
  Purchasing::Analytics::IAnalyticsReporter* reporter;
};
// Has to be kept while the handler and the observer are registered: both hold plain references to
// the pending list, and the observer to the completed one as well.
struct IAPPurchasingSystem {
  std::shared_ptr<void> pending;
  std::shared_ptr<ICompletedDeferredPurchases> completedDeferredPurchases;
};
struct IAPPurchasingSystemBuilder {
  static IAPPurchasingSystem Build(IAPPurchasingNeeds needs) {
    // One list for both sides: what the handler writes down is what the observer later finds.
    auto pending = std::make_shared<IPersistedPendingIapPurchases>();
    auto completed = std::make_shared<ICompletedDeferredPurchases>();
    needs.handlers->RegisterPurchaseHandler(
        std::make_shared<IAPPurchaseHandler>(*needs.products, *needs.flows, *pending));
    needs.deferredPurchases->Register(std::make_shared<DeferredIapPurchases>(
        *pending, *completed, needs.configuration->GetConfiguration<Shop::ShopConfig>(), *needs.distributor,
        *needs.reporter));
    needs.prices->RegisterPriceFormatter(std::make_shared<IAPPurchasePriceFormatterSource>(*needs.products));
    return {pending, completed};
  }
};

TYPE(IAPPurchase, JsonId{"IAPPurchase"})
BUILDER(IAPPurchasingSystemBuilder)

}  // namespace QuellarModules::IAPPurchasing
