/*
 * Runs a visit to the shop as a flow. ShopViewFlow first sees to it that the store has products,
 * with a spinner during the update and an error view if it fails, and then shows the offers
 * through ShopViewController. A press on an offer starts a second fiber, which sells it through
 * IShop, closes the view if the wanted purchase can now be afforded, and shows the reward. Unless
 * it is cut short, the flow ends when both the view and that fiber are done. Buttons push such
 * flows, and content widgets list the same offers without one.
 */
#include <fmt/format.h>

#include "engine/core/Environment.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "meta/economy/shop/Purchasing.h"
#include "meta/economy/shop/Shop.h"
#include "store/iap/Store.h"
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
  // A copy, because the empty offers are erased from it while the configuration has to stay whole.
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
      : viewPresentation_(viewPresentation), assets_(assets), configGetter_(configGetter) {}
  Step Run() {
    IShopView* created = assets_.CreateShopView();
    // Filled before it is shown, so that the view does not come up without its offers.
    created->Refresh(offersOf(configGetter_));
    view_.Show(created);
    dismissed_ = false;
    buyPressed_ = created->BuyPressed.add([this](AnyPurchase purchase) { BuyPressed(std::move(purchase)); });
    // The handler only sets a flag. The loop below notices it when it is next resumed and closes
    // the view there, outside the view's own event.
    dismissal_ = created->Dismissed().add([this] { dismissed_ = true; });
    while (!dismissed_ && view_.IsHeld()) co_yield nullptr;
    // The loop also ends when the view is no longer held; then there is nothing left to close or
    // to wait for.
    if (!view_.IsHeld()) co_return;
    view_.Close(true);
    co_yield viewPresentation_.WaitForAnimatingViews();
  }
  // Ends Run from outside, since the flag breaks its loop. Both a purchase that reaches the wanted
  // one and the end of the flow call this, so it can run more than once in a visit.
  void Close() {
    view_.Close(false);
    dismissed_ = true;
  }
  engine::Event<AnyPurchase> BuyPressed;

 private:
  IViewPresentation& viewPresentation_;
  IShopAssets& assets_;
  ConfigGetter configGetter_;
  ShownView<IShopView> view_{viewPresentation_};
  bool dismissed_ = false;
  engine::ScopedToken buyPressed_, dismissal_;  // the view may be pressed while it goes
};

class ShopSpinnerViewController final {
 public:
  ShopSpinnerViewController(IViewPresentation& viewPresentation, IShopAssets& assets)
      : viewPresentation_(viewPresentation), assets_(assets) {}
  // The one who waits may be gone first.
  static Step Run(std::shared_ptr<ShopSpinnerViewController> self) {
    // self is a parameter of the coroutine and so lives in its frame, which keeps the controller
    // alive until the spinner is gone.
    ShownView<IShopSpinnerView> view(self->viewPresentation_);
    view.Show(self->assets_.CreateShopSpinnerView());
    while (!self->shouldClose_) co_yield nullptr;
    view.Close(true);
    co_yield self->viewPresentation_.WaitForAnimatingViews();
  }
  // Only asks for the end; Run takes the view down itself when it is next resumed.
  void CloseView() { shouldClose_ = true; }

 private:
  IViewPresentation& viewPresentation_;
  IShopAssets& assets_;
  bool shouldClose_ = false;
};

class ShopErrorViewController final {
 public:
  ShopErrorViewController(IViewPresentation& viewPresentation, IShopAssets& assets)
      : viewPresentation_(viewPresentation), assets_(assets) {}
  Step Run() {
    ShownView<IShopErrorView> view(viewPresentation_);
    IShopErrorView* created = assets_.CreateShopErrorView();
    view.Show(created);
    // Shared with the handler, so that a dismissal arriving after this step has ended still writes
    // to a living flag.
    auto dismissed = std::make_shared<bool>(false);
    created->Dismissed().add([dismissed] { *dismissed = true; });
    while (!*dismissed && view.IsHeld()) co_yield nullptr;
    view.Close(true);
    co_yield viewPresentation_.WaitForAnimatingViews();
  }

 private:
  IViewPresentation& viewPresentation_;
  IShopAssets& assets_;
};

// None of these are owned, and they are used without null checks, so the objects must exist for as
// long as a visit can run.
struct ShopNeeds {
  PuzzleGames::GameCore::IFlowStack* flowStack;
  IViewPresentation* viewPresentation;
  Configuration::IConfigurationGetterFactory* configuration;
  IProducts* products;
  IStore* store;
  IShop* shop;
  IShopAssets* assets;
  IShopEnoughCurrencyProvider* enoughCurrencyProvider;
  IShopRewardProvider* shopRewardProvider;
};

// What a visit to the shop works with.
struct Services : ShopNeeds {
  ConfigGetter config;
};

// Has to be owned by a shared_ptr, as the factory makes it, because OnBuyPressed calls
// shared_from_this.
class ShopViewFlow final : public IFlow, public std::enable_shared_from_this<ShopViewFlow> {
 public:
  ShopViewFlow(Services& services, AnyPurchase wantedPurchase)
      : services_(services), wantedPurchase_(std::move(wantedPurchase)) {}

  Step Run() override {
    // The update is skipped when products are at hand. If it fails, the visit is over once the
    // error view is dismissed, and the shop view is never created.
    if (!services_.products->HasStoreReadyProducts()) {
      EnumeratorResult<bool> updated;
      co_yield WaitForUpdatedStore(updated);
      if (!updated) {
        ShopErrorViewController error(*services_.viewPresentation, *services_.assets);
        co_yield error.Run();
        co_return;
      }
    }
    // A visit that is cut short takes its view along.
    co_yield Fiber::OnExit{[this] {
      // The controller is created only after this handler is in place, so an early end may find
      // none.
      if (shopViewController_) shopViewController_->Close();
    }};
    shopViewController_ = std::make_unique<ShopViewController>(*services_.viewPresentation, *services_.assets,
                                                               services_.config);
    shopViewController_->BuyPressed.add([this](AnyPurchase purchase) { OnBuyPressed(std::move(purchase)); });
    // A purchase or its reward may still be under way when the view is gone, so the loop that
    // follows keeps the flow in place until that fiber has ended.
    co_yield shopViewController_->Run();
    while (!shopPurchaseFiber_->IsTerminated()) co_yield nullptr;
  }

 private:
  Step WaitForUpdatedStore(EnumeratorResult<bool> result) {
    auto spinner =
        std::make_shared<ShopSpinnerViewController>(*services_.viewPresentation, *services_.assets);
    // Closes the spinner however this step ends, also when the visit is cut off in the middle of
    // the update.
    co_yield Fiber::OnExit{[spinner] { spinner->CloseView(); }};
    // Started beside this step and not awaited: the spinner ends only after CloseView, which is
    // called when this step ends, so waiting for it here would not return.
    FiberCtrl::Pool().Run(ShopSpinnerViewController::Run(spinner), false);
    EnumeratorResult<InAppPurchase::IResult> outcome;
    co_yield services_.store->UpdateStoreProducts(outcome);
    result.set(outcome.value().Succeeded);
    // The spinner stays up during this wait too, as it is closed only on exit.
    co_yield FiberHelper::Wait(1);
  }

  // One purchase at a time: starting another would cut this one off between payment and goods.
  void OnBuyPressed(AnyPurchase purchase) {
    // A press during a running purchase is dropped, not queued.
    if (shopPurchaseFiber_->IsTerminated())
      shopPurchaseFiber_->Start(BuyRoutine(shared_from_this(), std::move(purchase)));
  }
  // Static, with the flow passed as a shared_ptr: the coroutine's frame then keeps the flow alive
  // until the purchase and its reward are through.
  static Step BuyRoutine(std::shared_ptr<ShopViewFlow> self, AnyPurchase purchase) {
    Services& services = self->services_;
    services.shopRewardProvider->ShopPurchaseStarted(*purchase);
    EnumeratorResult<PurchaseResult> result;
    co_yield services.shop->Purchase(purchase, "Shop", result);
    // Without a payment the view stays open, and the player can try again.
    if (!result.value().Success) co_return;
    // Asked after the goods are handed out, so that what was just bought counts. Without a wanted
    // purchase the shop stays until it is dismissed.
    if (self->wantedPurchase_ &&
        services.enoughCurrencyProvider->HasEnoughForPurchase(self->wantedPurchase_.get()))
      self->shopViewController_->Close();
    co_yield services.shopRewardProvider->ShowPurchaseReward(purchase);
  }

  // Refers to the factory's own copy, so the factory has to outlive the flows it makes.
  Services& services_;
  AnyPurchase wantedPurchase_;
  // OnBuyPressed and the end of Run both rely on a fiber that has not been started yet counting as
  // terminated; otherwise the first press would be ignored and a visit without a purchase would
  // not end.
  std::shared_ptr<Fiber> shopPurchaseFiber_ = Fiber::Create();
  std::unique_ptr<ShopViewController> shopViewController_;
};

class ShopViewFlowFactory final : public IShopViewFlowFactory {
 public:
  explicit ShopViewFlowFactory(Services services) : services_(std::move(services)) {}
  std::shared_ptr<IFlow> CreateFlow(AnyPurchase wantedPurchase) override {
    return std::make_shared<ShopViewFlow>(services_, std::move(wantedPurchase));
  }

 private:
  Services services_;
};

class ShopButtonController final : public ComponentLifecycleHandler<IShopButton> {
 public:
  ShopButtonController(PuzzleGames::GameCore::IFlowStack& flowStack, IShopViewFlowFactory& factory)
      : ComponentLifecycleHandler(InitializationTiming::Creation),
        flowStack_(flowStack),
        shopViewFlowFactory_(factory) {}
  void InitializeComponent(IShopButton* button) override {
    button->Clicked().add([this] {
      // While a shop is anywhere in the stack a press does nothing, so the button does not pile
      // one shop on another. No purchase is wanted here, so buying does not close the shop.
      if (!flowStack_.IsFlowInStack<ShopViewFlow>())
        flowStack_.Push(shopViewFlowFactory_.CreateFlow(nullptr));
    });
  }

 private:
  PuzzleGames::GameCore::IFlowStack& flowStack_;
  IShopViewFlowFactory& shopViewFlowFactory_;
};

class ShopContentWidgetController final : public ComponentLifecycleHandler<IShopContentWidget> {
 public:
  explicit ShopContentWidgetController(ConfigGetter configGetter)
      : ComponentLifecycleHandler(InitializationTiming::Creation), configGetter_(configGetter) {}
  // Filled once, when the widget is initialized; this controller does not refresh it later.
  void InitializeComponent(IShopContentWidget* widget) override { widget->Refresh(offersOf(configGetter_)); }

 private:
  ConfigGetter configGetter_;
};

}  // namespace

struct ShopSystem {
  // Declared before the controllers and so destroyed after them, because the button controller
  // keeps a reference to the factory.
  std::unique_ptr<IShopViewFlowFactory> shopViewFlowFactory;
  std::shared_ptr<void> controllers;

  static ShopSystem Build(ShopNeeds needs) {
    struct Controllers {
      ShopButtonController buttons;
      ShopContentWidgetController contentWidgets;
    };
    auto config = needs.configuration->GetConfiguration<ShopConfig>();
    auto factory = std::make_unique<ShopViewFlowFactory>(Services{needs, config});
    auto controllers = std::shared_ptr<Controllers>(
        new Controllers{{*needs.flowStack, *factory}, ShopContentWidgetController(config)});
    // Moving the unique_ptr passes on ownership but leaves the factory at its address, so the
    // reference taken above stays valid.
    return {std::move(factory), std::move(controllers)};
  }
};
BUILDER(ShopSystem)

std::vector<std::string> StylingIdentifiersEnumExporter::ExportStyleIds() {
  // Looked up once, on the first call, and kept. If several provider types exist the first one
  // found is used; if there is none, the list of ids is empty.
  static const std::shared_ptr<IStylingIdentifiersProvider> provider = [] {
    auto found = engine::types::derivedFrom<IStylingIdentifiersProvider>();
    return found.empty() ? nullptr : engine::types::create<IStylingIdentifiersProvider>(*found.front());
  }();
  return provider ? provider->IterateIds() : std::vector<std::string>();
}

}  // namespace QuellarModules::Shop
