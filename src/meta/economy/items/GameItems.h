#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/types/Fields.h"

// What a player can receive or spend, whatever module owns it.

// An item by the module that owns it and its name there: ("Inventory", "Coin"). Authored and stored as
// "Inventory.Coin". An id that was never set is not Empty.
class GameItemId {
 public:
  GameItemId() = default;
  GameItemId(std::string domain, std::string item) : domain_(std::move(domain)), item_(std::move(item)) {}
  static const GameItemId Empty;

  std::string Domain() const { return domain_.value_or(""); }
  std::string Item() const { return item_.value_or(""); }
  std::string SerializedId() const;                                 // as documents have it
  std::string ToString() const { return Domain() + "." + Item(); }  // as messages have it
  bool IsSet() const { return domain_ || item_; }
  friend bool operator==(const GameItemId&, const GameItemId&) = default;

 private:
  std::optional<std::string> domain_, item_;
};
inline const GameItemId GameItemId::Empty{"", ""};
engine::Value toValue(const GameItemId& id);  // {"id": "Inventory.Coin"}; the text alone is read too
bool fromValue(const engine::Value& from, GameItemId& id);

namespace GameItemIdSerializer {
constexpr const char* DELIMITER = ".";
std::string Serialize(const GameItemId& id);
GameItemId Deserialize(std::string_view text);  // the last dot parts domain and item
}  // namespace GameItemIdSerializer

// How much of an item: {"id": "Inventory.Coin", "amount": 50}. What a negative amount means is up to the
// domain.
struct GameItemAmount {
  GameItemId Id;
  std::int32_t Amount = 0;
};
engine::Value toValue(const GameItemAmount& amount);
bool fromValue(const engine::Value& from, GameItemAmount& amount);

class GameItemsPackageId {
 public:
  GameItemsPackageId();  // a new one
  explicit GameItemsPackageId(std::string id) : id_(std::move(id)) {}
  const std::string& Id() const { return id_; }

 private:
  std::string id_;
};

// Items that are handed over together. Only they are stored: a package read again has a new id.
struct GameItemsPackage {
  GameItemsPackageId Id;
  std::vector<GameItemAmount> Items;
  void fields(Fields& f) { f("items", Items); }
};

// A package on its way to the player, and where it comes from: "Level Completed".
class GameItemsDistributionPackage {
 public:
  GameItemsDistributionPackage(std::shared_ptr<GameItemsPackage> package, std::string descriptionOfOrigin)
      : package_(std::move(package)), descriptionOfOrigin_(std::move(descriptionOfOrigin)) {}
  const std::shared_ptr<GameItemsPackage>& Package() const { return package_; }
  const std::string& DescriptionOfOrigin() const { return descriptionOfOrigin_; }
  const std::vector<GameItemAmount>& IterateEntries() const { return package_->Items; }

 private:
  std::shared_ptr<GameItemsPackage> package_;
  std::string descriptionOfOrigin_;
};

// --- what the owner of a domain registers while the game is composed --------------------------------------

class IGameItemConsumer {
 public:
  virtual ~IGameItemConsumer() = default;
  virtual std::string DomainId() const = 0;
  // False when it does not take the item.
  virtual bool TryConsumeGameItem(const GameItemAmount& itemAmount,
                                  const std::string& descriptionOfOrigin) = 0;
};
class IGameItemConsumerRegistry {
 public:
  virtual ~IGameItemConsumerRegistry() = default;
  virtual void Register(std::shared_ptr<IGameItemConsumer> consumer) = 0;  // a second one of a domain throws
  virtual IGameItemConsumer* TryGetConsumer(const std::string& domainId) const = 0;  // null for none
};

// How much of an item the player has.
class IGameItemAmountGetter {
 public:
  virtual ~IGameItemAmountGetter() = default;
  virtual std::string Domain() const = 0;
  virtual std::optional<std::int32_t> TryGetAmount(
      const GameItemId& gameItemId) const = 0;  // none: not known
};
class IGameItemAmountGetterRegistry {
 public:
  virtual ~IGameItemAmountGetterRegistry() = default;
  virtual void Register(
      std::shared_ptr<IGameItemAmountGetter> amountGetter) = 0;  // replaces that of a domain
  virtual IGameItemAmountGetter* TryGetAmountGetter(const std::string& domain) const = 0;
};

// Which items a domain has. Every class that is one and has a TYPE line is found by itself.
struct GameItemInfo {
  std::string Item, Name;
};
class IGameItemInfoProvider {
 public:
  virtual ~IGameItemInfoProvider() = default;
  virtual std::string DomainId() const = 0;
  virtual std::vector<GameItemInfo> GetItemInfos() const = 0;
};
class IGameItemInfoProviderRegistry {
 public:
  virtual ~IGameItemInfoProviderRegistry() = default;
  virtual void Register(std::shared_ptr<IGameItemInfoProvider> provider) = 0;
  virtual const std::vector<std::shared_ptr<IGameItemInfoProvider>>& Providers() const = 0;
};

// ----------------------------------------------------------------------------------------------------------

// Hands each entry of a package to the owner of its domain.
class IGameItemsDistributor {
 public:
  virtual ~IGameItemsDistributor() = default;
  virtual void Distribute(const GameItemsDistributionPackage& distributionPackage) = 0;
};
