/*
 * Declares how items reach the modules that own them and how their amounts are read back. New
 * modules register a consumer or an amount getter for a domain, while older ones implement
 * ISupportedGameItems and are asked item by item. The two system structs bundle the built objects:
 * GameItemsSystem shares ownership through one pointer, GameItemAmountsSystem owns its parts
 * directly. Registration has to come before distribution, since an entry without a taker is only
 * reported.
 */
#pragma once

#include <map>

#include "diagnostics/analytics/Analytics.h"
#include "meta/economy/items/GameItemInfos.h"

// Shares ownership of its consumers and allows one per domain.
class GameItemConsumerRegistry final : public IGameItemConsumerRegistry {
 public:
  void Register(std::shared_ptr<IGameItemConsumer> consumer) override;
  // The pointer stays owned by the registry and is null for a domain nobody registered.
  IGameItemConsumer* TryGetConsumer(const std::string& domainId) const override;

 private:
  std::map<std::string, std::shared_ptr<IGameItemConsumer>> consumersByDomain_;
};

class IGameItemsAnalyticsReporter {
 public:
  virtual ~IGameItemsAnalyticsReporter() = default;
  // Called once per package, after its entries have been offered to their consumers.
  virtual void ReportPackageDistributed(const GameItemsDistributionPackage& distributionPackage) = 0;
  // Called for each entry that had no consumer or was refused by it.
  virtual void ReportItemNotConsumed(const GameItemsDistributionPackage& distributionPackage,
                                     const GameItemAmount& itemAmount) = 0;
};
class GameItemsAnalyticsReporter final : public IGameItemsAnalyticsReporter {
 public:
  explicit GameItemsAnalyticsReporter(IAnalytics& analytics) : analytics_(analytics) {}
  void ReportPackageDistributed(const GameItemsDistributionPackage& distributionPackage) override;
  void ReportItemNotConsumed(const GameItemsDistributionPackage& distributionPackage,
                             const GameItemAmount& itemAmount) override;

 private:
  IAnalytics& analytics_;
};

// The event is filled by position, so the order of these members has to match the call in
// ReportPackageDistributed; three of them are strings, and a swap would still compile.
struct GameItemsReceivedEvent {
  QuellarAnalytics::RequiredParam<std::string> PackageId, Domain, Item;
  QuellarAnalytics::RequiredParam<std::int32_t> Amount;
  void fields(Fields& f) {
    f("PackageId", PackageId), f("Domain", Domain), f("Item", Item), f("Amount", Amount);
  }
};

// Finds consumers at the time of each distribution, so one registered later takes part from then
// on.
class GameItemsDistributor final : public IGameItemsDistributor {
 public:
  GameItemsDistributor(const IGameItemConsumerRegistry& registry, IGameItemsAnalyticsReporter& reporter)
      : consumerRegistry_(registry), gameItemsAnalyticsReporter_(reporter) {}
  void Distribute(const GameItemsDistributionPackage& distributionPackage) override;

 private:
  const IGameItemConsumerRegistry& consumerRegistry_;
  IGameItemsAnalyticsReporter& gameItemsAnalyticsReporter_;
};

// Modules that still take the older records.
class ISupportedGameItems {
 public:
  virtual ~ISupportedGameItems() = default;
  // Decides the route: an item that at least one module supports doesn't reach the domain
  // consumers.
  virtual bool IsItemSupported(const GameItem& item) const = 0;
  // The list may hold items that only other modules support.
  virtual void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) = 0;
};
class ISupportedGameItemsRegistry {
 public:
  virtual ~ISupportedGameItemsRegistry() = default;
  virtual void RegisterSupportedGameItems(ISupportedGameItems* supportedGameItems) = 0;
  // The entry for callers that have purchase details; Distribute can supply only a tag.
  virtual void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& purchaseInfoDto) = 0;
};

// What everybody distributes through: gives such modules their items, and the rest to the distributor.
class LegacyGameItemsDistributor final : public IGameItemsDistributor, public ISupportedGameItemsRegistry {
 public:
  // Must be given another distributor than itself, or unsupported items would circle without end.
  explicit LegacyGameItemsDistributor(IGameItemsDistributor& distributor) : distributor_(distributor) {}
  void Distribute(const GameItemsDistributionPackage& distributionPackage) override;
  void RegisterSupportedGameItems(ISupportedGameItems* supportedGameItems) override {
    // The pointer isn't owned: it must not be null and has to outlive this object. A module
    // registered twice is given its items twice.
    allSupportedGameItems_.push_back(supportedGameItems);
  }
  void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& purchaseInfoDto) override;

 private:
  IGameItemsDistributor& distributor_;
  std::vector<ISupportedGameItems*> allSupportedGameItems_;
};

struct GameItemsSystem {
  // The raw pointers below are valid only while a copy of this one exists.
  std::shared_ptr<void> parts;  // owns the rest
  IGameItemConsumerRegistry* gameItemConsumerRegistry;
  IGameItemsDistributor* gameItemsDistributor;
  ISupportedGameItemsRegistry* supportedGameItemsRegistry;
  static GameItemsSystem Build(IAnalytics* analytics);
};

// --- how much of an item the player has -------------------------------------------------------------------

class GameItemAmountGetterRegistry final : public IGameItemAmountGetterRegistry {
 public:
  void Register(std::shared_ptr<IGameItemAmountGetter> amountGetter) override {
    // Read before the move on the next line empties the pointer.
    std::string domain = amountGetter->Domain();
    // A later getter for the same domain replaces the earlier one, whereas a second consumer for a
    // domain is an error.
    amountGetterByDomain_[domain] = std::move(amountGetter);
  }
  IGameItemAmountGetter* TryGetAmountGetter(const std::string& domain) const override;

 private:
  std::map<std::string, std::shared_ptr<IGameItemAmountGetter>> amountGetterByDomain_;
};

// Of any domain.
class AmountGetterFromRegistry final : public IGameItemAmountGetter {
 public:
  // Registers nothing itself and looks up the getter on each call, so getters may be added after
  // it is built.
  explicit AmountGetterFromRegistry(const IGameItemAmountGetterRegistry& registry) : registry_(registry) {}
  std::string Domain() const override { return {}; }
  std::optional<std::int32_t> TryGetAmount(const GameItemId& gameItemId) const override;

 private:
  const IGameItemAmountGetterRegistry& registry_;
};

// The getter refers to the registry, so the registry is declared first and destroyed last.
struct GameItemAmountsSystem {
  std::unique_ptr<IGameItemAmountGetterRegistry> gameItemAmountGetterRegistry;
  std::unique_ptr<IGameItemAmountGetter> gameItemAmountGetter;
};
struct GameItemAmountsSystemBuilder {
  static GameItemAmountsSystem Build();
};
