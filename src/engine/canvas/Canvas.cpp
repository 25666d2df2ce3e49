/*
 * Fits each camera canvas to the view of its camera, and tells graphics when groups or masks
 * change. Enabled canvases stand in one list, which is gone through in two parts of the frame.
 * `refresh` compares what the camera shows with what was seen last and, on a difference, marks the
 * rectangle; `drive` then writes its size, scale and position. Switching a canvas or group on or
 * off raises `Place::treeChanges`, by which graphics know that their lookups are stale.
 */
#include "engine/canvas/Canvas.h"

#include <algorithm>

#include "engine/core/App.h"
#include "engine/scene/Scene.h"

namespace engine {

void Canvas::fields(Fields& f) {
  f("mode", mode_), f("order", order), f("ownOrder", ownOrder);
  f("planeDistance", planeDistance_), f("camera", camera_);
}
void CanvasGroup::fields(Fields& f) {
  f("alpha", alpha_), f("blocksHits", blocksHits), f("interactable", interactable_);
}
void RectMask::fields(Fields& f) {
  f("padding", padding);
}

TYPE(Canvas)
TYPE(CanvasScaler)
TYPE(CanvasGroup)
TYPE(RectMask)

namespace {
std::vector<Canvas*>& canvases() {
  static auto* all = new std::vector<Canvas*>;
  return *all;
}
void refreshCanvases() {
  for (Canvas* c : canvases()) c->refresh();
}
FRAME_PART(Sample, 100, refreshCanvases)
void layCanvasesOut() {
  refreshCanvases();
}
FRAME_PART(Layout, 0, layCanvasesOut)
}  // namespace

void Canvas::enabledChanged(bool on) {
  ++Place::treeChanges;
  // Taken out first, so that a second call with `on` does not list the canvas twice; `setMode`
  // relies on this.
  std::erase(canvases(), this);
  if (on) canvases().push_back(this);
  // A canvas in the world has no driver and keeps the rectangle it was given.
  if (RectPlace* rect = object()->rect()) rect->setDriver(on && mode_ == Mode::Camera ? this : nullptr);
}

const Canvas* Canvas::root() const {
  const Canvas* top = this;
  // Goes on to the very top, so the last enabled canvas found wins; disabled ones are passed over.
  for (const Place* p = place()->parent(); p; p = p->parent())
    if (auto* c = p->object()->get<Canvas>(); c && c->enabled()) top = c;
  return top;
}

void Canvas::setMode(Mode mode) {
  mode_ = mode;
  if (activeAndEnabled()) enabledChanged(true);
}
void Canvas::setCamera(Camera* camera) {
  camera_ = camera;
  refresh();
}
void Canvas::setPlaneDistance(float distance) {
  planeDistance_ = distance;
  refresh();
}

void Canvas::refresh() {
  if (mode_ != Mode::Camera || !camera_ || !object()->rect()) return;
  Seen now{camera_->pixelSize(), camera_->place()->worldPosition(), heightInView(), planeDistance_};
  // Unchanged values stop here, which spares a new layout in every frame.
  if (now == seen_) return;
  seen_ = now;
  object()->rect()->markForDrivers();
}

float Canvas::heightInView() const {
  // With perspective the height grows with the distance: at 100 and a field of view of 60 degrees
  // it is 2 * 100 * tan(30°), about 115.5.
  return camera_->orthographic ? 2 * camera_->size
                               : 2 * planeDistance_ * std::tan(radians(camera_->fieldOfView) / 2);
}

void Canvas::drive() {
  // A nested canvas is left alone, as its root already covers the view.
  if (!camera_ || root() != this) return;
  RectPlace* rect = object()->rect();
  Vec2 pixels = camera_->pixelSize();
  auto* scaler = object()->get<CanvasScaler>();
  constexpr float height = CanvasScaler::referenceHeight;
  Vec2 units =
      scaler && scaler->enabled() ? Vec2{pixels.x * height / std::max(pixels.y, 1.0f), height} : pixels;
  rect->setAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  rect->setPivot({0.5f, 0.5f});
  rect->setSizeDelta(units);
  // Makes the height in units fill the view: an orthographic size of 5 shows 10 world units, so
  // 1920 units get a scale of about 0.0052.
  rect->setScale(heightInView() / std::max(units.y, 0.0001f));
  rect->setWorldRotation(camera_->place()->worldRotation());
  rect->setWorldPosition(camera_->place()->worldPosition() + camera_->place()->forward() * planeDistance_);
}

void CanvasScaler::enabledChanged(bool) {
  if (RectPlace* rect = object()->rect()) rect->markForDrivers();
}

// --- groups and masks -----------------------------------------------------------------------------------

void CanvasGroup::enabledChanged(bool) {
  ++Place::treeChanges;
  tellBelow();
}
void CanvasGroup::setAlpha(float alpha) {
  if (alpha_ == alpha) return;
  alpha_ = alpha;
  tellBelow();
}
void CanvasGroup::setInteractable(bool interactable) {
  if (interactable_ == interactable) return;
  interactable_ = interactable;
  tellBelow();
}
void CanvasGroup::tellBelow() {
  Scene::current().tellGroupChanged(object());
}

Rect RectMask::worldRect() const {
  if (!place()->isRect()) return {};
  Rect r = static_cast<RectPlace*>(place())->rect();
  Vec3 a = place()->pointToWorld({r.x + padding.x, r.y + padding.y}),
       b = place()->pointToWorld({r.max().x - padding.z, r.max().y - padding.w});
  // Paddings that meet leave nothing, a mirrored mask the same as any other.
  Vec3 scale = place()->worldScale();
  // The sign of the scale undoes mirroring before the clamp: from 0 to -100 at scale -1 gives 100.
  // Paddings of 60 and 60 on a width of 100 give 40 - 60 = -20, which becomes 0.
  float width = (b.x - a.x) * (scale.x < 0 ? -1 : 1), height = (b.y - a.y) * (scale.y < 0 ? -1 : 1);
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(0.0f, width), std::max(0.0f, height)};
}

}  // namespace engine
