#include <fmt/format.h>

#include "engine/core/Environment.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "meta/economy/shop/Shop.h"
#include "store/iap/Store.h"
#include "store/shop/Purchasing.h"
#include "ui/views/ShownView.h"

namespace QuellarModules::Shop {

using ViewFramework::IViewPresentation;
using ViewFramework::ShownView;

TYPE(ShopConfig, Configuration::ConfigProvider{"Shop"})

namespace {

using ConfigGetter = Configuration::IConfigGetter<ShopConfig>;
using AnyPurchase = std::shared_ptr<Purchasing::Purchase>;

// The offers that can be bought.
std::vector<ShopEntry> offersOf(const ConfigGetter& config) {
  std::vector<ShopEntry> offers = config.Get()->Entries;
  std::erase_if(offers, [](const ShopEntry& offer) {
    const bool empty = !offer.Purchase || !offer.Purchase->HasRewards();
    if (empty) engine::logError(fmt::format("The shop's offer '{}' sells nothing", offer.StyleId));
    return empty;
  });
  return offers;
}

class ShopViewController final {
 public:
  ShopViewController(IViewPresentation& viewPresentation, IShopAssets& assets, ConfigGetter configGetter)
      : viewPresentation(viewPresentation), assets(assets), configGetter(configGetter) {}
  Step Run() {
    IShopView* created = assets.CreateShopView();
    created->Refresh(offersOf(configGetter));
    view.Show(created);
    dismissed = false;
    buyPressed_ = created->BuyPressed.add([this](AnyPurchase purchase) { BuyPressed(std::move(purchase)); });
    dismissed_ = created->Dismissed().add([this] { dismissed = true; });
    while (!dismissed && view.IsHeld()) co_yield nullptr;
    if (!view.IsHeld()) co_return;
    view.Close(true);
    co_yield viewPresentation.WaitForAnimatingViews();
  }
  void Close() {
    view.Close(false);
    dismissed = true;
  }
  engine::Event<AnyPurchase> BuyPressed;

 private:
  IViewPresentation& viewPresentation;
  IShopAssets& assets;
  ConfigGetter configGetter;
  ShownView<IShopView> view{viewPresentation};
  bool dismissed = false;
  engine::ScopedToken buyPressed_, dismissed_;  // the view may be pressed while it goes
};

class ShopSpinnerViewController final {
 public:
  ShopSpinnerViewController(IViewPresentation& viewPresentation, IShopAssets& assets)
      : viewPresentation(viewPresentation), assets(assets) {}
  // The one who waits may be gone first.
  static Step Run(std::shared_ptr<ShopSpinnerViewController> self) {
    ShownView<IShopSpinnerView> view(self->viewPresentation);
    view.Show(self->assets.CreateShopSpinnerView());
    while (!self->shouldClose) co_yield nullptr;
    view.Close(true);
    co_yield self->viewPresentation.WaitForAnimatingViews();
  }
  void CloseView() { shouldClose = true; }

 private:
  IViewPresentation& viewPresentation;
  IShopAssets& assets;
  bool shouldClose = false;
};

class ShopErrorViewController final {
 public:
  ShopErrorViewController(IViewPresentation& viewPresentation, IShopAssets& assets)
      : viewPresentation(viewPresentation), assets(assets) {}
  Step Run() {
    ShownView<IShopErrorView> view(viewPresentation);
    IShopErrorView* created = assets.CreateShopErrorView();
    view.Show(created);
    auto dismissed = std::make_shared<bool>(false);
    created->Dismissed().add([dismissed] { *dismissed = true; });
    while (!*dismissed && view.IsHeld()) co_yield nullptr;
    view.Close(true);
    co_yield viewPresentation.WaitForAnimatingViews();
  }

 private:
  IViewPresentation& viewPresentation;
  IShopAssets& assets;
};

struct ControllerFactory {
  std::unique_ptr<ShopViewController> CreateShopViewController() {
    return std::make_unique<ShopViewController>(viewPresentation, assets, configGetter);
  }
  std::shared_ptr<ShopSpinnerViewController> CreateShopSpinnerViewController() {
    return std::make_shared<ShopSpinnerViewController>(viewPresentation, assets);
  }
  std::unique_ptr<ShopErrorViewController> CreateShopErrorViewController() {
    return std::make_unique<ShopErrorViewController>(viewPresentation, assets);
  }

  IViewPresentation& viewPresentation;
  IShopAssets& assets;
  ConfigGetter configGetter;
};

// What a visit to the shop works with.
struct Services {
  IProducts& products;
  IStore& store;
  ControllerFactory controllerFactory;
  IShop& shop;
  IShopEnoughCurrencyProvider& enoughCurrencyProvider;
  IShopRewardProvider& shopRewardProvider;
};

class ShopViewFlow final : public IFlow, public std::enable_shared_from_this<ShopViewFlow> {
 public:
  ShopViewFlow(Services& services, AnyPurchase wantedPurchase)
      : services(services), wantedPurchase(std::move(wantedPurchase)) {}

  Step Run() override {
    if (!services.products.HasStoreReadyProducts()) {
      EnumeratorResult<bool> updated;
      co_yield WaitForUpdatedStore(updated);
      if (!updated) {
        auto error = services.controllerFactory.CreateShopErrorViewController();
        co_yield error->Run();
        co_return;
      }
    }
    // A visit that is cut short takes its view along.
    co_yield Fiber::OnExit{[this] {
      if (shopViewController) shopViewController->Close();
    }};
    shopViewController = services.controllerFactory.CreateShopViewController();
    shopViewController->BuyPressed.add([this](AnyPurchase purchase) { OnBuyPressed(std::move(purchase)); });
    co_yield shopViewController->Run();
    while (!shopPurchaseFiber->IsTerminated()) co_yield nullptr;
  }

 private:
  Step WaitForUpdatedStore(EnumeratorResult<bool> result) {
    auto spinner = services.controllerFactory.CreateShopSpinnerViewController();
    co_yield Fiber::OnExit{[spinner] { spinner->CloseView(); }};
    FiberCtrl::Pool().Run(ShopSpinnerViewController::Run(spinner), false);
    EnumeratorResult<InAppPurchase::IResult> outcome;
    co_yield services.store.UpdateStoreProducts(outcome);
    result.set(outcome.value().Succeeded);
    co_yield FiberHelper::Wait(1);
  }

  // One purchase at a time: starting another would cut this one off between payment and goods.
  void OnBuyPressed(AnyPurchase purchase) {
    if (shopPurchaseFiber->IsTerminated())
      shopPurchaseFiber->Start(BuyRoutine(shared_from_this(), std::move(purchase)));
  }
  static Step BuyRoutine(std::shared_ptr<ShopViewFlow> self, AnyPurchase purchase) {
    Services& services = self->services;
    services.shopRewardProvider.ShopPurchaseStarted(*purchase);
    EnumeratorResult<PurchaseResult> result;
    co_yield services.shop.Purchase(purchase, "Shop", result);
    if (!result.value().Success) co_return;
    if (self->wantedPurchase &&
        services.enoughCurrencyProvider.HasEnoughForPurchase(self->wantedPurchase.get()))
      self->shopViewController->Close();
    co_yield services.shopRewardProvider.ShowPurchaseReward(purchase);
  }

  Services& services;
  AnyPurchase wantedPurchase;
  std::shared_ptr<Fiber> shopPurchaseFiber = Fiber::Create();
  std::unique_ptr<ShopViewController> shopViewController;
};

class ShopViewFlowFactory final : public IShopViewFlowFactory {
 public:
  explicit ShopViewFlowFactory(Services services) : services(std::move(services)) {}
  std::shared_ptr<IFlow> CreateFlow(AnyPurchase wantedPurchase) override {
    return std::make_shared<ShopViewFlow>(services, std::move(wantedPurchase));
  }

 private:
  Services services;
};

class ShopButtonController final : public ComponentLifecycleHandler<IShopButton> {
 public:
  ShopButtonController(PuzzleGames::GameCore::IFlowStack& flowStack, IShopViewFlowFactory& factory)
      : ComponentLifecycleHandler(InitializationTiming::Creation),
        flowStack(flowStack),
        shopViewFlowFactory(factory) {}
  void InitializeComponent(IShopButton* button) override {
    button->Clicked().add([this] {
      if (!flowStack.IsFlowInStack<ShopViewFlow>()) flowStack.Push(shopViewFlowFactory.CreateFlow(nullptr));
    });
  }

 private:
  PuzzleGames::GameCore::IFlowStack& flowStack;
  IShopViewFlowFactory& shopViewFlowFactory;
};

class ShopContentWidgetController final : public ComponentLifecycleHandler<IShopContentWidget> {
 public:
  explicit ShopContentWidgetController(ConfigGetter configGetter)
      : ComponentLifecycleHandler(InitializationTiming::Creation), configGetter(configGetter) {}
  void InitializeComponent(IShopContentWidget* widget) override { widget->Refresh(offersOf(configGetter)); }

 private:
  ConfigGetter configGetter;
};

}  // namespace

struct ShopSystem {
  std::unique_ptr<IShopViewFlowFactory> shopViewFlowFactory;
  std::shared_ptr<void> controllers;

  static ShopSystem Build(PuzzleGames::GameCore::IFlowStack* flowStack, IViewPresentation* viewPresentation,
                          Configuration::IConfigurationGetterFactory* configuration, IProducts* products,
                          IStore* store, IShop* shop, IShopAssets* assets,
                          IShopEnoughCurrencyProvider* enoughCurrencyProvider,
                          IShopRewardProvider* shopRewardProvider) {
    struct Controllers {
      ShopButtonController buttons;
      ShopContentWidgetController contentWidgets;
    };
    auto config = configuration->GetConfiguration<ShopConfig>();
    auto factory = std::make_unique<ShopViewFlowFactory>(Services{*products,
                                                                  *store,
                                                                  {*viewPresentation, *assets, config},
                                                                  *shop,
                                                                  *enoughCurrencyProvider,
                                                                  *shopRewardProvider});
    auto controllers = std::shared_ptr<Controllers>(
        new Controllers{{*flowStack, *factory}, ShopContentWidgetController(config)});
    return {std::move(factory), std::move(controllers)};
  }
};
BUILDER(ShopSystem)

std::vector<std::string> StylingIdentifiersEnumExporter::ExportStyleIds() {
  static const std::shared_ptr<IStylingIdentifiersProvider> provider = [] {
    auto found = engine::types::derivedFrom<IStylingIdentifiersProvider>();
    return found.empty() ? nullptr : engine::types::create<IStylingIdentifiersProvider>(*found.front());
  }();
  return provider ? provider->IterateIds() : std::vector<std::string>();
}

}  // namespace QuellarModules::Shop
