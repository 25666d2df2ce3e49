/*
 * Keeps the list of enabled cameras, decides which objects each one sees, and converts points
 * between world, view and pixels. Conversions meet in viewport coordinates, with z as distance
 * along the view; screen versions only scale by the pixel size. Matrices are built anew on each
 * call, while depthOf keeps position and direction until the place's version changes.
 */
#include "engine/render/Camera.h"

#include "engine/core/App.h"

namespace engine {

TYPE(Camera)

namespace {
std::vector<Camera*>& cameras() {
  // Never destroyed, so cameras that go away late in the shutdown still find it.
  static auto* all = new std::vector<Camera*>;
  return *all;
}
}  // namespace

const std::vector<Camera*>& Camera::all() {
  return cameras();
}
Camera* Camera::main() {
  for (Camera* c : cameras())
    if (!c->isOverlay && !c->target) return c;
  return nullptr;
}

void Camera::fields(Fields& f) {
  f("orthographic", orthographic), f("size", size), f("fieldOfView", fieldOfView), f("near", near),
      f("far", far), f("depth", depth);
  f("layerMask", layerMask), f("clear", clear), f("clearColor", clearColor), f("isOverlay", isOverlay),
      f("rendersShadows", rendersShadows);
}

void Camera::enabledChanged(bool on) {
  // Removing first prevents a second entry. A camera enabled again goes to the end, which can
  // change which one main returns.
  std::erase(cameras(), this);
  if (on) cameras().push_back(this);
}

// --- what it sees ---------------------------------------------------------------------------------------

Vec2 Camera::pixelSize() const {
  if (target) return {static_cast<float>(target->width()), static_cast<float>(target->height())};
  return {static_cast<float>(App::current().width()), static_cast<float>(App::current().height())};
}
float Camera::aspect() const {
  // A set aspect wins over the target's or window's; without any height it is 1.
  if (aspect_ > 0) return aspect_;
  Vec2 p = pixelSize();
  return p.y > 0 ? p.x / p.y : 1;
}

// The place's scale is left out, as it must not stretch the picture. The flip of z turns the view
// along +z into the one along -z that the projection takes.
Mat4 Camera::worldToCamera() const {
  Mat4 view = Mat4::place(place()->worldPosition(), place()->worldRotation(), {1, 1, 1}).inverse();
  return Mat4::place({}, {}, {1, 1, -1}) * view;
}
Mat4 Camera::projection() const {
  if (!orthographic) return Mat4::perspective(fieldOfView, aspect(), near, far);
  float w = size * aspect();
  return Mat4::orthographic(-w, w, -size, size, near, far);
}

float Camera::depthOf(Vec3 world) const {
  if (std::uint32_t now = place()->version(); now != seenVersion_) {
    seenVersion_ = now;
    position_ = place()->worldPosition();
    forward_ = place()->forward();
  }
  return dot(world - position_, forward_);
}

// Neighbouring views stand one behind the other; each camera keeps to its own.
bool Camera::sees(const Object& object) const {
  std::uint32_t layers = passLayers_ ? passLayers_ : layerMask;
  // While a mask is drawn its layers replace the camera's own.
  if (!(layers >> object.layer() & 1) || object.dying()) return false;
  if (!orthographic) return true;
  float z = depthOf(object.place()->worldPosition());
  // Generous bounds, as only the object's origin is tested: near 0.3 and far 1000 let through
  // -499.7 to 1500. What hangs below the camera's own place always passes this test.
  return (z >= near - far / 2 && z <= far * 1.5f) || object.place()->isBelow(place());
}

// --- conversions ----------------------------------------------------------------------------------------

Vec3 Camera::worldToViewport(Vec3 world) const {
  Vec3 seen = worldToCamera().point(world), p = projection().projected(seen);
  return {(p.x + 1) / 2, (p.y + 1) / 2, -seen.z};
}
Vec3 Camera::viewportToWorld(Vec3 v) const {
  // Half the height in view at that distance: 60 degrees at z 10 give about 5.77. An orthographic
  // view has the same height everywhere.
  float half = orthographic ? size : v.z * std::tan(radians(fieldOfView) / 2);
  Vec3 seen{(v.x * 2 - 1) * half * aspect(), (v.y * 2 - 1) * half, v.z};
  return place()->worldPosition() + place()->worldRotation() * seen;
}
Vec3 Camera::worldToScreen(Vec3 world) const {
  Vec3 v = worldToViewport(world);
  Vec2 p = pixelSize();
  return {v.x * p.x, v.y * p.y, v.z};
}
Vec3 Camera::screenToWorld(Vec3 s) const {
  Vec2 p = pixelSize();
  return viewportToWorld({s.x / p.x, s.y / p.y, s.z});
}
Ray Camera::viewportRay(Vec2 v) const {
  // Two points one unit of depth apart give the direction for both projections: parallel rays when
  // orthographic, spreading ones in perspective.
  Vec3 from = viewportToWorld({v.x, v.y, near}), to = viewportToWorld({v.x, v.y, near + 1});
  return {from, normalized(to - from)};
}
Ray Camera::screenRay(Vec2 s) const {
  Vec2 p = pixelSize();
  return viewportRay({s.x / p.x, s.y / p.y});
}

// The overlay stack, isOverlay and rendersShadows stay the camera's own.
void Camera::copyFrom(const Camera& o) {
  orthographic = o.orthographic;
  size = o.size;
  fieldOfView = o.fieldOfView;
  near = o.near;
  far = o.far;
  depth = o.depth;
  layerMask = o.layerMask;
  clear = o.clear;
  clearColor = o.clearColor;
  target = o.target;
  aspect_ = o.aspect_;
  place()->setWorldPosition(o.place()->worldPosition());
  place()->setWorldRotation(o.place()->worldRotation());
}

}  // namespace engine
