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
  dipper = object->add<FullscreenDipper>();
  object->setActive(false);
}

SimpleTransition::~SimpleTransition() {
  if (dipper) engine::destroy(dipper->object());
}

Step SimpleTransition::Fade(Ref<FullscreenDipper> dipper, float from, float to) {
  co_yield FiberAnimation::Animate(Duration, [=](float t) {
    if (!dipper) return;
    dipper->alpha = from + (to - from) * t;
    if (dipper->activeAndEnabled()) dipper->frame();  // the first screen comes without a dip
  });
}

Step SimpleTransition::TransitionOut() {
  if (dipper) dipper->alpha = 0, dipper->object()->setActive(true);
  co_yield Fade(dipper, 0, 1);
}

Step SimpleTransition::TransitionIn() {
  co_yield Fade(dipper, 1, 0);
  if (dipper) dipper->object()->setActive(false);
}

Step FullscreenTransitionController::TransitionOut() {
  std::shared_ptr<IFullScreenTransition> next = nextTransition;
  co_yield (next ? *next : baseTransition).TransitionOut();
}

Step FullscreenTransitionController::TransitionIn() {
  std::shared_ptr<IFullScreenTransition> next = nextTransition;
  co_yield (next ? *next : baseTransition).TransitionIn();
  if (next) nextTransition.reset();
}

FullscreenTransitionView::FullscreenTransitionView(QuellarModules::ViewFramework::IViewStack& viewStack,
                                                   QuellarModules::ViewFramework::IOverlayView* overlayView)
    : viewStack(viewStack), overlayView(overlayView), object_(overlayView->gameObject()) {}

Step FullscreenTransitionView::TransitionOut() {
  co_return;  // it covers the screen already
}

Step FullscreenTransitionView::TransitionIn() {
  if (!object_) co_return;
  co_yield viewStack.PopView(overlayView, true);
  if (object_) engine::destroy(object_.get());
}

FullscreenTransitionSystemBuilder FullscreenTransitionSystemBuilder::Build(
    QuellarModules::ViewFramework::IViewStack* viewStack) {
  FullscreenTransitionSystemBuilder s;
  s.simpleTransition = std::make_unique<SimpleTransition>();
  s.fullscreenTransitionController = std::make_unique<FullscreenTransitionController>(*s.simpleTransition);
  s.fullScreenTransition = s.fullscreenTransitionController.get();
  s.fullscreenTransitionViewFactory = std::make_unique<FullscreenTransitionViewFactory>(*viewStack);
  return s;
}
