/*
 * Orders everything that draws views. CameraDepthSorter walks the layers bottom first and hands
 * out depth, engine layer, position and input. The collection keeps the scene's base cameras
 * sorted and announces when the first of them changes. That event and a change of the view stack
 * both lead to CameraStackUpdater::Organize, which rebuilds the chain of cameras from nothing.
 */
#include "ui/views/ViewCameras.h"

#include <algorithm>
#include <utility>

namespace QuellarModules::ViewFramework {

TYPE(DisableViewBlocking)
TYPE(ViewInputAlwaysActive)
TYPE(BaseViewCamera, engine::attributes::needs<engine::Camera>(),
     engine::attributes::needs<LifecycleBroadcaster>())

void CameraDepthSorter::Sort(const ViewLayers& layers) {
  std::int32_t number = start_;
  engine::Vec3 at = origin_;
  // With no blocking layer this stays -1, and every index passes the input test below.
  std::ptrdiff_t topBlocking = -1;
  for (std::size_t i = 0; i < layers.size(); ++i) {
    IViewCamera* viewCamera = layers[i]->Camera();
    if (engine::Camera* camera = viewCamera ? viewCamera->Camera() : nullptr) {
      camera->depth = static_cast<float>(number);
      camera->layerMask = 1u << number;
      camera->place()->setWorldPosition(at);
      Object* view = layers[i]->View()->gameObject();
      // With far = 100 the camera stands at z = 0, its view at 50 and the next camera at 200, so
      // neighbouring slices do not touch.
      view->place()->setWorldPosition(at + engine::Vec3{0, 0, camera->far * 0.5f});
      view->setLayer(number, true);
      layers[i]->SetSortingOrder(number);
      // Starting at 20, the twelfth view with a camera gets 31 and later ones share it. Without
      // the limit, the shift above would reach 32, which is undefined for a 32-bit mask.
      number = std::min(number + 1, ViewEngineLayers::LastEngineViewLayer);
      at.z += camera->far * 2;
    }
    if (layers[i]->BlocksInput()) topBlocking = static_cast<std::ptrdiff_t>(i);
  }
  // A second pass, as the highest blocking layer is known only now. If the middle one of three
  // blocks, the lowest loses its input and the other two keep theirs.
  for (std::size_t i = 0; i < layers.size(); ++i)
    layers[i]->SetInputEnabled(static_cast<std::ptrdiff_t>(i) >= topBlocking ||
                               layers[i]->View()->gameObject()->get<ViewInputAlwaysActive>());
}

void BaseViewCameraCollection::Add(BaseViewCamera* camera) {
  cameras_.push_back(camera);
  // Cameras of equal depth stay in the order they were added. A depth changed later counts only at
  // the next Add.
  std::stable_sort(cameras_.begin(), cameras_.end(),
                   [](auto* a, auto* b) { return a->Camera()->depth < b->Camera()->depth; });
  Update();
}
void BaseViewCameraCollection::Remove(BaseViewCamera* camera) {
  std::erase(cameras_, camera);
  Update();
}
void BaseViewCameraCollection::Update() {
  BaseViewCamera* top = cameras_.empty() ? nullptr : cameras_[0];
  if (top == topCamera_) return;
  // Stored before the event, because Organize reads TopCamera() while it is being raised.
  BaseViewCamera* before = std::exchange(topCamera_, top);
  TopCameraChanged(before, top);
}

CameraStackUpdater::CameraStackUpdater(IViewStack& viewStack, IViewStackEvents& events,
                                       IBaseViewCameraCollection& collection)
    : viewStack_(viewStack), collection_(collection) {
  stackChanged_ = events.StackChanged.add([this](IViewStack& stack) {
    // Several stacks can share one events object, so changes of the others are ignored.
    if (&stack == &viewStack_) Organize();
  });
  topChanged_ = collection.TopCameraChanged.add([this](BaseViewCamera*, BaseViewCamera*) { Organize(); });
}

void CameraStackUpdater::Organize() {
  std::vector<engine::Camera*> cameras;
  if (BaseViewCamera* base = collection_.TopCamera()) cameras.push_back(base->Camera());
  for (std::int32_t i = 0; i < viewStack_.Count(); ++i) {
    IViewLayer* layer = viewStack_.GetLayerAt(i);
    engine::Camera* camera = layer->Camera() ? layer->Camera()->Camera() : nullptr;
    if (!camera || !camera->object()->activeInScene()) continue;
    cameras.push_back(camera);
    for (auto* retriever : layer->View()->gameObject()->getAllBelow<ICustomCameraRetriever>())
      for (engine::Camera* custom : retriever->GetCustomCameras()) cameras.push_back(custom);
  }
  if (cameras.empty()) return;
  // May have been an overlay in an earlier pass: without a base camera, the lowest active view
  // camera leads the chain.
  cameras[0]->isOverlay = false;
  const auto before = std::exchange(cameras[0]->stack, {});
  for (std::size_t i = 1; i < cameras.size(); ++i) {
    cameras[i]->isOverlay = true;
    // One that stays keeps what was chosen for it.
    auto known =
        std::ranges::find_if(before, [&](const auto& one) { return one.camera.get() == cameras[i]; });
    cameras[0]->stack.push_back({cameras[i], known == before.end() || known->clearsDepth});
  }
}

}  // namespace QuellarModules::ViewFramework
