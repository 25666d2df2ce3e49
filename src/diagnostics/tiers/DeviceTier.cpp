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
  auto name = [](auto value) { return *enumNames(value)->find(std::int64_t(value)); };
  DeviceTierSelectedEvent event;
  event.DatabaseName = tier.DatabaseName, event.MappingInfo = name(tier.MappingInfo);
  event.Passmark = tier.Passmark, event.RawModel = rawModel;
  event.Threshold = fmt::format("{}, {}", tier.LowerThreshold, tier.UpperThreshold);
  event.Tier = name(tier.CurrentTier);
  analytics.LogEvent(std::move(event));
}

}  // namespace Analytics

PersistableTierCache::PersistableTierCache(std::shared_ptr<ILocalStorageObject<PersistableTier>> storage)
    : storage(std::move(storage)) {
  const auto stored = static_cast<TierType>(this->storage->Load().Tier);
  for (TierType known : {TierType::Low, TierType::Normal, TierType::High})
    if (stored == known) tier = stored;
}
void PersistableTierCache::SetTier(TierType newTier) {
  if (newTier == tier) return;
  tier = newTier;
  storage->Save({static_cast<std::int32_t>(tier)});
}

DeviceTier::DeviceTier(const ISystemInfo& systemInfo, PassmarkTierSelector passmarkTierSelector,
                       FallbackTierSelector fallbackTierSelector,
                       Analytics::AnalyticsReporter analyticsReporter, PersistableTierCache persistedTier,
                       RuntimeTools::IEngineApplication& application)
    : systemInfo(systemInfo),
      passmarkTierSelector(std::move(passmarkTierSelector)),
      fallbackTierSelector(std::move(fallbackTierSelector)),
      analyticsReporter(analyticsReporter),
      persistedTier(std::move(persistedTier)),
      application(application) {}

Tier DeviceTier::DefaultTier(const std::string& rawModel) const {
  const Tier measured = passmarkTierSelector.SelectTier(rawModel);
  if (measured.CurrentTier != TierType::None) return measured;
  const TierType listed = fallbackTierSelector.SelectTier(rawModel);
  if (listed != TierType::None) return {listed, DeviceToTierMappingInfo::FallbackMapping, 0, "Fallback"};
  return Tier::GetDefaultTier(systemInfo.IsEditor());
}

const Tier& DeviceTier::GetTier() {
  if (currentTier) return *currentTier;
  const std::string rawModel = systemInfo.GetModel();
  currentTier = DefaultTier(rawModel);
  if (persistedTier.GetTier() != TierType::None)
    currentTier = Tier(persistedTier.GetTier(), DeviceToTierMappingInfo::UserMapping, 0, "UserSelected");
  analyticsReporter.LogDeviceTierSelected(*currentTier, rawModel);
  TierChanged(*currentTier);
  return *currentTier;
}

void DeviceTier::SetTierAndQuit(TierType tier) {
  if (tier == GetTier().CurrentTier) return;
  persistedTier.SetTier(tier);
  analyticsReporter.LogDeviceTierSelected(
      {persistedTier.GetTier(), DeviceToTierMappingInfo::UserMapping, 0, "UserSelected"},
      systemInfo.GetModel());
  application.Quit();
}

TieredPerformanceSystem TieredPerformanceSystemBuilder::Build(IConfigurationManager* configurationManager,
                                                              IAnalytics* analytics, ISystemInfo* systemInfo,
                                                              RuntimeTools::IEngineApplication* application) {
  const auto config = configurationManager->GetConfig<TieredPerformanceConfig>();
  return {std::make_unique<DeviceTier>(
      *systemInfo, PassmarkTierSelector(PassmarkDatabasesFactory::CreatePrioritizedDatabases(*config)),
      FallbackTierSelector(FallbackDatabase()), Analytics::AnalyticsReporter(*analytics),
      PersistableTierCache(SignedStorageObject<PersistableTier>("TieredPerformance", "PersistedTier")),
      *application)};
}

}  // namespace QuellarModules::TieredPerformance
