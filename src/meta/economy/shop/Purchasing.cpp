/*
 * Sells a purchase: checks it, has it paid for, hands out its goods and reports the start and the
 * completion to analytics. The exact class of the purchase picks both the handler that takes the
 * payment and the source that words the price, so a handler has to be registered before a purchase
 * of its class is made. The builder puts the shop, both registries and the reporter into one
 * shared object and registers the handler for free purchases itself; other ways of paying join
 * through the handlers registry.
 */
#include "meta/economy/shop/Purchasing.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <map>
#include <typeindex>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/Fiber.h"
#include "meta/economy/items/GameItemInfos.h"

namespace QuellarModules::Purchasing {

using QuellarAnalytics::EventAttribute;
using QuellarAnalytics::OptionalParam;
using QuellarAnalytics::RequiredParam;

struct ShopPurchaseEvent {
  RequiredParam<std::string> RewardPackageId, Tag, Reward, CurrencyType;
  void fields(Fields& f) {
    f("RewardPackageId", RewardPackageId), f("Tag", Tag), f("Reward", Reward),
        f("CurrencyType", CurrencyType);
  }
};
struct ShopPurchaseStartedEvent : ShopPurchaseEvent {};
struct ShopPurchaseCompletedEvent : ShopPurchaseEvent {
  RequiredParam<bool> DeferredPurchase;
  OptionalParam<std::string> PurchaseSessionId, TransactionId, IAPIdentifier;
  void fields(Fields& f) {
    // This fields hides the one of the base instead of overriding it, so the shared parameters
    // would be missing without this call.
    ShopPurchaseEvent::fields(f);
    f("DeferredPurchase", DeferredPurchase), f("PurchaseSessionId", PurchaseSessionId),
        f("TransactionId", TransactionId), f("IAPIdentifier", IAPIdentifier);
  }
};

TYPE(FreePurchase, JsonId{"FreePurchase"})
TYPE(ShopPurchaseStartedEvent, EventAttribute("shopPurchaseStarted"))
TYPE(ShopPurchaseCompletedEvent, EventAttribute("shopPurchaseCompleted"))
BUILDER(PurchasingSystemBuilder)

namespace {

// Reads the rewards without a null check, so the purchase must have a package; Shop makes sure of
// that with HasRewards. Ids that print as coin and life, in amounts 50 and 1, become
// "coinx50,lifex1".
ShopPurchaseEvent eventOf(const Purchase& purchase, const std::string& tag) {
  std::vector<std::string> rewards;
  for (const GameItemAmount& item : purchase.Rewards->Items)
    rewards.push_back(fmt::format("{}x{}", item.Id.ToString(), item.Amount));
  return {purchase.Rewards->Id.Id(), tag, fmt::format("{}", fmt::join(rewards, ",")),
          purchase.PurchaseTypeName()};
}

class AnalyticsReporter final : public Analytics::IAnalyticsReporter {
 public:
  explicit AnalyticsReporter(IAnalytics& analytics) : analytics_(analytics) {}
  void LogPurchaseStarted(const Purchase& purchase, const std::string& analyticsTag) override {
    analytics_.LogEvent(ShopPurchaseStartedEvent{eventOf(purchase, analyticsTag)});
  }
  void LogPurchaseCompleted(const Purchase& purchase, const PurchaseInfoDto& info, bool isDeferred) override {
    analytics_.LogEvent(ShopPurchaseCompletedEvent{
        eventOf(purchase, info.AnalyticsTag), isDeferred, info.SessionId, info.TransactionDataId, {}});
  }

 private:
  IAnalytics& analytics_;
};

class FreePurchaseHandler final : public IPurchaseHandler {
 public:
  PurchaseClass PurchaseType() const override { return typeid(FreePurchase); }
  Step Purchase(std::shared_ptr<Purchasing::Purchase>, std::string,
                EnumeratorResult<CompletedPurchaseResult> result) override {
    // There is nothing to take, so success is set at once, without session or transaction id. The
    // co_return makes this a coroutine like the other steps, though it does not wait.
    result.set(CompletedPurchaseResult::SuccessfulPurchaseResult());
    co_return;
  }
};

class PurchaseHandlersRegistry final : public IPurchaseHandlersRegistry {
 public:
  void RegisterPurchaseHandler(std::shared_ptr<IPurchaseHandler> handler) override {
    // Read before the handler is moved away. The reference stays valid, as type_info objects live
    // until the program ends.
    PurchaseClass type = handler->PurchaseType();
    // emplace keeps the handler that is already there and returns false for a second one of the
    // same class, so a double registration throws instead of replacing the first.
    if (!handlers_.emplace(type, std::move(handler)).second)
      throw engine::ArgumentError(fmt::format(
          "A purchase handler with currency type `{}` has already been added", engine::typeName(type)));
  }
  IPurchaseHandler& GetPurchaseHandler(PurchaseClass type) const override {
    auto found = handlers_.find(type);
    if (found != handlers_.end()) return *found->second;
    throw engine::ArgumentError(fmt::format("Purchase handler with currency type `{}` could not be found",
                                            engine::shortTypeName(type)));
  }

 private:
  std::map<std::type_index, std::shared_ptr<IPurchaseHandler>> handlers_;
};

class PurchasePriceFormatter final : public IPurchasePriceFormatter {
 public:
  void RegisterPriceFormatter(std::shared_ptr<IPurchasePriceFormatterSource> source) override {
    PurchaseClass type = source->PurchaseType();
    if (!sources_.emplace(type, std::move(source)).second)
      throw engine::Error("Only one IPurchasePriceFormatterSource can be registered per $Purchase type");
  }
  std::string GetFormattedPrice(const Purchase& purchase) const override {
    const auto* source = Find(purchase);
    return source ? source->GetFormattedPrice(&purchase) : "";
  }
  float GetPrice(const Purchase& purchase) const override {
    const auto* source = Find(purchase);
    return source ? source->GetPrice(&purchase) : 0;
  }
  float GetPricePerItem(const Purchase& purchase) const override {
    const auto* source = Find(purchase);
    return source ? source->GetPricePerItem(&purchase) : 0;
  }

 private:
  const IPurchasePriceFormatterSource* Find(const Purchase& purchase) const {
    // typeid on a reference to a polymorphic object gives its dynamic class. A purchase derived
    // from a registered class is therefore not found here.
    auto found = sources_.find(typeid(purchase));
    return found == sources_.end() ? nullptr : found->second.get();
  }
  std::map<std::type_index, std::shared_ptr<IPurchasePriceFormatterSource>> sources_;
};

class Shop final : public IShop {
 public:
  Shop(const IPurchaseHandlersRegistry& handlers, Analytics::IAnalyticsReporter& reporter,
       IGameItemsDistributor& distributor)
      : handlers_(handlers), reporter_(reporter), distributor_(distributor) {}

  Step Purchase(std::shared_ptr<Purchasing::Purchase> purchase, std::string analyticsTag,
                EnumeratorResult<PurchaseResult> result) override {
    // An empty purchase is a mistake of the caller and throws; this happens before anything is
    // logged or paid.
    if (!purchase->HasRewards())
      throw engine::ArgumentError("GameItems cannot be empty to start a purchase.");
    // Unknown items are answered with a logged failure rather than an exception, and before the
    // payment, so that nobody pays for goods that cannot be handed out.
    if (const std::string unknown = UnknownItems(*purchase->Rewards); !unknown.empty()) {
      engine::logError(fmt::format("\"{}\" can't sell {}, which does not exist", analyticsTag, unknown));
      result.set({false});
      co_return;
    }
    reporter_.LogPurchaseStarted(*purchase, analyticsTag);
    EnumeratorResult<CompletedPurchaseResult> paid;
    // Chosen by the dynamic class of the object behind the pointer; a class without a handler
    // throws.
    IPurchaseHandler& handler = handlers_.GetPurchaseHandler(typeid(*purchase));
    // The shop waits until the handler's step is over. The handler must have set paid by then,
    // since its value is read straight away.
    co_yield handler.Purchase(purchase, analyticsTag, paid);
    // Payment and goods belong into one frame: what is saved has both or neither.
    if (paid.value().Success) {
      distributor_.Distribute({purchase->Rewards, analyticsTag});
      reporter_.LogPurchaseCompleted(
          *purchase, {analyticsTag, paid.value().SessionId, paid.value().TransactionDataId}, false);
    }
    // A payment that fails leaves only the started event behind, and the caller learns of it from
    // this result.
    result.set({paid.value().Success});
  }

 private:
  const IPurchaseHandlersRegistry& handlers_;
  Analytics::IAnalyticsReporter& reporter_;
  IGameItemsDistributor& distributor_;
};

}  // namespace

// Divides the price by the sum of all amounts: 6.0 for 2 of one item and 1 of another gives 6.0 /
// 3 = 2.0. Without a purchase, a package or a total other than 0 the whole price comes back, which
// also avoids dividing by zero.
float PricePerItem(float price, const Purchase* purchase) {
  // A double adds up 32-bit amounts without integer overflow and keeps the fraction in the
  // division.
  double amount = 0;
  if (purchase && purchase->Rewards)
    for (const GameItemAmount& item : purchase->Rewards->Items) amount += item.Amount;
  return amount == 0 ? price : float(price / amount);
}

PurchasingSystem PurchasingSystemBuilder::Build(IGameItemsDistributor* gameItemsDistributor,
                                                IAnalytics* analytics) {
  struct Parts {
    Parts(IGameItemsDistributor& distributor, IAnalytics& analytics)
        : reporter(analytics), shop(handlers, reporter, distributor) {
      handlers.RegisterPurchaseHandler(std::make_shared<FreePurchaseHandler>());
    }
    AnalyticsReporter reporter;
    PurchaseHandlersRegistry handlers;
    PurchasePriceFormatter prices;
    // Declared last because it keeps references to the reporter and the handlers: members are
    // built in this order and destroyed in reverse.
    Shop shop;
  };
  // Held on the heap so that the addresses in the result stay valid when the result is copied or
  // moved. They last as long as some copy of parts does. The distributor and the analytics are
  // only referred to, so they must not be null and must outlive it.
  auto parts = std::make_shared<Parts>(*gameItemsDistributor, *analytics);
  return {parts, &parts->shop, &parts->prices, &parts->handlers, &parts->reporter};
}

}  // namespace QuellarModules::Purchasing
