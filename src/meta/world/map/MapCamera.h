/*
 * Declares the pieces of the map camera and what they owe each other; bodies are few. Code that
 * moves the view works on IMapCamera alone, so limits, controllers, the animator and the kept
 * position share one camera, its speeds included. IMapCameraFactory hands that camera out as a
 * bare pointer and builds the inertial and the touch controller on it, so both must be gone before
 * the camera is destroyed. Fingers reach a controller through the events of an ITouchArea.
 */
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "engine/canvas/Graphic.h"
#include "engine/math/Curve.h"
#include "engine/render/Camera.h"
#include "foundation/fibers/Fiber.h"
#include "meta/world/map/Props.h"

// The camera over the town: moved by fingers, gliding on, never past the edge; and flying by itself to what a
// task changes.
namespace Dunmere::Map {

using engine::Ref;
using engine::Vec2;
using engine::Vec3;
using Props::Bounds;

class IMapCamera {
 public:
  virtual ~IMapCamera() = default;
  virtual Vec3 Position() const = 0;
  virtual void SetPosition(Vec3 position) = 0;
  virtual float OrthoSize() const = 0;  // half the height that is seen
  virtual void SetOrthoSize(float size) = 0;
  virtual Vec3 ScreenToWorldPoint(Vec2 screenPoint) const = 0;
  virtual Vec2 ScreenToViewportPoint(Vec2 screenPoint) const = 0;
  virtual float Aspect() const = 0;
  virtual Vec2 PixelSize() const = 0;

  // Both speeds are plain data on the camera, shared by whoever holds it. The town sets them to
  // zero whenever it switches the controller on or off.
  Vec3 Velocity;           // units in a second
  float ZoomVelocity = 0;  // size in a second
};
class MapCamera final : public engine::Component, public IMapCamera {
 public:
  void fields(Fields& f) override { f("camera", camera); }
  Vec3 Position() const override { return position_; }
  void SetPosition(Vec3 p) override;
  float OrthoSize() const override { return camera->size; }
  // Never below 1: asking for 0.4 sets 1.
  void SetOrthoSize(float size) override { camera->size = std::max(size, 1.f); }
  Vec3 ScreenToWorldPoint(Vec2 screenPoint) const override;
  Vec2 ScreenToViewportPoint(Vec2 screenPoint) const override;
  // Width over height, so 1920 by 1080 gives about 1.78. The height must not be zero.
  float Aspect() const override { return PixelSize().x / PixelSize().y; }
  Vec2 PixelSize() const override;

  Ref<engine::Camera> camera;

 private:
  // Position() answers from this copy and not from the object, so moving the object by other means
  // goes unnoticed here.
  Vec3 position_;
};

class MapCameraZoomLimits final {
 public:
  void fields(Fields& f) {
    f("minOrthographicsSize", MinOrthographicsSize), f("maxOrthographicsSize", MaxOrthographicsSize);
  }
  float MinOrthographicsSize = 0, MaxOrthographicsSize = 0;
};
class MapCameraBoundsAnimationSettings final {
 public:
  void fields(Fields& f) {
    f("movementCurve", MovementCurve), f("zoomCurve", ZoomCurve), f("initialPosition", InitialPosition),
        f("initialOrtho", InitialOrtho);
  }
  engine::Curve MovementCurve, ZoomCurve;
  Vec3 InitialPosition;
  // 1 is also the least size that MapCamera lets through.
  float InitialOrtho = 1;
};
// How far the world reaches; moves with its object.
class MapBounds final : public engine::Component {
 public:
  void fields(Fields& f) override { f("center", center), f("extents", extents); }
  // Worked out anew at each call from the object's world position; rotation and scale of the
  // object don't count. The extents are half sizes: an object at x 10 with center 2 and extents 5
  // reaches from 7 to 17.
  Map::Bounds Bounds() const {
    const Vec3 at = object()->place()->worldPosition() + center;
    return {at - extents, at + extents};
  }
  Vec3 center, extents;
};

class IMapCameraLimits {
 public:
  virtual ~IMapCameraLimits() = default;
  virtual void ConstrainToLimits(IMapCamera& camera) const = 0;
};
class MapCameraLimits final : public IMapCameraLimits {
 public:
  // Both arguments are copied, so limits don't follow a MapBounds that moves later; new ones have
  // to be made for that.
  MapCameraLimits(Map::Bounds bounds, const MapCameraZoomLimits& zoom) : bounds_(bounds), zoom_(zoom) {}
  void ConstrainToLimits(IMapCamera& camera) const override;

 private:
  Map::Bounds bounds_;
  MapCameraZoomLimits zoom_;
};
class IMapCameraLimitsFactory {
 public:
  virtual ~IMapCameraLimitsFactory() = default;
  virtual std::unique_ptr<IMapCameraLimits> CreateLimits() = 0;  // without bounds in the scene: none apply
};

class IMapCameraInertialController {
 public:
  virtual ~IMapCameraInertialController() = default;
  virtual void Destroy() = 0;
};
enum class MapCameraStatus : std::int32_t { Panning = 0, Zooming = 1, Stationary = 2 };
// The values fit together as bits: 1 for horizontal and 2 for vertical make 3, All. An enum class
// needs casts to be combined or tested that way.
enum class MapCameraPanningOptions : std::int32_t { None = 0, OnlyHorizontal = 1, OnlyVertical = 2, All = 3 };
class IMapCameraController {
 public:
  virtual ~IMapCameraController() = default;
  virtual bool Enabled() const = 0;
  virtual void SetEnabled(bool enabled) = 0;
  virtual bool IsPanning() const = 0;
  engine::Event<MapCameraStatus> MapTouched;
  virtual void Destroy() = 0;
};

struct TouchData {
  Vec2 Position;  // on the screen
  std::int32_t PointerId = 0;
};
class ITouchArea {
 public:
  engine::Event<const TouchData&> Down, Up;
  engine::Event<float> Scrolled;
  virtual Vec2 GetTouchPosition(std::int32_t index) const = 0;

 protected:
  // Protected and not virtual, so nobody can delete a touch area through this interface; its owner
  // must hold the whole type.
  ~ITouchArea() = default;
};
// Invisible; takes the fingers that come down on it and on nothing above it.
class TouchArea final : public engine::Graphic, public ITouchArea {
 public:
  void frame() override;
  // The index is a slot from 0 to 2. Others throw std::out_of_range, negative ones too, as the
  // cast makes them huge. Whether a finger is down in the slot is not checked.
  Vec2 GetTouchPosition(std::int32_t index) const override {
    return touches_.at(std::size_t(index)).touchPosition;
  }
  void OnScroll(float delta) { Scrolled(delta); }

 protected:
  void build(engine::CanvasMesh&) override {}

 private:
  struct InputTouch {
    bool isDown = false;
    Vec2 touchPosition;
    bool wasDownSent = false;
  };
  std::array<InputTouch, 3> touches_;
};

class IMapCameraFactory {
 public:
  virtual ~IMapCameraFactory() = default;
  virtual IMapCamera* Create() = 0;  // one at a time
  virtual void Destroy() = 0;
  virtual IMapCamera* TryGetCurrentCamera() const = 0;  // null for none
  virtual std::unique_ptr<IMapCameraInertialController> CreateInertialController(IMapCamera* camera) = 0;
  virtual std::unique_ptr<IMapCameraController> CreateController(ITouchArea* touchArea,
                                                                 IMapCamera* camera) = 0;
};
class IMapCameraBoundsAnimator {
 public:
  virtual ~IMapCameraBoundsAnimator() = default;
  virtual Step AnimateToBounds(Map::Bounds bounds, float duration) = 0;
};
class IMapCameraBoundsAnimatorFactory {
 public:
  virtual ~IMapCameraBoundsAnimatorFactory() = default;
  virtual std::shared_ptr<IMapCameraBoundsAnimator> Create(IMapCamera* camera) = 0;
};

// Where the camera stood, kept on the device.
class MapCameraPersistance final {
 public:
  static constexpr const char *POSITION_X = "MapCameraPositionX", *POSITION_Y = "MapCameraPositionY",
                              *ZOOM = "MapCameraZoom";
  // The camera must not be null, and must still live at each Save and Load, since just a reference
  // is kept.
  explicit MapCameraPersistance(IMapCamera* camera) : camera_(*camera) {}
  void Save() const;
  void Load();

 private:
  IMapCamera& camera_;
};

}  // namespace Dunmere::Map
