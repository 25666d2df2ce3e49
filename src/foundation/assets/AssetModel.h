#pragma once

#include <string>
#include <string_view>

#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Object.h"
#include "engine/types/TypeName.h"

// How a module reaches its authored assets: as a class, or as an interface that whatever lies at the path
// has.
//
//   struct AssetModel {
//     IShopView* CreateShopView() const { return AssetModels::Create<IShopView>("Shop/ShopView"); }
//     BoostersMetaData* GetBoostersMetaData() const { return
//     AssetModels::Get<BoostersMetaData>("Boosters/BoostersMetaData"); }
//   };
namespace AssetModels {

// The first component of the object that is a T.
template <class T>
T* FindImplementationOfTypeOnPrefab(const Object& object) {
  if (T* found = object.get<T>()) return found;
  throw engine::Error("No component on prefab implements interface " + engine::typeName(typeid(T)));
}

// The shared asset itself.
template <class T>
T* Get(std::string_view path) {
  if (T* asset = engine::resources::load<T>(path)) return asset;
  throw engine::Error("Asset does not implement interface " + engine::typeName(typeid(T)));
}

// A new instance of the template at the path.
template <class T>
T* Create(std::string_view path, Place* parent = nullptr) {
  Object* source = Get<Object>(path);
  if constexpr (std::is_same_v<T, Object>) {
    return engine::instantiate(source, parent);
  } else {
    FindImplementationOfTypeOnPrefab<T>(*source);  // before there is an instance that nobody would own
    return engine::instantiate(source, parent)->get<T>();
  }
}

}  // namespace AssetModels
