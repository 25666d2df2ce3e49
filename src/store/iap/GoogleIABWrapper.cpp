/*
 * Renders purchases and products as log text and picks the billing client. Without a client for
 * the device, a substitute answers with failure events, so that those who wait for an answer still
 * get one.
 */
#include "store/iap/GoogleIABWrapper.h"

#include <fmt/format.h>

#include "engine/core/App.h"
#include "engine/types/Types.h"

namespace QuellarModules::InAppPurchase {

std::string StorePurchase::ToString() const {
  // The state is written as its number, so a value outside the enumeration still prints.
  return fmt::format(
      "product {}, order {}, payload {}, type {}, state {}, time {}, token {}, signature {}, {}", ProductId,
      OrderId.value_or("-"), DeveloperPayload, Type, std::int32_t(State), PurchaseTime, PurchaseToken,
      Signature, OriginalJson);
}
std::string StoreProduct::ToString() const {
  return fmt::format("product {}, '{}', '{}', type {}, {} {} ({})", ProductId, Title, Description, Type,
                     Price, PriceCurrencyCode, FormattedPrice);
}

namespace {

class NoBilling final : public IGoogleIABWrapper {
 public:
  void Init(const std::string&) override {
    // Posted, not raised within the call, so the caller can begin to wait first. The lambda holds
    // this, so the object must live until it has run.
    engine::App::current().post([this] { BillingNotSupportedEvent("This device has no store"); });
  }
  void QueryInventory(std::vector<std::string>) override {
    engine::App::current().post([this] { QueryInventoryFailedEvent("This device has no store"); });
  }
  void ConsumeProduct(const std::string&) override {
    engine::App::current().post([this] { ConsumePurchaseFailedEvent("This device has no store"); });
  }
  void PurchaseProduct(const std::string&, const std::string&) override {
    engine::App::current().post([this] { PurchaseFailedEvent("This device has no store", 3); });
  }
};

}  // namespace

std::shared_ptr<IGoogleIABWrapper> CreateGoogleIABWrapper() {
  const auto found = engine::types::derivedFrom<IGoogleIABWrapper>();
  // If several types are found, the first one wins.
  if (found.empty()) return std::make_shared<NoBilling>();
  return engine::types::create<IGoogleIABWrapper>(*found.front());
}

}  // namespace QuellarModules::InAppPurchase
