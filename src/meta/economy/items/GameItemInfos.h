#pragma once

#include "meta/economy/items/GameItems.h"

// The catalogue of all items there are, and the older records of items.

class GameItemInfoProviderRegistry final : public IGameItemInfoProviderRegistry {
 public:
  void Register(std::shared_ptr<IGameItemInfoProvider> provider) override {
    providers_.push_back(std::move(provider));
  }
  const std::vector<std::shared_ptr<IGameItemInfoProvider>>& Providers() const override { return providers_; }

 private:
  std::vector<std::shared_ptr<IGameItemInfoProvider>> providers_;
};

struct AssemblyGameItemIdProviderRegistryFactory {
  std::shared_ptr<IGameItemInfoProviderRegistry> Create() const;  // with one of every provider of the game
};

struct GameItemIdInfo {
  GameItemId Id;
  std::string Name;
};
struct GameItemIdInfoExtractor {
  std::shared_ptr<IGameItemInfoProviderRegistry> registry;
  std::vector<GameItemIdInfo> Extract() const;
};

// What a module has, and players can be given. The rest is a slip of the pen, or from another version.
bool Exists(const GameItemId& id);
std::string UnknownItems(const GameItemsPackage& package);  // those that don't, as messages name them

struct GameItem {
  std::string ItemType, ItemId;  // domain and item
  std::int32_t Amount = 0;
  void fields(Fields& f) { f("itemType", ItemType), f("itemId", ItemId), f("amount", Amount); }

  GameItem() = default;
  GameItem(const GameItemAmount& amount)
      : ItemType(amount.Id.Domain()), ItemId(amount.Id.Item()), Amount(amount.Amount) {}
  operator GameItemAmount() const { return {{ItemType, ItemId}, Amount}; }
};
struct PurchaseInfoDto {
  std::optional<std::string> AnalyticsTag, TransactionDataId, SessionId;
};
