#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/resources/Bundle.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Object.h"
#include "engine/types/TypeName.h"

// How a module reaches its authored assets: as a class, or as an interface that whatever lies at the path
// has.
//
//   struct AssetModel {
//     IShopView* CreateShopView() const { return AssetModels::Create<IShopView>("Shop/ShopView"); }
//     ShopSounds* GetShopSounds() const { return AssetModels::Get<ShopSounds>("Shop/ShopSounds"); }
//   };
// Create makes an instance, Get gives the template itself.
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
  engine::logError("assets/resources/" + std::string(path) + " is no " + engine::typeName(typeid(T)));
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

// Assets of a bundle, by their path there.
namespace AssetLoader {

using TemplateModifier = std::function<void(Object&)>;  // changes a loaded template before it is used

std::string NameOf(std::string_view subPath);  // without folders and ending
template <class T>
T* GetAsset(engine::Bundle& bundle, std::string_view subPath, const TemplateModifier& modify = {}) {
  const std::string name = NameOf(subPath);
  auto loaded = [&]<class A>(A* asset) {
    if (!asset) throw engine::Error("Null object loaded from asset bundle : " + name);
    return asset;
  };
  if constexpr (std::is_base_of_v<Component, T> || std::is_same_v<Object, T>) {
    Object* object = loaded(bundle.load<Object>(name));
    if (modify) modify(*object);
    if constexpr (std::is_same_v<Object, T>)
      return object;
    else
      return object->template get<T>();
  } else {
    return loaded(bundle.load<T>(name));
  }
}
// Whatever lies there and has the interface.
template <class T>
T* GetAssetImplementingType(engine::Bundle& bundle, std::string_view subPath,
                            const TemplateModifier& modify = {}) {
  const std::string name = NameOf(subPath);
  if (auto* object = bundle.load<Object>(name)) {
    if (modify) modify(*object);
    return FindImplementationOfTypeOnPrefab<T>(*object);
  }
  if (T* asset = bundle.load<T>(name)) return asset;
  throw engine::Error("Asset does not implement interface " + engine::typeName(typeid(T)));
}

}  // namespace AssetLoader

// What a model is written from.
enum class AssetSourceType : std::int32_t { Resources, AssetBundle };
enum class AssetUsageType : std::int32_t { Get, Create };
ENUM(AssetSourceType, Resources, AssetBundle)
ENUM(AssetUsageType, Get, Create)

struct AssetModelMethod {
  std::string ReturnType;
  bool ReturnTypeIsConcrete = true;  // not an interface
  AssetModels::AssetUsageType AssetUsageType = AssetModels::AssetUsageType::Get;
  std::string MethodName, AssetLocation;
  void fields(engine::Fields& f) {
    f("ReturnType", ReturnType), f("ReturnTypeIsConcrete", ReturnTypeIsConcrete);
    f("AssetUsageType", AssetUsageType), f("MethodName", MethodName), f("AssetLocation", AssetLocation);
  }
};
struct AssetModelManifest {
  std::string Namespace, InterfaceTypeName, ClassTypeName;
  AssetModels::AssetSourceType AssetSourceType = AssetModels::AssetSourceType::Resources;
  std::vector<AssetModelMethod> AssetMethods;
  void fields(engine::Fields& f) {
    f("modelNamespace", Namespace), f("interfaceTypeName", InterfaceTypeName);
    f("classTypeName", ClassTypeName), f("assetSourceType", AssetSourceType), f("assetMethods", AssetMethods);
  }
};

// Everything that a template can be handed out as: itself, its components and what those are kinds of.
struct TypeAndNameList {
  explicit TypeAndNameList(const Object& asset);
  std::vector<std::string> DisplayNames, ReturnTypeNames;
  std::vector<const std::type_info*> ReturnTypes;
};

}  // namespace AssetModels
