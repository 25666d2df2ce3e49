/*
 * Turns a bundle path into the name its asset is loaded by, and lists the types a template can be
 * handed out as.
 */
#include "foundation/assets/AssetModel.h"

#include <filesystem>

namespace AssetModels {

TYPE(AssetModelManifest)

std::string AssetLoader::NameOf(std::string_view subPath) {
  // "Shop/ShopView.prefab" gives "ShopView".
  return std::filesystem::path(subPath).stem().string();
}

TypeAndNameList::TypeAndNameList(const Object& asset) {
  auto add = [this](const std::type_info& type, bool isInterface) {
    std::string name(engine::shortTypeName(type));
    DisplayNames.push_back(isInterface ? "  " + name + " (Interface)" : name);
    ReturnTypeNames.push_back(engine::typeName(type));
    ReturnTypes.push_back(&type);
  };
  add(typeid(Object), false);
  for (const Component* component : asset.components()) {
    const std::type_info& type = typeid(*component);
    add(type, false);
    // A registered type without create is taken for an interface; one shared by two components is
    // listed twice.
    for (const engine::TypeEntry* base : engine::types::all())
      if (!base->create && engine::types::isKind(type, *base->info)) add(*base->info, true);
  }
}

}  // namespace AssetModels
