#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/types/Types.h"
#include "engine/types/Value.h"

// Which tier a device belongs to, by the name of its model.
namespace QuellarModules::TieredPerformance {

// How a tier was found.
enum class DeviceToTierMappingInfo : std::int32_t {
  PassmarkMapping = 0,
  FallbackMapping = 1,
  UserMapping = 2,
  NoMapping = 3
};
ENUM(DeviceToTierMappingInfo, PassmarkMapping, FallbackMapping, UserMapping, NoMapping)

struct Tier {
  enum class TierType : std::int32_t { None = 0, Low = 1, Normal = 2, High = 3 };

  Tier(TierType currentTier, DeviceToTierMappingInfo mappingInfo, std::int32_t passmark,
       std::string databaseName, std::int32_t lowerThreshold = 0, std::int32_t upperThreshold = 0)
      : CurrentTier(currentTier),
        MappingInfo(mappingInfo),
        Passmark(passmark),
        DatabaseName(std::move(databaseName)),
        LowerThreshold(lowerThreshold),
        UpperThreshold(upperThreshold) {}
  // Of a device that nobody knows.
  static Tier GetDefaultTier(bool isEditor) {
    return {isEditor ? TierType::High : TierType::Low, DeviceToTierMappingInfo::NoMapping, -1, "None"};
  }

  TierType CurrentTier;
  DeviceToTierMappingInfo MappingInfo;
  std::int32_t Passmark;
  std::string DatabaseName;
  std::int32_t LowerThreshold, UpperThreshold;
};
using TierType = Tier::TierType;
ENUM(TierType, None, Low, Normal, High)

struct PassmarkDatabaseConfiguration {
  std::string File;  // a text of the game's resources
  std::int32_t ThresholdLowToNormal = 5500, ThresholdNormalToHigh = 9000;
  void fields(Fields& f) {
    f("file", File), f("thresholdLowToNormal", ThresholdLowToNormal);
    f("thresholdNormalToHigh", ThresholdNormalToHigh);
  }
};

struct TieredPerformanceConfig {
  std::vector<PassmarkDatabaseConfiguration> Android, iOS;
  const std::vector<PassmarkDatabaseConfiguration>& GetAll() const;  // this platform's; the first counts most
  void fields(Fields& f) {
    f("passmarkDatabaseConfigurationAndroid", Android), f("passmarkDatabaseConfigurationIOS", iOS);
  }
};

// The scores that models reached in a benchmark.
class PassmarksDatabase final {
 public:
  explicit PassmarksDatabase(PassmarkDatabaseConfiguration configuration);
  std::int32_t GetPassmark(const std::string& rawModel) const;  // -1 for one it does not know
  const PassmarkDatabaseConfiguration& Configuration() const { return configuration_; }

 private:
  PassmarkDatabaseConfiguration configuration_;
  engine::Value scores_;
};

namespace PassmarkDatabasesFactory {
std::vector<PassmarksDatabase> CreatePrioritizedDatabases(const TieredPerformanceConfig& config);
}

struct DevicePassmarkQueryResult {
  std::int32_t Passmark = -1, LowThreshold = -1, HighThreshold = -1;
  std::string DatabaseName = "None";
};
// Of the first database that knows the model.
DevicePassmarkQueryResult DevicePassmarkQuery(const std::vector<PassmarksDatabase>& databases,
                                              const std::string& rawModel);

class PassmarkTierSelector final {
 public:
  explicit PassmarkTierSelector(std::vector<PassmarksDatabase> databases)
      : databases_(std::move(databases)) {}
  Tier SelectTier(const std::string& rawModel) const;

 private:
  std::vector<PassmarksDatabase> databases_;
};

// The models whose tier is simply listed, as "low" or "high".
struct FallbackDatabase {
  static constexpr const char* RawModelToTierFileName = "RawModelToTier";
  FallbackDatabase();
  engine::Value RawModelToTier;
};

class FallbackTierSelector final {
 public:
  explicit FallbackTierSelector(FallbackDatabase database) : database_(std::move(database)) {}
  Tier::TierType SelectTier(const std::string& rawModel) const;

 private:
  FallbackDatabase database_;
};

}  // namespace QuellarModules::TieredPerformance
