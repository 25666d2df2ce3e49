/*
 * Merges the tables of the registered providers into one, asking each provider again on every
 * call, and supplies the provider of device and install facts.
 */
#include "cloud/client/TargetingParameters.h"

#include "engine/core/Errors.h"
#include "foundation/language/LanguageDetector.h"

namespace QuellarModules::QuellarCloud::TargetingParameters {

engine::Table TargetingParametersHandler::GetTargetingParameters() const {
  engine::Table all;
  for (const ITargetingParametersProvider* provider : providers_)
    for (const auto& [key, value] : provider->GetAdditionalTargetingParameters()) {
      // Equal values throw as well: if two providers both give deviceId, the call fails and no
      // partial table is returned.
      if (all.has(key)) throw engine::ArgumentError("Key duplication when adding: " + key);
      all.set(key, value);
    }
  return all;
}

// Built anew on each call, so that secondsSinceInstall is not a stale number.
engine::Table CloudTargetingParametersProvider::GetAdditionalTargetingParameters() const {
  return {{"deviceLanguage", Localization::LanguageCodeParser::SystemLanguageName(
                                 Localization::ApplicationQuery().systemLanguage())},
          {"secondsSinceInstall", installTime_.GetSecondsSinceFirstInstall()},
          {"localeCountryCode", systemInfo_.GetLocaleCountryCode()},
          {"currentLocale", systemInfo_.GetCurrentLocale()},
          {"deviceId", systemInfo_.GetDeviceId()}};
}

}  // namespace QuellarModules::QuellarCloud::TargetingParameters
