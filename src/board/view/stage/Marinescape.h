#pragma once

#include "board/view/core/VisualBoard.h"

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
  virtual Step Load() = 0;
  virtual Step Unload() = 0;
  virtual IMarinescapeComponentRetriever* ComponentRetriever() const = 0;  // none before it was loaded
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

// Gives the board the sea scene that its level names.
class VisualMarinescapeSystem : public VisualSystem {
 public:
  virtual Dunmere::Marinescapes::IMarinescape* Marinescape() const = 0;  // none while no scene is loaded
};

}  // namespace DunmereGameBoard
