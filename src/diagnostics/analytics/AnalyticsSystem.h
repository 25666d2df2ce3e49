#pragma once

#include "diagnostics/analytics/QuellarAnalytics.h"
#include "diagnostics/crash/CrashReporter.h"
#include "foundation/boot/Constants.h"
#include "foundation/boot/SetupData.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/device/SystemInfo.h"
#include "meta/economy/inventory/InventoryAnalytics.h"
#include "play/mainlevels/MainProgression.h"

namespace QuellarModules::Analytics {

struct QuellarAnalyticsSystem {
  std::unique_ptr<IAnalytics> analytics;
};
struct QuellarAnalyticsSystemBuilder {
  static QuellarAnalyticsSystem Build(ISystemInfo* systemInfo,
                                      Configuration::IConfigurationGetterFactory* configuration,
                                      ICrashReporter* crashReporter,
                                      Foundation::IConstantsProvider* constants, AnalyticsSetupData* setup);
};

}  // namespace QuellarModules::Analytics

namespace Dunmere::Analytics {

// Who plays, for the events of the inventory.
class AnalyticsDataProvider final : public QuellarModules::Inventory::IAnalyticsDataProvider {
 public:
  explicit AnalyticsDataProvider(const IMainProgressionModel& progression) : progression_(progression) {}
  QuellarModules::Inventory::AnalyticsUserData GetUserData() const override {
    return {"Game", "Game", 0, progression_.Progress(), {}, {}};
  }

 private:
  const IMainProgressionModel& progression_;
};
struct ClientAnalyticsSystem {
  std::unique_ptr<QuellarModules::Inventory::IAnalyticsDataProvider> analyticsDataProvider;
  static ClientAnalyticsSystem Build(IMainProgressionModel* progression);
};

}  // namespace Dunmere::Analytics
