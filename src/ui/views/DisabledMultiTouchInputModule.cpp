/*
 * Turns the state of touch, mouse and navigation axes into interface events, frame by frame.
 * process first updates the selected object, then handles the first touch or, without one, the
 * mouse, and last the navigation, unless the update was used. Touch and mouse share press and
 * release, which keep the pressed object, the drag target and the click count in the pointer's
 * record between frames. lastPointer_ names the record whose drag must be ended when the
 * application loses focus.
 */
#include "ui/views/DisabledMultiTouchInputModule.h"

#include "engine/core/Environment.h"

namespace QuellarModules::CanvasViews {

using namespace engine;

TYPE(DisabledMultiTouchInputModule)

namespace {

constexpr double doubleClickTime = 0.3;
constexpr float moveDeadZone = 0.6f;

// On a desktop an application in the background takes no input.
bool ignoresInput() {
#ifdef __ANDROID__
  return false;
#else
  return !input::focused();
#endif
}

}  // namespace

// --- which module is active -----------------------------------------------------------------------------

void DisabledMultiTouchInputModule::updateModule() {
  if (ignoresInput()) {
    // May find nothing: processTouch forgets a finger's record after its release, while
    // lastPointer_ still holds the id.
    PointerEvent* last = lastPointer_ ? find(*lastPointer_) : nullptr;
    // While input is ignored process does nothing, so a drag under way has to be ended here. Ids
    // from 0 up are treated as touches.
    if (last && last->dragging) release(*last, last->id >= 0);
    lastPointer_.reset();
    return;
  }
  // The last two positions are kept so that shouldActivateModule can tell whether the mouse has
  // moved.
  lastMousePosition_ = mousePosition_;
  mousePosition_ = input::pointer();
}

bool DisabledMultiTouchInputModule::shouldActivateModule() const {
  if (!PointerInputModule::shouldActivateModule()) return false;
  Vec2 moved = mousePosition_ - lastMousePosition_;
  return forceModuleActive || input::namedWentDown(submitButton) || input::namedWentDown(cancelButton) ||
         !aboutEqual(input::axis(horizontalAxis), 0) || !aboutEqual(input::axis(verticalAxis), 0) ||
         dot(moved, moved) > 0 || input::buttonWentDown(0) || !input::touches().empty();
}

void DisabledMultiTouchInputModule::activateModule() {
  if (ignoresInput()) return;
  // Both are set alike, so the jump since the last active time does not count as movement.
  mousePosition_ = lastMousePosition_ = input::pointer();
  if (auto* dispatcher = EventDispatcher::current()) {
    // Has to be read before the selection is cleared. Clearing it first makes even the object
    // already selected be selected anew.
    Object* wanted = dispatcher->selected() ? dispatcher->selected() : dispatcher->firstSelected.get();
    dispatcher->select(nullptr);
    dispatcher->select(wanted);
  }
}

// --- a frame --------------------------------------------------------------------------------------------

void DisabledMultiTouchInputModule::process() {
  if (ignoresInput()) return;
  bool used = sendUpdate();
  // The mouse is looked at only in frames without a touch, so one frame never presses through
  // both.
  if (!processTouch() && input::mousePresent()) processMouse();
  auto* dispatcher = EventDispatcher::current();
  if (!dispatcher || !dispatcher->sendsNavigationEvents || used) return;
  if (!sendMove()) sendSubmitAndCancel();
}

bool DisabledMultiTouchInputModule::processTouch() {
  if (input::touches().empty()) return false;
  State s = touchState(input::touches()[0]);
  if (s.pressed) press(s.event, true);
  if (s.released) {
    // The release needs the record, so it is forgotten only afterwards; a finger just lifted
    // neither moves nor drags any more.
    release(s.event, true);
    forget(s.event.id);
  } else {
    processMove(s.event);
    processDrag(s.event);
  }
  return true;
}

void DisabledMultiTouchInputModule::processMouse() {
  for (int button = 0; button < 3; ++button) {
    State s = buttonState(button);
    if (button == 0) focusedObject_ = s.event.hit.get();
    if (s.pressed) press(s.event, false);
    if (s.released) release(s.event, false);
    // Hovering belongs to the left button alone, whereas each of the three can drag.
    if (button == 0) processMove(s.event);
    processDrag(s.event);
  }
  PointerEvent& left = *find(leftButton);
  if (dot(left.scroll, left.scroll) > 0) pointer::sendUp(left.hit.get(), &IScroll::scrolled, left);
}

void DisabledMultiTouchInputModule::press(PointerEvent& e, bool touch) {
  Object* under = e.hit.get();
  e.eligibleForClick = true;
  e.delta = {};
  e.dragging = false;
  e.useDragThreshold = true;
  e.pressPosition = e.position;
  e.pressHit = under;
  // Done before the press is sent, so that a handler which selects something on the press does not
  // lose it again.
  deselectIfOther(under);
  // A finger hovers over nothing before it lands, so entering is caught up here; for the mouse
  // processMouse does it each frame.
  if (touch) processMove(e);
  Object* pressed = pointer::sendUp(under, &IPointerDown::pointerDown, e);
  // An object that takes clicks but no presses is still remembered, or release could not match it.
  if (!pressed) pressed = pointer::handlerAbove<IPointerClick>(e.hit.get());
  double now = environment().real;
  // Presses of one object at 10.0, 10.2 and 10.6 count 1, 2 and 1: the last comes 0.4 after the
  // one before, which is over 0.3.
  bool again = pressed && pressed == e.lastPressed.get() && now - e.clickTime < doubleClickTime;
  e.clickCount = again ? e.clickCount + 1 : 1;
  e.clickTime = now;
  e.lastPressed = pressed;
  e.pressed = pressed;
  e.rawPressed = e.hit.get();
  e.dragTarget = pointer::handlerAbove<IDrag>(e.hit.get());
  if (e.dragTarget) pointer::send(e.dragTarget.get(), &IInitializeDrag::initializeDrag, e);
  lastPointer_ = e.id;
}

// The order is up, then click or drop, then the end of the drag. A click needs the same handler
// under the pointer as at the press: pressing A and letting go over B clicks neither. The drop
// goes out while the drag target is still set, since it is cleared only after the drag has ended.
void DisabledMultiTouchInputModule::release(PointerEvent& e, bool touch) {
  pointer::send(e.pressed.get(), &IPointerUp::pointerUp, e);
  Object* clicked = pointer::handlerAbove<IPointerClick>(e.hit.get());
  if (clicked && clicked == e.pressed.get() && e.eligibleForClick)
    pointer::send(clicked, &IPointerClick::pointerClick, e);
  else if (e.dragTarget && e.dragging)
    pointer::sendUp(e.hit.get(), &IDrop::drop, e);
  e.eligibleForClick = false;
  e.pressed = nullptr;
  e.rawPressed = nullptr;
  if (e.dragTarget && e.dragging) pointer::send(e.dragTarget.get(), &IEndDrag::endDrag, e);
  e.dragging = false;
  e.dragTarget = nullptr;
  // A lifted finger is over nothing, but the mouse stays where it is.
  pointer::enter(e, touch ? nullptr : e.hit.get());
  lastPointer_ = e.id;
}

// --- the selected object --------------------------------------------------------------------------------

bool DisabledMultiTouchInputModule::sendUpdate() {
  bool used = false;
  auto* dispatcher = EventDispatcher::current();
  if (dispatcher) pointer::send(dispatcher->selected(), &IUpdateSelected::updateSelected, used);
  return used;
}

bool DisabledMultiTouchInputModule::sendMove() {
  auto raw = [](const std::string& axis) {
    float value = input::axis(axis);
    // A direction just pressed counts in full, even if its axis is still rising: 0.1 becomes 1,
    // and -0.1 becomes -1.
    return input::namedWentDown(axis) && value != 0 ? std::copysign(1.0f, value) : value;
  };
  Vec2 move{raw(horizontalAxis), raw(verticalAxis)};
  if (aboutEqual(move.x, 0) && aboutEqual(move.y, 0)) {
    movesInARow_ = 0;
    return false;
  }
  double now = environment().real;
  bool similar = dot(move, lastMove_) > 0;
  // With the defaults, a direction held from 1.0 moves at once, again after 1.5, and then about
  // every 0.1. Only the second move in a row waits for repeatDelay.
  double wait = similar && movesInARow_ == 1 ? repeatDelay : 1 / inputActionsPerSecond;
  if (now <= lastMoveTime_ + wait) return false;
  MoveEvent event(move, moveDeadZone);
  if (event.side == MoveEvent::Side::None) {
    movesInARow_ = 0;
    return false;
  }
  auto* dispatcher = EventDispatcher::current();
  // process has returned already if there is no dispatcher, so it is not tested here.
  pointer::send(dispatcher->selected(), &IMove::moved, event);
  movesInARow_ = similar ? movesInARow_ + 1 : 1;
  lastMoveTime_ = now;
  lastMove_ = move;
  // A move that nobody used still lets submit and cancel through in the same frame.
  return event.used;
}

void DisabledMultiTouchInputModule::sendSubmitAndCancel() {
  auto* dispatcher = EventDispatcher::current();
  bool used = false;
  if (input::namedWentDown(submitButton)) pointer::send(dispatcher->selected(), &ISubmit::submitted, used);
  if (input::namedWentDown(cancelButton)) pointer::send(dispatcher->selected(), &ICancel::cancelled, used);
}

}  // namespace QuellarModules::CanvasViews
