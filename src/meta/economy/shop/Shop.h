#pragma once

#include "foundation/flows/FlowStack.h"
#include "store/shop/Purchase.h"

namespace QuellarModules::CoinPurchasing {

class CoinPurchase final : public Purchase {
 public:
  CoinPurchase() = default;
  CoinPurchase(std::int32_t coinPrice, std::shared_ptr<GameItemsPackage> rewards)
      : Purchase(std::move(rewards)), CoinPrice(coinPrice) {}
  std::string PurchaseTypeName() const override { return "Coin"; }
  void fields(Fields& f) override { Purchase::fields(f), f("CoinPrice", CoinPrice); }

  std::int32_t CoinPrice = 0;
};

}  // namespace QuellarModules::CoinPurchasing

namespace QuellarModules::Shop {

using PuzzleGames::GameCore::IFlow;

class IShopViewFlowFactory {
 public:
  virtual ~IShopViewFlowFactory() = default;
  // The shop. It closes by itself once the wanted purchase can be afforded; there may be none.
  virtual std::shared_ptr<IFlow> CreateFlow(std::shared_ptr<Purchase> wantedPurchase) = 0;
};

}  // namespace QuellarModules::Shop

using QuellarModules::CoinPurchasing::CoinPurchase;
using QuellarModules::Shop::IShopViewFlowFactory;
