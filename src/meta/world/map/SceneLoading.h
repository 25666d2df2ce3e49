#pragma once

#include <memory>
#include <string>

#include "engine/core/Event.h"
#include "engine/scene/SceneHandle.h"
#include "foundation/fibers/Step.h"

// Scenes that come in a bundle of their own: the areas of the map, and the seas behind the levels. Both load
// in the same way; two sets of names keep them apart in the container.
namespace Dunmere {

class ILoadingEvents {
 public:
  virtual ~ILoadingEvents() = default;
  engine::Event<const std::string& /*sceneGuid*/, float /*progress*/> LoadingProgressChanged;
  engine::Event<const std::string& /*sceneGuid*/, const engine::SceneHandle&> LoadingFinished;
  virtual void InvokeProgress(const std::string& sceneGuid, float progress) = 0;
  virtual void InvokeFinished(const std::string& sceneGuid, const engine::SceneHandle& scene) = 0;
};

// One load and one unload of one scene. It must live until its steps have ended, as must the events.
template <class Events>
class ILoader {
 public:
  virtual ~ILoader() = default;
  virtual engine::SceneHandle EngineScene() const = 0;  // loaded only once Load has ended
  virtual float Progress() const = 0;
  virtual Step Load(Events* events) = 0;
  virtual Step Unload() = 0;
};

namespace Areas {

class IAreaLoaderEvents : public ILoadingEvents {};
class IAreaLoader : public ILoader<IAreaLoaderEvents> {};
class IAreaLoaderFactory {
 public:
  virtual ~IAreaLoaderFactory() = default;
  virtual std::unique_ptr<IAreaLoader> Create(const std::string& sceneGuid) = 0;
};

std::unique_ptr<IAreaLoaderEvents> CreateAreaLoaderEvents();

}  // namespace Areas

namespace Scenes {

class ISceneLoaderEvents : public ILoadingEvents {};
class ISceneLoader : public ILoader<ISceneLoaderEvents> {};
class ISceneLoaderFactory {
 public:
  virtual ~ISceneLoaderFactory() = default;
  virtual std::unique_ptr<ISceneLoader> Create(const std::string& sceneGuid) = 0;
};

std::unique_ptr<ISceneLoaderEvents> CreateSceneLoaderEvents();

// A component that loads scenes by itself.
class ISceneLoaderFactoryVisual {
 public:
  virtual void SceneLoaderAdded(ISceneLoaderFactory* factory) = 0;

 protected:
  ~ISceneLoaderFactoryVisual() = default;
};

}  // namespace Scenes
}  // namespace Dunmere
