/*
 * Moves the camera over the town. TouchArea turns raw touches into Down and Up, from which
 * MapCameraController starts a fiber that pans or zooms while fingers are down. On release it
 * leaves the mean speed of the last frames in the camera's Velocity and ZoomVelocity, and the
 * fiber of MapCameraInertialController spends these until they fade. The two meet only in the
 * camera, so a gesture zeroes the velocities it takes over. Position and size are held to the
 * limits after each such move; the bounds animator does the same for scripted moves.
 */
#include "meta/world/map/MapCamera.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>

#include "engine/canvas/Pointer.h"
#include "engine/core/App.h"
#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/input/Input.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "foundation/prefs/QuellarPlayerPrefs.h"

namespace Dunmere::Map {

TYPE(MapCamera)
TYPE(MapCameraZoomLimits)
TYPE(MapCameraBoundsAnimationSettings)
TYPE(MapBounds, engine::attributes::needs<LifecycleBroadcaster>())
TYPE(TouchArea)

// --- the camera ------------------------------------------------------------------------------------------

void MapCamera::SetPosition(Vec3 p) {
  // position_ keeps p as given, while the object stands at z -10 whatever p.z is.
  position_ = p;
  object()->place()->setWorldPosition(Vec3{p.x, p.y, -10});
}
Vec2 MapCamera::PixelSize() const {
  return camera->pixelSize();
}
Vec3 MapCamera::ScreenToWorldPoint(Vec2 screenPoint) const {
  return camera->screenToWorld(Vec3(screenPoint));
}
Vec2 MapCamera::ScreenToViewportPoint(Vec2 screenPoint) const {
  const Vec2 seen = PixelSize();
  // From pixels to shares of the view: in a view of 1000 by 500, the point (250, 250) becomes
  // (0.25, 0.5).
  return {screenPoint.x / seen.x, screenPoint.y / seen.y};
}

// Where the view is larger than the world it lies against the lower edge.
void MapCameraLimits::ConstrainToLimits(IMapCamera& camera) const {
  // The size comes first, because how far the centre may go depends on it.
  if (camera.OrthoSize() < zoom_.MinOrthographicsSize)
    camera.SetOrthoSize(zoom_.MinOrthographicsSize);
  else if (camera.OrthoSize() > zoom_.MaxOrthographicsSize)
    camera.SetOrthoSize(zoom_.MaxOrthographicsSize);
  // Half the visible height and half the width. On a screen of 2000 by 1000 a size of 5 gives wide
  // = 10, so with bounds from 0 to 100 the centre stays between 10 and 90.
  const float high = camera.OrthoSize();
  const auto& app = engine::App::current();
  const float wide = float(app.width()) / float(app.height()) * high;
  const Vec3 at = camera.Position();
  // The max on the outside lets the lower edge win. With bounds from 0 to 12 and wide = 10, the
  // min gives at most 2 and the max makes it 10, so the view begins at 0.
  camera.SetPosition({std::max(bounds_.min.x + wide, std::min(at.x, bounds_.max.x - wide)),
                      std::max(bounds_.min.y + high, std::min(at.y, bounds_.max.y - high)), 0});
}

void MapCameraPersistance::Save() const {
  QuellarPlayerPrefs::SetFloat(POSITION_X, camera_.Position().x);
  QuellarPlayerPrefs::SetFloat(POSITION_Y, camera_.Position().y);
  QuellarPlayerPrefs::SetFloat(ZOOM, camera_.OrthoSize());
}
// What was not stored keeps the camera's present value, so set the defaults before calling this.
// The values are not held to the limits here.
void MapCameraPersistance::Load() {
  auto read = [](const char* key, float otherwise) {
    const float stored = QuellarPlayerPrefs::GetFloat(key, otherwise);
    // A stored infinity or NaN counts as not stored. A NaN size would slip through the comparisons
    // in ConstrainToLimits.
    return std::isfinite(stored) ? stored : otherwise;
  };
  camera_.SetPosition({read(POSITION_X, camera_.Position().x), read(POSITION_Y, camera_.Position().y), 0});
  camera_.SetOrthoSize(read(ZOOM, camera_.OrthoSize()));
}

namespace {

// --- limits ----------------------------------------------------------------------------------------------

class NoCameraLimits final : public IMapCameraLimits {
 public:
  // Lets the controllers call their limits without testing for null when the map has no bounds.
  void ConstrainToLimits(IMapCamera&) const override {}
};
class MapBoundsLimitsFactory final : public ComponentLifecycleHandler<MapBounds>,
                                     public IMapCameraLimitsFactory {
 public:
  MapBoundsLimitsFactory() : ComponentLifecycleHandler(InitializationTiming::Creation) {}
  void InitializeComponent(MapBounds* bounds) override { bounds_ = bounds; }
  std::unique_ptr<IMapCameraLimits> CreateLimits() override {
    // Decided at the moment of the call: a controller made before any MapBounds was seen keeps
    // running without limits, even if one comes later.
    if (!bounds_) return std::make_unique<NoCameraLimits>();
    return std::make_unique<MapCameraLimits>(
        bounds_->Bounds(), *AssetModels::Get<MapCameraZoomLimits>("Map/MapCameraZoomLimits"));
  }

 private:
  Ref<MapBounds> bounds_;
};

// --- gliding ---------------------------------------------------------------------------------------------

class MapCameraInertialController final : public IMapCameraInertialController {
 public:
  MapCameraInertialController(IMapCamera& camera, std::unique_ptr<IMapCameraLimits> limits)
      : mapCamera_(camera), limits_(std::move(limits)) {
    // Gliding starts with the construction; fiber_ is already set, as members are initialized
    // before the body.
    fiber_->Start(Run());
  }
  ~MapCameraInertialController() override { Destroy(); }
  // Stops the loop, which uses the camera by reference. So it has to be called, or this object
  // destroyed, before the camera goes.
  void Destroy() override { Fiber::TerminateIfAble(fiber_); }

 private:
  // What is left of a velocity after one second: (1 - 5/60)^60 and (1 - 10/60)^60.
  static constexpr float dampingConstant = 0.0054036463f, zoomingConstant = 1.7746986e-05f;
  // Runs without end, also at zero velocity, and so holds the camera to its limits on every step
  // whoever moved it.
  Step Run() {
    for (;;) {
      const float dt = engine::environment().delta;
      mapCamera_.SetPosition(mapCamera_.Position() + mapCamera_.Velocity * dt);
      // Raising to the power of dt makes the fading independent of the frame rate: at dt = 1/60
      // the factor is 55/60, and two half steps multiply to the same as one whole.
      mapCamera_.Velocity *= std::pow(dampingConstant, dt);
      mapCamera_.SetOrthoSize(mapCamera_.OrthoSize() + mapCamera_.ZoomVelocity * dt);
      mapCamera_.ZoomVelocity *= std::pow(zoomingConstant, dt);
      // Before the yield, so that no overshoot is left standing between two steps. The velocity
      // itself is not cut at the edge; it just fades.
      limits_->ConstrainToLimits(mapCamera_);
      co_yield nullptr;
    }
  }
  IMapCamera& mapCamera_;
  std::unique_ptr<IMapCameraLimits> limits_;
  std::shared_ptr<Fiber> fiber_ = Fiber::Create();
};

// --- fingers ---------------------------------------------------------------------------------------------

template <class T>
class Samples {
 public:
  static constexpr std::size_t MAX_VELOCITY_DELTAS = 10;
  void Add(T change, float dt) {
    // A step without time has no speed, and would divide by zero.
    if (dt <= 0) return;
    samples_.push_back(change / dt);
    // Keeps the ten latest, so the mean tells how fast the finger was at the end and not over the
    // whole gesture.
    if (samples_.size() > MAX_VELOCITY_DELTAS) samples_.pop_front();
  }
  void Clear() { samples_.clear(); }
  bool Any() const { return !samples_.empty(); }
  // Only to be called when Any() is true, as it divides by the count. Changes of 2 and 4 over 0.1
  // seconds each are kept as 20 and 40, and give 30.
  T Mean() const {
    T sum{};
    for (const T& one : samples_) sum = sum + one;
    return sum / float(samples_.size());
  }

 private:
  std::deque<T> samples_;
};

// Follows up to two fingers: one pans, two zoom and pan together. A single fiber carries the
// gesture, and each change in which fingers are down starts the fitting one from the present
// positions.
class MapCameraController final : public IMapCameraController {
 public:
  MapCameraController(ITouchArea& inputArea, IMapCamera& camera, std::unique_ptr<IMapCameraLimits> limits)
      : inputArea_(inputArea), camera_(camera), limits_(std::move(limits)) {
    SetEnabled(true);
  }
  ~MapCameraController() override { Destroy(); }
  bool Enabled() const override { return enabled_; }
  void SetEnabled(bool on) override {
    enabled_ = on;
    // Dropping the old tokens first keeps a second SetEnabled(true) from listening twice.
    down_ = {};
    up_ = {};
    if (!on) {
      Fiber::TerminateIfAble(fiber_);
      touchDown_ = {};  // a finger lifted meanwhile is not heard of
      return;
    }
    down_ = inputArea_.Down.add([this](const TouchData& touch) { SetTouched(touch.PointerId, true); });
    up_ = inputArea_.Up.add([this](const TouchData& touch) { SetTouched(touch.PointerId, false); });
  }
  bool IsPanning() const override { return mapCameraStatus_ == MapCameraStatus::Panning; }
  void Destroy() override { SetEnabled(false); }
  void SetPanningOption(MapCameraPanningOptions options) { panningOptions_ = options; }
  void ToggleZooming(bool on) { zoomingEnabled_ = on; }
  bool IsZoomingEnabled() const { return zoomingEnabled_; }
  void SetPosition(Vec3 position) {
    camera_.SetPosition(position);
    limits_->ConstrainToLimits(camera_);
  }
  void InputAreaOnScrolled(float delta) {
    const float old = camera_.OrthoSize();
    // Scrolling by 2 takes a size of 5 to 4.3.
    camera_.SetOrthoSize(old - delta * 0.35f);
    limits_->ConstrainToLimits(camera_);
    // Uses the change that is left after the limits, not the one asked for. At the smallest size
    // it is 0, and further scrolling in doesn't push the camera sideways.
    SetPosition(camera_.Position() + Towards(inputArea_.GetTouchPosition(0), old - camera_.OrthoSize()));
  }

 private:
  void SetTouched(std::int32_t pointer, bool down) {
    // One that came down while nobody listened is not heard of when it lifts, either.
    if (pointer > 1 || touchDown_[std::size_t(pointer)] == down) return;
    // TouchArea can report a third finger, which the test above leaves out, as there are only two
    // slots.
    touchDown_[std::size_t(pointer)] = down;
    if (touchDown_[0] && touchDown_[1])
      fiber_->Start(PinchZoom(At(0), At(1)));
    else if (touchDown_[0] || touchDown_[1])
      fiber_->Start(Panning(At(touchDown_[0] ? 0 : 1), touchDown_[0] ? 0 : 1));
    else
      Release();
  }
  void Release() {
    Fiber::TerminateIfAble(fiber_);
    SetStatus(MapCameraStatus::Stationary);
    // A tap that never got past the threshold has no samples, so it leaves a running glide as it
    // was.
    if (movedVelocities_.Any()) camera_.Velocity = movedVelocities_.Mean();
    if (zoomedVelocities_.Any()) camera_.ZoomVelocity = zoomedVelocities_.Mean();
    // Panning doesn't clear these, so the zoom speed survives the moment when one finger of a
    // pinch has lifted before the other. Once used they must go, or the next plain drag would end
    // in a zoom.
    zoomedVelocities_.Clear();
  }
  void SetStatus(MapCameraStatus status) {
    mapCameraStatus_ = status;
    MapTouched(status);
  }
  Vec2 At(std::int32_t pointer) const { return inputArea_.GetTouchPosition(pointer); }
  static float Distance(Vec2 a, Vec2 b) { return std::hypot(a.x - b.x, a.y - b.y); }
  float PixelWidth() const {  // in the world, and backwards: the map follows the finger
    return camera_.ScreenToWorldPoint({0, 0}).x - camera_.ScreenToWorldPoint({1, 0}).x;
  }
  // Keeps the point below a finger in its place while the size shrinks by so much.
  Vec3 Towards(Vec2 screenPoint, float shrunk) const {
    const Vec2 v = camera_.ScreenToViewportPoint(screenPoint);
    // Take a size shrinking from 5 to 4 at aspect 2: the half width goes from 10 to 8. For a
    // finger at the right edge, v.x = 1, this gives 0.5 * 2 * 2 * 1 = 2, and the edge stays where
    // it was. In the middle of the screen it gives 0.
    return {(v.x - 0.5f) * 2 * camera_.Aspect() * shrunk, (v.y - 0.5f) * 2 * shrunk, 0};
  }
  static float FrameTime() { return engine::environment().delta; }

  // Waits while the finger is within the threshold, the limit included: 6 across and 8 up is
  // exactly 10 and still waits. start is taken by value because the coroutine outlives the call.
  Step WaitForDragThreshold(Vec2 start, std::int32_t pointer, float threshold) {
    while (Distance(At(pointer), start) <= threshold) co_yield nullptr;
  }

  Step Panning(Vec2 start, std::int32_t pointer) {
    if (panningOptions_ == MapCameraPanningOptions::None) co_return;
    // Before the wait, so that a mere tap can't be released with the speed of an earlier drag.
    movedVelocities_.Clear();
    co_yield WaitForDragThreshold(start, pointer, threshold);
    SetStatus(MapCameraStatus::Panning);
    // Stops the glide, which would otherwise go on pushing against the finger.
    camera_.Velocity = {};
    // Read again after the wait. Measured from start, the map would jump by the threshold as soon
    // as the drag begins.
    const Vec2 touchOrigin = At(pointer);
    const Vec3 origin = camera_.Position();
    // The size is not changed by panning, so measuring once will do.
    const float k = PixelWidth();
    for (Vec3 previous = origin;;) {
      const Vec2 moved = At(pointer) - touchOrigin;
      // Each step starts from origin instead of adding to the last position, so rounding doesn't
      // pile up. A finger dragged beyond the edge has to come back the same way before the map
      // moves again.
      Vec3 target = origin;
      if (panningOptions_ != MapCameraPanningOptions::OnlyHorizontal) target.y += moved.y * k;
      if (panningOptions_ != MapCameraPanningOptions::OnlyVertical) target.x += moved.x * k;
      SetPosition(target);
      // Measured on the target before the limits, so it is the speed of the finger, even where the
      // camera is held at the edge.
      movedVelocities_.Add(target - previous, FrameTime());
      previous = target;
      co_yield nullptr;
    }
  }

  Step PinchZoom(Vec2 start0, Vec2 start1) {
    if (!zoomingEnabled_) co_return;
    movedVelocities_.Clear();
    zoomedVelocities_.Clear();
    while (Distance(At(0), start0) <= threshold && Distance(At(1), start1) <= threshold) co_yield nullptr;
    SetStatus(MapCameraStatus::Zooming);
    camera_.Velocity = {};
    camera_.ZoomVelocity = 0;
    // Taken anew once a finger has moved far enough, so that the zoom begins at the present size
    // without a jump.
    start0 = At(0);
    start1 = At(1);
    const Vec2 middle = (start0 + start1) / 2;
    const float startZoom = camera_.OrthoSize(), startDistance = Distance(start0, start1);
    const Vec3 startPosition = camera_.Position();
    Vec3 previous = startPosition, translation;
    for (;;) {
      const Vec2 p0 = At(0), p1 = At(1);
      const float old = camera_.OrthoSize();
      // Two fingers at one point give no ratio; the size then stays for this step.
      if (const float distance = Distance(p0, p1); distance > 0 && startDistance > 0) {
        // Fingers twice as far apart halve the size: from 200 to 400 pixels takes 5 to 2.5.
        // Reckoned from the start of the pinch, so closing them again brings the first size back,
        // within the limits.
        camera_.SetOrthoSize(startDistance / distance * startZoom);
        limits_->ConstrainToLimits(camera_);
      }
      // Must follow the limits, so that only the real change of size shifts the camera. The shifts
      // are summed, as each belongs to one step of the size.
      translation += Towards(middle, old - camera_.OrthoSize());
      // PixelWidth is asked for in every step here, because a pixel covers less of the world as
      // the size shrinks.
      const Vec2 moved = ((p0 + p1) / 2 - middle) * PixelWidth();
      const Vec3 target = startPosition + translation + Vec3{moved, 0};
      // Replaces the position that the limits may have changed above: target is built from
      // startPosition and doesn't carry that correction along.
      SetPosition(target);
      // The size after the limits, unlike the target below: pinching on at the smallest or largest
      // size adds zeros and leaves less speed for the release.
      zoomedVelocities_.Add(camera_.OrthoSize() - old, FrameTime());
      movedVelocities_.Add(target - previous, FrameTime());
      previous = target;
      co_yield nullptr;
    }
  }

  // In screen pixels, the same for panning and pinching.
  static constexpr float threshold = 10;
  ITouchArea& inputArea_;
  IMapCamera& camera_;
  std::unique_ptr<IMapCameraLimits> limits_;
  std::shared_ptr<Fiber> fiber_ = Fiber::Create();
  Samples<Vec3> movedVelocities_;
  Samples<float> zoomedVelocities_;
  std::array<bool, 2> touchDown_{};
  bool enabled_ = false, zoomingEnabled_ = true;
  MapCameraStatus mapCameraStatus_ = MapCameraStatus::Stationary;
  MapCameraPanningOptions panningOptions_ = MapCameraPanningOptions::All;
  engine::ScopedToken down_, up_;
};

// --- making them -----------------------------------------------------------------------------------------

const MapCameraBoundsAnimationSettings& animationSettings() {
  return *AssetModels::Get<MapCameraBoundsAnimationSettings>("Map/MapCameraBoundsAnimationSettings");
}

// Owns the single camera of the map and makes the controllers for it, each with limits of its own.
class MapCameraFactory final : public IMapCameraFactory {
 public:
  explicit MapCameraFactory(IMapCameraLimitsFactory& limits) : limits_(limits) {}
  IMapCamera* Create() override {
    if (camera_) throw engine::Error("Camera already created, only one instance allowed at the same time.");
    camera_ = AssetModels::Create<MapCamera>("Map/MapCamera");
    // The starting values are set as they are; the limits take hold once a controller works on the
    // camera.
    camera_->SetPosition(animationSettings().InitialPosition);
    camera_->SetOrthoSize(animationSettings().InitialOrtho);
    return camera_.get();
  }
  // Inertial and touch controllers keep a reference to the camera, so they have to be destroyed
  // before this is called.
  void Destroy() override {
    if (!camera_) throw engine::Error("No camera created yet.");
    engine::destroy(camera_->object());
  }
  IMapCamera* TryGetCurrentCamera() const override { return camera_ ? camera_.get() : nullptr; }
  std::unique_ptr<IMapCameraInertialController> CreateInertialController(IMapCamera* camera) override {
    return std::make_unique<MapCameraInertialController>(*camera, limits_.CreateLimits());
  }
  std::unique_ptr<IMapCameraController> CreateController(ITouchArea* touchArea, IMapCamera* camera) override {
    return std::make_unique<MapCameraController>(*touchArea, *camera, limits_.CreateLimits());
  }

 private:
  IMapCameraLimitsFactory& limits_;
  Ref<MapCamera> camera_;
};

class MapCameraBoundsAnimator final : public IMapCameraBoundsAnimator {
 public:
  MapCameraBoundsAnimator(IMapCamera& camera, std::unique_ptr<IMapCameraLimits> limits)
      : camera_(camera), limits_(std::move(limits)) {}
  // The steps hold this, so the animator has to stay alive until they have finished.
  Step AnimateToBounds(Map::Bounds box, float duration) override {
    const MapCameraBoundsAnimationSettings& settings = animationSettings();
    const Vec3 start = camera_.Position(), end{box.center().x, box.center().y, start.z};
    // The width of the box is used directly as the orthographic size to reach.
    const float startSize = camera_.OrthoSize(), endSize = box.size().x;
    std::vector<Step> both;
    both.push_back(FiberAnimation::Animate(duration, settings.ZoomCurve, [this, startSize, endSize](float z) {
      // Reckoned from the fixed start and end, so a value cut by the limits in one step doesn't
      // bend the rest of the way.
      camera_.SetOrthoSize(startSize + (endSize - startSize) * z);
      limits_->ConstrainToLimits(camera_);
    }));
    both.push_back(FiberAnimation::Animate(duration, settings.MovementCurve, [this, start, end](float m) {
      camera_.SetPosition(start + (end - start) * m);
      // Both animations apply the limits, since each changes something they depend on and either
      // may run last in a step.
      limits_->ConstrainToLimits(camera_);
    }));
    co_yield FiberHelper::RunParallel(std::move(both));
  }

 private:
  IMapCamera& camera_;
  std::unique_ptr<IMapCameraLimits> limits_;
};
class MapCameraBoundsAnimatorFactory final : public IMapCameraBoundsAnimatorFactory {
 public:
  explicit MapCameraBoundsAnimatorFactory(IMapCameraLimitsFactory& limits) : limits_(limits) {}
  std::shared_ptr<IMapCameraBoundsAnimator> Create(IMapCamera* camera) override {
    return std::make_shared<MapCameraBoundsAnimator>(*camera, limits_.CreateLimits());
  }

 private:
  IMapCameraLimitsFactory& limits_;
};

}  // namespace

struct MapCameraSystem {
  // Declared first and so destroyed last, as both factories below refer to it. Sharing one means
  // that they see the same MapBounds.
  std::unique_ptr<IMapCameraLimitsFactory> limitsFactory;
  std::unique_ptr<IMapCameraFactory> mapCameraFactory;
  std::unique_ptr<IMapCameraBoundsAnimatorFactory> mapCameraBoundsAnimatorFactory;
  static MapCameraSystem Build() {
    auto limits = std::make_unique<MapBoundsLimitsFactory>();
    auto cameras = std::make_unique<MapCameraFactory>(*limits);
    auto animators = std::make_unique<MapCameraBoundsAnimatorFactory>(*limits);
    return {std::move(limits), std::move(cameras), std::move(animators)};
  }
};
BUILDER(MapCameraSystem)

// --- the touch area --------------------------------------------------------------------------------------

void TouchArea::frame() {
  // Down and Up are found by comparing with this copy, as touches_ is rewritten below.
  const std::array<InputTouch, 3> before = touches_;
  // Whatever is not reported again in this frame counts as lifted, so a touch that vanishes
  // without an Ended still gets its Up.
  for (InputTouch& touch : touches_) touch.isDown = false;
  for (const engine::input::Touch& touch : engine::input::touches()) {
    if (touch.id >= 3 || touch.phase == engine::input::Touch::Phase::Ended) continue;
    if (std::isnan(touch.position.x) || std::isnan(touch.position.y)) continue;
    // Stays when the finger lifts, so Up carries the last known position.
    touches_[std::size_t(touch.id)].touchPosition = touch.position;
    touches_[std::size_t(touch.id)].isDown = true;
  }
  for (std::size_t i = 0; i < touches_.size(); ++i)
    if (touches_[i].isDown && !before[i].isDown &&
        engine::pointer::hit(touches_[i].touchPosition) == object()) {
      // Only a touch that begins on this object is reported; one that slides in from elsewhere was
      // down before and is passed over. The mark makes sure that Up goes out just for touches
      // whose Down did.
      touches_[i].wasDownSent = true;
      Down({touches_[i].touchPosition, std::int32_t(i)});
    }
  // After the loop for Down: when one finger lands as the other lifts, the controller sees two for
  // a moment and then the one that is left.
  for (std::size_t i = 0; i < touches_.size(); ++i)
    if (!touches_[i].isDown && before[i].isDown && touches_[i].wasDownSent) {
      touches_[i].wasDownSent = false;
      Up({touches_[i].touchPosition, std::int32_t(i)});
    }
}

}  // namespace Dunmere::Map
