/*
 * Covers the screen while its owner changes, by fading a black fill in and out or by using an
 * overlay that is already up. The controller passes both halves of a change on to one of them:
 * TransitionOut first, then TransitionIn, which also ends a one-time choice. The dipper component
 * writes its fill into shared drawing state, which it must clear when it is switched off.
 */
#include "ui/screens/FullscreenTransitionController.h"

#include "engine/render/Drawing.h"
#include "foundation/boot/BootLoadingScreen.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/fibers/FiberAnimation.h"

TYPE(FullscreenDipper)
BUILDER(FullscreenTransitionSystemBuilder)

void FullscreenDipper::frame() {
  engine::Drawing::fill.reset();
  // While the boot screen shows, the fill stays empty, so no black is laid over it.
  if (!BootLoadingScreen::IsShowing()) engine::Drawing::fill = engine::Color{0, 0, 0, alpha};
}

void FullscreenDipper::enabledChanged(bool on) {
  if (on)
    frame();
  else
    engine::Drawing::fill.reset();
}

SimpleTransition::SimpleTransition() {
  engine::Object* object = engine::Object::create("__dipperForTransition");
  object->survivesSceneChanges = true;
  dipper_ = object->add<FullscreenDipper>();
  object->setActive(false);
}

SimpleTransition::~SimpleTransition() {
  if (dipper_) engine::destroy(dipper_->object());
}

Step SimpleTransition::Fade(Ref<FullscreenDipper> dipper, float from, float to) {
  co_yield FiberAnimation::Animate(Duration, [=](float t) {
    if (!dipper) return;
    // Linear between the ends: from 1 to 0, t = 0.25 gives 1 + (0 - 1) * 0.25 = 0.75.
    dipper->alpha = from + (to - from) * t;
    if (dipper->activeAndEnabled()) dipper->frame();  // the first screen comes without a dip
  });
}

Step SimpleTransition::TransitionOut() {
  if (dipper_) {
    // Zero before activation, since enabling draws a frame at once: the initial alpha of 1 would
    // flash black.
    dipper_->alpha = 0;
    dipper_->object()->setActive(true);
  }
  co_yield Fade(dipper_, 0, 1);
}

Step SimpleTransition::TransitionIn() {
  co_yield Fade(dipper_, 1, 0);
  if (dipper_) dipper_->object()->setActive(false);
}

Step FullscreenTransitionController::TransitionOut() {
  // This copy of the pointer keeps the chosen transition alive while the coroutine is suspended,
  // even if another is set meanwhile.
  std::shared_ptr<IFullScreenTransition> next = nextTransition_;
  co_yield (next ? *next : baseTransition_).TransitionOut();
}

Step FullscreenTransitionController::TransitionIn() {
  std::shared_ptr<IFullScreenTransition> next = nextTransition_;
  co_yield (next ? *next : baseTransition_).TransitionIn();
  // Cleared here and not in TransitionOut, so the object that covered the screen also uncovers it;
  // the next change falls back to the dip.
  if (next) nextTransition_.reset();
}

FullscreenTransitionView::FullscreenTransitionView(QuellarModules::ViewFramework::IViewStack& viewStack,
                                                   QuellarModules::ViewFramework::IOverlayView* overlayView)
    : viewStack_(viewStack), overlayView_(overlayView), object_(overlayView->gameObject()) {}

Step FullscreenTransitionView::TransitionOut() {
  co_return;  // it covers the screen already
}

Step FullscreenTransitionView::TransitionIn() {
  if (!object_) co_return;
  co_yield viewStack_.PopView(overlayView_, true);
  // Tested again because the object may have been destroyed while the pop was running.
  if (object_) engine::destroy(object_.get());
}

FullscreenTransitionSystemBuilder FullscreenTransitionSystemBuilder::Build(
    QuellarModules::ViewFramework::IViewStack* viewStack) {
  FullscreenTransitionSystemBuilder s;
  s.simpleTransition = std::make_unique<SimpleTransition>();
  // The controller keeps a reference to the plain transition. Moving the struct moves the
  // unique_ptr, not the object, so the reference stays valid.
  s.fullscreenTransitionController = std::make_unique<FullscreenTransitionController>(*s.simpleTransition);
  s.fullScreenTransition = s.fullscreenTransitionController.get();
  s.fullscreenTransitionViewFactory = std::make_unique<FullscreenTransitionViewFactory>(*viewStack);
  return s;
}
