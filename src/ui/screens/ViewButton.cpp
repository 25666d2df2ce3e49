/*
 * Joins the presses of several scene objects into one click event, binding them when someone first
 * asks for that event.
 */
#include "ui/screens/ViewButton.h"

#include "engine/core/Environment.h"
#include "ui/screens/ButtonBinders.h"

engine::Event<>& ViewButton::Clicked() {
  // The flag is set in the same step as it is tested, so later subscribers don't bind the objects
  // again and one press doesn't count twice. Objects added to the list after the first call stay
  // unbound.
  if (!std::exchange(bound_, true)) {
    auto bind = [this](const engine::Ref<Object>& object) {
      ButtonBinderRegistry::Instance().TryBind(object.get(), [this] { InvokeClick(); });
    };
    bind(button);
    for (const engine::Ref<Object>& one : additional) bind(one);
  }
  return clicked_;
}

void ViewButton::InvokeClick() {
  engine::logInfo("ViewButton " + (button ? button->name() : std::string()) + " clicked");
  clicked_();
}
