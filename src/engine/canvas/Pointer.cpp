/*
 * Finds what lies under a pointer and turns its movement into enter, exit and drag events, and
 * keeps track of the selected object. The dispatcher picks one input module a frame and runs it;
 * pointer modules keep a record for each finger or button, refresh it with a new position and hit,
 * and pass it on to the move and drag steps. Hit testing uses the list of enabled raycasters to
 * decide which canvases take part. Records carry state between frames, so they have to be
 * forgotten or cleared when a pointer ends.
 */
#include "engine/canvas/Pointer.h"

#include <algorithm>

namespace engine {

TYPE(PointerRaycaster)
TYPE(EventDispatcher)

MoveEvent::MoveEvent(Vec2 axes, float deadZone) : direction(axes) {
  // Inside the dead zone side stays None, though direction still holds the raw axes.
  if (length(axes) < deadZone) return;
  if (std::abs(axes.x) > std::abs(axes.y))
    side = axes.x > 0 ? Side::Right : Side::Left;
  else
    side = axes.y > 0 ? Side::Up : Side::Down;
}

// --- what is under the pointer --------------------------------------------------------------------------

namespace {
std::vector<PointerRaycaster*>& raycasters() {
  // Never freed, so components that are disabled during program exit still find a valid list.
  static auto* all = new std::vector<PointerRaycaster*>;
  return *all;
}
}  // namespace

void PointerRaycaster::enabledChanged(bool on) {
  // Removing first keeps a raycaster from being listed twice if it is enabled again.
  std::erase(raycasters(), this);
  if (on) raycasters().push_back(this);
}

namespace pointer {

std::vector<Object*> hits(Vec2 screen) {
  struct Reach {
    const Canvas* canvas;
    const Camera* camera;
    std::ptrdiff_t cameraPlace;
  };
  struct Hit {
    Object* object;
    std::ptrdiff_t camera;
    std::int32_t order;
    float depth;
    std::uint32_t sceneOrder;
  };
  std::vector<const Camera*> cameras = Drawing::order();
  std::vector<Reach> reaches;
  for (PointerRaycaster* r : raycasters()) {
    auto* canvas = r->dying() ? nullptr : r->object()->getAbove<Canvas>();
    if (!canvas || !canvas->activeAndEnabled()) continue;
    // A canvas without a camera on its root falls back to the main one; if that camera is not in
    // the drawing order, the canvas takes no hits.
    const Camera* camera = canvas->root()->camera() ? canvas->root()->camera() : Camera::main();
    auto place = std::find(cameras.begin(), cameras.end(), camera);
    if (place != cameras.end()) reaches.push_back({canvas, camera, place - cameras.begin()});
  }
  std::vector<Hit> found;
  for (Graphic* g : Graphic::all()) {
    if (!g->takesHits || g->dying()) continue;
    auto reach =
        std::find_if(reaches.begin(), reaches.end(), [&](const Reach& r) { return r.canvas == g->canvas(); });
    if (reach == reaches.end()) continue;
    // The screen point is projected at the graphic's own depth, so graphics at different distances
    // are tested correctly under a perspective camera.
    float depth = reach->camera->depthOf(g->place()->worldPosition());
    if (!g->contains(reach->camera->screenToWorld({screen.x, screen.y, depth}).xy())) continue;
    const auto& groups = g->groups();
    // One group that does not block hits is enough to let the pointer through.
    if (std::any_of(groups.begin(), groups.end(), [](auto* group) { return !group->blocksHits; })) continue;
    found.push_back(
        {g->object(), reach->cameraPlace, reach->canvas->drawOrder(), depth, g->place()->sceneOrder()});
  }
  std::stable_sort(found.begin(), found.end(), [](const Hit& a, const Hit& b) {
    // Later cameras and higher draw orders come first, as they are drawn over the rest.
    if (a.camera != b.camera) return a.camera > b.camera;
    if (a.order != b.order) return a.order > b.order;
    // Depths are compared in steps of 1/4096, so rounding noise does not decide between graphics
    // in one plane: 10.00001 and 10.00002 both become 40960, and scene order settles it.
    if (std::lround(a.depth * 4096) != std::lround(b.depth * 4096)) return a.depth < b.depth;
    return a.sceneOrder > b.sceneOrder;
  });
  std::vector<Object*> objects;
  for (const Hit& h : found) objects.push_back(h.object);
  return objects;
}

Object* hit(Vec2 screen) {
  std::vector<Object*> all = hits(screen);
  return all.empty() ? nullptr : all[0];
}

void enter(PointerEvent& event, Object* object) {
  // A null target that matches is not enough to stop here: inside may still hold objects that are
  // owed an exit.
  if (event.entered.get() == object && (object || event.inside.empty())) return;
  std::vector<Ref<Object>> left = std::move(event.inside), reached;
  for (Place* p = object ? object->place() : nullptr; p; p = p->parent()) reached.emplace_back(p->object());
  event.inside = reached;
  // Both lines end at the root, so shared ancestors are dropped from the back. Going from button,
  // panel, root to label, panel, root tells just the button and the label.
  while (!left.empty() && !reached.empty() && left.back().get() == reached.back().get()) {
    left.pop_back();
    reached.pop_back();
  }
  for (const Ref<Object>& o : left) send(o.get(), &IPointerExit::pointerExit, event);
  // Set between the two loops: exit handlers still see the old object, enter handlers the new one.
  event.entered = object;
  for (const Ref<Object>& o : reached) send(o.get(), &IPointerEnter::pointerEnter, event);
}

}  // namespace pointer

// --- records --------------------------------------------------------------------------------------------

PointerEvent& PointerInputModule::record(std::int32_t id, Vec2 position, Object* hit) {
  auto [at, made] = records_.try_emplace(id);
  PointerEvent& e = at->second;
  if (made) {
    e.id = id;
    // A new record starts where the pointer is, which makes its first delta zero.
    e.position = position;
  }
  e.used = false;
  e.delta = position - e.position;
  e.position = position;
  e.hit = hit;
  return e;
}

PointerInputModule::State PointerInputModule::touchState(const input::Touch& touch) {
  using Phase = input::Touch::Phase;
  PointerEvent& e = record(touch.id, touch.position, pointer::hit(touch.position));
  // A record left over under the same id would otherwise yield a jump from its old position.
  if (touch.phase == Phase::Began) e.delta = {};
  return {e, touch.phase == Phase::Began, touch.phase == Phase::Ended};
}

PointerInputModule::State PointerInputModule::buttonState(int button) {
  constexpr std::int32_t ids[] = {leftButton, rightButton, middleButton};
  // One mouse: its buttons are over the same thing.
  PointerEvent* left = button > 0 ? find(leftButton) : nullptr;
  Vec2 at = input::pointer();
  // The other buttons reuse the left button's hit, so the left one has to be asked first in a
  // frame for that hit to be current.
  PointerEvent& e = record(ids[button], at, left ? left->hit.get() : pointer::hit(at));
  e.button = button;
  e.scroll = button == 0 ? input::scroll() : Vec2{};
  return {e, input::buttonWentDown(button), input::buttonWentUp(button)};
}

void PointerInputModule::processDrag(PointerEvent& e) {
  if (!e.dragTarget || (e.delta.x == 0 && e.delta.y == 0)) return;
  EventDispatcher* dispatcher = EventDispatcher::current();
  float threshold = e.useDragThreshold && dispatcher ? dispatcher->dragThreshold : 0;
  // Measured from the press position, so slow movement adds up over frames until it reaches the
  // threshold.
  if (!e.dragging && distance(e.position, e.pressPosition) >= threshold) {
    pointer::send(e.dragTarget.get(), &IBeginDrag::beginDrag, e);
    e.dragging = true;
  }
  if (!e.dragging) return;
  // When the drag target is also what was pressed, it gets no early pointerUp and stays eligible
  // for a click.
  if (e.pressed.get() != e.dragTarget.get()) {
    pointer::send(e.pressed.get(), &IPointerUp::pointerUp, e);
    e.eligibleForClick = false;
    e.pressed = nullptr;
    e.rawPressed = nullptr;
  }
  pointer::send(e.dragTarget.get(), &IDrag::drag, e);
}

void PointerInputModule::clearSelection() {
  // Exits go out while the records still exist, since handlers receive a reference to them.
  for (auto& [id, e] : records_) pointer::enter(e, nullptr);
  records_.clear();
  if (EventDispatcher* dispatcher = EventDispatcher::current()) dispatcher->select(nullptr);
}

void PointerInputModule::deselectIfOther(Object* pressed) {
  EventDispatcher* dispatcher = EventDispatcher::current();
  // Compares the nearest selectable ancestor, so pressing a child of the selected object keeps the
  // selection.
  if (dispatcher && pointer::handlerAbove<ISelect>(pressed) != dispatcher->selected())
    dispatcher->select(nullptr);
}

// --- dispatcher -----------------------------------------------------------------------------------------

namespace {
Ref<EventDispatcher>& currentDispatcher() {
  static Ref<EventDispatcher> current;
  return current;
}
}  // namespace

EventDispatcher* EventDispatcher::current() {
  return currentDispatcher().get();
}
void EventDispatcher::created() {
  currentDispatcher() = this;
}

void EventDispatcher::select(Object* object) {
  Object* before = selected();
  if (before == object) return;
  // Stored before anyone is told, so handlers that ask for the selection get the new one.
  selected_ = object;
  auto tell = [](Object* to, bool on) {
    for (ISelect* s : pointer::handlersOn<ISelect>(to))
      Scene::guarded(dynamic_cast<Component*>(s), [&] { s->selected(on); });
  };
  tell(before, false);
  tell(object, true);
}

void EventDispatcher::frame() {
  InputModule* wanted = nullptr;
  for (InputModule* m : object()->getAll<InputModule>()) {
    if (!m->enabled()) continue;
    // Runs for inactive modules too, so they can notice input and ask to take over. The first that
    // wants to wins; if none does, the active one stays.
    m->updateModule();
    if (!wanted && m->isModuleSupported() && m->shouldActivateModule()) wanted = m;
  }
  InputModule* active = active_.get();
  if (wanted && wanted != active) {
    if (active) active->deactivateModule();
    active_ = active = wanted;
    active->activateModule();
  }
  if (active && active->enabled()) active->process();
}

}  // namespace engine
