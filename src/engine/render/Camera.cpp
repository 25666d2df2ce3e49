#include "engine/render/Camera.h"

#include <algorithm>

#include "engine/core/App.h"

namespace engine {

TYPE(Camera)

namespace {
std::vector<Camera*>& cameras() {
  static std::vector<Camera*> all;
  return all;
}
std::vector<Drawable*>& drawables() {
  static std::vector<Drawable*>* all = new std::vector<Drawable*>;
  return *all;
}
}  // namespace

const std::vector<Camera*>& Camera::all() { return cameras(); }
Camera* Camera::main() {
  for (Camera* c : cameras())
    if (!c->isOverlay && !c->target) return c;
  return nullptr;
}

void Camera::fields(Fields& f) {
  f("orthographic", orthographic), f("size", size), f("fieldOfView", fieldOfView), f("near", near), f("far", far), f("depth", depth);
  f("layerMask", layerMask), f("clear", clear), f("clearColor", clearColor), f("isOverlay", isOverlay);
}

void Camera::enabledChanged(bool on) {
  std::erase(cameras(), this);
  if (on) cameras().push_back(this);
}

Vec2 Camera::pixelSize() const {
  if (target) return {static_cast<float>(target->width()), static_cast<float>(target->height())};
  return {static_cast<float>(App::current().width()), static_cast<float>(App::current().height())};
}
float Camera::aspect() const {
  if (aspect_ > 0) return aspect_;
  Vec2 p = pixelSize();
  return p.y > 0 ? p.x / p.y : 1;
}

Mat4 Camera::worldToCamera() const { return Mat4::place(place()->worldPosition(), place()->worldRotation(), {1, 1, 1}).inverse(); }
Mat4 Camera::projection() const {
  if (!orthographic) return Mat4::perspective(fieldOfView, aspect(), near, far);
  float w = size * aspect();
  return Mat4::orthographic(-w, w, -size, size, near, far);
}

Vec3 Camera::worldToViewport(Vec3 world) const {
  Vec3 seen = worldToCamera().point(world);
  Vec3 p = projection().projected(seen);
  return {(p.x + 1) / 2, (p.y + 1) / 2, seen.z};
}
Vec3 Camera::viewportToWorld(Vec3 v) const {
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
  Vec3 from = viewportToWorld({v.x, v.y, near}), to = viewportToWorld({v.x, v.y, near + 1});
  return {from, normalized(to - from)};
}
Ray Camera::screenRay(Vec2 s) const {
  Vec2 p = pixelSize();
  return viewportRay({s.x / p.x, s.y / p.y});
}

void Camera::copyFrom(const Camera& o) {
  orthographic = o.orthographic, size = o.size, fieldOfView = o.fieldOfView, near = o.near, far = o.far, depth = o.depth;
  layerMask = o.layerMask, clear = o.clear, clearColor = o.clearColor, target = o.target, aspect_ = o.aspect_;
  place()->setWorldPosition(o.place()->worldPosition());
  place()->setWorldRotation(o.place()->worldRotation());
}

// Neighbouring views stand one behind the other; each camera keeps to its own.
bool Camera::sees(const Object& object) const {
  if (!(layerMask >> object.layer() & 1)) return false;
  if (!orthographic || object.place()->isBelow(place())) return true;
  float z = object.place()->worldPosition().z - place()->worldPosition().z;
  return z >= near - far / 2 && z <= far * 1.5f;
}

void Drawable::setDrawn(bool drawn) {
  auto& all = drawables();
  if (drawn == (index_ >= 0)) return;
  if (drawn) {
    index_ = static_cast<int>(all.size());
    all.push_back(this);
  } else {
    all[static_cast<std::size_t>(index_)] = all.back();
    all.back()->index_ = index_;
    all.pop_back();
    index_ = -1;
  }
}

void Drawing::gather(const Camera& camera, DrawList& list) {
  list.clear();
  for (Drawable* d : drawables()) d->draw(list, camera);
  list.sort();
}

std::vector<const Camera*> Drawing::order() {
  std::vector<const Camera*> bases, sequence;
  for (const Camera* c : cameras())
    if (c->target) sequence.push_back(c);
    else if (!c->isOverlay) bases.push_back(c);
  std::stable_sort(bases.begin(), bases.end(), [](auto* a, auto* b) { return a->depth < b->depth; });
  for (const Camera* base : bases) {
    sequence.push_back(base);
    for (const Camera::Overlay& o : base->stack)
      if (o.camera && o.camera->activeAndEnabled()) sequence.push_back(&*o.camera);
  }
  return sequence;
}

}  // namespace engine
