#pragma once

#include <cstdint>

namespace BoardEngine {
class LevelAsset;
}

namespace Dunmere::MainLevels {

// Which of them is next. It keeps nothing, so all who ask agree.
class IMainLevelProvider {
 public:
  virtual ~IMainLevelProvider() = default;
  virtual BoardEngine::LevelAsset* TryGetCurrentLevel() = 0;  // null after the last one
  virtual bool TryGetLevelNumber(std::int32_t& number) = 0;   // from 1; 0 after the last one
  virtual void IncrementToNextLevel() = 0;
};

class IMainLevelStarter {
 public:
  virtual ~IMainLevelStarter() = default;
  virtual bool TryStartLevel() = 0;
};

}  // namespace Dunmere::MainLevels

using Dunmere::MainLevels::IMainLevelProvider;
using Dunmere::MainLevels::IMainLevelStarter;
