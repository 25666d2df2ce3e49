#pragma once

#include "foundation/configuration/Configuration.h"
#include "player/settings/UserSettingsManager.h"

namespace QuellarModules::UserSettings {

struct UserSettingsSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IUserSettings* userSettings;
  IUserSettingsGetterFactory* userSettingsGetterFactory;
};

struct UserSettingsSystemBuilder {
  static UserSettingsSystem Build(UserSettingsInitializationData* initializationData);
};

}  // namespace QuellarModules::UserSettings

namespace Dunmere::Providers {

// What a new player starts with.
struct UserSettingsInitializationSystem {
  std::unique_ptr<QuellarModules::UserSettings::UserSettingsInitializationData> initializationData;
  static UserSettingsInitializationSystem Build(
      QuellarModules::Configuration::IConfigurationGetterFactory* configuration);
};

}  // namespace Dunmere::Providers
