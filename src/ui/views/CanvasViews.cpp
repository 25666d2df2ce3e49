/*
 * Gives each view with a canvas a camera and a layer of its own. CanvasViewLayerCreator answers
 * null for a view without a canvas; otherwise the new layer owns the new camera and ties the
 * view's canvas to it. From then on the layer switches the view's raycasters whenever its own or
 * the shared input setting changes.
 */
#include "ui/views/CanvasViews.h"

#include "engine/canvas/Pointer.h"
#include "ui/views/DisabledMultiTouchInputModule.h"

namespace QuellarModules::CanvasViews {

CanvasViewCamera::CanvasViewCamera(float orthographicSize, float viewDistance, Place* parent) {
  auto* camera = Object::create("Camera", parent)->add<engine::Camera>();
  camera->orthographic = true;
  camera->size = orthographicSize;
  camera->near = 1;
  camera->far = viewDistance;
  camera_ = camera;
}
// Removes the whole object made in the constructor. The reference is cleared, so a second call
// does nothing.
void CanvasViewCamera::Destroy() {
  if (camera_) engine::destroy(camera_->object());
  camera_ = nullptr;
}

CanvasViewLayer::CanvasViewLayer(std::unique_ptr<IViewCamera> camera, IView* view,
                                 ICanvasViewAnimation* animation, IInputController& inputController)
    : camera_(std::move(camera)),
      view_(view),
      root_(view->gameObject()),
      animation_(animation),
      inputController_(inputController),
      disableViewBlocking_(root_->get<DisableViewBlocking>() != nullptr) {
  auto* canvas = root_->get<engine::Canvas>();
  canvas->setMode(engine::Canvas::Mode::Camera);
  canvas->setCamera(camera_->Camera());
  // Halfway to the far plane: a view distance of 100 puts the canvas at 50. The near plane is at
  // 1, so the distance must be above 2 for the canvas to lie between them.
  canvas->setPlaneDistance(camera_->Camera()->far / 2);
  inputChanged_ = inputController.InputEnabledChanged.add([this] { UpdateInput(); });
  // The event tells only of later settings; without this call a view opened while input is off
  // would still take it.
  UpdateInput();
}
void CanvasViewLayer::UpdateInput() {
  // The shared setting can change after the view's object has gone.
  if (root_)
    for (auto* raycaster : root_->getAllBelow<engine::PointerRaycaster>(true))
      raycaster->setEnabled(inputEnabled_ && inputController_.InputEnabled());
}
Step CanvasViewLayer::AnimateIn() {
  if (animation_) co_yield animation_->AnimateIn(view_);
}
Step CanvasViewLayer::AnimateOut() {
  if (animation_) co_yield animation_->AnimateOut(view_);
}
void CanvasViewLayer::Destroy() {
  camera_->Destroy();
  inputChanged_.remove();
}

std::unique_ptr<IViewLayer> CanvasViewLayerCreator::TryCreateFromSupportedView(IView* view) {
  if (!view->gameObject()->get<engine::Canvas>()) return nullptr;
  return std::make_unique<CanvasViewLayer>(
      std::make_unique<CanvasViewCamera>(orthographicSize_, viewDistance_, parent_), view, animation_,
      input_);
}

void MakeEventSystem() {
  // Safe to repeat in effect: an existing dispatcher is kept, and no second one is made.
  if (engine::EventDispatcher::current()) return;
  Object* system = Object::create("EventSystem");
  system->survivesSceneChanges = true;
  auto* dispatcher = system->add<engine::EventDispatcher>();
  dispatcher->sendsNavigationEvents = true;
  dispatcher->dragThreshold = 10;
  system->add<DisabledMultiTouchInputModule>();
}

}  // namespace QuellarModules::CanvasViews
