/*
 * Declares what the user settings need from outside, as borrowed pointers, and what Build gives
 * back: one owner and the interfaces that live inside it.
 */
#pragma once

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
  // This and the pointers below lead into parts and are valid as long as it is held.
  IUserSettings* userSettings;
  IUserSettingsCloudSynchronizer* userSettingsCloudSynchronizer;
  IUserSettingsGetterFactory* userSettingsGetterFactory;
  IUserSettingsStatus* userSettingsStatus;
};

struct UserSettingsSystemBuilder {
  static UserSettingsSystem Build(UserSettingsNeeds needs);
};

}  // namespace QuellarModules::UserSettings
