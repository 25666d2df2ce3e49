/*
 * Registers both kinds of toggler while they exist and offers them to the developer console by id.
 * The command looks its toggler up in the shared registry and reverses its current state.
 */
#include "boardview/core/GameObjectToggler.h"

#include <algorithm>

#include "engine/core/App.h"
#include "engine/core/Environment.h"
#include "foundation/console/Console.h"

namespace DunmereGameBoard {

TYPE(GameObjectToggler)
TYPE(ComponentToggler)

void GameObjectToggler::created() {
  GameObjectTogglerRegistry::Instance().Register(this);
}
void GameObjectToggler::destroyed() {
  GameObjectTogglerRegistry::Instance().Unregister(this);
}
void ComponentToggler::created() {
  GameObjectTogglerRegistry::Instance().Register(this);
}
void ComponentToggler::destroyed() {
  GameObjectTogglerRegistry::Instance().Unregister(this);
}

GameObjectTogglerRegistry& GameObjectTogglerRegistry::Instance() {
  static GameObjectTogglerRegistry registry;
  return registry;
}
void GameObjectTogglerRegistry::Unregister(IGameObjectToggler* toggler) {
  // ResetInstance may have emptied the list already, so a toggler that isn't found is passed over.
  auto found = std::ranges::find(togglers_, toggler);
  if (found != togglers_.end()) togglers_.erase(found);
}
IGameObjectToggler* GameObjectTogglerRegistry::TryGetToggler(std::string_view id) const {
  auto found = std::ranges::find_if(togglers_, [&](const auto* toggler) { return toggler->Id() == id; });
  return found == togglers_.end() ? nullptr : *found;
}

namespace {

void forgetTogglers() {
  // Clears the entries but keeps the registry itself, so references from Instance stay valid.
  GameObjectTogglerRegistry::ResetInstance();
}
LOAD_HOOK(Reset, 0, forgetTogglers)

std::vector<std::string> IterateTogglerIds() {
  // Copies the ids, so the result doesn't depend on the togglers staying alive.
  std::vector<std::string> ids;
  for (const IGameObjectToggler* toggler : GameObjectTogglerRegistry::Instance().AllTogglers())
    ids.push_back(toggler->Id());
  return ids;
}
void Toggle(std::string togglerId) {
  IGameObjectToggler* toggler = GameObjectTogglerRegistry::Instance().TryGetToggler(togglerId);
  if (!toggler) return engine::logError("No toggler with name " + togglerId + " found");
  // A ComponentToggler without a target reports false and ignores the call, so nothing changes for
  // it.
  toggler->SetEnabled(!toggler->Enabled());
}
CONSOLE_COMMAND("Toggle", "Switch a named part of the game on or off", Toggle, IterateTogglerIds)

}  // namespace
}  // namespace DunmereGameBoard
