/*
 * Finds a tier from a device's model name using tables loaded from JSON resources. Benchmark
 * databases are asked in configured order and the first known score is compared with that
 * database's own thresholds. A separate table lists tiers directly for use when no score decides.
 */
#include "diagnostics/tiers/TierSelectors.h"

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/device/Phone.h"
#include "engine/resources/Resources.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/json/MiniJSON.h"

namespace QuellarModules::TieredPerformance {
namespace {

// A missing resource yields an empty value instead of an error.
engine::Value tableOf(const std::string& resource) {
  auto* text = engine::resources::load<engine::resources::TextAsset>(resource);
  return text ? JSON::MiniJsonExtensions::hashtableFromJson(text->text) : engine::Value();
}

}  // namespace

TYPE(TieredPerformanceConfig, ConfigProvider{"tieredPerformanceConfig"})

const std::vector<PassmarkDatabaseConfiguration>& TieredPerformanceConfig::GetAll() const {
  // Every type other than "iOS" uses the Android list.
  return engine::device::phone().type == "iOS" ? iOS : Android;
}

PassmarksDatabase::PassmarksDatabase(PassmarkDatabaseConfiguration configuration)
    : configuration_(std::move(configuration)), scores_(tableOf(this->configuration_.File)) {}

std::int32_t PassmarksDatabase::GetPassmark(const std::string& rawModel) const {
  const engine::Value& score = scores_[rawModel];
  if (!score.isNumber()) return -1;
  // Clamping first keeps a huge number from overflowing the cast; fractions are cut off.
  return static_cast<std::int32_t>(std::clamp(score.number(), double(INT32_MIN), double(INT32_MAX)));
}

std::vector<PassmarksDatabase> PassmarkDatabasesFactory::CreatePrioritizedDatabases(
    const TieredPerformanceConfig& config) {
  return {config.GetAll().begin(), config.GetAll().end()};
}

DevicePassmarkQueryResult DevicePassmarkQuery(const std::vector<PassmarksDatabase>& databases,
                                              const std::string& rawModel) {
  DevicePassmarkQueryResult result;
  for (const PassmarksDatabase& database : databases) {
    const PassmarkDatabaseConfiguration& from = database.Configuration();
    // Only -1 passes the search on to the next database; a stored score of 0 ends it.
    if (const std::int32_t passmark = database.GetPassmark(rawModel); passmark != -1) {
      result = {passmark, from.ThresholdLowToNormal, from.ThresholdNormalToHigh, from.File};
      break;
    }
  }
  if (result.Passmark < 1) engine::logInfo("RawModel not found :" + rawModel);
  return result;
}

Tier PassmarkTierSelector::SelectTier(const std::string& rawModel) const {
  const DevicePassmarkQueryResult found = DevicePassmarkQuery(databases_, rawModel);
  const std::int32_t score = found.Passmark, low = found.LowThreshold, high = found.HighThreshold;
  // With limits 5500 and 9000, a score of 9000 is High, 5500 is Low and 5501 to 8999 is Normal. A
  // limit below 1 switches its check off, so an unknown model, with -1 throughout, ends as None.
  const TierType tier = high >= 1 && score >= high ? TierType::High
                        : low >= 1 && score <= low ? TierType::Low
                        : score <= 0               ? TierType::None
                                                   : TierType::Normal;
  return {tier, DeviceToTierMappingInfo::PassmarkMapping, score, found.DatabaseName, low, high};
}

FallbackDatabase::FallbackDatabase() : RawModelToTier(tableOf(RawModelToTierFileName)) {}

Tier::TierType FallbackTierSelector::SelectTier(const std::string& rawModel) const {
  std::string word = database_.RawModelToTier[rawModel].text();
  // The cast to unsigned char matters because tolower is undefined for negative char values.
  std::ranges::transform(word, word.begin(), [](unsigned char c) { return std::tolower(c); });
  // Any other word, even "normal", gives None and leaves the decision to the caller's default.
  return word == "low" ? TierType::Low : word == "high" ? TierType::High : TierType::None;
}

}  // namespace QuellarModules::TieredPerformance
