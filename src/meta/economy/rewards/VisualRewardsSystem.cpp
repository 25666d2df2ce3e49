/*
 * Builds the reward module and runs a reward on a view of its own. VisualRewardFactory turns a
 * package into the list of items to show, using the registered converters; RewardFlow then puts up
 * a view, opens and claims the reward through a widget controller and takes the view down again.
 * The registries are filled by other modules and read by the factories at each call, so what is
 * registered later still counts. Parts owns these objects, which refer to one another, and
 * VisualRewardsSystem hands out pointers into it.
 */
#include <algorithm>

#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "meta/economy/inventory/InventoryState.h"
#include "meta/economy/items/GameItemInfos.h"
#include "meta/economy/rewards/RewardPackages.h"
#include "meta/economy/rewards/RewardWidgetController.h"

namespace QuellarModules::VisualRewards {

TYPE(RewardView, engine::attributes::method("InvokeOpenClicked", &RewardView::InvokeOpenClicked))

namespace {

using TransactionEffects::ITransactionEffectRunnerFactory;
using ViewFramework::IViewStack;

class AssetModel final : public IAssetModel {
 public:
  RewardView* CreateRewardView() override {
    return AssetModels::Create<RewardView>("VisualRewards/RewardView");
  }
  IRewardTransactionEffectDatabase* GetRewardTransactionEffectDatabase() override {
    return AssetModels::Get<RewardTransactionEffectDatabase>("VisualRewards/RewardTransactionEffectDatabase");
  }
  IRewardIconDatabase* GetRewardIconDatabase() override {
    return AssetModels::Get<RewardIconDatabase>("VisualRewards/RewardIconDatabase");
  }
  IRewardWidget* CreateRewardWidget() override {
    return AssetModels::Create<IRewardWidget>("VisualRewards/RewardWidget");
  }
  IRewardPackageContentWidgetPopup* CreatePackageContentWidgetPopup() override {
    return AssetModels::Create<IRewardPackageContentWidgetPopup>("VisualRewards/PackageContentWidgetPopup");
  }
};

// --- what was registered -----------------------------------------------------------------------------------

class VisualRewardItemConverterRegistry final : public IVisualRewardItemConverterRegistry {
 public:
  void Register(std::shared_ptr<IVisualRewardItemConverter> converter) override {
    // Read before converter is moved into emplace: the pointer may be empty afterwards, even when
    // the domain was taken. In that case the first converter stays and the second registration
    // throws.
    const std::string domain = converter->DomainId();
    if (!convertersPerDomain_.emplace(domain, std::move(converter)).second)
      throw engine::ArgumentError("There is a converter of rewards for the domain " + domain + " already");
  }
  IVisualRewardItemConverter* Find(const GameItemAmount& item) const {
    auto found = convertersPerDomain_.find(item.Id.Domain());
    return found == convertersPerDomain_.end() ? nullptr : found->second.get();
  }

 private:
  std::map<std::string, std::shared_ptr<IVisualRewardItemConverter>> convertersPerDomain_;
};
class RewardIconFactoryRegistry final : public IRewardIconFactoryRegistry {
 public:
  void Register(std::shared_ptr<IRewardIconFactory> factory) override {
    factories_.push_back(std::move(factory));
  }
  // Returned by reference and walked in a loop while the factories run, so a factory must not
  // register another from TryCreateIcon: push_back could move the list under that loop.
  const std::vector<std::shared_ptr<IRewardIconFactory>>& Factories() const override { return factories_; }

 private:
  std::vector<std::shared_ptr<IRewardIconFactory>> factories_;
};
class RewardIconAmountTextProviderRegistry final : public IRewardIconAmountTextProviderRegistry {
 public:
  void Register(std::shared_ptr<IRewardIconAmountTextProvider> provider) override {
    registry_.push_back(std::move(provider));
  }
  std::optional<std::string> TryGetAmountText(const GameItemAmount& amount) override {
    for (const auto& provider : registry_)
      if (auto text = provider->TryGetAmountText(amount)) return text;
    return {};
  }

 private:
  std::vector<std::shared_ptr<IRewardIconAmountTextProvider>> registry_;
};
class RewardPackageIconProviderRegistry final : public IRewardPackageIconProviderRegistry {
 public:
  void Register(std::shared_ptr<IRewardPackageIconProvider> provider) override {
    // Taken before the move, after which provider may be empty. A type_info lives as long as the
    // program, so the reference holds whatever becomes of the provider.
    const std::type_info& type = provider->RewardPackageType();
    if (!providers_.emplace(type, std::move(provider)).second)
      throw engine::ArgumentError("There is a picture of " + engine::typeName(type) + " already");
  }
  IRewardPackageIconProvider* TryGetProvider(const std::type_info& type) const override {
    auto found = providers_.find(type);
    return found == providers_.end() ? nullptr : found->second.get();
  }

 private:
  // A type_info can be neither copied nor sorted by a map, so type_index stands in as the key.
  std::map<std::type_index, std::shared_ptr<IRewardPackageIconProvider>> providers_;
};

// --- factories ---------------------------------------------------------------------------------------------

class VisualRewardFactory final : public IVisualRewardFactory {
 public:
  VisualRewardFactory(const IGameItemAmountGetter& amounts,
                      const VisualRewardItemConverterRegistry& converter)
      : gameItemAmountGetter_(amounts), converter_(converter) {}
  std::shared_ptr<VisualReward> CreateVisualReward(std::shared_ptr<RewardPackage> package) override {
    // A copy, so that erasing leaves the package's own list alone.
    std::vector<GameItemAmount> items = package->GameItemsPackage->Items;
    std::erase_if(items, [](const GameItemAmount& item) { return !Exists(item.Id); });  // nobody will get it
    for (const GameItemAmount& item : items)
      if (auto* known = converter_.Find(item)) known->ConversionWillStart(item);
    auto reward = std::make_shared<VisualReward>(VisualReward{std::move(package), {}});
    for (const GameItemAmount& item : items) {
      auto* known = converter_.Find(item);
      auto converted = known ? known->TryConvert(item) : std::nullopt;
      // The converter's list replaces the item; without a converter or an answer the item stands
      // for itself. value_or returns by value, and the range-based for keeps that temporary alive
      // during the loop.
      for (const GameItemAmount& shown : converted.value_or(std::vector{item})) Add(shown, reward->Items);
    }
    return reward;
  }

 private:
  // An item that is named twice is shown once: its counter goes up to the sum.
  void Add(const GameItemAmount& item, std::vector<VisualRewardItem>& to) const {
    using Inventory::WithinInt32;
    auto same = std::ranges::find(to, item.Id, [](const VisualRewardItem& one) { return one.ItemAmount.Id; });
    if (same == to.end()) {
      // The count starts from what the getter reports now, so a reward created after its items
      // were added would start too high. An unknown amount counts as 0. The result of insert is
      // kept because adding an element can move all the others.
      const std::int32_t before = gameItemAmountGetter_.TryGetAmount(item.Id).value_or(0);
      same = to.insert(to.end(), {before, before, {item.Id, 0}});
    }
    // Both sums are formed in 64 bits, where two int32 values cannot overflow, and then brought
    // into range. With 5 owned and the item named with 3 and 2, Amount goes to 3 and then 5,
    // EndAmount to 8 and then 10, while StartAmount stays 5.
    same->ItemAmount.Amount = WithinInt32(std::int64_t{same->ItemAmount.Amount} + item.Amount);
    same->EndAmount = WithinInt32(std::int64_t{same->StartAmount} + same->ItemAmount.Amount);
  }

  const IGameItemAmountGetter& gameItemAmountGetter_;
  const VisualRewardItemConverterRegistry& converter_;
};

class RewardIconFactory final : public IRewardIconFactory {
 public:
  RewardIconFactory(const IRewardIconDatabase& database, const IRewardIconFactoryRegistry& registry,
                    IRewardIconAmountTextProviderRegistry& amountTexts,
                    const IUnlimitedItemsProvider& unlimited)
      : rewardIconDatabase_(database),
        registry_(registry),
        amountTexts_(amountTexts),
        unlimitedItemsProvider_(unlimited) {}
  RectPlace* TryCreateIcon(RewardIconContext context, const GameItemAmount& amount) override {
    // Registered factories come first and can replace the usual icon; one that returns null leaves
    // the item to the next.
    for (const auto& factory : registry_.Factories())
      if (RectPlace* icon = factory->TryCreateIcon(context, amount)) return icon;
    RewardIcon* prefab = rewardIconDatabase_.TryGetIconPrefab(context);
    if (!prefab) return nullptr;
    RewardIcon* icon = engine::instantiate(prefab);
    icon->amountLabel->setText(amountTexts_.TryGetAmountText(amount).value_or(std::to_string(amount.Amount)));
    icon->unlimitedBadge->setActive(unlimitedItemsProvider_.IsUnlimitedType(amount.Id));
    icon->itemWidget->SetItem(amount.Id);
    return icon->object()->rect();
  }

 private:
  const IRewardIconDatabase& rewardIconDatabase_;
  const IRewardIconFactoryRegistry& registry_;
  IRewardIconAmountTextProviderRegistry& amountTexts_;
  const IUnlimitedItemsProvider& unlimitedItemsProvider_;
};

class RewardPackageIconFactory final : public IRewardPackageIconFactory {
 public:
  explicit RewardPackageIconFactory(const IRewardPackageIconProviderRegistry& providers)
      : rewardPackageIconProviderRegistry_(providers) {}
  RectPlace* TryCreateIcon(const RewardPackage& package) override {
    // For a polymorphic class, typeid of a reference gives the class of the actual object. The
    // lookup is by that exact class, so a provider for a base is not found for a derived package.
    auto* provider = rewardPackageIconProviderRegistry_.TryGetProvider(typeid(package));
    return provider ? provider->CreateIcon(package) : nullptr;
  }

 private:
  const IRewardPackageIconProviderRegistry& rewardPackageIconProviderRegistry_;
};

class RewardWidgetControllerFactory final : public IRewardWidgetControllerFactory {
 public:
  RewardWidgetControllerFactory(IAssetModel& assets, IRewardIconFactory& icons,
                                ITransactionEffectRunnerFactory& runners,
                                const IRewardTransactionEffectDatabase& effects)
      : assets_(assets), icons_(icons), runners_(runners), effects_(effects) {}
  std::shared_ptr<IRewardWidgetController> CreateRewardWidgetController(std::shared_ptr<VisualReward> reward,
                                                                        IView* parentView) override {
    return std::make_shared<RewardWidgetController>(assets_, icons_, runners_, effects_, std::move(reward),
                                                    parentView);
  }

 private:
  IAssetModel& assets_;
  IRewardIconFactory& icons_;
  ITransactionEffectRunnerFactory& runners_;
  const IRewardTransactionEffectDatabase& effects_;
};

// --- a reward on a view of its own -------------------------------------------------------------------------

class RewardFlowEvents final : public IRewardFlowEvents {};

class RewardStateWriter final : public IRewardStateReader {
 public:
  RewardState State() const override { return state_; }
  void SetState(RewardState state) { state_ = state; }

 private:
  RewardState state_ = RewardState::WaitForInput;
};

struct FlowServices {
  IAssetModel& assets;
  IViewStack& viewStack;
  IRewardWidgetControllerFactory& widgets;
  RewardFlowEvents& events;
};

enum class Way {
  Tapped,        // closed until the player taps, collected by a second tap
  OpenUntilTap,  // shown open, collected by a tap
  ByItself       // opened and collected at once
};

class RewardFlow final : public IFlow {
 public:
  RewardFlow(FlowServices& services, Way way, std::shared_ptr<VisualReward> reward, IView* parentView)
      : services_(services), way_(way), reward_(std::move(reward)), parentView_(parentView) {}

  Step Run() override {
    services_.events.RewardFlowStarted();
    // Set up before the first wait, so each co_return below raises the end as well.
    co_yield Fiber::OnExit{[events = &services_.events] { events->RewardFlowEnded(); }};
    RewardView* view = services_.assets.CreateRewardView();
    // Watches the view: it turns empty once the object is destroyed. After each co_yield it has to
    // be tested before view is used, because that bare pointer may dangle by then.
    const Ref<Object> object(view->object());
    // Collected before view->targets is switched off, so the result does not hang on whether the
    // search visits inactive objects.
    auto targets = CollectTargets(*view);
    if (way_ != Way::ByItself) view->targets->setActive(false);
    auto widget = services_.widgets.CreateRewardWidgetController(reward_, parentView_ ? parentView_ : view);
    widget->Initialize(view->widgetAnchor.get(), std::move(targets));
    if (way_ != Way::Tapped) widget->HidePackage();
    if (way_ == Way::OpenUntilTap) widget->ShowItems();
    view->tapToContinue->setActive(false);
    view->tapToExit->setActive(false);
    co_yield services_.viewStack.PushView(view, true);
    auto state = std::make_shared<RewardStateWriter>();
    if (way_ == Way::Tapped && object) {
      view->tapToContinue->setActive(true);
      // The listener shares the state, so a tap that comes after the flow has ended still finds it
      // alive.
      view->OpenClicked.add([state] { state->SetState(RewardState::Open); });
      co_yield widget->RunOpenFlow(state.get());
      if (object) view->tapToContinue->setActive(false);
    }
    if (way_ != Way::ByItself && object) {
      view->tapToExit->setActive(true);
      state->SetState(RewardState::WaitForInput);
      // Added only now, so a tap made during the opening cannot collect the reward.
      view->ClaimClicked.add([state] { state->SetState(RewardState::Claim); });
      while (object && state->State() != RewardState::Claim) co_yield nullptr;
      if (object) {
        view->tapToExit->setActive(false);
        view->targets->setActive(true);
      }
    }
    if (!object) co_return;
    co_yield widget->RunClaimFlow();
    if (!object) co_return;
    co_yield services_.viewStack.PopView(view, true);
    // The view may have gone while it was being popped; if not, it is the flow's to destroy.
    if (object) engine::destroy(object.get());
  }

 private:
  // The view's own first, then those of the screens below it.
  std::vector<IRewardTransactionTarget*> CollectTargets(const RewardView& view) const {
    auto targets = view.object()->getAllBelow<IRewardTransactionTarget>();
    // Run collects before it calls PushView, so the new view is not on the stack yet and its
    // targets are not added twice.
    for (IView* below : services_.viewStack.ViewsFromTop()) {
      auto found = below->gameObject()->getAllBelow<IRewardTransactionTarget>(way_ != Way::ByItself);
      targets.insert(targets.end(), found.begin(), found.end());
      // Flows that wait for a tap stop at the first screen with targets; ByItself goes through all
      // of them. Where the screens yield 0, 2 and 1 targets, the former take 2 and the latter 3,
      // besides the view's own.
      if (way_ != Way::ByItself && !found.empty()) break;
    }
    return targets;
  }

  // Refers to the copy in RewardFlowFactory, so a flow must not outlive the factory that made it.
  FlowServices& services_;
  const Way way_;
  std::shared_ptr<VisualReward> reward_;
  IView* parentView_;
};

class RewardFlowFactory final : public IRewardFlowFactory {
 public:
  explicit RewardFlowFactory(FlowServices services) : services_(services) {}
  std::shared_ptr<IFlow> CreateFlow(std::shared_ptr<VisualReward> reward, IView* parentView) override {
    return std::make_shared<RewardFlow>(services_, Way::Tapped, std::move(reward), parentView);
  }
  // Needs no tap at all: it claims by itself too.
  std::shared_ptr<IFlow> CreateAutoOpenFlow(std::shared_ptr<VisualReward> reward,
                                            IView* parentView) override {
    return std::make_shared<RewardFlow>(services_, Way::ByItself, std::move(reward), parentView);
  }
  // Opens by itself but, unlike the one above, waits for a tap before it claims.
  std::shared_ptr<IFlow> CreateAutoOpenClaimFlow(std::shared_ptr<VisualReward> reward,
                                                 IView* parentView) override {
    return std::make_shared<RewardFlow>(services_, Way::OpenUntilTap, std::move(reward), parentView);
  }

 private:
  FlowServices services_;
};

// Members are built in the order of declaration, whatever the initialiser list says, and destroyed
// in reverse. Keep each below those it refers to: icons after the registries and assets, widgets
// after icons, flows after widgets and events, rewards after converters. Parts must not be copied
// either, since the references in a copy would still point into the original.
struct Parts {
  Parts(IViewStack& viewStack, const IGameItemAmountGetter& amounts, ITransactionEffectRunnerFactory& runners,
        const IUnlimitedItemsProvider& unlimited)
      : icons(*assets.GetRewardIconDatabase(), iconFactories, amountTexts, unlimited),
        widgets(assets, icons, runners, *assets.GetRewardTransactionEffectDatabase()),
        flows({assets, viewStack, widgets, events}),
        rewards(amounts, converters) {}

  RewardIconFactoryRegistry iconFactories;
  RewardIconAmountTextProviderRegistry amountTexts;
  AssetModel assets;
  RewardIconFactory icons;
  RewardWidgetControllerFactory widgets;
  RewardFlowEvents events;
  RewardFlowFactory flows;
  VisualRewardItemConverterRegistry converters;
  VisualRewardFactory rewards;
  RewardPackageIconProviderRegistry packageIconProviders;
  RewardPackageIconFactory packageIcons{packageIconProviders};
  RewardPackageWidgetController packageWidgets{packageIcons};
  RewardPackageContentWidgetHandler contentWidgets{assets, icons};
};

}  // namespace

struct VisualRewardsSystem {
  // Created as a shared_ptr to Parts, so it destroys a Parts properly although the type is hidden.
  // The pointers below lead into it and hold only as long as some copy of this one lives.
  std::shared_ptr<void> parts;  // owns the rest
  IRewardFlowFactory* rewardFlowFactory;
  IRewardWidgetControllerFactory* rewardWidgetControllerFactory;
  IVisualRewardFactory* visualRewardFactory;
  IRewardPackageIconFactory* rewardPackageIconFactory;
  IVisualRewardItemConverterRegistry* visualRewardItemConverterRegistry;
  IRewardIconFactoryRegistry* rewardIconFactoryRegistry;
  IRewardIconAmountTextProviderRegistry* rewardIconAmountTextProviderRegistry;
  IRewardPackageIconProviderRegistry* rewardPackageIconProviderRegistry;
  IRewardFlowEvents* rewardFlowEvents;
  IRewardIconFactory* rewardIconFactory;

  // None of the arguments may be null. Parts keeps referring to all but animationLogics, so those
  // four have to outlive it.
  static VisualRewardsSystem Build(IViewStack* viewStack, IGameItemAmountGetter* gameItemAmountGetter,
                                   ITransactionEffectRunnerFactory* transactionEffectRunnerFactory,
                                   GameObjectAnimations::IGameObjectAnimationLogicRegistry* animationLogics,
                                   IUnlimitedItemsProvider* unlimitedItemsProvider) {
    auto parts = std::make_shared<Parts>(*viewStack, *gameItemAmountGetter, *transactionEffectRunnerFactory,
                                         *unlimitedItemsProvider);
    animationLogics->RegisterLogic(std::make_unique<GameItemTransactionEffectLogic>());
    // Filled by position, in the order of the fields. Each interface pointer has a type of its
    // own, so two swapped ones would not compile.
    return {parts,
            &parts->flows,
            &parts->widgets,
            &parts->rewards,
            &parts->packageIcons,
            &parts->converters,
            &parts->iconFactories,
            &parts->amountTexts,
            &parts->packageIconProviders,
            &parts->events,
            &parts->icons};
  }
};
BUILDER(VisualRewardsSystem)

}  // namespace QuellarModules::VisualRewards
