#include <map>

#include "diagnostics/analytics/CommonEvents.h"
#include "diagnostics/analytics/EventDefinitions.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/economy/lives/Lives.h"
#include "meta/economy/lives/LivesViews.h"
#include "meta/economy/shop/ShopCatalog.h"
#include "store/shop/Purchasing.h"
#include "ui/views/ViewPresentation.h"

namespace QuellarModules::Lives {

struct LivesInventoryButtonClickedEvent : BasicEvent {
  QuellarAnalytics::RequiredParam<std::int32_t> ItemAmount;
  void fields(Fields& f) { BasicEvent::fields(f), f("ItemAmount", ItemAmount); }
};
TYPE(LivesInventoryButtonClickedEvent, QuellarAnalytics::EventAttribute("livesInventoryButtonClicked"),
     QuellarAnalytics::EventDescriptionAttribute{"Logged when the user clicks the lives inventory button."},
     QuellarAnalytics::EventPropertyDescriptionAttribute{"ItemAmount",
                                                         "How many lives does the user currently have?"})

namespace {

using Inventory::ItemChangeInfo;
using ViewFramework::IViewLayerQuery;
using ViewFramework::IViewPresentation;

// --- what is measured ------------------------------------------------------------------------------------

// Tells the flows that give lives that they were seen or chosen: by a player who asked for the view (true),
// or in one that the game opened.
class FreeLivesLogger final {
 public:
  FreeLivesLogger(const IFreeLivesFlowRegistry& registry, IBuyLivesAnalyticsReporter& reporter,
                  bool wasFlowManuallyExecuted)
      : freeLivesFlowRegistry(registry),
        buyLivesAnalyticsReporter(reporter),
        wasFlowManuallyExecuted(wasFlowManuallyExecuted) {}
  void LogIfFreeLivesOptionWasShown() {
    for (IFreeLivesFlow* flow : freeLivesFlowRegistry.GetAllFreeLivesFlows())
      if (FreeLivesFlowAvailability(flow->GetFlowAvailabilityRegistry()).CouldBeShown())
        flow->GetAnalyticsReporter().LogLivesViewWithFreeLivesShown(wasFlowManuallyExecuted);
  }
  void LogFreeLivesClicked(IFreeLivesFlow& flow) {
    flow.GetAnalyticsReporter().LogLivesViewWithFreeLivesClicked(wasFlowManuallyExecuted);
  }
  void LogBuyLivesClicked() { buyLivesAnalyticsReporter.LogBuyLivesButtonClicked(wasFlowManuallyExecuted); }

 private:
  const IFreeLivesFlowRegistry& freeLivesFlowRegistry;
  IBuyLivesAnalyticsReporter& buyLivesAnalyticsReporter;
  const bool wasFlowManuallyExecuted;
};

// --- buying ------------------------------------------------------------------------------------------------

// Remembers what a purchase changed.
class InventoryObserver final {
 public:
  explicit InventoryObserver(IInventoryService& inventory) : inventoryService(inventory) {}
  void Start() {
    itemsChanged.clear();
    changed_ = inventoryService.InventoryChanged.add(
        [this](const ItemChangeInfo& info) { itemsChanged[info.Item] = info.ChangeByAmount; });
  }
  void Stop() { changed_ = {}; }
  std::int32_t GetCoinsExpended() const { return Changed(InventoryItem::Coin); }
  std::int32_t GetLivesFilledUp() const { return Changed(InventoryItem::Life); }

 private:
  std::int32_t Changed(const std::string& item) const {
    auto found = itemsChanged.find(item);
    return found == itemsChanged.end() ? 0 : found->second;
  }
  IInventoryService& inventoryService;
  std::map<std::string, std::int32_t> itemsChanged;
  engine::ScopedToken changed_;
};
class LivesPurchaserWithInventoryObserver final : public ILivesPurchaser {
 public:
  LivesPurchaserWithInventoryObserver(InventoryObserver& observer, ILivesPurchaser& decoratee)
      : inventoryObserver(observer), decoratee(decoratee) {}
  Step TryBuyLives(EnumeratorResult<PurchaseResult> result) override {
    inventoryObserver.Start();
    co_yield Fiber::OnExit{[observer = &inventoryObserver] { observer->Stop(); }};
    co_yield decoratee.TryBuyLives(result);
  }

 private:
  InventoryObserver& inventoryObserver;
  ILivesPurchaser& decoratee;
};

// --- the views -------------------------------------------------------------------------------------------

struct Services {
  IViewPresentation& viewPresentation;
  IViewLayerQuery& viewLayerQuery;
  IUnlimitedLives& unlimitedLives;
  ILives& lives;
  IMaxLives& maxLives;
  IAccountLoginHandler& accountLoginHandler;
  IViewInitializer& viewInitializer;
  ILivesPurchaser& livesPurchaser;
  const IShopCatalog& shopCatalog;
  const IPurchasePriceFormatter& purchasePriceFormatter;
  IInventoryService& inventoryService;
  IFreeLivesFlowRegistry& freeLivesFlowRegistry;
  IAllFreeLivesFlowAvailability& allFreeLivesFlowAvailability;
};

// What both have in common: one showing of one view. The object may be gone before anybody closed it.
template <class View>
class LivesViewController : public ILivesViewController {
 public:
  LivesViewController(Services& services, std::shared_ptr<FreeLivesLogger> logger, View* view)
      : services(services), freeLivesLogger(std::move(logger)), view(view), object_(view->gameObject()) {}
  ~LivesViewController() override { Release(); }

  Step ShowView() override {
    co_yield Fiber::OnExit{[this] { Finish(); }};  // also when whoever shows it is cut off
    Refresh();
    services.viewPresentation.ShowView(view);
    freeLivesLogger->LogIfFreeLivesOptionWasShown();
    while (isRunning && object_) co_yield nullptr;
  }

 protected:
  virtual void Refresh() = 0;
  virtual void Release() { Fiber::TerminateIfAble(freeLivesFlowFiber), subscriptions_.clear(); }
  void Finish() {
    if (!isRunning) return;
    isRunning = false;
    Release();
    if (object_) services.viewPresentation.CloseAndDestroyView(view, true);
  }
  template <class E, class F>
  void Listen(E& event, F handler) {
    subscriptions_.push_back(event.add(std::move(handler)));
  }
  void OnFreeLivesClicked(const std::string& id) {
    IFreeLivesFlow* flow = services.freeLivesFlowRegistry.GetFreeLivesFlowByID(id);
    if (!flow) return;
    freeLivesLogger->LogFreeLivesClicked(*flow);
    freeLivesFlowFiber->Start(RunFreeLivesFlow(*flow));
  }

  Services& services;
  std::shared_ptr<FreeLivesLogger> freeLivesLogger;
  View* view;

 private:
  Step RunFreeLivesFlow(IFreeLivesFlow& flow) {
    EnumeratorResult<bool> dismiss;
    co_yield flow.Run(dismiss);
    dismiss ? Finish() : Refresh();
  }
  engine::Ref<engine::Object> object_;
  bool isRunning = true;
  std::shared_ptr<Fiber> freeLivesFlowFiber = Fiber::Create();
  std::vector<engine::ScopedToken> subscriptions_;
};

class HasLivesViewController final : public LivesViewController<IHasLivesView> {
 public:
  HasLivesViewController(Services& services, std::shared_ptr<FreeLivesLogger> logger, IHasLivesView* view)
      : LivesViewController(services, std::move(logger), view) {
    Listen(services.lives.LifeCountChanged, [this] { Refresh(); });
    Listen(view->Closed(), [this] { Finish(); });
    Listen(view->FreeLivesClicked, [this](const std::string& id) { OnFreeLivesClicked(id); });
  }

 private:
  void Refresh() override {
    view->Refresh({services.allFreeLivesFlowAvailability.CouldBeShownAllFlows(),
                   services.unlimitedLives.IsEnabled(),
                   services.lives.GetLivesCount() >= services.maxLives.MaxLivesCount()});
  }
};

class OutOfLivesViewController final : public LivesViewController<IOutOfLivesView> {
 public:
  OutOfLivesViewController(Services& services, std::shared_ptr<FreeLivesLogger> logger, IOutOfLivesView* view)
      : LivesViewController(services, std::move(logger), view) {
    Listen(services.accountLoginHandler.LivesRefilled, [this](LivesRefilledData refilled) {
      waitForViewFiber->Start(ShowRefilledWhenOnTop(refilled.livesFilledUpByLoggingIn));
    });
    Listen(view->ShouldClose(), [this] { Finish(); });
    Listen(view->FreeLivesClicked, [this](const std::string& id) { OnFreeLivesClicked(id); });
    Listen(view->BuyLivesClicked(), [this] { OnBuyLivesClicked(); });
  }
  ~OutOfLivesViewController() override { Release(); }

 private:
  void Refresh() override { view->Refresh(Collect()); }
  void Release() override {
    LivesViewController::Release();
    Fiber::TerminateIfAble(waitForViewFiber), Fiber::TerminateIfAble(purchaseFiber);
  }
  OutOfLivesViewData Collect() const {
    OutOfLivesViewData data;
    data.freeLivesFlowData = services.allFreeLivesFlowAvailability.CouldBeShownAllFlows();
    data.hasUnlimitedLives = services.unlimitedLives.IsEnabled();
    // As it stands now: a press pays that, whatever it was at the start of the game.
    auto refill = services.shopCatalog.GetCatalogItem(CatalogItemIdentifier::ExtraLives);
    if (refill && refill->Purchase)
      data.extraLivesPrice = services.purchasePriceFormatter.GetFormattedPrice(*refill->Purchase);
    return data;
  }

  // One purchase at a time: a second press would cut off the first between payment and lives.
  void OnBuyLivesClicked() {
    if (!services.lives.IsOutOfLives() || !purchaseFiber->IsTerminated()) return;
    freeLivesLogger->LogBuyLivesClicked();
    purchaseFiber->Start(Buy());
  }
  Step Buy() {
    EnumeratorResult<PurchaseResult> result;
    co_yield purchaser.TryBuyLives(result);
    if (!result.value().Success) co_return;
    OutOfLivesViewData data = Collect();
    data.hasBoughtLives = true;
    data.livesFilledUp = observer.GetLivesFilledUp();
    data.coinsExpended = observer.GetCoinsExpended();
    view->Refresh(data);
    Finish();  // and with it this fiber
  }
  Step ShowRefilledWhenOnTop(std::int32_t livesFilledUp) {
    while (!dynamic_cast<IOutOfLivesView*>(services.viewLayerQuery.TopView())) co_yield nullptr;
    OutOfLivesViewData data = Collect();
    data.hasRefilledLives = true;
    data.livesFilledUp = livesFilledUp;
    view->Refresh(data);
  }

  InventoryObserver observer{services.inventoryService};
  LivesPurchaserWithInventoryObserver purchaser{observer, services.livesPurchaser};
  std::shared_ptr<Fiber> waitForViewFiber = Fiber::Create(), purchaseFiber = Fiber::Create();
};

class LivesViewControllerFactory final : public ILivesViewControllerFactory {
 public:
  LivesViewControllerFactory(Services& services, std::shared_ptr<FreeLivesLogger> logger)
      : services(services), freeLivesLogger(std::move(logger)) {}
  std::shared_ptr<ILivesViewController> CreateLivesViewController() override {
    if (!services.lives.IsOutOfLives())
      return std::make_shared<HasLivesViewController>(
          services, freeLivesLogger, AssetModels::Create<IHasLivesView>("Lives/HasLivesView"));
    auto* view = AssetModels::Create<IOutOfLivesView>("Lives/OutOfLivesView");
    services.viewInitializer.InitializeView(view);
    return std::make_shared<OutOfLivesViewController>(services, freeLivesLogger, view);
  }

 private:
  Services& services;
  std::shared_ptr<FreeLivesLogger> freeLivesLogger;
};

// --- widgets ---------------------------------------------------------------------------------------------

class LivesButtonController final : public ComponentLifecycleHandler<ILivesButton> {
 public:
  LivesButtonController(IAnalytics& analytics, std::unique_ptr<ILivesViewControllerFactory> factory,
                        IViewLayerQuery& viewLayerQuery, const ILives& lives)
      : ComponentLifecycleHandler(InitializationTiming::Creation),
        analytics(analytics),
        livesViewControllerFactory(std::move(factory)),
        viewLayerQuery(viewLayerQuery),
        lives(lives) {}
  ~LivesButtonController() override { Fiber::TerminateIfAble(viewFiber); }
  void InitializeComponent(ILivesButton* button) override {
    button->Clicked().add([this] { OnClicked(); });
  }

 private:
  void OnClicked() {
    LivesInventoryButtonClickedEvent event;
    event.ItemAmount = lives.GetLivesCount();
    analytics.LogEvent(event);
    IView* top = viewLayerQuery.TopView();
    if (dynamic_cast<IOutOfLivesView*>(top) || dynamic_cast<IHasLivesView*>(top)) return;
    viewFiber->Start(Show(livesViewControllerFactory->CreateLivesViewController()));
  }
  static Step Show(std::shared_ptr<ILivesViewController> controller) { co_yield controller->ShowView(); }

  IAnalytics& analytics;
  std::unique_ptr<ILivesViewControllerFactory> livesViewControllerFactory;
  IViewLayerQuery& viewLayerQuery;
  const ILives& lives;
  std::shared_ptr<Fiber> viewFiber = Fiber::Create();
};

// Gives every such widget what it shows, in each frame of its life.
template <class Widget>
class WidgetRefresher final : public ComponentLifecycleHandler<Widget> {
 public:
  explicit WidgetRefresher(std::function<void(Widget&)> refresh)
      : ComponentLifecycleHandler<Widget>(InitializationTiming::Creation), refresh_(std::move(refresh)) {}
  ~WidgetRefresher() override {
    for (auto& [widget, fiber] : fibers_) Fiber::TerminateIfAble(fiber);
  }
  void InitializeComponent(Widget* widget) override { fibers_[widget] = Fiber::Create(Run(widget)); }
  void TeardownComponent(Widget* widget) override {
    auto found = fibers_.find(widget);
    if (found == fibers_.end()) return;
    Fiber::TerminateIfAble(found->second);
    fibers_.erase(found);
  }

 private:
  Step Run(Widget* widget) {
    for (;;) {
      refresh_(*widget);
      co_yield nullptr;
    }
  }
  std::function<void(Widget&)> refresh_;
  std::map<Widget*, std::shared_ptr<Fiber>> fibers_;
};

class LivesAddedAnimatorLifecycleHandler final : public ComponentLifecycleHandler<ILivesAddedAnimator> {
 public:
  LivesAddedAnimatorLifecycleHandler(ILivesAddedProvider& provider, ILivesRegeneration& regeneration)
      : ComponentLifecycleHandler(InitializationTiming::Creation),
        livesAddedProvider(provider),
        livesRegeneration(regeneration) {}
  void InitializeComponent(ILivesAddedAnimator* animator) override {
    controllers[animator] = {
        livesRegeneration.LifeRegenerated.add([animator] { animator->Run(); }),
        livesAddedProvider.LivesAdded.add(
            [animator](const std::string& item, std::int32_t before, std::int32_t after) {
              if (item == InventoryItem::Life && before < after) animator->Run();
            })};
  }
  void TeardownComponent(ILivesAddedAnimator* animator) override { controllers.erase(animator); }

 private:
  ILivesAddedProvider& livesAddedProvider;
  ILivesRegeneration& livesRegeneration;
  std::map<ILivesAddedAnimator*, std::pair<engine::ScopedToken, engine::ScopedToken>> controllers;
};
class UnlimitedLivesAddedAnimatorLifecycleHandler final
    : public ComponentLifecycleHandler<IUnlimitedLivesAddedAnimator> {
 public:
  explicit UnlimitedLivesAddedAnimatorLifecycleHandler(ILivesAddedProvider& provider)
      : ComponentLifecycleHandler(InitializationTiming::Creation), livesAddedProvider(provider) {}
  void InitializeComponent(IUnlimitedLivesAddedAnimator* animator) override {
    controllers[animator] =
        livesAddedProvider.LivesAdded.add([animator](const std::string& item, std::int32_t, std::int32_t) {
          if (item == InventoryItem::UnlimitedLives) animator->Run();
        });
  }
  void TeardownComponent(IUnlimitedLivesAddedAnimator* animator) override { controllers.erase(animator); }

 private:
  ILivesAddedProvider& livesAddedProvider;
  std::map<IUnlimitedLivesAddedAnimator*, engine::ScopedToken> controllers;
};

struct Parts {
  Parts(Services all, IAnalytics& analytics, ILivesAddedProvider& livesAdded,
        ILivesRegeneration& regeneration, IBuyLivesAnalyticsReporter& reporter)
      : services(std::move(all)),
        button(analytics, Factory(reporter, true), services.viewLayerQuery, services.lives),
        livesAdded(livesAdded, regeneration),
        timeLeft([this, &regeneration](ITimeLeftLabel& label) {
          label.Refresh({services.unlimitedLives.IsEnabled(), services.unlimitedLives.GetTimeLeftInSeconds(),
                         regeneration.GetLifeRegenerationTimeLeftInSeconds()});
        }),
        unlimited([this](IUnlimitedLivesDisplay& display) {
          display.Refresh({services.unlimitedLives.IsEnabled()});
        }),
        unlimitedAdded(livesAdded) {}
  std::unique_ptr<ILivesViewControllerFactory> Factory(IBuyLivesAnalyticsReporter& reporter,
                                                       bool byThePlayer) {
    return std::make_unique<LivesViewControllerFactory>(
        services, std::make_shared<FreeLivesLogger>(services.freeLivesFlowRegistry, reporter, byThePlayer));
  }

  Services services;
  LivesButtonController button;
  LivesAddedAnimatorLifecycleHandler livesAdded;
  WidgetRefresher<ITimeLeftLabel> timeLeft;
  WidgetRefresher<IUnlimitedLivesDisplay> unlimited;
  UnlimitedLivesAddedAnimatorLifecycleHandler unlimitedAdded;
};

}  // namespace

namespace UI {

struct LivesViewsSystem {
  std::shared_ptr<void> parts;  // owns what the factory needs
  std::unique_ptr<ILivesViewControllerFactory> livesViewControllerFactory;
};
struct LivesViewsSystemBuilder {
  static LivesViewsSystem Build(IViewPresentation* viewPresentation, IViewLayerQuery* viewLayerQuery,
                                ILivesAddedProvider* livesAddedProvider, IAnalytics* analytics,
                                IUnlimitedLives* unlimitedLives, ILives* lives, IMaxLives* maxLives,
                                ILivesRegeneration* livesRegeneration,
                                IAccountLoginHandler* accountLoginHandler, IViewInitializer* viewInitializer,
                                ILivesPurchaser* livesPurchaser, IShopCatalog* shopCatalog,
                                IPurchasePriceFormatter* purchasePriceFormatter,
                                IInventoryService* inventoryService,
                                IFreeLivesFlowRegistry* freeLivesFlowRegistry,
                                IAllFreeLivesFlowAvailability* allFreeLivesFlowAvailability,
                                IBuyLivesAnalyticsReporter* buyLivesAnalyticsReporter) {
    auto parts = std::make_shared<Parts>(
        Services{*viewPresentation, *viewLayerQuery, *unlimitedLives, *lives, *maxLives, *accountLoginHandler,
                 *viewInitializer, *livesPurchaser, *shopCatalog, *purchasePriceFormatter, *inventoryService,
                 *freeLivesFlowRegistry, *allFreeLivesFlowAvailability},
        *analytics, *livesAddedProvider, *livesRegeneration, *buyLivesAnalyticsReporter);
    auto factory = parts->Factory(*buyLivesAnalyticsReporter, false);
    return {std::move(parts), std::move(factory)};
  }
};
BUILDER(LivesViewsSystemBuilder)

}  // namespace UI
}  // namespace QuellarModules::Lives
