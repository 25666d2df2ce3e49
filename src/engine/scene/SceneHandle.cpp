/*
 * Looks a scene up by name; without the isLoaded() check, an empty name would return every root
 * object.
 */
#include "engine/scene/SceneHandle.h"

#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"

namespace engine {

bool SceneHandle::isLoaded() const {
  return !name_.empty() && resources::sceneLoaded(name_);
}

std::vector<Object*> SceneHandle::roots() const {
  return isLoaded() ? Scene::current().roots(name_) : std::vector<Object*>();
}

}  // namespace engine
