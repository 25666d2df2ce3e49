#pragma once

#include "meta/economy/shop/Purchase.h"

namespace QuellarModules::IAPPurchasing {

// Paid for in the app store.
class IAPPurchase final : public Purchasing::Purchase {
 public:
  IAPPurchase() = default;
  IAPPurchase(std::string iapIdentifier, std::shared_ptr<GameItemsPackage> rewards)
      : Purchase(std::move(rewards)), IAPIdentifier(std::move(iapIdentifier)) {}
  std::string PurchaseTypeName() const override { return "IAP"; }
  std::string FullIAPIdentifier() const;  // as the store knows the product
  void fields(Fields& f) override {
    Purchase::fields(f);
    f("IAPIdentifier", IAPIdentifier);
  }

  std::string IAPIdentifier;  // as the configuration has it
};

}  // namespace QuellarModules::IAPPurchasing

using QuellarModules::IAPPurchasing::IAPPurchase;
