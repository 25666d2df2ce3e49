/*
 * Settles which performance tier the device gets, remembers the answer and reports it to
 * analytics. The first GetTier() works out an automatic tier, lets a stored user choice replace
 * it, logs the result and raises TierChanged; later calls return the cached tier. SetTierAndQuit()
 * only stores a new choice and quits, so the running game keeps its tier until the next start. The
 * builder at the end wires these parts together from the configuration.
 */
#include "diagnostics/tiers/DeviceTier.h"

#include <fmt/format.h>

#include "diagnostics/analytics/Analytics.h"
#include "diagnostics/analytics/EventDefinitions.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules::TieredPerformance {

using TierType = Tier::TierType;

BUILDER(TieredPerformanceSystemBuilder)

namespace Analytics {

using QuellarAnalytics::RequiredParam;

struct DeviceTierSelectedEvent {
  RequiredParam<std::string> DatabaseName, MappingInfo;
  RequiredParam<std::int32_t> Passmark;
  RequiredParam<std::string> RawModel, Threshold, Tier;
  void fields(Fields& f) {
    f("DatabaseName", DatabaseName), f("MappingInfo", MappingInfo), f("Passmark", Passmark);
    f("RawModel", RawModel), f("Threshold", Threshold), f("Tier", Tier);
  }
};
TYPE(DeviceTierSelectedEvent, QuellarAnalytics::EventAttribute("deviceTierSelected"))

void AnalyticsReporter::LogDeviceTierSelected(const Tier& tier, const std::string& rawModel) const {
  // The lookup result is dereferenced directly, so a new enumerator must also be added to its
  // type's ENUM line.
  auto name = [](auto value) { return *enumNames(value)->find(std::int64_t(value)); };
  DeviceTierSelectedEvent event;
  event.DatabaseName = tier.DatabaseName;
  event.MappingInfo = name(tier.MappingInfo);
  event.Passmark = tier.Passmark;
  event.RawModel = rawModel;
  // Reads "5500, 9000" for a tier found by benchmark with those limits, and "0, 0" for tiers built
  // without thresholds.
  event.Threshold = fmt::format("{}, {}", tier.LowerThreshold, tier.UpperThreshold);
  event.Tier = name(tier.CurrentTier);
  analytics_.LogEvent(std::move(event));
}

}  // namespace Analytics

PersistableTierCache::PersistableTierCache(std::shared_ptr<ILocalStorageObject<PersistableTier>> storage)
    : storage_(std::move(storage)) {
  const auto stored = static_cast<TierType>(this->storage_->Load().Tier);
  // Only the three real tiers are accepted. A stored 0 or an unknown number such as 7 leaves tier_
  // at None, meaning no choice.
  for (TierType known : {TierType::Low, TierType::Normal, TierType::High})
    if (stored == known) tier_ = stored;
}
void PersistableTierCache::SetTier(TierType newTier) {
  if (newTier == tier_) return;
  tier_ = newTier;
  storage_->Save({static_cast<std::int32_t>(tier_)});
}

DeviceTier::DeviceTier(const ISystemInfo& systemInfo, PassmarkTierSelector passmarkTierSelector,
                       FallbackTierSelector fallbackTierSelector,
                       Analytics::AnalyticsReporter analyticsReporter, PersistableTierCache persistedTier,
                       RuntimeTools::IEngineApplication& application)
    : systemInfo_(systemInfo),
      passmarkTierSelector_(std::move(passmarkTierSelector)),
      fallbackTierSelector_(std::move(fallbackTierSelector)),
      analyticsReporter_(analyticsReporter),
      persistedTier_(std::move(persistedTier)),
      application_(application) {}

Tier DeviceTier::DefaultTier(const std::string& rawModel) const {
  const Tier measured = passmarkTierSelector_.SelectTier(rawModel);
  // None means no decision, so the search goes on: benchmark score first, then the listed models,
  // then a default that is High in the editor and Low elsewhere. The result is therefore never
  // None.
  if (measured.CurrentTier != TierType::None) return measured;
  const TierType listed = fallbackTierSelector_.SelectTier(rawModel);
  if (listed != TierType::None) return {listed, DeviceToTierMappingInfo::FallbackMapping, 0, "Fallback"};
  return Tier::GetDefaultTier(systemInfo_.IsEditor());
}

const Tier& DeviceTier::GetTier() {
  if (currentTier_) return *currentTier_;
  const std::string rawModel = systemInfo_.GetModel();
  currentTier_ = DefaultTier(rawModel);
  if (persistedTier_.GetTier() != TierType::None)
    currentTier_ = Tier(persistedTier_.GetTier(), DeviceToTierMappingInfo::UserMapping, 0, "UserSelected");
  analyticsReporter_.LogDeviceTierSelected(*currentTier_, rawModel);
  // The cache is filled before this, so a handler that calls GetTier() gets the stored tier
  // instead of starting the search again. Handlers added later miss the event.
  TierChanged(*currentTier_);
  return *currentTier_;
}

void DeviceTier::SetTierAndQuit(TierType tier) {
  // This may trigger the first search, with its log entry and event. None never matches the
  // current tier, so a request to return to the default always goes through.
  if (tier == GetTier().CurrentTier) return;
  // Must come before Quit(), or the choice could be lost. The report below reads the tier from
  // here because currentTier_ still holds the old one.
  persistedTier_.SetTier(tier);
  analyticsReporter_.LogDeviceTierSelected(
      {persistedTier_.GetTier(), DeviceToTierMappingInfo::UserMapping, 0, "UserSelected"},
      systemInfo_.GetModel());
  application_.Quit();
}

TieredPerformanceSystem TieredPerformanceSystemBuilder::Build(IConfigurationManager* configurationManager,
                                                              IAnalytics* analytics, ISystemInfo* systemInfo,
                                                              RuntimeTools::IEngineApplication* application) {
  const auto config = configurationManager->GetConfig<TieredPerformanceConfig>();
  // The pointers are dereferenced unchecked and must not be null. Analytics, system info and
  // application are kept by reference and must outlive the result.
  return {std::make_unique<DeviceTier>(
      *systemInfo, PassmarkTierSelector(PassmarkDatabasesFactory::CreatePrioritizedDatabases(*config)),
      FallbackTierSelector(FallbackDatabase()), Analytics::AnalyticsReporter(*analytics),
      PersistableTierCache(SignedStorageObject<PersistableTier>("TieredPerformance", "PersistedTier")),
      *application)};
}

}  // namespace QuellarModules::TieredPerformance
