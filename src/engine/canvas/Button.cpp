/*
 * Swaps the button's sprite while it is held and, on a click, runs the shared event, its own event
 * and the authored calls.
 */
#include "engine/canvas/Button.h"

namespace engine {

TYPE(Button)

Event<Button&> Button::anyClicked;

bool Button::takesPresses() const {
  const Graphic* seen = graphic ? graphic.get() : object()->get<Graphic>();
  return interactable && activeAndEnabled() && (!seen || seen->interactable());
}

void Button::show(bool pressed) {
  if (!graphic || !pressedSprite || shown_ == pressed) return;
  shown_ = pressed;
  if (pressed) normal_ = graphic->sprite();
  graphic->setSprite(pressed ? pressedSprite : normal_);
}

// A listener may destroy the view, this button included.
void Button::click() {
  if (!takesPresses()) return;
  // Copied first: a listener of `clicked` may destroy the button, and the loop then reads the
  // copy.
  std::vector<Binding> calls = press;
  anyClicked(*this);
  clicked();
  for (const Binding& b : calls) b.call();
}

}  // namespace engine
