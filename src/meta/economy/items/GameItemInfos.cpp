/*
 * Builds the catalogue of existing items from the provider types found through the engine's type
 * registry, and checks ids against it. Exists sets up the providers once and reads their items on
 * each call; UnknownItems applies it to a package.
 */
#include "meta/economy/items/GameItemInfos.h"

#include <algorithm>

#include "engine/types/Types.h"

std::shared_ptr<IGameItemInfoProviderRegistry> AssemblyGameItemIdProviderRegistryFactory::Create() const {
  auto registry = std::make_shared<GameItemInfoProviderRegistry>();
  // A type that yields no instance is left out.
  for (const engine::TypeEntry* type : engine::types::derivedFrom<IGameItemInfoProvider>())
    if (auto provider = engine::types::create<IGameItemInfoProvider>(*type)) registry->Register(provider);
  return registry;
}

std::vector<GameItemIdInfo> GameItemIdInfoExtractor::Extract() const {
  std::vector<GameItemIdInfo> all;
  for (const auto& provider : registry->Providers())
    for (const GameItemInfo& info : provider->GetItemInfos())
      all.push_back({{provider->DomainId(), info.Item}, info.Name});
  return all;
}

bool Exists(const GameItemId& id) {
  // The providers are created on the first call and kept, but their lists are read anew each time,
  // so every check walks the whole catalogue.
  static const GameItemIdInfoExtractor catalogue{AssemblyGameItemIdProviderRegistryFactory().Create()};
  const std::vector<GameItemIdInfo> all = catalogue.Extract();
  return std::ranges::find(all, id, &GameItemIdInfo::Id) != all.end();
}

// An empty result means that all items exist; otherwise the ids are joined with commas, repeated
// ones included.
std::string UnknownItems(const GameItemsPackage& package) {
  std::string unknown;
  for (const GameItemAmount& item : package.Items)
    if (!Exists(item.Id)) unknown += (unknown.empty() ? "" : ", ") + item.Id.ToString();
  return unknown;
}
