#include "engine/canvas/Canvas.h"

#include <algorithm>

#include "engine/core/App.h"

namespace engine {

TYPE(Canvas)
TYPE(CanvasScaler)
TYPE(CanvasGroup)
TYPE(RectMask)

namespace {
std::vector<Canvas*>& canvases() {
  static std::vector<Canvas*> all;
  return all;
}
void refreshCanvases() {
  for (Canvas* c : std::vector(canvases())) c->refresh();
}
FRAME_PART(Sample, 100, refreshCanvases)
void layCanvasesOut() { refreshCanvases(); }
FRAME_PART(Layout, 0, layCanvasesOut)
}  // namespace

void Canvas::enabledChanged(bool on) {
  ++Place::treeChanges;
  std::erase(canvases(), this);
  RectPlace* rect = object()->rect();
  if (on) canvases().push_back(this);
  if (rect) rect->setDriver(on && mode_ == Mode::Camera && root() == this ? this : nullptr);
}

const Canvas* Canvas::root() const {
  const Canvas* top = this;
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
  Seen now{camera_->pixelSize(), camera_->place()->worldPosition(), camera_->size, planeDistance_};
  if (now == seen_) return;
  seen_ = now;
  object()->rect()->markForDrivers();
}

float Canvas::scaleFactor() const {
  const Canvas* top = root();
  if (!top->camera_) return 1;
  auto* scaler = top->object()->get<CanvasScaler>();
  return scaler && scaler->enabled() ? top->camera_->pixelSize().y / CanvasScaler::referenceHeight : 1;
}

void Canvas::drive() {
  if (!camera_) return;
  RectPlace* rect = object()->rect();
  Vec2 pixels = camera_->pixelSize();
  auto* scaler = object()->get<CanvasScaler>();
  constexpr float height = CanvasScaler::referenceHeight;
  Vec2 units = scaler && scaler->enabled() ? Vec2{pixels.x * height / std::max(pixels.y, 1.0f), height} : pixels;
  rect->setAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  rect->setPivot({0.5f, 0.5f});
  rect->setSizeDelta(units);
  rect->setScale(2 * camera_->size / std::max(units.y, 0.0001f));
  rect->setWorldRotation(camera_->place()->worldRotation());
  rect->setWorldPosition(camera_->place()->worldPosition() + camera_->place()->forward() * planeDistance_);
}

void CanvasScaler::enabledChanged(bool) {
  if (RectPlace* rect = object()->rect()) rect->markForDrivers();
}

Rect RectMask::worldRect() const {
  auto* rect = dynamic_cast<RectPlace*>(place());
  if (!rect) return {};
  Rect r = rect->rect();
  Vec3 low = rect->pointToWorld({r.x + padding.x, r.y + padding.y}), high = rect->pointToWorld({r.max().x - padding.z, r.max().y - padding.w});
  return {std::min(low.x, high.x), std::min(low.y, high.y), std::abs(high.x - low.x), std::abs(high.y - low.y)};
}

}  // namespace engine
