#pragma once

#include <map>

#include "engine/canvas/Graphic.h"
#include "engine/input/Input.h"
#include "engine/scene/Scene.h"

namespace engine {

// One finger or mouse button on the interface.
struct PointerEvent {
  std::int32_t id = 0, button = 0;              // button: 0 left, 1 right, 2 middle
  Vec2 position, delta, pressPosition, scroll;  // pixels from the lower left
  Ref<Object> hit, pressHit;                    // under the pointer, now and when it went down
  std::vector<Ref<Object>> inside;  // the line above `entered`, nearest first: all that were told of it
  Ref<Object> entered, pressed, lastPressed, rawPressed, dragTarget;
  bool dragging = false, useDragThreshold = true, eligibleForClick = false, used = false;
  std::int32_t clickCount = 0;
  double clickTime = 0;
};
struct MoveEvent {
  enum class Side : std::int8_t { Left, Up, Right, Down, None };
  MoveEvent() = default;
  MoveEvent(Vec2 axes, float deadZone);
  Vec2 direction;  // raw axes
  Side side = Side::None;
  bool used = false;
};

// What components take. One that is not enabled takes nothing.
struct IPointerEnter {
  virtual void pointerEnter(PointerEvent&) = 0;
};
struct IPointerExit {
  virtual void pointerExit(PointerEvent&) = 0;
};
struct IPointerDown {
  virtual void pointerDown(PointerEvent&) = 0;
};
struct IPointerUp {
  virtual void pointerUp(PointerEvent&) = 0;
};
struct IPointerClick {
  virtual void pointerClick(PointerEvent&) = 0;
};
struct IInitializeDrag {
  virtual void initializeDrag(PointerEvent&) = 0;
};
struct IBeginDrag {
  virtual void beginDrag(PointerEvent&) = 0;
};
struct IDrag {
  virtual void drag(PointerEvent&) = 0;
};
struct IEndDrag {
  virtual void endDrag(PointerEvent&) = 0;
};
struct IDrop {
  virtual void drop(PointerEvent&) = 0;
};
struct IScroll {
  virtual void scrolled(PointerEvent&) = 0;
};
struct ISelect {
  virtual void selected(bool) = 0;
};
struct IUpdateSelected {
  virtual void updateSelected(bool& used) = 0;
};
struct IMove {
  virtual void moved(MoveEvent&) = 0;
};
struct ISubmit {
  virtual void submitted(bool& used) = 0;
};
struct ICancel {
  virtual void cancelled(bool& used) = 0;
};

// Sending such events. Handlers may destroy anything, themselves included.
namespace pointer {

template <class Handler>
std::vector<Handler*> handlersOn(Object* object) {
  std::vector<Handler*> found;
  if (object && !object->dying() && object->activeInScene())
    for (Component* c : object->components())
      if (c->enabled() && !c->dying())
        if (auto* h = dynamic_cast<Handler*>(c)) found.push_back(h);
  return found;
}
// To every component of the object that takes it; false when none does.
template <class Handler, class Argument>
bool send(Object* to, void (Handler::*event)(Argument&), Argument& argument) {
  std::vector<Handler*> handlers = handlersOn<Handler>(to);
  for (Handler* h : handlers) Scene::guarded(dynamic_cast<Component*>(h), [&] { (h->*event)(argument); });
  return !handlers.empty();
}
// The nearest object from `from` upwards that takes such events.
template <class Handler>
Object* handlerAbove(Object* from) {
  for (Place* p = from ? from->place() : nullptr; p; p = p->parent())
    if (!handlersOn<Handler>(p->object()).empty()) return p->object();
  return nullptr;
}
template <class Handler, class Argument>
Object* sendUp(Object* from, void (Handler::*event)(Argument&), Argument& argument) {
  Object* handler = handlerAbove<Handler>(from);
  if (handler) send(handler, event, argument);
  return handler;
}

// What lies under a point of the screen, nearest first: only on canvases with an enabled raycaster.
std::vector<Object*> hits(Vec2 screen);
Object* hit(Vec2 screen);
// Exit and enter events along the changed part of the line above.
void enter(PointerEvent& event, Object* object);

}  // namespace pointer

// Lets its canvas take the pointer.
class PointerRaycaster final : public Component {
 public:
  void enabledChanged(bool on) override;
};

// Turns input into events of the interface. The dispatcher runs the first one that wants to be active.
class InputModule : public Component {
 public:
  virtual void updateModule() {}
  virtual bool isModuleSupported() const { return true; }
  virtual bool shouldActivateModule() const { return activeAndEnabled(); }
  virtual void activateModule() {}
  virtual void deactivateModule() {}
  virtual void process() = 0;
};

// What modules for fingers and mice have in common: a record for each, kept while it lasts.
class PointerInputModule : public InputModule {
 public:
  void deactivateModule() override { clearSelection(); }

 protected:
  static constexpr std::int32_t leftButton = -1, rightButton = -2,
                                middleButton = -3;  // ids of records; touches: from 0
  struct State {
    PointerEvent& event;
    bool pressed, released;  // this frame
  };
  State touchState(const input::Touch& touch);
  State buttonState(int button);
  PointerEvent* find(std::int32_t id) {
    auto found = records_.find(id);
    return found == records_.end() ? nullptr : &found->second;
  }
  void forget(std::int32_t id) { records_.erase(id); }
  void processMove(PointerEvent& event) { pointer::enter(event, event.hit.get()); }
  // Begins when the pointer has gone far enough; then what was pressed loses its click.
  void processDrag(PointerEvent& event);
  void clearSelection();  // and all records
  // A press somewhere else ends a selection.
  void deselectIfOther(Object* pressed);

 private:
  PointerEvent& record(std::int32_t id, Vec2 position, Object* hit);
  std::map<std::int32_t, PointerEvent> records_;
};

// Knows the input modules on its object, and what is selected. One for the program.
class EventDispatcher final : public Component {
 public:
  static EventDispatcher* current();
  void created() override;
  void frame() override;
  void select(Object* object);
  Object* selected() const { return selected_.get(); }

  Ref<Object> firstSelected;
  bool sendsNavigationEvents = true;
  float dragThreshold = 10;  // pixels

 private:
  Ref<Object> selected_;
  Ref<InputModule> active_;
};

}  // namespace engine
