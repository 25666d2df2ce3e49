/*
 * Declares the contracts between the modules that supply parts of a reward's look and the code
 * that shows it, together with the components those looks are built from. Modules hand converters,
 * icon factories, amount texts and package pictures to the registries; the factories look there,
 * and for icons turn to the icon database last. RewardView and the widgets are engine components
 * that mostly hold references listed in fields and pass taps and changes on as events. IAssetModel
 * is where the views, widgets and databases come from.
 */
#pragma once

#include <map>
#include <optional>
#include <typeindex>

#include "engine/canvas/Text.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/economy/rewards/Rewards.h"
#include "meta/economy/rewards/TransactionEffects.h"
#include "ui/views/ViewStack.h"

// What rewards look like: icons of items, pictures of packages, and the view on which they are opened.
namespace QuellarModules::VisualRewards {

using engine::Object;
using engine::Place;
using engine::RectPlace;
using engine::Ref;
using ViewFramework::IView;

// --- what modules register ---------------------------------------------------------------------------------

// Shows an item of its domain as other items.
class IVisualRewardItemConverter {
 public:
  virtual ~IVisualRewardItemConverter() = default;
  // Read once, at registration, and compared with Domain() of an item's id, so a later change
  // would have no effect.
  virtual std::string DomainId() const = 0;
  virtual void ConversionWillStart(
      const GameItemAmount& item) = 0;  // each is announced before any is converted
  // Without a value the item is shown as it is; an empty list shows nothing for it. The results
  // are not converted again.
  virtual std::optional<std::vector<GameItemAmount>> TryConvert(const GameItemAmount& item) = 0;
};
class IVisualRewardItemConverterRegistry {
 public:
  virtual ~IVisualRewardItemConverterRegistry() = default;
  virtual void Register(std::shared_ptr<IVisualRewardItemConverter> converter) = 0;  // one for each domain
};

enum class RewardIconContext : std::int32_t { Default = 0, Collect = 1 };
ENUM(RewardIconContext, Default, Collect)
class IRewardIconFactory {
 public:
  virtual ~IRewardIconFactory() = default;
  // The place of a new object that the caller owns; null when it makes none.
  virtual RectPlace* TryCreateIcon(RewardIconContext context, const GameItemAmount& gameItemAmount) = 0;
};
class IRewardIconFactoryRegistry {
 public:
  virtual ~IRewardIconFactoryRegistry() = default;
  virtual void Register(std::shared_ptr<IRewardIconFactory> factory) = 0;  // asked before the icon database
  // In the order of registration, in which they are asked; the first icon that is not null is
  // taken.
  virtual const std::vector<std::shared_ptr<IRewardIconFactory>>& Factories() const = 0;
};
class IRewardIconAmountTextProvider {
 public:
  virtual ~IRewardIconAmountTextProvider() = default;
  // Without a value the next provider is asked, and in the end the plain number is shown.
  virtual std::optional<std::string> TryGetAmountText(const GameItemAmount& gameItemAmount) = 0;
};
class IRewardIconAmountTextProviderRegistry {
 public:
  virtual ~IRewardIconAmountTextProviderRegistry() = default;
  virtual void Register(std::shared_ptr<IRewardIconAmountTextProvider> provider) = 0;
  virtual std::optional<std::string> TryGetAmountText(const GameItemAmount& gameItemAmount) = 0;
};

// Draws packages of one class.
class IRewardPackageIconProvider {
 public:
  virtual ~IRewardPackageIconProvider() = default;
  // Compared with the exact class of a package, so a derived class needs a provider of its own.
  virtual const std::type_info& RewardPackageType() const = 0;
  // RewardPackageIconFactory passes packages of exactly the class above, so an implementation may
  // cast down to it.
  virtual RectPlace* CreateIcon(const RewardPackage& rewardPackage) = 0;
};
class IRewardPackageIconProviderRegistry {
 public:
  virtual ~IRewardPackageIconProviderRegistry() = default;
  virtual void Register(std::shared_ptr<IRewardPackageIconProvider> provider) = 0;  // one for each class
  // Null for a class without a provider; the registry keeps ownership.
  virtual IRewardPackageIconProvider* TryGetProvider(const std::type_info& rewardPackageType) const = 0;
};
class IRewardPackageIconFactory {
 public:
  virtual ~IRewardPackageIconFactory() = default;
  virtual RectPlace* TryCreateIcon(const RewardPackage& rewardPackage) = 0;
};

class IRewardFlowEvents {
 public:
  virtual ~IRewardFlowEvents() = default;
  // The end is raised even if the view is destroyed halfway, because RewardFlow does it from an
  // exit handler.
  engine::Event<> RewardFlowStarted, RewardFlowEnded;
};

// --- icons -----------------------------------------------------------------------------------------------

class RewardIcon final : public engine::Component {
 public:
  void fields(Fields& f) override {
    f("itemWidget", itemWidget), f("amountLabel", amountLabel), f("unlimitedBadge", unlimitedBadge);
  }
  Ref<GameItemWidget> itemWidget;
  Ref<engine::Text> amountLabel;
  // Shown for items of an unlimited type; amountLabel gets its text even then.
  Ref<Object> unlimitedBadge;
};
struct RewardIconEntry {
  RewardIconContext context = RewardIconContext::Default;
  // A template: RewardIconFactory fills in a copy and leaves this one alone.
  Asset<RewardIcon> iconPrefab;
  void fields(Fields& f) { f("context", context), f("iconPrefab", iconPrefab); }
};
class IRewardIconDatabase {
 public:
  virtual ~IRewardIconDatabase() = default;
  virtual RewardIcon* TryGetIconPrefab(RewardIconContext context) const = 0;  // null for none
};
class RewardIconDatabase final : public IRewardIconDatabase {
 public:
  void fields(Fields& f) { f("icons", icons); }
  RewardIcon* TryGetIconPrefab(RewardIconContext context) const override;

  std::vector<RewardIconEntry> icons;
};

// --- packages --------------------------------------------------------------------------------------------

class IRewardPackageWidget {
 public:
  virtual std::shared_ptr<VisualRewards::RewardPackage> GetRewardPackage() const = 0;  // may be none
  virtual void SetRewardPackage(std::shared_ptr<VisualRewards::RewardPackage> rewardPackage) = 0;
  virtual RectPlace* Anchor() const = 0;
  engine::Event<> RewardChanged;

 protected:
  // Protected, so that nobody deletes a component through the interface; its life belongs to its
  // object.
  ~IRewardPackageWidget() = default;
};
class RewardPackageWidget final : public engine::Component, public IRewardPackageWidget {
 public:
  std::shared_ptr<VisualRewards::RewardPackage> GetRewardPackage() const override { return rewardPackage_; }
  void SetRewardPackage(std::shared_ptr<VisualRewards::RewardPackage> package) override {
    // Stored before the event, so a listener that calls GetRewardPackage sees the new one. Nothing
    // is compared: setting the same package again, or none, raises the event too.
    rewardPackage_ = std::move(package);
    RewardChanged();
  }
  RectPlace* Anchor() const override { return object()->rect(); }

 private:
  std::shared_ptr<VisualRewards::RewardPackage> rewardPackage_;
};

enum class RewardPackageContentWidgetPlacement : std::int32_t { Top = 0, Bottom = 1 };
ENUM(RewardPackageContentWidgetPlacement, Top, Bottom)
// Tapped, it lists what is in a package.
class RewardPackageContentWidget final : public engine::Component {
 public:
  void fields(Fields& f) override {
    f("rewardPackage", rewardPackage), f("pivot", pivot), f("placement", placement);
  }
  void InvokeClicked() { Clicked(); }

  engine::Event<> Clicked;
  Ref<RewardPackageWidget> rewardPackage;
  Ref<Place> pivot;
  RewardPackageContentWidgetPlacement placement = RewardPackageContentWidgetPlacement::Top;
};
class IRewardPackageContentWidgetPopup {
 public:
  virtual Step Open() = 0;
  virtual Step Close() = 0;
  virtual void Remove() = 0;
  virtual void AddReward(RectPlace* reward) = 0;
  virtual void Attach(Place* parent, RewardPackageContentWidgetPlacement placement) = 0;

 protected:
  ~IRewardPackageContentWidgetPopup() = default;
};
class RewardPackageContentWidgetPopup final : public engine::Component,
                                              public IRewardPackageContentWidgetPopup {
 public:
  void fields(Fields& f) override {
    f("pivot", pivot), f("arrowTop", arrowTop), f("arrowBottom", arrowBottom), f("itemAnchor", itemAnchor),
        f("openCurve", openCurve), f("closeCurve", closeCurve), f("itemSize", itemSize);
  }
  Step Open() override;
  Step Close() override;
  // Destroys the object at once; a caller that wants Close to play has to let it finish first.
  void Remove() override { engine::destroy(object()); }
  void AddReward(RectPlace* reward) override;
  void Attach(Place* parent, RewardPackageContentWidgetPlacement placement) override;

  Ref<RectPlace> pivot;
  Ref<Object> arrowTop, arrowBottom;
  Ref<Place> itemAnchor;
  engine::Curve openCurve, closeCurve;
  engine::Vec2 itemSize;
};

// --- the widget and its view -----------------------------------------------------------------------------

// Something in a package's picture that moves while it is opened.
class IVisualReward {
 public:
  virtual Step ReadyToOpen() = 0;
  virtual Step Open() = 0;

 protected:
  ~IVisualReward() = default;
};

class IRewardWidget {
 public:
  virtual Place* Root() const = 0;
  virtual Place* ItemAnchor() const = 0;
  virtual void AnchorWidget(Place* anchor) = 0;
  virtual void SetupVisualRewards(const VisualReward& visualRewards) = 0;
  virtual void HideRewardPackage() = 0;

 protected:
  ~IRewardWidget() = default;
};
class RewardWidget final : public engine::Component, public IRewardWidget {
 public:
  void fields(Fields& f) override { f("package", package), f("itemAnchor", itemAnchor); }
  Place* Root() const override { return object()->place(); }
  Place* ItemAnchor() const override { return itemAnchor.get(); }
  void AnchorWidget(Place* anchor) override;
  // Reads only the package of the reward, not its items, and so raises RewardChanged on the
  // package widget.
  void SetupVisualRewards(const VisualReward& visualRewards) override {
    package->SetRewardPackage(visualRewards.RewardPackage);
  }
  // Switches off the object of the package, not the whole widget; SetRewardPackage does not switch
  // it on again.
  void HideRewardPackage() override { package->object()->setActive(false); }

  Ref<RewardPackageWidget> package;
  Ref<Place> itemAnchor;
};

class RewardView final : public engine::Component, public IView {
 public:
  void fields(Fields& f) override {
    f("widgetAnchor", widgetAnchor), f("tapToContinue", tapToContinue), f("tapToExit", tapToExit),
        f("targets", targets);
  }
  Object* gameObject() const override { return object(); }
  // One tap raises both events, and the order matters. RewardFlow still listens to OpenClicked
  // while it waits for the claim, so the second tap sets the state to Open and then to Claim; the
  // other way round it would stay at Open and the wait would go on.
  void InvokeOpenClicked() {
    OpenClicked();
    ClaimClicked();
  }

  engine::Event<> OpenClicked, ClaimClicked;
  Ref<Place> widgetAnchor;
  // The first is active while the reward is being opened by tap, the second while the flow waits
  // for the claim. Unless the flow runs by itself, targets stays off until that claim.
  Ref<Object> tapToContinue, tapToExit, targets;
};

// Scales a place so that its content fits into a rectangle.
class PivotScaler final : public engine::Component {
 public:
  void fields(Fields& f) override { f("pivot", pivot), f("sourceRect", sourceRect), f("destRect", destRect); }
  void late() override;
  static float GetScale(engine::Vec2 source, engine::Vec2 destination);

  Ref<Place> pivot;
  Ref<RectPlace> sourceRect, destRect;

 private:
  std::uint32_t seen_ = 0;
  engine::Vec2 fitted_;
};

// --- the module ------------------------------------------------------------------------------------------

class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  // RewardFlow asks for a view each time it runs and destroys it at the end.
  virtual RewardView* CreateRewardView() = 0;
  // Parts dereferences this and the icon database as it is built, so neither may be null.
  virtual IRewardTransactionEffectDatabase* GetRewardTransactionEffectDatabase() = 0;
  virtual IRewardIconDatabase* GetRewardIconDatabase() = 0;
  virtual IRewardWidget* CreateRewardWidget() = 0;
  virtual IRewardPackageContentWidgetPopup* CreatePackageContentWidgetPopup() = 0;
};

}  // namespace QuellarModules::VisualRewards
