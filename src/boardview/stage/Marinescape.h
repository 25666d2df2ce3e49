#pragma once

#include "boardview/core/VisualBoard.h"
#include "engine/scene/SceneHandle.h"

namespace Dunmere::Marinescapes {

// Stands in a sea scene and knows its camera.
class IMarinescapeCamera {
 public:
  virtual engine::Camera* EnvironmentCamera() const = 0;

 protected:
  ~IMarinescapeCamera() = default;
};

// Finds components in a loaded sea scene.
class IMarinescapeComponentRetriever {
 public:
  virtual ~IMarinescapeComponentRetriever() = default;
  virtual std::vector<engine::Object*> RootObjects() const = 0;
  template <class T>
  std::vector<T*> RetrieveComponents() const {
    std::vector<T*> found;
    for (engine::Object* root : RootObjects())
      for (T* component : root->getAllBelow<T>(true)) found.push_back(component);
    return found;
  }
  template <class T>
  T* GetComponent() const {
    auto found = RetrieveComponents<T>();
    return found.empty() ? nullptr : found.front();
  }
};

// The decorated sea before which a level is played.
class IMarinescape {
 public:
  virtual ~IMarinescape() = default;
  virtual engine::SceneHandle EngineScene() const = 0;
  virtual Step Load() = 0;
  virtual Step Unload() = 0;
  virtual IMarinescapeComponentRetriever* ComponentRetriever() const = 0;  // none before it was loaded
};

class IMarinescapeFactory {
 public:
  virtual ~IMarinescapeFactory() = default;
  // Loads nothing yet. Throws for an id without a scene.
  virtual std::unique_ptr<IMarinescape> CreateMarinescape(const std::string& marinescapeId) = 0;
  virtual std::string DefaultId() const = 0;  // of the sea for levels that name none; empty without any sea
};

// A component that shows a sea scene: it is given the factory as soon as it exists.
class IMarinescapeWidget {
 public:
  virtual void MarinescapeWidgetInitialized(IMarinescapeFactory* factory) = 0;

 protected:
  ~IMarinescapeWidget() = default;
};

}  // namespace Dunmere::Marinescapes

namespace DunmereGameBoard {

// Components of a sea scene that hear when it stands.
class IVisualMarinescapeListener {
 public:
  virtual void MarinescapeInitialized(VisualBoard& visualBoard) = 0;

 protected:
  ~IVisualMarinescapeListener() = default;
};

}  // namespace DunmereGameBoard
