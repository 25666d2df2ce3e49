#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/math/Math.h"
#include "engine/types/Types.h"
#include "foundation/fibers/Step.h"

// The town between the levels: one world made of several areas that lie beside each other.
namespace Dunmere::Map {

struct AreaScene {
  std::string SceneGuid;  // of the area's bundle
  engine::Rect Bounds;    // its place in the world
  void fields(engine::Fields& f) { f("sceneGuid", SceneGuid), f("bounds", Bounds); }
};

struct MapInfo {
  std::string ID;
  std::vector<AreaScene> AreaScenes;  // in the order in which they are loaded
  void fields(engine::Fields& f) { f("id", ID), f("areaScenes", AreaScenes); }
};

class IMapDatabase {
 public:
  virtual ~IMapDatabase() = default;
  virtual const std::vector<MapInfo>& Maps() const = 0;
};

class IMapDatabaseFactory {
 public:
  virtual ~IMapDatabaseFactory() = default;
  virtual Step Load(EnumeratorResult<IMapDatabase*> result) = 0;  // leaves none when there is no map
};

// Holds one map at a time. A map that failed to load counts as loaded: unload it before the next.
class IMapLoader {
 public:
  virtual ~IMapLoader() = default;
  virtual Step Load(MapInfo map) = 0;
  virtual Step Unload() = 0;
};

}  // namespace Dunmere::Map
