/*
 * Declares the tier service that the rest of the game asks, along with the pieces it is built
 * from. Callers use IDeviceTier; DeviceTier implements it by combining two selectors, a stored
 * user choice and an analytics reporter. The choice and the tier in use are held separately, since
 * a new choice counts only from the next start.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "diagnostics/tiers/TierSelectors.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/prefs/LocalStorage.h"
#include "foundation/runtime/Platform.h"

class IAnalytics;

// How much the game may ask of this device.
namespace QuellarModules::TieredPerformance {

class IDeviceTier {
 public:
  // Needed because TieredPerformanceSystem owns the implementation through a pointer to this
  // interface.
  virtual ~IDeviceTier() = default;
  engine::Event<const Tier&> TierChanged;  // each time one has been found
  virtual const Tier& GetTier() = 0;       // found by the first question
  // The next start of the game takes it.
  virtual void SetTierAndQuit(Tier::TierType tier) = 0;
  // Storing None removes the user's choice, so the next start falls back to the automatic tier.
  void UseDefaultTierAndQuit() { SetTierAndQuit(Tier::TierType::None); }
};

struct PersistableTier {
  std::int32_t Tier = 0;  // a TierType
  void fields(Fields& f) { f("Tier", Tier); }
};

// The tier that somebody has chosen for this device.
class PersistableTierCache final {
 public:
  explicit PersistableTierCache(std::shared_ptr<ILocalStorageObject<PersistableTier>> storage);
  // None means that nobody has chosen.
  Tier::TierType GetTier() const { return tier_; }
  // Writes to storage only when the tier differs from the one held.
  void SetTier(Tier::TierType newTier);

 private:
  std::shared_ptr<ILocalStorageObject<PersistableTier>> storage_;
  Tier::TierType tier_ = Tier::TierType::None;
};

namespace Analytics {

class AnalyticsReporter final {
 public:
  explicit AnalyticsReporter(IAnalytics& analytics) : analytics_(analytics) {}
  void LogDeviceTierSelected(const Tier& tier, const std::string& rawModel) const;

 private:
  IAnalytics& analytics_;
};

}  // namespace Analytics

class DeviceTier final : public IDeviceTier {
 public:
  DeviceTier(const ISystemInfo& systemInfo, PassmarkTierSelector passmarkTierSelector,
             FallbackTierSelector fallbackTierSelector, Analytics::AnalyticsReporter analyticsReporter,
             PersistableTierCache persistedTier, RuntimeTools::IEngineApplication& application);
  const Tier& GetTier() override;
  void SetTierAndQuit(Tier::TierType tier) override;

 private:
  Tier DefaultTier(const std::string& rawModel) const;

  // Borrowed, like application_ below; both must outlive this object.
  const ISystemInfo& systemInfo_;
  PassmarkTierSelector passmarkTierSelector_;
  FallbackTierSelector fallbackTierSelector_;
  Analytics::AnalyticsReporter analyticsReporter_;
  PersistableTierCache persistedTier_;
  RuntimeTools::IEngineApplication& application_;
  // Empty until the first GetTier(), which returns a reference into it, so that reference is valid
  // only while this object lives. SetTierAndQuit() leaves a filled value unchanged.
  std::optional<Tier> currentTier_;
};

struct TieredPerformanceSystem {
  std::unique_ptr<IDeviceTier> deviceTier;
};
struct TieredPerformanceSystemBuilder {
  static TieredPerformanceSystem Build(IConfigurationManager* configurationManager, IAnalytics* analytics,
                                       ISystemInfo* systemInfo,
                                       RuntimeTools::IEngineApplication* application);
};

}  // namespace QuellarModules::TieredPerformance
