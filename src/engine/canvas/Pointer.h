#pragma once

#include "engine/canvas/Graphic.h"
#include "engine/core/Event.h"
#include "engine/scene/Binding.h"

namespace engine {

// One finger or mouse button on the interface.
struct PointerEvent {
  std::int32_t id = 0, button = 0;  // button: 0 left, 1 right, 2 middle
  Vec2 position, delta, pressPosition, scroll;  // pixels from the lower left
  Ref<Object> hit;                  // under the pointer
  Ref<Object> entered, pressed, lastPressed, rawPressed, dragTarget;
  bool dragging = false, useDragThreshold = true, eligibleForClick = false, used = false;
  std::int32_t clickCount = 0;
  double clickTime = 0;
};
struct MoveEvent {
  Vec2 direction;  // raw axes
  enum class Side : std::int8_t { Left, Up, Right, Down, None } side = Side::None;
  bool used = false;
};

// What components take. One that is not enabled takes nothing.
struct IPointerEnter { virtual void pointerEnter(PointerEvent&) = 0; };
struct IPointerExit { virtual void pointerExit(PointerEvent&) = 0; };
struct IPointerDown { virtual void pointerDown(PointerEvent&) = 0; };
struct IPointerUp { virtual void pointerUp(PointerEvent&) = 0; };
struct IPointerClick { virtual void pointerClick(PointerEvent&) = 0; };
struct IInitializeDrag { virtual void initializeDrag(PointerEvent&) = 0; };
struct IBeginDrag { virtual void beginDrag(PointerEvent&) = 0; };
struct IDrag { virtual void drag(PointerEvent&) = 0; };
struct IEndDrag { virtual void endDrag(PointerEvent&) = 0; };
struct IDrop { virtual void drop(PointerEvent&) = 0; };
struct IScroll { virtual void scrolled(PointerEvent&) = 0; };
struct ISelect { virtual void selected(bool) = 0; };
struct IUpdateSelected { virtual void updateSelected(bool& used) = 0; };
struct IMove { virtual void moved(MoveEvent&) = 0; };
struct ISubmit { virtual void submitted(bool& used) = 0; };
struct ICancel { virtual void cancelled(bool& used) = 0; };

namespace pointer {

bool takesEvents(const Component* component);
// To every component of the object that takes it; false when none does.
template <class Handler, class Argument>
bool send(Object* to, void (Handler::*event)(Argument&), Argument& argument) {
  bool taken = false;
  if (to && to->activeInScene())
    for (Handler* h : to->getAll<Handler>())
      if (takesEvents(dynamic_cast<Component*>(h))) (h->*event)(argument), taken = true;
  return taken;
}
// The nearest object from `from` upwards that takes such events.
template <class Handler>
Object* handlerAbove(Object* from) {
  for (Place* p = from ? from->place() : nullptr; p; p = p->parent())
    for (Handler* h : p->object()->getAll<Handler>())
      if (takesEvents(dynamic_cast<Component*>(h))) return p->object();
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
inline Object* hit(Vec2 screen) {
  auto all = hits(screen);
  return all.empty() ? nullptr : all[0];
}
// Exit and enter events along the changed part of the line above.
void enter(PointerEvent& event, Object* object);

}  // namespace pointer

// Lets its canvas, or what is below it, take the pointer.
class PointerRaycaster final : public Component {};

// Takes input from whatever module is on it, and knows what is selected. One for the program.
class InputModule : public Component {
 public:
  virtual void updateModule() {}
  virtual bool isModuleSupported() const { return true; }
  virtual bool shouldActivateModule() const { return activeAndEnabled(); }
  virtual void activateModule() {}
  virtual void deactivateModule() {}
  virtual void process() = 0;
};
class EventDispatcher final : public Component {
 public:
  static EventDispatcher* current();
  void created() override;
  void frame() override;
  void select(Object* object);
  Object* selected() const { return selected_ ? &*selected_ : nullptr; }

  Ref<Object> firstSelected;
  bool sendsNavigationEvents = true;
  float dragThreshold = 10;  // pixels

 private:
  Ref<Object> selected_;
  Ref<InputModule> active_;
};

class Button : public Component, public IPointerClick, public IPointerDown, public IPointerUp, public ISubmit {
 public:
  void fields(Fields& f) override {
    f("interactable", interactable), f("graphic", graphic), f("pressedSprite", pressedSprite), f("press", press);
  }
  void pointerClick(PointerEvent& e) override;
  void pointerDown(PointerEvent&) override { show(true); }
  void pointerUp(PointerEvent&) override { show(false); }
  void submitted(bool& used) override;
  void enabledChanged(bool on) override {
    if (!on) show(false);
  }

  Event<> clicked;
  bool interactable = true;
  Ref<Image> graphic;
  Asset<Sprite> pressedSprite;
  std::vector<Binding> press;  // authored calls, after the event

 private:
  void click();
  void show(bool pressed);
  Asset<Sprite> normal_;
  bool shown_ = false;
};

}  // namespace engine
