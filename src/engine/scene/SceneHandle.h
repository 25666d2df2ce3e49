#pragma once

#include <string>
#include <vector>

#include "engine/scene/Object.h"

namespace engine {

// A scene that was added to the world. It may have been unloaded since: then it is not valid and has no
// objects.
class SceneHandle {
 public:
  SceneHandle() = default;
  explicit SceneHandle(std::string name) : name_(std::move(name)) {}
  const std::string& name() const { return name_; }
  bool isLoaded() const;
  std::vector<Object*> roots() const;  // in order
  friend bool operator==(const SceneHandle&, const SceneHandle&) = default;

 private:
  std::string name_;
};

}  // namespace engine
