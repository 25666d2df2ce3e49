/*
 * Adds coins as a way to pay to the general purchasing code. CoinPurchasingSystemBuilder registers
 * a handler that takes the coins and a source that tells the price. When the balance is too low,
 * the handler waits for the provider's flow to end and looks at the balance again before it takes
 * anything. ClientCoinPurchasingSystem makes that provider from the shop's flow factory.
 */
#include "engine/core/Errors.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/Fiber.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/economy/shop/Purchasing.h"
#include "meta/economy/shop/Shop.h"

// Buying with coins. Whoever has too few is led to the shop first; the purchase then goes on by itself.
namespace QuellarModules::CoinPurchasing {

TYPE(CoinPurchase, JsonId{"CoinPurchase"})

namespace {

class CoinPurchaseHandler final : public IPurchaseHandler {
 public:
  // The balance check and the withdrawal both use this key, so they have to stay on the same item.
  static constexpr const char* COIN_KEY = "Coin";
  CoinPurchaseHandler(IInventoryService& inventory, ICoinPurchaseProvider& provider)
      : inventoryService_(inventory), coinPurchaseProvider_(provider) {}
  Purchasing::PurchaseClass PurchaseType() const override { return typeid(CoinPurchase); }
  Step Purchase(std::shared_ptr<Purchasing::Purchase> purchase, std::string analyticsTag,
                EnumeratorResult<CompletedPurchaseResult> result) override {
    auto coinPurchase = std::dynamic_pointer_cast<CoinPurchase>(purchase);
    // Thrown before any coin is touched. A null purchase ends here too, as the cast then gives
    // null.
    if (!coinPurchase) throw engine::InvalidCastError("Only what is paid with coins can be bought here");
    // Asks the inventory afresh at each call. With a price of 100 and 60 coins it is false; after
    // 50 more are gained in the shop, the same call gives true. A balance equal to the price is
    // enough.
    auto affordable = [&] { return inventoryService_.GetAmount(COIN_KEY) >= coinPurchase->CoinPrice; };
    if (!affordable()) co_yield coinPurchaseProvider_.TryGetMoreCoins(coinPurchase);
    // Checked again because the player may come back from the shop without having bought enough.
    const bool success = affordable();
    if (success) inventoryService_.Consume(COIN_KEY, coinPurchase->CoinPrice, analyticsTag);
    // Only the success flag is filled in: a coin purchase has no store product, session or
    // transaction to report.
    result.set({success, {}, {}, {}});
  }

 private:
  IInventoryService& inventoryService_;
  ICoinPurchaseProvider& coinPurchaseProvider_;
};

class CoinPurchasePriceFormatterSource final : public IPurchasePriceFormatterSource {
 public:
  Purchasing::PurchaseClass PurchaseType() const override { return typeid(CoinPurchase); }
  std::string GetFormattedPrice(const Purchase* purchase) const override {
    return std::to_string(PriceOf(purchase));
  }
  float GetPrice(const Purchase* purchase) const override { return float(PriceOf(purchase)); }
  float GetPricePerItem(const Purchase* purchase) const override {
    return Purchasing::PricePerItem(GetPrice(purchase), purchase);
  }

 private:
  // Gives 0 for null and for a purchase that is not paid in coins, so the price methods above need
  // no check of their own.
  static std::int32_t PriceOf(const Purchase* purchase) {
    auto* coins = dynamic_cast<const CoinPurchase*>(purchase);
    return coins ? coins->CoinPrice : 0;
  }
};

class CoinPurchaseProvider final : public ICoinPurchaseProvider {
 public:
  explicit CoinPurchaseProvider(IShopViewFlowFactory& factory) : shopViewFlowFactory_(factory) {}
  Step TryGetMoreCoins(std::shared_ptr<CoinPurchase> coinPurchase) override {
    co_yield shopViewFlowFactory_.CreateFlow(std::move(coinPurchase));
  }

 private:
  IShopViewFlowFactory& shopViewFlowFactory_;
};

}  // namespace

// Owns the provider, which the purchase handler holds by reference: this has to outlive the
// handler.
struct ClientCoinPurchasingSystem {
  std::unique_ptr<ICoinPurchaseProvider> coinPurchaseProvider;
  static ClientCoinPurchasingSystem Build(IShopViewFlowFactory* shopViewFlowFactory) {
    return {std::make_unique<CoinPurchaseProvider>(*shopViewFlowFactory)};
  }
};
BUILDER(ClientCoinPurchasingSystem)

struct CoinPurchasingSystem {};
// The registries receive shared pointers, so the system itself has nothing to keep and is returned
// empty.
struct CoinPurchasingSystemBuilder {
  static CoinPurchasingSystem Build(IPurchaseHandlersRegistry* handlers, IPurchasePriceFormatter* prices,
                                    IInventoryService* inventoryService,
                                    ICoinPurchaseProvider* coinPurchaseProvider) {
    handlers->RegisterPurchaseHandler(
        std::make_shared<CoinPurchaseHandler>(*inventoryService, *coinPurchaseProvider));
    prices->RegisterPriceFormatter(std::make_shared<CoinPurchasePriceFormatterSource>());
    return {};
  }
};
BUILDER(CoinPurchasingSystemBuilder)

}  // namespace QuellarModules::CoinPurchasing
