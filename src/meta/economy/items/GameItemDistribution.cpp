/*
 * Hands out packages of items and looks up how many a player has, both by the item's domain. A
 * package first reaches LegacyGameItemsDistributor, which gives supported items to the older
 * modules and sends the rest on to GameItemsDistributor. That one finds a consumer for each entry
 * and reports failures and the distribution to analytics. The amount getters follow the same
 * registry pattern, but are only asked.
 */
#include "meta/economy/items/GameItemDistribution.h"

#include <fmt/format.h>

#include <algorithm>

#include "diagnostics/analytics/CommonEvents.h"
#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"

TYPE(GameItemsReceivedEvent, QuellarAnalytics::EventAttribute("gameItemsReceived"))
BUILDER(GameItemsSystem)
BUILDER(GameItemAmountsSystemBuilder)

void GameItemConsumerRegistry::Register(std::shared_ptr<IGameItemConsumer> consumer) {
  // Copied first, because the consumer is moved away in the next statement while the key and the
  // message still need its domain.
  const std::string domain = consumer->DomainId();
  // emplace leaves an existing entry in place, so the first consumer stays registered when this
  // throws.
  if (!consumersByDomain_.emplace(domain, std::move(consumer)).second)
    throw engine::ArgumentError(fmt::format("The domain `{}` is already registered", domain));
}

IGameItemConsumer* GameItemConsumerRegistry::TryGetConsumer(const std::string& domainId) const {
  auto found = consumersByDomain_.find(domainId);
  return found == consumersByDomain_.end() ? nullptr : found->second.get();
}

// Sends one event per entry, all carrying the package's id: three entries make three events.
void GameItemsAnalyticsReporter::ReportPackageDistributed(const GameItemsDistributionPackage& package) {
  for (const GameItemAmount& entry : package.IterateEntries())
    analytics_.LogEvent(
        GameItemsReceivedEvent{package.Package()->Id.Id(), entry.Id.Domain(), entry.Id.Item(), entry.Amount});
}

void GameItemsAnalyticsReporter::ReportItemNotConsumed(const GameItemsDistributionPackage&,
                                                       const GameItemAmount& itemAmount) {
  // The stack is taken here, while the distributing call is still on it.
  analytics_.LogEvent(ClientErrorEvent(
      fmt::format("GameItem '{0}' was not consumed", itemAmount.Id.ToString()), engine::stackText()));
}

void GameItemsDistributor::Distribute(const GameItemsDistributionPackage& distributionPackage) {
  // Unknown items are only logged; they are still offered to their consumer below.
  if (const std::string unknown = UnknownItems(*distributionPackage.Package()); !unknown.empty())
    engine::logError(fmt::format("\"{}\" can't give {}, which does not exist",
                                 distributionPackage.DescriptionOfOrigin(), unknown));
  for (const GameItemAmount& entry : distributionPackage.IterateEntries()) {
    IGameItemConsumer* consumer = consumerRegistry_.TryGetConsumer(entry.Id.Domain());
    // A failed entry is reported and the loop goes on, so one bad item doesn't hold back the
    // others.
    if (!consumer || !consumer->TryConsumeGameItem(entry, distributionPackage.DescriptionOfOrigin()))
      gameItemsAnalyticsReporter_.ReportItemNotConsumed(distributionPackage, entry);
  }
  // Covers the whole package, including entries that were reported as not consumed.
  gameItemsAnalyticsReporter_.ReportPackageDistributed(distributionPackage);
}

void LegacyGameItemsDistributor::Distribute(const GameItemsDistributionPackage& distributionPackage) {
  const auto& entries = distributionPackage.IterateEntries();
  // The origin travels on as the analytics tag; there is no transaction or session to pass.
  GiveItems({entries.begin(), entries.end()}, {distributionPackage.DescriptionOfOrigin(), {}, {}});
}

void LegacyGameItemsDistributor::GiveItems(const std::vector<GameItem>& items,
                                           const PurchaseInfoDto& purchaseInfoDto) {
  std::vector<GameItem> legacy;
  auto package = std::make_shared<GameItemsPackage>();
  for (const GameItem& item : items) {
    const bool supported =
        std::any_of(allSupportedGameItems_.begin(), allSupportedGameItems_.end(),
                    [&](const ISupportedGameItems* one) { return one->IsItemSupported(item); });
    if (supported)
      legacy.push_back(item);
    else
      package->Items.push_back(item);
  }
  // Each module gets the whole legacy list, not just its own items. If one module supports A and
  // another B, both receive A and B, so each has to pick out what it supports.
  if (!legacy.empty())
    for (ISupportedGameItems* one : allSupportedGameItems_) one->GiveItems(legacy, purchaseInfoDto);
  // The remaining items go out in a new package, and a missing tag becomes an empty origin.
  if (!package->Items.empty())
    distributor_.Distribute(GameItemsDistributionPackage(package, purchaseInfoDto.AnalyticsTag.value_or("")));
}

GameItemsSystem GameItemsSystem::Build(IAnalytics* analytics) {
  // The order of the members matters: the distributor refers to the registry and the reporter, and
  // the last member refers to the distributor.
  struct Parts {
    explicit Parts(IAnalytics& analytics) : reporter(analytics) {}
    GameItemConsumerRegistry registry;
    GameItemsAnalyticsReporter reporter;
    GameItemsDistributor distributor{registry, reporter};
    LegacyGameItemsDistributor everybodys{distributor};
  };
  auto parts = std::make_shared<Parts>(*analytics);
  // The shared pointer keeps all parts alive and still destroys them as Parts. The last two
  // pointers are the same object, so modules registered through one are served by the other.
  return {parts, &parts->registry, &parts->everybodys, &parts->everybodys};
}

IGameItemAmountGetter* GameItemAmountGetterRegistry::TryGetAmountGetter(const std::string& domain) const {
  auto found = amountGetterByDomain_.find(domain);
  return found == amountGetterByDomain_.end() ? nullptr : found->second.get();
}

std::optional<std::int32_t> AmountGetterFromRegistry::TryGetAmount(const GameItemId& gameItemId) const {
  const IGameItemAmountGetter* getter = registry_.TryGetAmountGetter(gameItemId.Domain());
  // No value means the amount is unknown, which differs from an amount of zero.
  return getter ? getter->TryGetAmount(gameItemId) : std::nullopt;
}

GameItemAmountsSystem GameItemAmountsSystemBuilder::Build() {
  auto registry = std::make_unique<GameItemAmountGetterRegistry>();
  // The getter refers to the registry object itself, which stays where it is when its unique_ptr
  // is moved below.
  auto getter = std::make_unique<AmountGetterFromRegistry>(*registry);
  return {std::move(registry), std::move(getter)};
}
