#pragma once

#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "ui/views/ViewStack.h"

namespace QuellarModules::ViewFramework {

// Brings cameras of its own into the view it is part of.
class ICustomCameraRetriever {
 public:
  virtual std::vector<engine::Camera*> GetCustomCameras() = 0;

 protected:
  ~ICustomCameraRetriever() = default;
};
// On a view's root: views below it keep their input; or it keeps its own below others.
class DisableViewBlocking final : public Component {};
class ViewInputAlwaysActive final : public Component {};

struct ViewEngineLayers {
  static constexpr std::int32_t FirstEngineViewLayer = 20, LastEngineViewLayer = 31;
  static constexpr std::uint32_t RemoveViewLayersFromLayerMask(std::uint32_t mask) { return mask & 0xFFFFF; }
};

// Gives each view its slice of space, its engine layer and its input.
class CameraDepthSorter final : public IViewLayerSorter {
 public:
  CameraDepthSorter(engine::Vec3 origin, std::int32_t startSortingOrder)
      : origin_(origin), start_(startSortingOrder) {}
  void Sort(const ViewLayers& layers) override;

 private:
  engine::Vec3 origin_;
  std::int32_t start_;
};

// A camera of the scene that draws the world under the views.
class BaseViewCamera final : public Component {
 public:
  engine::Camera* Camera() const { return object()->get<engine::Camera>(); }
};
class IBaseViewCameraCollection {
 public:
  virtual ~IBaseViewCameraCollection() = default;
  engine::Event<BaseViewCamera*, BaseViewCamera*> TopCameraChanged;  // old, new; either may be none
  virtual BaseViewCamera* TopCamera() const = 0;
  virtual void Add(BaseViewCamera* camera) = 0;
  virtual void Remove(BaseViewCamera* camera) = 0;
};
class BaseViewCameraCollection final : public IBaseViewCameraCollection {
 public:
  BaseViewCamera* TopCamera() const override { return topCamera_; }
  void Add(BaseViewCamera* camera) override;
  void Remove(BaseViewCamera* camera) override;

 private:
  void Update();
  std::vector<BaseViewCamera*> cameras_;  // smallest depth first
  BaseViewCamera* topCamera_ = nullptr;
};
class BaseViewCameraController final : public ComponentLifecycleHandler<BaseViewCamera> {
 public:
  explicit BaseViewCameraController(IBaseViewCameraCollection& collection)
      : ComponentLifecycleHandler(InitializationTiming::EnableDisable), collection_(collection) {}
  void InitializeComponent(BaseViewCamera* camera) override { collection_.Add(camera); }
  void TeardownComponent(BaseViewCamera* camera) override { collection_.Remove(camera); }

 private:
  IBaseViewCameraCollection& collection_;
};

// Chains the scene's camera and those of all views, in their order.
class CameraStackUpdater final {
 public:
  CameraStackUpdater(IViewStack& viewStack, IViewStackEvents& events, IBaseViewCameraCollection& collection);
  void Organize();

 private:
  IViewStack& viewStack_;
  IBaseViewCameraCollection& collection_;
  engine::ScopedToken stackChanged_, topChanged_;
};

}  // namespace QuellarModules::ViewFramework
