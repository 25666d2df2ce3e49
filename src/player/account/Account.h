/*
 * Defines the one interface through which other modules ask who the player is and change it.
 * Questions are answered directly from what is known, while work that takes time is a Step that
 * leaves its answer in an EnumeratorResult. The caller passes in that result, yields the Step and
 * reads the value afterwards. Events tell listeners of changes they didn't start themselves.
 */
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "cloud/sync/CloudUser.h"
#include "cloud/sync/ExternalAccounts.h"
#include "cloud/sync/ProfileSynchronization.h"

namespace QuellarModules::DeviceSynchronization {
// A declaration is enough because this header just passes pointers to it; code that reads its
// members needs the full type.
struct CloudDevice;
}

// Who the player is, for every other module: the device, the user, the friends, the public profile.
namespace QuellarModules::AccountModule {

using DeviceSynchronization::CloudDevice;
using ExternalAccountsSynchronization::ExternalUser;
using ProfileSynchronization::Avatar;
using ProfileSynchronization::IProfile;

// Left as it is, this signs out everywhere and may show the service's screen. Written as {true,
// false} it is silent and limited to this device.
struct LogoutOptions {
  bool SilentLogout = false;     // without the outside service's own screen
  bool LogoutEverywhere = true;  // false: on this device only
  static const LogoutOptions Default;
};
// Defined after the struct because the type must be complete first, and inline so that many
// sources can include the header.
inline const LogoutOptions LogoutOptions::Default{};

namespace Models {

// Deletion follows a successful logout, so deleteUserSucceeded without logoutSucceeded doesn't
// occur. If there was no valid user, both are false and error is empty.
struct DeleteUserResponse {
  bool logoutSucceeded = false, deleteUserSucceeded = false;
  std::optional<std::string> error;
};

}  // namespace Models
using Models::DeleteUserResponse;

class IAccount {
 public:
  virtual ~IAccount() = default;
  engine::Event<const CloudUser*> UserChanged, UserUpdated;  // null: there is none any more
  engine::Event<> FriendsAndSettingsSynced, LoggedIn, LoggedOut, ProfileSynced;

  virtual bool HasValidCloudDevice() const = 0;
  // The pointer is lent, not given: the caller doesn't delete it.
  virtual const CloudDevice* GetCloudDevice() const = 0;  // null for none, as below
  virtual bool HasValidCloudUser() const = 0;
  virtual const CloudUser* GetCloudUser() const = 0;
  virtual const std::vector<CloudUser>& GetFriendsUsers() const = 0;
  virtual bool HasValidExternalUser() const = 0;
  virtual std::shared_ptr<const ExternalUser> GetExternalUser() const = 0;
  virtual std::vector<ExternalUser> GetFriendsExternalUsers() const = 0;

  virtual Step SynchronizeProfile(EnumeratorResult<std::shared_ptr<IProfile>> result) = 0;
  virtual Step EnsureProfileExists(EnumeratorResult<std::shared_ptr<IProfile>> result) = 0;
  virtual bool HasValidProfile() const = 0;
  virtual std::shared_ptr<IProfile> GetProfile() const = 0;
  virtual Step SetProfileInformation(std::string profileName, std::shared_ptr<Avatar> avatar,
                                     EnumeratorResult<bool> result) = 0;

  virtual bool IsUserLoggedIn() const = 0;
  virtual bool IsLoggedInToPlatform(const std::string& platform) const = 0;  // "google"
  virtual bool IsPlatformSupported(const std::string& platform) const = 0;
  virtual Step Clear() = 0;  // forgets device, profile and user, without a word
  virtual Step DoLogin(std::string externalAccountType, EnumeratorResult<bool> result) = 0;
  // The command factory takes missing options as LogoutOptions::Default.
  virtual Step DoLogout(EnumeratorResult<bool> result, std::optional<LogoutOptions> logoutOptions = {}) = 0;
  virtual Step DoSwitch(std::string externalAccountType, EnumeratorResult<bool> result) = 0;
  virtual Step DeleteUser(EnumeratorResult<DeleteUserResponse> result) = 0;
  virtual bool IsAccountTypeEnabled(const std::string& accountType) const = 0;
  virtual std::optional<std::string> GetFirstName() const = 0;
  virtual std::optional<std::string> GetDisplayName() const = 0;
};

}  // namespace QuellarModules::AccountModule

using QuellarModules::AccountModule::IAccount;
