/*
 * Connects purchases for money to the general purchasing system. Build registers a handler and a
 * price source, and both name IAPPurchase as the type they serve. The handler answers from the
 * settings of ReadyStore, while the price source looks the product up in the configuration by its
 * identifier.
 */
#include "store/products/ReadyStore.h"

#include "foundation/composition/Producer.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/fibers/FiberHelper.h"
#include "store/shop/Purchasing.h"

namespace QuellarModules::InAppPurchase {

TYPE(IAPConfig, Configuration::ConfigProvider{"IAPConfig"})
SERVICE(ReadyStore)

}  // namespace QuellarModules::InAppPurchase

namespace QuellarModules::IAPPurchasing {

using InAppPurchase::IAPConfig;
using InAppPurchase::ReadyStore;

class PaidAtOnce final : public IPurchaseHandler {
 public:
  explicit PaidAtOnce(const ReadyStore& store) : store_(store) {}
  Purchasing::PurchaseClass PurchaseType() const override { return typeid(IAPPurchase); }
  Step Purchase(std::shared_ptr<Purchasing::Purchase>, std::string,
                EnumeratorResult<CompletedPurchaseResult> result) override {
    // With seconds at 0 the purchase completes without waiting.
    if (store_.seconds > 0) co_yield FiberHelper::Wait(store_.seconds);
    // The flag is read after the wait, so a change of accepts during the wait still decides this
    // purchase.
    result.set({store_.accepts, {}, {}, {}});
  }

 private:
  const ReadyStore& store_;
};

class IAPPurchasePriceFormatterSource final : public IPurchasePriceFormatterSource {
 public:
  explicit IAPPurchasePriceFormatterSource(Configuration::IConfigGetter<IAPConfig> config)
      : config_(config) {}
  Purchasing::PurchaseClass PurchaseType() const override { return typeid(IAPPurchase); }
  std::string GetFormattedPrice(const Purchase* purchase) const override {
    auto found = Find(purchase);
    // The dash stands for a purchase that has no product in the configuration.
    return found ? found->FormattedPrice : "-";
  }
  float GetPrice(const Purchase* purchase) const override {
    auto found = Find(purchase);
    // An unknown product gives 0, the same number as one configured with Price 0; only the
    // formatted price tells them apart. The double is narrowed to float here.
    return found ? float(found->Price) : 0;
  }
  float GetPricePerItem(const Purchase* purchase) const override {
    return Purchasing::PricePerItem(GetPrice(purchase), purchase);
  }

 private:
  // Gives a copy of the entry, so the caller doesn't depend on the configuration staying as it is.
  // If two entries share an identifier, the first one wins.
  std::optional<InAppPurchase::Data::InAppProductQuellarInfo> Find(const Purchase* purchase) const {
    // The cast yields null for a null purchase as well as for another type, and both end in an
    // empty result.
    if (auto* iap = dynamic_cast<const IAPPurchase*>(purchase))
      for (const auto& product : config_.Get()->InAppProducts)
        if (product.Identifier == iap->IAPIdentifier) return product;
    return {};
  }
  Configuration::IConfigGetter<IAPConfig> config_;
};

struct IAPPurchasingSystem {};
struct IAPPurchasingSystemBuilder {
  static IAPPurchasingSystem Build(IPurchaseHandlersRegistry* handlers, IPurchasePriceFormatter* prices,
                                   ReadyStore* store,
                                   Configuration::IConfigurationGetterFactory* configuration) {
    // The handler keeps a reference to the store, so the store must live as long as the handler is
    // registered.
    handlers->RegisterPurchaseHandler(std::make_shared<PaidAtOnce>(*store));
    prices->RegisterPriceFormatter(
        std::make_shared<IAPPurchasePriceFormatterSource>(configuration->GetConfiguration<IAPConfig>()));
    return {};
  }
};

TYPE(IAPPurchase, JsonId{"IAPPurchase"})
BUILDER(IAPPurchasingSystemBuilder)

}  // namespace QuellarModules::IAPPurchasing
