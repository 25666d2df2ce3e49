/*
 * Lets one object survive when a second sharer with the same id appears. The handler warns
 * listeners under both sharers at once, but puts off the move and the destruction to the
 * newcomer's late call.
 */
#include "boardview/core/GameObjectSharer.h"

#include <utility>

#include "foundation/composition/Producer.h"

namespace DunmereGameBoard {

TYPE(GameObjectSharer, engine::attributes::needs<LifecycleBroadcaster>())
SERVICE(GameObjectSharingSystem)

void GameObjectSharer::late() {
  // Emptied before the call, so the callback runs only once.
  if (auto callback = std::exchange(EndOfFrame, nullptr)) callback();
}

void GameObjectSharerHandler::InitializeComponent(IGameObjectSharer* newcomer) {
  auto [stored, isFirst] = storedSharers_.try_emplace(newcomer->ID(), newcomer);
  if (isFirst) return;
  Ref<Object> kept = stored->second->Root(), replaced = newcomer->Root();
  if (!kept || !replaced) return;
  if (Object* scripts = stored->second->ScriptsRoot())
    for (auto* listener : scripts->getAllBelow<IGameObjectLostListener>(true))
      listener->RootWillBeLost(kept.get());
  if (Object* scripts = newcomer->ScriptsRoot())
    for (auto* listener : scripts->getAllBelow<IGameObjectReplacedListener>(true))
      listener->RootWillBeReplaced(replaced.get(), kept.get());
  newcomer->EndOfFrame = [kept, replaced] {
    // The parent is read from the replaced root, so this must come before its destruction.
    if (kept && replaced) kept->place()->setParent(replaced->place()->parent(), Place::Keep::World);
    if (replaced) engine::destroy(replaced.get());
  };
}

namespace GameObjectSharerComponentHelper {

std::string GetPath(const Place* t, const Place* root) {
  std::string path;
  // For a place "leaf" under "arm" under the root, the path grows from "leaf" to "arm/leaf"; the
  // root's own name is left out.
  for (; t && t != root; t = t->parent())
    path = path.empty() ? t->object()->name() : t->object()->name() + "/" + path;
  return path;
}

Place* FindCorrespondingPlace(Object* oldRoot, Object* newRoot, Place* original) {
  if (!original->isBelow(oldRoot->place())) return nullptr;
  std::string path = GetPath(original, oldRoot->place());
  return path.empty() ? newRoot->place() : newRoot->place()->find(path);
}

}  // namespace GameObjectSharerComponentHelper

}  // namespace DunmereGameBoard
