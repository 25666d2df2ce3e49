#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/types/Fields.h"

// Devices, users, their settings documents and their friends.
namespace QuellarModules::QuellarCloud::Api {

struct LocalDeviceInfoDTO {
  std::optional<std::string> Uid, Type, Store, SystemLanguage;
  bool PushEnabled = false;
  std::optional<std::string> GameThriveId;
  void fields(engine::Fields& f) {
    f("uid", Uid), f("type", Type), f("store", Store), f("systemLanguage", SystemLanguage),
        f("pushEnabled", PushEnabled), f("gameThriveId", GameThriveId);
  }
};

struct CreateOrUpdateDeviceParameters {
  std::optional<LocalDeviceInfoDTO> Device;
  void fields(engine::Fields& f) { f("device", Device); }
};

struct CloudDeviceDTO {
  std::optional<std::string> Id, InstallId;
  bool PushEnabled = false;
  std::optional<std::string> CountryCode;
  void fields(engine::Fields& f) {
    f("_id", Id), f("installId", InstallId), f("pushEnabled", PushEnabled), f("countryCode", CountryCode);
  }
};

struct CreateOrUpdateDeviceResult {
  std::optional<CloudDeviceDTO> Device;
  void fields(engine::Fields& f) { f("device", Device); }
};

struct UserInformationDTO {
  std::optional<std::string> AccessToken, ExternalId, PreviousExternalId;
  std::optional<std::vector<std::string>> FriendIds;
  std::optional<std::string> DisplayName;
  std::optional<bool> PushEnabled;
  std::optional<std::string> AccountType;
  void fields(engine::Fields& f) {
    f("accessToken", AccessToken), f("externalId", ExternalId), f("previousExternalId", PreviousExternalId),
        f("friendIds", FriendIds), f("displayName", DisplayName), f("pushEnabled", PushEnabled),
        f("accountType", AccountType);
  }
};

struct CreateOrUpdateUserParameters {
  std::optional<UserInformationDTO> User;
  void fields(engine::Fields& f) { f("user", User); }
};

struct BasicCloudUserDTO {
  std::optional<std::string> ExternalId, Id, DisplayName, AccountType;
  void fields(engine::Fields& f) {
    f("externalId", ExternalId), f("_id", Id), f("displayName", DisplayName), f("accountType", AccountType);
  }
};

struct CloudUserDTO : BasicCloudUserDTO {
  std::optional<std::string> AuthSecret;
  bool PushEnabled = false;
  void fields(engine::Fields& f) {
    BasicCloudUserDTO::fields(f);
    f("authSecret", AuthSecret), f("pushEnabled", PushEnabled);
  }
};

struct CreateOrUpdateUserResult {
  std::optional<CloudUserDTO> User;
  void fields(engine::Fields& f) { f("user", User); }
};

struct UserDeleteParameters {
  std::optional<std::string> UserId;
  void fields(engine::Fields& f) { f("userId", UserId); }
};

struct UserSettingsDTO {
  std::optional<std::string> Id;
  engine::Value PrivateSettings, PublicSettings;
  std::optional<std::string> UserId;
  std::int32_t Version = 0;
  void fields(engine::Fields& f) {
    f("_id", Id), f("privateSettings", PrivateSettings), f("publicSettings", PublicSettings),
        f("userId", UserId), f("version", Version);
  }
};

struct UserSettingsParameters {
  std::optional<UserSettingsDTO> UserSettings;
  void fields(engine::Fields& f) { f("userSettings", UserSettings); }
};

struct UserSettingsPatchParameters {
  std::int32_t Version = 0;
  engine::Value Set, Unset;
  void fields(engine::Fields& f) { f("version", Version), f("set", Set), f("unset", Unset); }
};

struct UserSettingsResult {
  std::optional<UserSettingsDTO> UserSettings;
  std::optional<std::string> MinCompatibleVersion;
  void fields(engine::Fields& f) {
    f("userSettings", UserSettings), f("minCompatibleVersion", MinCompatibleVersion);
  }
};

struct FriendUserSettingsDTO {
  std::optional<std::string> Id, UserId;
  engine::Value PublicSettings;
  std::int32_t Version = 0;
  void fields(engine::Fields& f) {
    f("_id", Id), f("userId", UserId), f("publicSettings", PublicSettings), f("version", Version);
  }
};

struct GetFriendsDataResult {
  std::optional<std::vector<CloudUserDTO>> Friends;
  std::optional<std::vector<FriendUserSettingsDTO>> Settings;
  void fields(engine::Fields& f) { f("friends", Friends), f("settings", Settings); }
};

struct NullParameters {
  void fields(engine::Fields&) {}
};

struct NullResult {
  void fields(engine::Fields&) {}
};

}  // namespace QuellarModules::QuellarCloud::Api
