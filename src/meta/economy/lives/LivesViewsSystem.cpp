/*
 * Opens the lives pop-ups and keeps the lives widgets on other screens up to date. The factory
 * picks one of two controllers by whether the player is out of lives, and the controller's
 * ShowView then runs as a fiber until the view is closed or gone. Meanwhile events from the view
 * and from the lives services refresh the view, start a purchase or a free lives flow, or end the
 * showing. Controllers, factories and widget handlers all refer to the services kept in Parts,
 * which therefore has to outlive them.
 */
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
#include "meta/economy/shop/Purchasing.h"
#include "meta/economy/shop/ShopCatalog.h"
#include "ui/views/ViewPresentation.h"

namespace QuellarModules::Lives {

struct LivesInventoryButtonClickedEvent : BasicEvent {
  QuellarAnalytics::RequiredParam<std::int32_t> ItemAmount;
  void fields(Fields& f) {
    // The fields of the base event belong to the record too and would be missing without this
    // call.
    BasicEvent::fields(f);
    f("ItemAmount", ItemAmount);
  }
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
      : freeLivesFlowRegistry_(registry),
        buyLivesAnalyticsReporter_(reporter),
        wasFlowManuallyExecuted_(wasFlowManuallyExecuted) {}
  // Asks the registry and each flow's availability at the moment of the call, so the result fits
  // what could be offered when the view came up. A flow that could not be shown gets no report.
  void LogIfFreeLivesOptionWasShown() {
    for (IFreeLivesFlow* flow : freeLivesFlowRegistry_.GetAllFreeLivesFlows())
      if (FreeLivesFlowAvailability(flow->GetFlowAvailabilityRegistry()).CouldBeShown())
        flow->GetAnalyticsReporter().LogLivesViewWithFreeLivesShown(wasFlowManuallyExecuted_);
  }
  void LogFreeLivesClicked(IFreeLivesFlow& flow) {
    flow.GetAnalyticsReporter().LogLivesViewWithFreeLivesClicked(wasFlowManuallyExecuted_);
  }
  void LogBuyLivesClicked() { buyLivesAnalyticsReporter_.LogBuyLivesButtonClicked(wasFlowManuallyExecuted_); }

 private:
  const IFreeLivesFlowRegistry& freeLivesFlowRegistry_;
  IBuyLivesAnalyticsReporter& buyLivesAnalyticsReporter_;
  // Fixed for the life of the logger, which is why the button and the outside factory each get a
  // logger of their own.
  const bool wasFlowManuallyExecuted_;
};

// --- buying ------------------------------------------------------------------------------------------------

// Remembers what a purchase changed.
class InventoryObserver final {
 public:
  explicit InventoryObserver(IInventoryService& inventory) : inventoryService_(inventory) {}
  void Start() {
    // The observer is used again for each purchase, so what an earlier one changed has to go
    // first.
    itemsChanged_.clear();
    // Amounts are stored by item, and a later change of the same item replaces the one before.
    changed_ = inventoryService_.InventoryChanged.add(
        [this](const ItemChangeInfo& info) { itemsChanged_[info.Item] = info.ChangeByAmount; });
  }
  // Assigning an empty token ends the subscription. The recorded amounts stay, because they are
  // read after the purchase is over.
  void Stop() { changed_ = {}; }
  // The signed change as the inventory reported it, or 0 if there was none between Start and Stop.
  std::int32_t GetCoinsExpended() const { return Changed(InventoryItem::Coin); }
  std::int32_t GetLivesFilledUp() const { return Changed(InventoryItem::Life); }

 private:
  std::int32_t Changed(const std::string& item) const {
    auto found = itemsChanged_.find(item);
    return found == itemsChanged_.end() ? 0 : found->second;
  }
  IInventoryService& inventoryService_;
  std::map<std::string, std::int32_t> itemsChanged_;
  // Declared after the map that its handler writes to, so it is destroyed before it.
  engine::ScopedToken changed_;
};
// Wraps the real purchaser and records around it, so neither the purchaser nor the view has to
// know of the recording.
class LivesPurchaserWithInventoryObserver final : public ILivesPurchaser {
 public:
  LivesPurchaserWithInventoryObserver(InventoryObserver& observer, ILivesPurchaser& decoratee)
      : inventoryObserver_(observer), decoratee_(decoratee) {}
  Step TryBuyLives(EnumeratorResult<PurchaseResult> result) override {
    // Has to come before the purchase begins, or its first inventory changes would be missed.
    inventoryObserver_.Start();
    // Set up before the purchase runs, so that Stop also happens when the fiber is ended halfway.
    co_yield Fiber::OnExit{[observer = &inventoryObserver_] { observer->Stop(); }};
    co_yield decoratee_.TryBuyLives(result);
  }

 private:
  InventoryObserver& inventoryObserver_;
  ILivesPurchaser& decoratee_;
};

// --- the views -------------------------------------------------------------------------------------------

struct LivesViewsNeeds {
  IViewPresentation* viewPresentation;
  IViewLayerQuery* viewLayerQuery;
  ILivesAddedProvider* livesAddedProvider;
  IAnalytics* analytics;
  IUnlimitedLives* unlimitedLives;
  IUnlimitedLivesStateController* unlimitedLivesState;
  ILives* lives;
  IMaxLives* maxLives;
  ILivesRegeneration* livesRegeneration;
  IAccountLoginHandler* accountLoginHandler;
  IViewInitializer* viewInitializer;
  ILivesPurchaser* livesPurchaser;
  const IShopCatalog* shopCatalog;
  const IPurchasePriceFormatter* purchasePriceFormatter;
  IInventoryService* inventoryService;
  IFreeLivesFlowRegistry* freeLivesFlowRegistry;
  IAllFreeLivesFlowAvailability* allFreeLivesFlowAvailability;
  IBuyLivesAnalyticsReporter* buyLivesAnalyticsReporter;
};

// What both have in common: one showing of one view. The object may be gone before anybody closed it.
template <class View>
class LivesViewController : public ILivesViewController {
 public:
  // Takes a view that already exists. The derived constructors add the subscriptions, so events
  // can arrive before ShowView is called.
  LivesViewController(const LivesViewsNeeds& needs, std::shared_ptr<FreeLivesLogger> logger, View* view)
      : needs(needs), freeLivesLogger(std::move(logger)), view(view), object_(view->gameObject()) {}
  // A virtual call in a destructor does not reach a derived class, so this releases only the
  // common part. A derived class with more to release needs its own destructor for that.
  ~LivesViewController() override { Release(); }

  Step ShowView() override {
    co_yield Fiber::OnExit{[this] { Finish(); }};  // also when whoever shows it is cut off
    // Fills the view before it is presented, so it does not come up with old or empty content.
    Refresh();
    needs.viewPresentation->ShowView(view);
    // Reported once per showing, however often the view is refreshed later. After it the fiber
    // waits frame by frame until Finish clears the flag or the object is gone.
    freeLivesLogger->LogIfFreeLivesOptionWasShown();
    while (isRunning_ && object_) co_yield nullptr;
  }

 protected:
  virtual void Refresh() = 0;
  // Runs from Finish and again from the destructor, so an override has to bear being called twice.
  virtual void Release() {
    Fiber::TerminateIfAble(freeLivesFlowFiber_);
    subscriptions_.clear();
  }
  void Finish() {
    // Several paths lead here for one showing: a press on close ends the wait in ShowView, whose
    // exit step then calls Finish again. The second call must not close the view twice.
    if (!isRunning_) return;
    // Cleared before the rest, so that a call that comes back in during the release or the closing
    // returns at once.
    isRunning_ = false;
    Release();
    // The object is tested first because the view pointer may no longer be used once it is gone.
    if (object_) needs.viewPresentation->CloseAndDestroyView(view, true);
  }
  // Keeps the token, so the handlers, which capture this, stop with Release and cannot run on a
  // destroyed controller.
  template <class E, class F>
  void Listen(E& event, F handler) {
    subscriptions_.push_back(event.add(std::move(handler)));
  }
  void OnFreeLivesClicked(const std::string& id) {
    IFreeLivesFlow* flow = needs.freeLivesFlowRegistry->GetFreeLivesFlowByID(id);
    // An id that the registry does not know is ignored, and no click is logged for it.
    if (!flow) return;
    freeLivesLogger->LogFreeLivesClicked(*flow);
    // The view stays open under the flow; RunFreeLivesFlow decides afterwards what becomes of it.
    freeLivesFlowFiber_->Start(RunFreeLivesFlow(*flow));
  }

  // A reference to the copy in Parts, not a copy of its own.
  const LivesViewsNeeds& needs;
  std::shared_ptr<FreeLivesLogger> freeLivesLogger;
  // Tells nothing about whether the view still exists; object_ is there for that.
  View* view;

 private:
  Step RunFreeLivesFlow(IFreeLivesFlow& flow) {
    EnumeratorResult<bool> dismiss;
    co_yield flow.Run(dismiss);
    // The flow says through its result whether the view is to go. If it stays, it is refreshed,
    // since the flow may have changed the lives or what can still be offered.
    dismiss ? Finish() : Refresh();
  }
  engine::Ref<engine::Object> object_;
  bool isRunning_ = true;
  std::shared_ptr<Fiber> freeLivesFlowFiber_ = Fiber::Create();
  std::vector<engine::ScopedToken> subscriptions_;
};

class HasLivesViewController final : public LivesViewController<IHasLivesView> {
 public:
  HasLivesViewController(const LivesViewsNeeds& needs, std::shared_ptr<FreeLivesLogger> logger,
                         IHasLivesView* view)
      : LivesViewController(needs, std::move(logger), view) {
    // Lives can change while the view is open, so it is brought up to date in place and stays
    // until it is closed.
    Listen(needs.lives->LifeCountChanged, [this] { Refresh(); });
    // The end of unlimited lives need not change the life count, so it has to be listened to
    // separately.
    Listen(needs.unlimitedLivesState->UnlimitedLivesExpired, [this] { Refresh(); });
    Listen(view->Closed(), [this] { Finish(); });
    Listen(view->FreeLivesClicked, [this](const std::string& id) { OnFreeLivesClicked(id); });
  }

 private:
  void Refresh() override {
    // A count above the maximum is full as well: with a maximum of 5, both 5 and 7 count as full,
    // and 4 does not.
    view->Refresh({needs.allFreeLivesFlowAvailability->CouldBeShownAllFlows(),
                   needs.unlimitedLives->IsEnabled(),
                   needs.lives->GetLivesCount() >= needs.maxLives->MaxLivesCount()});
  }
};

class OutOfLivesViewController final : public LivesViewController<IOutOfLivesView> {
 public:
  OutOfLivesViewController(const LivesViewsNeeds& needs, std::shared_ptr<FreeLivesLogger> logger,
                           IOutOfLivesView* view)
      : LivesViewController(needs, std::move(logger), view) {
    // The refill can come while another view covers this one, so a fiber holds the news back until
    // an out-of-lives view is on top.
    Listen(needs.accountLoginHandler->LivesRefilled, [this](LivesRefilledData refilled) {
      waitForViewFiber_->Start(ShowRefilledWhenOnTop(refilled.livesFilledUpByLoggingIn));
    });
    // A life that came back ends the reason for this view. During a purchase it must stay, because
    // closing would end the purchase fiber too; Buy then settles the matter itself.
    Listen(needs.livesRegeneration->LifeRegenerated, [this] {
      if (purchaseFiber_->IsTerminated()) FinishWithLives();
    });
    Listen(view->ShouldClose(), [this] { Finish(); });
    Listen(view->FreeLivesClicked, [this](const std::string& id) { OnFreeLivesClicked(id); });
    Listen(view->BuyLivesClicked(), [this] { OnBuyLivesClicked(); });
  }
  // By the time the base destructor runs, the override below is out of reach, so the two fibers of
  // this class are ended here.
  ~OutOfLivesViewController() override { Release(); }

 private:
  void Refresh() override { view->Refresh(Collect()); }
  void Release() override {
    // The common part goes first, which drops the subscriptions, so no event can start one of the
    // fibers below again.
    LivesViewController::Release();
    Fiber::TerminateIfAble(waitForViewFiber_);
    Fiber::TerminateIfAble(purchaseFiber_);
  }
  // Gathers what holds in every state of the view. The flags and amounts of a purchase or refill
  // stay at their defaults for the caller to set.
  OutOfLivesViewData Collect() const {
    OutOfLivesViewData data;
    data.freeLivesFlowData = needs.allFreeLivesFlowAvailability->CouldBeShownAllFlows();
    data.hasUnlimitedLives = needs.unlimitedLives->IsEnabled();
    // As it stands now: a press pays that, whatever it was at the start of the game.
    auto refill = needs.shopCatalog->GetCatalogItem(CatalogItemIdentifier::ExtraLives);
    // Without the item or its purchase the price is left empty and the view still opens.
    if (refill && refill->Purchase)
      data.extraLivesPrice = needs.purchasePriceFormatter->GetFormattedPrice(*refill->Purchase);
    return data;
  }

  // One purchase at a time: a second press would cut off the first between payment and lives.
  void OnBuyLivesClicked() {
    if (!purchaseFiber_->IsTerminated()) return;
    if (!needs.lives->IsOutOfLives()) return Finish();  // some have come from elsewhere
    // Logged only when a purchase really starts: a press during a running one, or with lives at
    // hand, has returned above.
    freeLivesLogger->LogBuyLivesClicked();
    purchaseFiber_->Start(Buy());
  }
  Step Buy() {
    EnumeratorResult<PurchaseResult> result;
    co_yield purchaser_.TryBuyLives(result);
    // A failed purchase leaves the view open for another try, unless the player has lives by now.
    // That check is needed because the handler for regenerated lives did nothing while this fiber
    // ran.
    if (!result.value().Success) {
      FinishWithLives();  // one may have come back meanwhile
      co_return;
    }
    // Collected anew, since the purchase may have changed the price or what is on offer.
    OutOfLivesViewData data = Collect();
    data.hasBoughtLives = true;
    // The observer has stopped by now but still holds the amounts of this purchase.
    data.livesFilledUp = observer_.GetLivesFilledUp();
    data.coinsExpended = observer_.GetCoinsExpended();
    // Must come before Finish, after which the view is gone.
    view->Refresh(data);
    Finish();  // and with it this fiber
  }
  // Both callers only suspect that there are lives again, so the count is asked and the view stays
  // if there are none.
  void FinishWithLives() {
    if (!needs.lives->IsOutOfLives()) Finish();
  }
  // With no view on top the cast gives null too, so the wait goes on. Release ends it when the
  // controller finishes first.
  Step ShowRefilledWhenOnTop(std::int32_t livesFilledUp) {
    while (!dynamic_cast<IOutOfLivesView*>(needs.viewLayerQuery->TopView())) co_yield nullptr;
    OutOfLivesViewData data = Collect();
    // Only refreshes the view and does not close it, so the player can see the refill and close it
    // himself.
    data.hasRefilledLives = true;
    data.livesFilledUp = livesFilledUp;
    view->Refresh(data);
  }

  // The order of these members matters: the purchaser refers to the observer, and the fibers,
  // whose steps use both, are destroyed before them.
  InventoryObserver observer_{*needs.inventoryService};
  LivesPurchaserWithInventoryObserver purchaser_{observer_, *needs.livesPurchaser};
  // Created without work. The check before the first purchase relies on such a fiber counting as
  // terminated.
  std::shared_ptr<Fiber> waitForViewFiber_ = Fiber::Create(), purchaseFiber_ = Fiber::Create();
};

// Decides once, when the controller is made, which of the two views it will be. A later change in
// the number of lives does not swap one for the other.
class LivesViewControllerFactory final : public ILivesViewControllerFactory {
 public:
  LivesViewControllerFactory(const LivesViewsNeeds& needs, std::shared_ptr<FreeLivesLogger> logger)
      : needs_(needs), freeLivesLogger_(std::move(logger)) {}
  // Creates the view together with its controller, and the controller's Finish has it destroyed.
  // The caller therefore has to run ShowView, and may cut it off but not leave it out.
  std::shared_ptr<ILivesViewController> CreateLivesViewController() override {
    if (!needs_.lives->IsOutOfLives())
      return std::make_shared<HasLivesViewController>(
          needs_, freeLivesLogger_, AssetModels::Create<IHasLivesView>("Lives/HasLivesView"));
    auto* view = AssetModels::Create<IOutOfLivesView>("Lives/OutOfLivesView");
    // Done before the controller exists, so the view is set up by the time the controller
    // subscribes to it and fills it.
    needs_.viewInitializer->InitializeView(view);
    return std::make_shared<OutOfLivesViewController>(needs_, freeLivesLogger_, view);
  }

 private:
  const LivesViewsNeeds& needs_;
  std::shared_ptr<FreeLivesLogger> freeLivesLogger_;
};

// --- widgets ---------------------------------------------------------------------------------------------

class LivesButtonController final : public ComponentLifecycleHandler<ILivesButton> {
 public:
  LivesButtonController(IAnalytics& analytics, std::unique_ptr<ILivesViewControllerFactory> factory,
                        IViewLayerQuery& viewLayerQuery, const ILives& lives)
      : ComponentLifecycleHandler(InitializationTiming::Creation),
        analytics_(analytics),
        livesViewControllerFactory_(std::move(factory)),
        viewLayerQuery_(viewLayerQuery),
        lives_(lives) {}
  // Cutting off the fiber also closes an open view, through the exit step in ShowView.
  ~LivesButtonController() override { Fiber::TerminateIfAble(viewFiber_); }
  void InitializeComponent(ILivesButton* button) override {
    button->Clicked().add([this] { OnClicked(); });
  }

 private:
  void OnClicked() {
    LivesInventoryButtonClickedEvent event;
    event.ItemAmount = lives_.GetLivesCount();
    // Comes before the check below, so a press is counted even when it opens nothing.
    analytics_.LogEvent(event);
    IView* top = viewLayerQuery_.TopView();
    // With a lives view already on top, a second one would only cover it. A null top view fails
    // both casts, and the press goes through.
    if (dynamic_cast<IOutOfLivesView*>(top) || dynamic_cast<IHasLivesView*>(top)) return;
    viewFiber_->Start(Show(livesViewControllerFactory_->CreateLivesViewController()));
  }
  // Static and with the pointer taken by value, so the running fiber itself owns the controller
  // and frees it when the showing ends.
  static Step Show(std::shared_ptr<ILivesViewController> controller) { co_yield controller->ShowView(); }

  IAnalytics& analytics_;
  std::unique_ptr<ILivesViewControllerFactory> livesViewControllerFactory_;
  IViewLayerQuery& viewLayerQuery_;
  const ILives& lives_;
  std::shared_ptr<Fiber> viewFiber_ = Fiber::Create();
};

// Gives every such widget what it shows, in each frame of its life.
template <class Widget>
class WidgetRefresher final : public ComponentLifecycleHandler<Widget> {
 public:
  explicit WidgetRefresher(std::function<void(Widget&)> refresh)
      : ComponentLifecycleHandler<Widget>(InitializationTiming::Creation), refresh_(std::move(refresh)) {}
  ~WidgetRefresher() override {
    // The fibers run a member function of this object, so none may go on after it.
    for (auto& [widget, fiber] : fibers_) Fiber::TerminateIfAble(fiber);
  }
  // One fiber per widget, found again by the widget's address at teardown.
  void InitializeComponent(Widget* widget) override { fibers_[widget] = Fiber::Create(Run(widget)); }
  // Has to happen before the widget is destroyed, since its fiber uses the bare pointer every
  // frame. An unknown widget is passed over.
  void TeardownComponent(Widget* widget) override {
    auto found = fibers_.find(widget);
    if (found == fibers_.end()) return;
    Fiber::TerminateIfAble(found->second);
    fibers_.erase(found);
  }

 private:
  Step Run(Widget* widget) {
    for (;;) {
      // Refreshes before the first wait, so a new widget does not spend a frame with stale
      // content.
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
        livesAddedProvider_(provider),
        livesRegeneration_(regeneration) {}
  void InitializeComponent(ILivesAddedAnimator* animator) override {
    // Lives come from two sources, regeneration and additions by other means, and either one plays
    // the animation. The handlers hold a bare pointer to the animator, so both tokens are kept
    // under it and dropped at teardown.
    controllers_[animator] = {
        livesRegeneration_.LifeRegenerated.add([animator] { animator->Run(); }),
        livesAddedProvider_.LivesAdded.add(
            [animator](const std::string& item, std::int32_t before, std::int32_t after) {
              // Only a real gain of lives counts: 3 to 5 plays, while 5 to 5 or 5 to 4 does not.
              if (item == InventoryItem::Life && before < after) animator->Run();
            })};
  }
  void TeardownComponent(ILivesAddedAnimator* animator) override { controllers_.erase(animator); }

 private:
  ILivesAddedProvider& livesAddedProvider_;
  ILivesRegeneration& livesRegeneration_;
  std::map<ILivesAddedAnimator*, std::pair<engine::ScopedToken, engine::ScopedToken>> controllers_;
};
class UnlimitedLivesAddedAnimatorLifecycleHandler final
    : public ComponentLifecycleHandler<IUnlimitedLivesAddedAnimator> {
 public:
  explicit UnlimitedLivesAddedAnimatorLifecycleHandler(ILivesAddedProvider& provider)
      : ComponentLifecycleHandler(InitializationTiming::Creation), livesAddedProvider_(provider) {}
  void InitializeComponent(IUnlimitedLivesAddedAnimator* animator) override {
    controllers_[animator] =
        livesAddedProvider_.LivesAdded.add([animator](const std::string& item, std::int32_t, std::int32_t) {
          // The amounts are not compared here, so each report for this item plays the animation.
          if (item == InventoryItem::UnlimitedLives) animator->Run();
        });
  }
  void TeardownComponent(IUnlimitedLivesAddedAnimator* animator) override { controllers_.erase(animator); }

 private:
  ILivesAddedProvider& livesAddedProvider_;
  std::map<IUnlimitedLivesAddedAnimator*, engine::ScopedToken> controllers_;
};

// Holds the services and everything that serves the widgets. The members keep references to needs
// and to this object, so it must stay at one address; Build makes it behind a shared pointer for
// its whole life.
struct Parts {
  explicit Parts(const LivesViewsNeeds& given)
      : needs(given),
        button(*needs.analytics, Factory(true), *needs.viewLayerQuery, *needs.lives),
        livesAdded(*needs.livesAddedProvider, *needs.livesRegeneration),
        timeLeft([this](ITimeLeftLabel& label) {
          label.Refresh({needs.unlimitedLives->IsEnabled(), needs.unlimitedLives->GetTimeLeftInSeconds(),
                         needs.livesRegeneration->GetLifeRegenerationTimeLeftInSeconds()});
        }),
        unlimited([this](IUnlimitedLivesDisplay& display) {
          display.Refresh({needs.unlimitedLives->IsEnabled()});
        }),
        unlimitedAdded(*needs.livesAddedProvider) {}
  // The flag only affects what is logged. The button passes true, since the player asked for the
  // view; Build passes false for views opened from elsewhere.
  std::unique_ptr<ILivesViewControllerFactory> Factory(bool byThePlayer) {
    return std::make_unique<LivesViewControllerFactory>(
        needs, std::make_shared<FreeLivesLogger>(*needs.freeLivesFlowRegistry,
                                                 *needs.buyLivesAnalyticsReporter, byThePlayer));
  }

  // Has to stay the first member: members are built in the order of declaration, and those below
  // already read it while being built.
  LivesViewsNeeds needs;
  LivesButtonController button;
  LivesAddedAnimatorLifecycleHandler livesAdded;
  WidgetRefresher<ITimeLeftLabel> timeLeft;
  WidgetRefresher<IUnlimitedLivesDisplay> unlimited;
  UnlimitedLivesAddedAnimatorLifecycleHandler unlimitedAdded;
};

}  // namespace

namespace UI {

struct LivesViewsSystem {
  // Declared before the factory and so destroyed after it, which the factory's reference into it
  // requires. Controllers made by the factory need it just as long.
  std::shared_ptr<void> parts;  // owns what the factory needs
  std::unique_ptr<ILivesViewControllerFactory> livesViewControllerFactory;
};
struct LivesViewsSystemBuilder {
  static LivesViewsSystem Build(LivesViewsNeeds needs) {
    auto parts = std::make_shared<Parts>(needs);
    // Made while parts is still held here, before the pointer is moved into the result.
    auto factory = parts->Factory(false);
    return {std::move(parts), std::move(factory)};
  }
};
BUILDER(LivesViewsSystemBuilder)

}  // namespace UI
}  // namespace QuellarModules::Lives
