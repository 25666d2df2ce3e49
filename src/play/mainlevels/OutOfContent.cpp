/*
 * Shows a view once there is no current level and no chest is being opened. The invoker listens to
 * the chests and asks the controller when their progression has changed; ShowView then pushes the
 * view, whose button raises LeavingForHarbour, pops the view and destroys it. The two sides meet
 * in view_: while it is set, a further call to ShowView does nothing.
 */
#include "play/mainlevels/OutOfContent.h"

#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberCtrl.h"
#include "meta/economy/chests/Chests.h"
#include "play/mainlevels/MainLevels.h"

namespace Dunmere::OutOfContent {

using QuellarModules::ViewFramework::IView;
using QuellarModules::ViewFramework::IViewStack;

class OutOfContentView final : public engine::Component, public IView {
 public:
  void fields(engine::Fields& f) override { f("ResetButton", ResetButton); }
  engine::Object* gameObject() const override { return object(); }

  ViewButton ResetButton;
};
TYPE(OutOfContentView)

class OutOfContentController final : public IOutOfContentController {
 public:
  OutOfContentController(IMainLevelProvider& levels, IViewStack& viewStack, IChestsModel& chests)
      : levels_(levels), viewStack_(viewStack), chests_(chests) {}
  // A chest that is being opened holds the answer back, even with the last level won.
  bool IsOutOfContent() override { return !levels_.TryGetCurrentLevel() && !chests_.IsChestBeingOpened(); }
  // The home screen and the chests both find that the last level is won: one view is enough.
  Step ShowView() override {
    if (view_) co_return;
    // Set before the first yield, so that a second call made during the push already finds it.
    view_ = AssetModels::Create<OutOfContentView>("OutOfContent/OutOfContentView");
    view_->ResetButton.Clicked().add([this] { FiberCtrl::Pool().Run(Leave(view_)); });
    co_yield viewStack_.PushView(view_.get(), true);
  }

 private:
  // Town, shop and settings stay open to those who have won all.
  Step Leave(engine::Ref<OutOfContentView> view) {
    // The first press empties view_, so a second one during the pop ends here. From then on the
    // parameter is what still leads to the view.
    if (!std::exchange(view_, nullptr)) co_return;
    // Listeners are told while the view still stands, before the pop begins.
    LeavingForHarbour();
    co_yield viewStack_.PopView(view.get(), true);
    if (view) engine::destroy(view->object());
  }

  IMainLevelProvider& levels_;
  IViewStack& viewStack_;
  IChestsModel& chests_;
  engine::Ref<OutOfContentView> view_;
};

// Shows the view as soon as the chests have followed the last level, and not again whenever they are told to.
class OutOfContentViewInvoker final {
 public:
  OutOfContentViewInvoker(IOutOfContentController& controller, IChestsModel& chests)
      : changed_(chests.ChestProgressionChanged.add(
            [&controller, &chests, before = chests.ChestProgression()]() mutable {
              const std::int32_t now = chests.ChestProgression();
              // From 4 to 5 the controller is asked; from 4 to 4 it is not. The new value is
              // remembered in either case.
              if (std::exchange(before, now) != now && controller.IsOutOfContent())
                FiberCtrl::Pool().Run(controller.ShowView());
            })) {}

 private:
  // Ends the subscription together with the invoker, as the callback refers to the controller and
  // the chests.
  engine::ScopedToken changed_;
};

struct OutOfContentSystem {
  std::unique_ptr<IOutOfContentController> outOfContentController;
  // Declared after the controller and therefore destroyed before it, so the callback does not
  // outlive what it refers to.
  std::unique_ptr<OutOfContentViewInvoker> viewInvoker;
  static OutOfContentSystem Build(IMainLevelProvider* levels, IViewStack* viewStack, IChestsModel* chests) {
    auto controller = std::make_unique<OutOfContentController>(*levels, *viewStack, *chests);
    auto invoker = std::make_unique<OutOfContentViewInvoker>(*controller, *chests);
    return {std::move(controller), std::move(invoker)};
  }
};
BUILDER(OutOfContentSystem)

}  // namespace Dunmere::OutOfContent
