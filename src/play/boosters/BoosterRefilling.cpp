/*
 * Sells more of a booster for coins and shows the purchase arriving. The builder wires one set of
 * services, and its factory makes a refiller for each request. TryAndRefill puts up the offer and
 * waits for a press: leaving ends it, too few coins leads to the shop and back to the offer, and
 * enough coins leads to Buy. Buy changes the inventory first, then swaps the offer for the reward
 * view. Each refiller has an offer controller of its own, while the reward view controller is
 * shared by all refillers of a factory.
 */
#include "play/boosters/BoosterRefilling.h"

#include "engine/canvas/Image.h"
#include "engine/canvas/Text.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberHelper.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/economy/rewards/Rewards.h"
#include "meta/economy/shop/Shop.h"
#include "play/boosters/BoosterModel.h"
#include "ui/localization/L.h"
#include "ui/views/ViewPresentation.h"

namespace BoosterRefill {

using PlayFlow::BoosterAnalyticsTags::BoosterPurchase;
using QuellarModules::ViewFramework::IView;
using QuellarModules::ViewFramework::IViewPresentation;

// --- views ------------------------------------------------------------------------------------------------

class BoosterRefillView final : public engine::Component, public IView {
 public:
  void fields(engine::Fields& f) override {
    f("icon", icon), f("costLabel", costLabel), f("costIcon", costIcon),
        f("boosterNameLabel", boosterNameLabel);
  }
  engine::Object* gameObject() const override { return object(); }
  // The definition is taken by value, so the coroutine holds its own share of it for as long as it
  // runs.
  Step Initialize(std::shared_ptr<IBoosterDefinition> booster, std::int32_t theCost,
                  std::string theCurrency) {
    cost = theCost;
    currencyId = std::move(theCurrency);
    icon->setSprite(booster->MetaData().sprite);
    costLabel->setText(L::FormatNumber(cost));
    boosterNameLabel->setText(L::Get(booster->MetaData().name));
    // Nothing is waited for; this makes the method a coroutine, so callers can yield on it like on
    // any other step.
    co_return;
  }
  Step AnimatePayForBooster() { co_return; }
  void ClickedRefill() { RefillClicked(); }
  void ClickedExit() { ExitClicked(); }
  engine::Event<> RefillClicked, ExitClicked;

  engine::Ref<engine::Image> icon, costIcon;
  engine::Ref<engine::Text> costLabel, boosterNameLabel;
  std::int32_t cost = 0;
  std::string currencyId;
};
// The two handlers are registered by name, so whatever binds a press to them depends on these
// strings.
TYPE(BoosterRefillView, method("ClickedRefill", &BoosterRefillView::ClickedRefill),
     method("ClickedExit", &BoosterRefillView::ClickedExit))

class BoosterRefillRewardView final : public engine::Component, public IView {
 public:
  void fields(engine::Fields& f) override {
    f("icon", icon), f("removeIconScaleCurve", removeIconScaleCurve);
  }
  engine::Object* gameObject() const override { return object(); }
  // A plain function that hands on the animation's step, so the icon's scale is read at the call.
  // The icon object stays active afterwards; the controller switches it off.
  Step RemoveIcon() {
    return FiberAnimation::ScaleTransform(icon->place(), {}, icon->place()->scale(), removeIconScaleCurve, 0);
  }

  engine::Ref<engine::Image> icon;
  engine::Curve removeIconScaleCurve;  // from its size to nothing
};
TYPE(BoosterRefillRewardView)

class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual BoosterRefillRewardView* CreateBoosterRefillRewardView() = 0;
  virtual BoosterRefillView* CreateBoosterRefillView() = 0;
};
// Creates the views by asset path. The controllers keep them in a Ref and get rid of them through
// CloseAndDestroyView.
class AssetModel final : public IAssetModel {
 public:
  BoosterRefillRewardView* CreateBoosterRefillRewardView() override {
    return AssetModels::Create<BoosterRefillRewardView>("BoosterRefilling/BoosterRefillRewardView");
  }
  BoosterRefillView* CreateBoosterRefillView() override {
    return AssetModels::Create<BoosterRefillView>("BoosterRefilling/BoosterRefillView");
  }
};
SERVICE(AssetModel)

// --- their controllers ------------------------------------------------------------------------------------

class IBoosterRefillViewController {
 public:
  // SetupView has to come before the other steps: AnimatePayForBooster and HideIcon use the view
  // without checking for it.
  virtual ~IBoosterRefillViewController() = default;
  virtual Step SetupView(std::shared_ptr<IBoosterDefinition> boosterDefinition, std::int32_t cost,
                         std::string currencyId) = 0;
  virtual Step ListenToRefillInput(EnumeratorResult<bool> refill) = 0;
  virtual Step Close() = 0;
  virtual Step AnimatePayForBooster() = 0;
  virtual void HideIcon() = 0;
};
class BoosterRefillViewController final : public IBoosterRefillViewController {
 public:
  BoosterRefillViewController(IViewPresentation& viewPresentation, IAssetModel& assets)
      : viewPresentation_(viewPresentation), assets_(assets) {}
  // Whoever is cut off leaves no offer behind.
  ~BoosterRefillViewController() override { CloseView(); }
  Step SetupView(std::shared_ptr<IBoosterDefinition> boosterDefinition, std::int32_t cost,
                 std::string currencyId) override {
    view_ = assets_.CreateBoosterRefillView();
    // The presses just set flags, which ListenToRefillInput polls. If both buttons are pressed
    // between two polls, the later press decides.
    refillClicked_ = view_->RefillClicked.add([this] { clicked_ = refills_ = true; });
    exitClicked_ = view_->ExitClicked.add([this] {
      clicked_ = true;
      refills_ = false;
    });
    viewPresentation_.ShowView(view_.get());
    co_yield view_->Initialize(std::move(boosterDefinition), cost, std::move(currencyId));
  }
  Step ListenToRefillInput(EnumeratorResult<bool> refill) override {
    // Forgets earlier presses. Without this, listening again after the shop would end at once with
    // the old answer and skip the player's new decision.
    clicked_ = refills_ = false;
    while (view_ && !clicked_) co_yield nullptr;
    // If the view vanishes before a press, refills_ is still false, so the answer is the same as
    // leaving.
    refill.set(refills_);
  }
  Step Close() override {
    CloseView();
    co_return;
  }
  Step AnimatePayForBooster() override { return view_->AnimatePayForBooster(); }
  void HideIcon() override { view_->icon->object()->setActive(false); }

 private:
  void CloseView() {
    // Clearing view_ below makes a repeated call do nothing, so the destructor may follow a Close.
    if (view_) viewPresentation_.CloseAndDestroyView(view_.get(), true);
    view_ = nullptr;
  }
  IViewPresentation& viewPresentation_;
  IAssetModel& assets_;
  engine::Ref<BoosterRefillView> view_;
  engine::ScopedToken refillClicked_, exitClicked_;  // the view may be pressed while it goes
  bool clicked_ = false, refills_ = false;
};
class IBoosterRefillViewControllerFactory {
 public:
  virtual ~IBoosterRefillViewControllerFactory() = default;
  virtual std::unique_ptr<IBoosterRefillViewController> Create() = 0;
};
class BoosterRefillViewControllerFactory final : public IBoosterRefillViewControllerFactory {
 public:
  BoosterRefillViewControllerFactory(IViewPresentation& viewPresentation, IAssetModel& assets)
      : viewPresentation_(viewPresentation), assets_(assets) {}
  std::unique_ptr<IBoosterRefillViewController> Create() override {
    return std::make_unique<BoosterRefillViewController>(viewPresentation_, assets_);
  }

 private:
  IViewPresentation& viewPresentation_;
  IAssetModel& assets_;
};

// SetupView comes first, since View() gives the view of the latest setup. RemoveIcon may be called
// twice: the second call finds the icon inactive and ends.
class IBoosterRefillRewardViewController {
 public:
  virtual ~IBoosterRefillRewardViewController() = default;
  virtual BoosterRefillRewardView* View() const = 0;  // may be none
  virtual Step SetupView(std::shared_ptr<IBoosterDefinition> boosterDefinition) = 0;
  virtual Step RemoveIcon() = 0;
  virtual Step CloseView() = 0;  // and the icon before it, if it is still there
};
class BoosterRefillRewardViewController final : public IBoosterRefillRewardViewController {
 public:
  BoosterRefillRewardViewController(IViewPresentation& viewPresentation, IAssetModel& assets)
      : viewPresentation_(viewPresentation), assets_(assets) {}
  BoosterRefillRewardView* View() const override { return view_.get(); }
  Step SetupView(std::shared_ptr<IBoosterDefinition> boosterDefinition) override {
    view_ = assets_.CreateBoosterRefillRewardView();
    view_->icon->setSprite(boosterDefinition->MetaData().sprite);
    viewPresentation_.ShowView(view_.get());
    co_return;
  }
  Step RemoveIcon() override {
    // A local reference, because view_ may point to another view or the view may be destroyed
    // while this step waits. That is also why it is tested again after each yield.
    const engine::Ref<BoosterRefillRewardView> view = view_;
    if (!view || !view->icon->object()->active()) co_return;
    co_yield viewPresentation_.WaitForAnimatingViews();  // it is seen before it goes
    if (view) co_yield view->RemoveIcon();
    // Being inactive is the record that the icon has gone; the check at the top relies on it.
    if (view) view->icon->object()->setActive(false);
  }
  Step CloseView() override {
    // Taken before the wait, so that the view closed is the one whose icon was removed.
    const engine::Ref<BoosterRefillRewardView> view = view_;
    // After Buy this ends at once, as the icon went during the reward flow. Called on its own, it
    // plays the removal first.
    co_yield RemoveIcon();
    if (view) viewPresentation_.CloseAndDestroyView(view.get(), true);
  }

 private:
  IViewPresentation& viewPresentation_;
  IAssetModel& assets_;
  engine::Ref<BoosterRefillRewardView> view_;
};

// --- buying -----------------------------------------------------------------------------------------------

class BoostersCostProvider final : public IBoostersCostProvider {
 public:
  std::string PurchaseCurrency() const override { return PlayFlow::InventoryItem::Coin; }
  // The price from GetCost covers all of these together: 900 for rockets means 300 apiece.
  std::int32_t PurchaseAmount() const override { return 3; }
  std::int32_t GetCost(const PlayFlow::InventoryItem& boosterId) const override {
    using Item = PlayFlow::InventoryItem;
    if (boosterId == Item::BoosterRocket) return 900;
    if (boosterId == Item::BoosterBomb) return 1300;
    if (boosterId == Item::BoosterMagic || boosterId == Item::BoosterShuffle ||
        boosterId == Item::BoosterClearSingle)
      return 1900;
    // Any booster not named above gets this price, so a newly added one costs 3900 until it has a
    // line of its own.
    return 3900;
  }
};

// A bundle of references that owns nothing. The objects behind it must outlive every refiller that
// uses it.
struct RefillServices {
  IBoosterRefillViewControllerFactory& views;
  const IBoostersCostProvider& costs;
  IInventoryService& inventory;
  IShopViewFlowFactory& shop;
  IRewardFlowFactory& rewardFlows;
  IVisualRewardFactory& visualRewards;
  IBoosterRefillRewardViewController& rewardView;
};

class BoosterRefiller final : public IBoosterRefiller {
 public:
  explicit BoosterRefiller(const RefillServices& services) : services_(services) {}
  Step TryAndRefill(std::shared_ptr<IBoosterDefinition> boosterToRefill,
                    std::function<void(const RefillData&)> onDone) override;

 private:
  Step Buy(std::shared_ptr<IBoosterDefinition> booster, std::shared_ptr<GameItemsPackage> package,
           std::int32_t cost);
  // Refers to the copy inside the factory, so the factory must outlive the refillers it makes.
  const RefillServices& services_;
  // A member rather than a local, so that destroying the refiller also closes an offer still on
  // screen.
  std::unique_ptr<IBoosterRefillViewController> view_;
};

Step BoosterRefiller::TryAndRefill(std::shared_ptr<IBoosterDefinition> boosterToRefill,
                                   std::function<void(const RefillData&)> onDone) {
  const PlayFlow::InventoryItem id = boosterToRefill->MetaData().id;
  // Asked once and then used for the label, the balance check and the payment, so the player pays
  // the price shown.
  const std::int32_t cost = services_.costs.GetCost(id);
  const std::string currency = services_.costs.PurchaseCurrency();
  // If an earlier controller is still held here, replacing it closes its view.
  view_ = services_.views.Create();
  co_yield view_->SetupView(boosterToRefill, cost, currency);
  bool succeeded = false;
  // Runs until a purchase or a refusal. With 400 coins and a price of 900, a press opens the shop;
  // back with 1000, the player must press again, and 100 coins remain.
  while (!succeeded) {
    EnumeratorResult<bool> refill;
    co_yield view_->ListenToRefillInput(refill);
    if (!refill) {
      co_yield view_->Close();
      break;
    }
    auto package = std::make_shared<GameItemsPackage>();
    package->Items.push_back({{"Inventory", id}, services_.costs.PurchaseAmount()});
    // Exactly enough is enough: 900 coins buy a booster priced at 900.
    if (services_.inventory.GetAmount(currency) < cost) {
      auto shop = services_.shop.CreateFlow(std::make_shared<CoinPurchase>(cost, package));
      co_yield shop->Run();
      // The offer was not closed, so the loop goes back to listening on the same view, and the
      // balance is read afresh after the next press.
      continue;
    }
    succeeded = true;
    co_yield Buy(boosterToRefill, package, cost);
  }
  // Reached after a refusal as well as after a purchase, and in the latter case once the reward
  // has been shown. A step cut off before this reports nothing.
  if (onDone) onDone({succeeded, boosterToRefill});
}

// Paid and received in one go, before anything is shown: the game may be closed at any time.
Step BoosterRefiller::Buy(std::shared_ptr<IBoosterDefinition> booster,
                          std::shared_ptr<GameItemsPackage> package, std::int32_t cost) {
  auto reward = std::make_shared<PresentsRewardPackage>();
  reward->GameItemsPackage = package;
  auto visualReward = services_.visualRewards.CreateVisualReward(reward);
  // Keep these two calls free of any yield between them. A step can be cut off at a yield, which
  // would leave the coins taken and the boosters not given.
  services_.inventory.Consume(services_.costs.PurchaseCurrency(), cost, BoosterPurchase);
  services_.inventory.Add(booster->MetaData().id, services_.costs.PurchaseAmount(), BoosterPurchase);

  // Must finish before View() is read below, or the flow would get no view or that of an earlier
  // purchase.
  co_yield services_.rewardView.SetupView(booster);
  // Held in a local so that the flow lives on in this coroutine while its step runs.
  auto shown = services_.rewardFlows.CreateAutoOpenFlow(visualReward, services_.rewardView.View());
  co_yield view_->Close();
  std::vector<Step> steps;
  steps.push_back(shown->Run());
  // Runs beside the reward flow, so the icon shrinks while the reward is being shown instead of
  // after it.
  steps.push_back(services_.rewardView.RemoveIcon());
  co_yield FiberHelper::RunParallel(std::move(steps));
  co_yield services_.rewardView.CloseView();  // now that what flew out of it has arrived
}

// Keeps its own copy of the bundle, as the one passed in by the builder is a temporary.
class BoosterRefillerFactory final : public IBoosterRefillerFactory {
 public:
  explicit BoosterRefillerFactory(const RefillServices& services) : services_(services) {}
  std::shared_ptr<IBoosterRefiller> Create() override { return std::make_shared<BoosterRefiller>(services_); }

 private:
  RefillServices services_;
};

// Members are destroyed in reverse order, so the refiller factory must stay last: it refers to the
// three objects above it. Holding them by pointer keeps their addresses the same when the struct
// is moved.
struct BoosterRefillingSystem {
  std::unique_ptr<IBoosterRefillViewControllerFactory> viewControllerFactory;
  std::unique_ptr<IBoostersCostProvider> costProvider;
  std::unique_ptr<IBoosterRefillRewardViewController> rewardViewController;
  std::unique_ptr<IBoosterRefillerFactory> boosterRefillerFactory;
};
// The six services must not be null, as they are dereferenced without a check, and they have to
// outlive the system, which merely borrows them.
struct BoosterRefillingSystemBuilder {
  static BoosterRefillingSystem Build(IAssetModel* assets, IInventoryService* inventory,
                                      IViewPresentation* viewPresentation, IShopViewFlowFactory* shop,
                                      IRewardFlowFactory* rewardFlows, IVisualRewardFactory* visualRewards) {
    BoosterRefillingSystem system;
    system.viewControllerFactory =
        std::make_unique<BoosterRefillViewControllerFactory>(*viewPresentation, *assets);
    system.costProvider = std::make_unique<BoostersCostProvider>();
    system.rewardViewController =
        std::make_unique<BoosterRefillRewardViewController>(*viewPresentation, *assets);
    // Built after the other three, because the bundle binds references to what their pointers
    // hold.
    system.boosterRefillerFactory = std::make_unique<BoosterRefillerFactory>(
        RefillServices{*system.viewControllerFactory, *system.costProvider, *inventory, *shop, *rewardFlows,
                       *visualRewards, *system.rewardViewController});
    return system;
  }
};
BUILDER(BoosterRefillingSystemBuilder)

}  // namespace BoosterRefill
