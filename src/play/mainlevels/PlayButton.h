#pragma once

#include <cstdint>

namespace BoardEngine {
class LevelData;
}
namespace engine {
class Button;
class Object;
}  // namespace engine

namespace Dunmere {

// The home screen's way into the next level.
class IPlayButton {
 public:
  virtual engine::Object* GameObject() const = 0;
  virtual engine::Button* Button() const = 0;
  virtual void SetLevelNumber(std::int32_t levelNumber) = 0;
  virtual void Destroy() = 0;

 protected:
  ~IPlayButton() = default;
};

// One for each kind of stage: StageTypeRegistry<IPlayButtonFactory> comes from the container.
class IPlayButtonFactory {
 public:
  virtual ~IPlayButtonFactory() = default;
  virtual IPlayButton* Create(const BoardEngine::LevelData& levelData) = 0;
};

}  // namespace Dunmere
