#pragma once

#include "foundation/configuration/Configuration.h"
#include "player/settings/CloudSettings.h"

namespace QuellarModules::UserSettings {

struct UserSettingsNeeds {
  IRequestFactory* requests;
  IFriendsCache* friendsCache;
  IAccount* account;
  IApplicationLifeCycleEvents* lifeCycle;
  CloudSynchronization::ICloudSynchronizer* cloudSynchronizer;
  const UserSettingsInitializationData* initializationData;
  IUserSettingsProvider* provider;
  ISystemInfo* systemInfo;
  IAnalytics* analytics;
};
struct UserSettingsSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IUserSettings* userSettings;
  IUserSettingsCloudSynchronizer* userSettingsCloudSynchronizer;
  IUserSettingsGetterFactory* userSettingsGetterFactory;
  IUserSettingsStatus* userSettingsStatus;
};

struct UserSettingsSystemBuilder {
  static UserSettingsSystem Build(UserSettingsNeeds needs);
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
