/*
 * Holds the static events through which authored objects report their lives, and empties them at
 * the start so that handlers of an earlier composition are not called.
 */
#include "foundation/lifecycle/LifecycleBroadcasting.h"

#include "engine/core/App.h"

TYPE(LifecycleBroadcaster)

engine::Event<Object*> LifecycleBroadcasting::GameObjectAwakened, LifecycleBroadcasting::GameObjectStarted,
    LifecycleBroadcasting::GameObjectWillBeDestroyed, LifecycleBroadcasting::GameObjectEnabled,
    LifecycleBroadcasting::GameObjectDisabled;

// Drops the subscriptions of existing ComponentLifecycleHandlers too; they subscribe in their
// constructor, so they have to be created after this.
void LifecycleBroadcasting::ResetEvents() {
  for (auto* event : {&GameObjectAwakened, &GameObjectStarted, &GameObjectWillBeDestroyed, &GameObjectEnabled,
                      &GameObjectDisabled})
    event->clear();
}

namespace {
void resetLifecycle() {
  LifecycleBroadcasting::ResetEvents();
}
LOAD_HOOK(Start, -100, resetLifecycle)
}  // namespace
