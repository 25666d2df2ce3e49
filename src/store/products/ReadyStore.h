#pragma once

#include "store/products/Products.h"

namespace QuellarModules::InAppPurchase {

// Until the game speaks to a store: its products are always ready, and whoever buys has paid.
class ReadyStore final : public IProducts, public IStore {
 public:
  bool HasStoreReadyProducts() const override { return true; }
  Step UpdateStoreProducts(EnumeratorResult<std::shared_ptr<IResult>> result) override {
    result.set(std::make_shared<Result>(accepts, accepts ? "" : "The store is closed"));
    co_return;
  }

  bool accepts = true;  // false: every purchase fails
  float seconds = 0;    // that a payment takes
};

}  // namespace QuellarModules::InAppPurchase
