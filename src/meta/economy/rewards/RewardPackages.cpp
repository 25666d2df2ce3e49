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
  auto found = instantiated.find(widget);
  if (found == instantiated.end()) return;
  if (found->second) engine::destroy(found->second.get());
  instantiated.erase(found);
}

void RewardPackageWidgetController::Refresh(IRewardPackageWidget* widget) {
  Clear(widget);
  RectPlace* anchor = widget->Anchor();
  if (!anchor) return;  // authored without
  auto package = widget->GetRewardPackage();
  RectPlace* icon = package ? packageIconFactory.TryCreateIcon(*package) : nullptr;
  anchor->object()->setActive(icon != nullptr);
  if (!icon) return;
  icon->setParent(anchor);
  icon->object()->setLayer(anchor->object()->layer(), true);
  icon->setPosition({});
  icon->setScale(1);
  icon->setEuler({});
  icon->stretch();
  instantiated[widget] = icon->object();
}

// --- what is in them -------------------------------------------------------------------------------------

class RewardPackageContentWidgetController final {
 public:
  RewardPackageContentWidgetController(RewardPackageContentWidget& widget, IAssetModel& assetModel,
                                       IRewardIconFactory& rewardIconFactory)
      : widget(widget), assetModel(assetModel), rewardIconFactory(rewardIconFactory) {
    clicked_ = widget.Clicked.add([this] { OnClicked(); });
  }
  ~RewardPackageContentWidgetController() {
    Fiber::TerminateIfAble(animationFiber);
    RemovePopup();
  }
  void Close() {
    isOpen = false;
    Refresh();
  }

 private:
  void OnClicked() {
    auto package = widget.rewardPackage ? widget.rewardPackage->GetRewardPackage() : nullptr;
    const bool several = package && package->GameItemsPackage && package->GameItemsPackage->Items.size() > 1;
    if (!several || isOpen || !animationFiber->IsTerminated()) return;
    isOpen = true;
    Refresh();
  }
  void Refresh() { animationFiber->Start(isOpen ? AnimateOpen() : AnimateClose()); }

  Step AnimateOpen() {
    popup = assetModel.CreatePackageContentWidgetPopup();
    popupObject_ = dynamic_cast<engine::Component*>(popup)->object();
    for (const GameItemAmount& item : widget.rewardPackage->GetRewardPackage()->GameItemsPackage->Items)
      if (RectPlace* icon = rewardIconFactory.TryCreateIcon(RewardIconContext::Default, item))
        popup->AddReward(icon);
    popup->Attach(widget.pivot.get(), widget.placement);
    co_yield popup->Open();
  }
  Step AnimateClose() {
    if (!popupObject_) co_return;
    co_yield Fiber::OnExit{[this] { RemovePopup(); }};
    co_yield popup->Close();
  }
  void RemovePopup() {
    if (popupObject_) popup->Remove();
    popup = nullptr, popupObject_ = nullptr;
  }

  RewardPackageContentWidget& widget;
  IAssetModel& assetModel;
  IRewardIconFactory& rewardIconFactory;
  std::shared_ptr<Fiber> animationFiber = Fiber::Create();
  bool isOpen = false;
  IRewardPackageContentWidgetPopup* popup = nullptr;
  Ref<Object> popupObject_;
  engine::ScopedToken clicked_;
};

RewardPackageContentWidgetHandler::RewardPackageContentWidgetHandler(IAssetModel& assetModel,
                                                                     IRewardIconFactory& rewardIconFactory)
    : ComponentLifecycleHandler(InitializationTiming::Creation),
      assetModel(assetModel),
      rewardIconFactory(rewardIconFactory) {}
RewardPackageContentWidgetHandler::~RewardPackageContentWidgetHandler() {
  Fiber::TerminateIfAble(touchDownDetectorFiber);
}

void RewardPackageContentWidgetHandler::InitializeComponent(RewardPackageContentWidget* widget) {
  controllers[widget] =
      std::make_unique<RewardPackageContentWidgetController>(*widget, assetModel, rewardIconFactory);
  if (controllers.size() == 1) touchDownDetectorFiber->Start(DetectTouchDown());
}
void RewardPackageContentWidgetHandler::TeardownComponent(RewardPackageContentWidget* widget) {
  if (controllers.erase(widget) && controllers.empty()) Fiber::TerminateIfAble(touchDownDetectorFiber);
}
Step RewardPackageContentWidgetHandler::DetectTouchDown() {
  for (;;) {
    if (engine::input::primaryWentDown())
      for (auto& [widget, controller] : controllers) controller->Close();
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
Step RewardPackageContentWidgetPopup::Close() {
  return FiberAnimation::ScaleTransform(pivot.get(), {0, 0, 0}, {1, 1, 1}, closeCurve, 0);
}

}  // namespace QuellarModules::VisualRewards
