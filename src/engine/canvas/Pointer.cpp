#include "engine/canvas/Pointer.h"

#include <algorithm>

#include "engine/scene/Scene.h"

namespace engine {

TYPE(PointerRaycaster)
TYPE(EventDispatcher)
TYPE(Button)

namespace pointer {

bool takesEvents(const Component* component) { return component && component->activeAndEnabled(); }

std::vector<Object*> hits(Vec2 screen) {
  struct Hit {
    Object* object;
    int camera, order;
    float depth;
    std::uint32_t sceneOrder;
  };
  std::vector<const Camera*> cameras = Drawing::order();
  std::vector<Hit> found;
  for (Object* top : Scene::current().roots())
    for (PointerRaycaster* raycaster : top->getAllBelow<PointerRaycaster>()) {
      if (!raycaster->enabled()) continue;
      auto* canvas = raycaster->object()->getAbove<Canvas>();
      const Canvas* root = canvas ? canvas->root() : nullptr;
      const Camera* camera = root && root->camera() ? root->camera() : Camera::main();
      auto place = std::find(cameras.begin(), cameras.end(), camera);
      if (!root || place == cameras.end()) continue;
      for (Graphic* g : raycaster->object()->getAllBelow<Graphic>()) {
        // A nested canvas takes part only through a raycaster of its own.
        if (!g->enabled() || !g->takesHits || g->canvas() != canvas) continue;
        float depth = g->place()->worldPosition().z - camera->place()->worldPosition().z;
        if (!g->contains(camera->screenToWorld({screen.x, screen.y, depth}).xy())) continue;
        const auto& groups = g->groups();
        if (std::any_of(groups.begin(), groups.end(), [](auto* group) { return !group->blocksHits; })) continue;
        const Canvas* ordered = canvas->ownOrder ? canvas : root;
        found.push_back({g->object(), static_cast<int>(place - cameras.begin()), ordered->order, depth, g->place()->sceneOrder()});
      }
    }
  std::stable_sort(found.begin(), found.end(), [](const Hit& a, const Hit& b) {
    if (a.camera != b.camera) return a.camera > b.camera;
    if (a.order != b.order) return a.order > b.order;
    if (std::abs(a.depth - b.depth) > 1.0f / 4096) return a.depth < b.depth;
    return a.sceneOrder > b.sceneOrder;
  });
  std::vector<Object*> objects;
  for (const Hit& h : found) objects.push_back(h.object);
  return objects;
}

void enter(PointerEvent& event, Object* object) {
  Object* before = event.entered ? &*event.entered : nullptr;
  if (before == object) return;
  auto isAbove = [](Object* above, Object* below) { return below && below->place()->isBelow(above->place()); };
  for (Place* p = before ? before->place() : nullptr; p && !isAbove(p->object(), object); p = p->parent())
    send(p->object(), &IPointerExit::pointerExit, event);
  event.entered = object;
  for (Place* p = object ? object->place() : nullptr; p && !isAbove(p->object(), before); p = p->parent())
    send(p->object(), &IPointerEnter::pointerEnter, event);
}

}  // namespace pointer

namespace {
Ref<EventDispatcher>& currentDispatcher() {
  static Ref<EventDispatcher> current;
  return current;
}
}  // namespace

EventDispatcher* EventDispatcher::current() { return currentDispatcher() ? &*currentDispatcher() : nullptr; }
void EventDispatcher::created() { currentDispatcher() = this; }

void EventDispatcher::select(Object* object) {
  Object* before = selected();
  if (before == object) return;
  selected_ = object;
  auto tell = [](Object* to, bool on) {
    if (to)
      for (ISelect* s : to->getAll<ISelect>()) s->selected(on);
  };
  tell(before, false);
  tell(object, true);
}

void EventDispatcher::frame() {
  InputModule* wanted = nullptr;
  for (InputModule* m : object()->getAll<InputModule>()) {
    if (!m->enabled()) continue;
    m->updateModule();
    if (!wanted && m->isModuleSupported() && m->shouldActivateModule()) wanted = m;
  }
  InputModule* active = active_ ? &*active_ : nullptr;
  if (wanted && wanted != active) {
    if (active) active->deactivateModule();
    active_ = active = wanted;
    active->activateModule();
  }
  if (active) active->process();
}

// --- buttons --------------------------------------------------------------------------------------------

void Button::show(bool pressed) {
  if (!graphic || !pressedSprite || shown_ == pressed) return;
  shown_ = pressed;
  if (pressed) normal_ = graphic->sprite();
  graphic->setSprite(pressed ? pressedSprite : normal_);
}

// A listener may destroy the view, this button included.
void Button::click() {
  if (!interactable || !activeAndEnabled()) return;
  auto* from = graphic ? &*graphic : object()->get<Graphic>();
  if (from)
    for (CanvasGroup* g : from->groups())
      if (!g->interactable) return;
  std::vector<Binding> calls = press;
  clicked();
  for (const Binding& b : calls) b.call();
}
void Button::pointerClick(PointerEvent& e) {
  if (e.button == 0) click();
}
void Button::submitted(bool& used) { used = true, click(); }

}  // namespace engine
