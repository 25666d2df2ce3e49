#pragma once

#include <functional>
#include <vector>

#include "foundation/flows/FlowStack.h"
#include "meta/economy/shop/Purchase.h"
#include "ui/views/ViewStack.h"

namespace QuellarModules::CoinPurchasing {

class CoinPurchase final : public Purchase {
 public:
  CoinPurchase() = default;
  CoinPurchase(std::int32_t coinPrice, std::shared_ptr<GameItemsPackage> rewards)
      : Purchase(std::move(rewards)), CoinPrice(coinPrice) {}
  std::string PurchaseTypeName() const override { return "Coin"; }
  void fields(Fields& f) override {
    Purchase::fields(f);
    f("CoinPrice", CoinPrice);
  }

  std::int32_t CoinPrice = 0;
};

// Lets the player get more coins; whether he did is seen by his coins.
class ICoinPurchaseProvider {
 public:
  virtual ~ICoinPurchaseProvider() = default;
  virtual Step TryGetMoreCoins(std::shared_ptr<CoinPurchase> coinPurchase) = 0;
};

}  // namespace QuellarModules::CoinPurchasing

// The shop, as a view above whatever the player is in. Its offers stand in the configuration.
namespace QuellarModules::Shop {

using PuzzleGames::GameCore::IFlow;
using ViewFramework::IView;

struct ShopEntry {
  std::string StyleId;  // how the offer looks
  std::shared_ptr<Purchasing::Purchase> Purchase;
  void fields(Fields& f) { f("styleId", StyleId), f("purchase", Purchase); }
};
struct ShopConfig {
  std::vector<ShopEntry> Entries;
  void fields(Fields& f) { f("entries", Entries); }
};

class IShopView : public virtual IView {
 public:
  virtual engine::Event<>& Dismissed() = 0;
  engine::Event<std::shared_ptr<Purchasing::Purchase>> BuyPressed;
  virtual void Refresh(const std::vector<ShopEntry>& entries) = 0;
};
class IShopSpinnerView : public virtual IView {};
class IShopErrorView : public virtual IView {
 public:
  virtual engine::Event<>& Dismissed() = 0;
};
class IShopAssets {
 public:
  virtual ~IShopAssets() = default;
  virtual IShopView* CreateShopView() = 0;
  virtual IShopSpinnerView* CreateShopSpinnerView() = 0;
  virtual IShopErrorView* CreateShopErrorView() = 0;
};

class IShopViewFlowFactory {
 public:
  virtual ~IShopViewFlowFactory() = default;
  // The shop. It closes by itself once the wanted purchase can be afforded; there may be none.
  virtual std::shared_ptr<IFlow> CreateFlow(std::shared_ptr<Purchasing::Purchase> wantedPurchase) = 0;
};
class IShopEnoughCurrencyProvider {
 public:
  virtual ~IShopEnoughCurrencyProvider() = default;
  virtual bool HasEnoughForPurchase(const Purchasing::Purchase* purchase) const = 0;
};
class IShopRewardProvider {
 public:
  virtual ~IShopRewardProvider() = default;
  virtual void ShopPurchaseStarted(const Purchasing::Purchase& purchase) = 0;
  virtual Step ShowPurchaseReward(std::shared_ptr<Purchasing::Purchase> purchase) = 0;
};

// Components that this module serves: a button that opens the shop, and a list of its offers.
class IShopButton {
 public:
  virtual ~IShopButton() = default;
  virtual engine::Event<>& Clicked() = 0;
};
class IShopContentWidget {
 public:
  virtual ~IShopContentWidget() = default;
  virtual void Refresh(const std::vector<ShopEntry>& content) = 0;
};

// Which styles there are, for the tools that edit the configuration.
class IStylingIdentifiersProvider {
 public:
  virtual ~IStylingIdentifiersProvider() = default;
  virtual std::vector<std::string> IterateIds() const = 0;
};
struct StylingIdentifiersEnumExporter {
  static std::vector<std::string> ExportStyleIds();
};

}  // namespace QuellarModules::Shop

using QuellarModules::CoinPurchasing::CoinPurchase;
using QuellarModules::CoinPurchasing::ICoinPurchaseProvider;
using QuellarModules::Shop::IShopViewFlowFactory;
