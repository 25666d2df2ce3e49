/*
 * Shows reward packages in two ways: as a picture placed in a widget, and as a popup that lists
 * what is inside. The picture is made anew on each RewardChanged. For the lists, a handler keeps
 * one controller per widget; a click on the widget opens its popup, and a touch going down, polled
 * for all widgets together, closes it. A controller runs opening and closing on one fiber, with
 * isOpen_ as the wanted state.
 */
#include "meta/economy/rewards/RewardPackages.h"

#include "engine/input/Input.h"
#include "foundation/fibers/FiberAnimation.h"

namespace QuellarModules::VisualRewards {

using engine::attributes::method;
using engine::attributes::needs;

TYPE(RewardPackageWidget, needs<LifecycleBroadcaster>())
TYPE(RewardPackageContentWidget, needs<LifecycleBroadcaster>(),
     method("InvokeClicked", &RewardPackageContentWidget::InvokeClicked))
TYPE(RewardPackageContentWidgetPopup)

// --- pictures --------------------------------------------------------------------------------------------

void RewardPackageWidgetController::InitializeComponent(IRewardPackageWidget* widget) {
  widget->RewardChanged.add([this, widget] { Refresh(widget); });
  Refresh(widget);
}

void RewardPackageWidgetController::Clear(IRewardPackageWidget* widget) {
  auto found = instantiated_.find(widget);
  if (found == instantiated_.end()) return;
  // The icon may already have been destroyed along with its parent, so the reference is tested
  // first.
  if (found->second) engine::destroy(found->second.get());
  instantiated_.erase(found);
}

void RewardPackageWidgetController::Refresh(IRewardPackageWidget* widget) {
  // Comes before the early returns, so a widget that has lost its package or anchor does not keep
  // the old icon.
  Clear(widget);
  RectPlace* anchor = widget->Anchor();
  if (!anchor) return;  // authored without
  auto package = widget->GetRewardPackage();
  RectPlace* icon = package ? packageIconFactory_.TryCreateIcon(*package) : nullptr;
  anchor->object()->setActive(icon != nullptr);
  if (!icon) return;
  icon->setParent(anchor);
  icon->object()->setLayer(anchor->object()->layer(), true);
  icon->setPosition({});
  icon->setScale(1);
  icon->setEuler({});
  icon->stretch();
  instantiated_[widget] = icon->object();
}

// --- what is in them -------------------------------------------------------------------------------------

class RewardPackageContentWidgetController final {
 public:
  RewardPackageContentWidgetController(RewardPackageContentWidget& widget, IAssetModel& assetModel,
                                       IRewardIconFactory& rewardIconFactory)
      : widget_(widget), assetModel_(assetModel), rewardIconFactory_(rewardIconFactory) {
    clicked_ = widget.Clicked.add([this] { OnClicked(); });
  }
  ~RewardPackageContentWidgetController() {
    // The fiber goes first, since its routines use the popup that RemovePopup takes away.
    Fiber::TerminateIfAble(animationFiber_);
    RemovePopup();
  }
  void Close() {
    isOpen_ = false;
    Refresh();
  }

 private:
  void OnClicked() {
    auto package = widget_.rewardPackage ? widget_.rewardPackage->GetRewardPackage() : nullptr;
    // One item needs no list: 250 coins alone open nothing, coins and a booster do.
    const bool several = package && package->GameItemsPackage && package->GameItemsPackage->Items.size() > 1;
    // A click is dropped while an animation runs, so a list that is just closing does not open
    // again at once.
    if (!several || isOpen_ || !animationFiber_->IsTerminated()) return;
    isOpen_ = true;
    Refresh();
  }
  void Refresh() { animationFiber_->Start(isOpen_ ? AnimateOpen() : AnimateClose()); }

  Step AnimateOpen() {
    popup_ = assetModel_.CreatePackageContentWidgetPopup();
    // The interface does not give the object, so the popup has to be an engine component. This
    // reference tells later whether popup_ may still be used.
    popupObject_ = dynamic_cast<engine::Component*>(popup_)->object();
    // Package and items are not checked for null again: OnClicked has done so before it starts
    // this routine.
    for (const GameItemAmount& item : widget_.rewardPackage->GetRewardPackage()->GameItemsPackage->Items)
      if (RectPlace* icon = rewardIconFactory_.TryCreateIcon(RewardIconContext::Default, item))
        popup_->AddReward(icon);
    popup_->Attach(widget_.pivot.get(), widget_.placement);
    co_yield popup_->Open();
  }
  Step AnimateClose() {
    // A touch also reaches controllers whose list is closed; they have nothing to do.
    if (!popupObject_) co_return;
    // Registered before the animation, so the popup is removed even if the fiber is stopped
    // halfway.
    co_yield Fiber::OnExit{[this] { RemovePopup(); }};
    co_yield popup_->Close();
  }
  void RemovePopup() {
    if (popupObject_) popup_->Remove();
    popup_ = nullptr;
    popupObject_ = nullptr;
  }

  RewardPackageContentWidget& widget_;
  IAssetModel& assetModel_;
  IRewardIconFactory& rewardIconFactory_;
  std::shared_ptr<Fiber> animationFiber_ = Fiber::Create();
  bool isOpen_ = false;
  IRewardPackageContentWidgetPopup* popup_ = nullptr;
  Ref<Object> popupObject_;
  engine::ScopedToken clicked_;
};

RewardPackageContentWidgetHandler::RewardPackageContentWidgetHandler(IAssetModel& assetModel,
                                                                     IRewardIconFactory& rewardIconFactory)
    : ComponentLifecycleHandler(InitializationTiming::Creation),
      assetModel_(assetModel),
      rewardIconFactory_(rewardIconFactory) {}
RewardPackageContentWidgetHandler::~RewardPackageContentWidgetHandler() {
  Fiber::TerminateIfAble(touchDownDetectorFiber_);
}

void RewardPackageContentWidgetHandler::InitializeComponent(RewardPackageContentWidget* widget) {
  controllers_[widget] =
      std::make_unique<RewardPackageContentWidgetController>(*widget, assetModel_, rewardIconFactory_);
  // One fiber serves all widgets; it starts with the first and is stopped with the last.
  if (controllers_.size() == 1) touchDownDetectorFiber_->Start(DetectTouchDown());
}
void RewardPackageContentWidgetHandler::TeardownComponent(RewardPackageContentWidget* widget) {
  if (controllers_.erase(widget) && controllers_.empty()) Fiber::TerminateIfAble(touchDownDetectorFiber_);
}
Step RewardPackageContentWidgetHandler::DetectTouchDown() {
  for (;;) {
    if (engine::input::primaryWentDown())
      for (auto& [widget, controller] : controllers_) controller->Close();
    co_yield nullptr;
  }
}

void RewardPackageContentWidgetPopup::Attach(Place* parent, RewardPackageContentWidgetPlacement placement) {
  const bool above = placement == RewardPackageContentWidgetPlacement::Top;
  Place* place = object()->place();
  place->setParent(parent);
  object()->setLayer(parent->object()->layer(), true);
  place->setScale(1);
  place->setPosition({});
  // The pivot moves by half its height: with a height of 120, Top gives y = 60 and Bottom y = -60.
  // The arrow shown is the one on the side of the widget.
  pivot->setPosition({0, (above ? 0.5f : -0.5f) * pivot->size().y, 0});
  arrowTop->setActive(!above);
  arrowBottom->setActive(above);
}
void RewardPackageContentWidgetPopup::AddReward(RectPlace* reward) {
  reward->setParent(itemAnchor.get());
  reward->object()->setLayer(object()->layer(), true);
  reward->setScale(1);
  reward->setSizeDelta(itemSize);
}
Step RewardPackageContentWidgetPopup::Open() {
  return FiberAnimation::ScaleTransform(pivot.get(), {0, 0, 0}, {1, 1, 1}, openCurve, 0);
}
// The end scales are the same as in Open, so closeCurve alone has to make the popup shrink.
Step RewardPackageContentWidgetPopup::Close() {
  return FiberAnimation::ScaleTransform(pivot.get(), {0, 0, 0}, {1, 1, 1}, closeCurve, 0);
}

}  // namespace QuellarModules::VisualRewards
