/*
 * Declares the builder of the analytics service and the result that owns it. Destroying that
 * result ends the service, so a raw IAnalytics pointer taken from it is good just as long.
 */
#pragma once

#include "diagnostics/analytics/QuellarAnalytics.h"
#include "diagnostics/crash/CrashReporter.h"
#include "foundation/boot/Constants.h"
#include "foundation/boot/SetupData.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/device/SystemInfo.h"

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
