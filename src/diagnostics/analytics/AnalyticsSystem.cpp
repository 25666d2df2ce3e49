/*
 * Builds the analytics service from the device's details, the application's constants and the
 * configuration. The version code is parsed before the service is made, so a bad one ends the
 * build with a FormatError.
 */
#include "diagnostics/analytics/AnalyticsSystem.h"

#include <charconv>

#include "engine/core/Errors.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules::Analytics {

using QuellarAnalytics::QuellarAnalyticsConfiguration;
TYPE(QuellarAnalyticsConfiguration, Configuration::ConfigProvider{"AnalyticsConfig"})
BUILDER(QuellarAnalyticsSystemBuilder)

QuellarAnalyticsSystem QuellarAnalyticsSystemBuilder::Build(
    ISystemInfo* systemInfo, Configuration::IConfigurationGetterFactory* configuration,
    ICrashReporter* crashReporter, Foundation::IConstantsProvider* constants, AnalyticsSetupData* setup) {
  const std::string code = systemInfo->GetVersionCode();
  QuellarAnalytics::ApplicationData application{constants->GetConstantValue("QUELLAR_ANALYTICS_APP_ID"),
                                                systemInfo->GetVersionName(), 0};
  // from_chars stops quietly at the first character that doesn't fit, so `end` is checked as well:
  // "12a" gives 12 without an error but leaves `end` at the "a". An empty code fails through
  // `error`.
  auto [end, error] = std::from_chars(code.data(), code.data() + code.size(), application.VersionCode);
  if (error != std::errc() || end != code.data() + code.size())
    throw engine::FormatError("The version code is no whole number: " + code);
  return {std::make_unique<QuellarAnalytics::Analytics>(
      application, systemInfo->GetDeviceId(),
      *configuration->GetConfiguration<QuellarAnalyticsConfiguration>().Get(), *crashReporter, *systemInfo,
      *setup)};
}

}  // namespace QuellarModules::Analytics
