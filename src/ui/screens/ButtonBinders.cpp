/*
 * Ties an action to a pressable object by asking registered binders in turn, and supplies the
 * binder for canvas buttons. That binder runs the action on a press and then announces the button
 * through a shared event object. Registration has to follow the reload hook, which replaces the
 * whole registry.
 */
#include "ui/screens/ButtonBinders.h"

#include "engine/canvas/Button.h"
#include "engine/core/App.h"
#include "foundation/composition/Producer.h"

namespace {

void reload() {
  ButtonBinderRegistry::StaticReload();
}
LOAD_HOOK(AfterFirstScene, 0, reload)

}  // namespace

std::unique_ptr<ButtonBinderRegistry>& ButtonBinderRegistry::instance() {
  static auto one = std::make_unique<ButtonBinderRegistry>();
  return one;
}

bool ButtonBinderRegistry::TryBind(engine::Object* button, std::function<void()> action) {
  if (!button) return false;
  // The first binder to accept wins, in order of registration. Each gets its own copy of the
  // action, so one that refuses cannot use it up.
  for (const auto& binder : binders_)
    if (binder->TryBind(button, action)) return true;
  return false;
}

namespace Dunmere::Buttons {

BUILDER(CanvasViewButtonBinderSystem)

bool CanvasViewButtonBinder::TryBind(engine::Object* object, std::function<void()> action) {
  auto* button = object->get<engine::Button>();
  if (!button) return false;
  // The handler shares ownership of the events, so they exist for as long as the button can still
  // call it.
  button->clicked.add(
      [button = engine::Ref<engine::Button>(button), action = std::move(action), events = buttonEvents_] {
        action();
        // The press may have destroyed its view: that counts as well.
        if (engine::Button* pressed = button.readablePointer()) events->InvokeButtonClicked(*pressed);
      });
  return true;
}

CanvasViewButtonBinderSystem CanvasViewButtonBinderSystem::Build() {
  auto events = std::make_shared<CanvasViewButtonEvents>();
  ButtonBinderRegistry::Instance().Register(std::make_shared<CanvasViewButtonBinder>(events));
  return {events};
}

}  // namespace Dunmere::Buttons
