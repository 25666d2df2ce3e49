#pragma once

#include "player/account/AccountCommands.h"
#include "ui/screens/SharedViewControllers.h"

namespace QuellarModules::AccountModule {

using DeviceSynchronization::DeviceInfo::IDeviceCache;
using DeviceSynchronization::Persistance::IDeviceState;
using FriendsSynchronization::IFriendsEvents;
using Tessaly::SharedViewControllers::ISpinnerViewController;

class Account final : public IAccount {
 public:
  Account(const IUserCache& userCache, IUserState& userState, IUserEvents& userEvents,
          const IDeviceCache& deviceCache, IDeviceState& deviceState, const IFriendsCache& friendsCache,
          IFriendsEvents& friendsEvents, IProfileAccess& profileAccess,
          Commands::ICommandFactory& commandFactory, IExternalAccountRepository& externalAccountRepository,
          ISpinnerViewController& spinnerViewController);
  engine::Event<> UserDeleted;

  bool HasValidCloudDevice() const override { return deviceCache.HasValidDevice(); }
  const CloudDevice* GetCloudDevice() const override { return deviceCache.GetDevice(); }
  bool HasValidCloudUser() const override { return userCache.HasValidUser(); }
  const CloudUser* GetCloudUser() const override { return userCache.GetUser(); }
  const std::vector<CloudUser>& GetFriendsUsers() const override {
    return friendsCache.GetFriendsCloudUser();
  }
  bool HasValidExternalUser() const override { return accounts.HasValidUser(); }
  std::shared_ptr<const ExternalUser> GetExternalUser() const override { return accounts.GetUser(); }
  std::vector<ExternalUser> GetFriendsExternalUsers() const override { return accounts.GetFriendsUsers(); }
  Step SynchronizeProfile(EnumeratorResult<std::shared_ptr<IProfile>> result) override {
    return profileAccess.Synchronize(result);
  }
  Step EnsureProfileExists(EnumeratorResult<std::shared_ptr<IProfile>> result) override {
    return profileAccess.EnsureProfileExists(result);
  }
  bool HasValidProfile() const override { return profileAccess.HasValidLocalProfile(); }
  std::shared_ptr<IProfile> GetProfile() const override { return profileAccess.GetLocalProfile(); }
  Step SetProfileInformation(std::string profileName, std::shared_ptr<Avatar> avatar,
                             EnumeratorResult<bool> result) override {
    return profileAccess.SetProfileInformation(std::move(profileName), std::move(avatar), result);
  }
  bool IsUserLoggedIn() const override { return accounts.IsSessionValid() && userCache.HasValidUser(); }
  bool IsLoggedInToPlatform(const std::string& platform) const override {
    return accounts.GetLoggedInAccountType() == platform;
  }
  bool IsPlatformSupported(const std::string& platform) const override;
  Step Clear() override;
  Step DoLogin(std::string externalAccountType, EnumeratorResult<bool> result) override;
  Step DoLogout(EnumeratorResult<bool> result, std::optional<LogoutOptions> logoutOptions) override;
  Step DoSwitch(std::string externalAccountType, EnumeratorResult<bool> result) override;
  Step DeleteUser(EnumeratorResult<DeleteUserResponse> result) override;
  bool IsAccountTypeEnabled(const std::string& type) const override {
    return accounts.IsAccountTypeEnabled(type);
  }
  std::optional<std::string> GetFirstName() const override;
  std::optional<std::string> GetDisplayName() const override;

 private:
  // Until the calling step ends, in whatever way.
  Fiber::OnExit Busy(const std::string& text);

  const IUserCache& userCache;
  IUserState& userState;
  const IDeviceCache& deviceCache;
  IDeviceState& deviceState;
  const IFriendsCache& friendsCache;
  IProfileAccess& profileAccess;
  Commands::ICommandFactory& commandFactory;
  IExternalAccountRepository& accounts;
  ISpinnerViewController& spinner;
};

struct AccountSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IAccount* account;
};
struct AccountSystemBuilder {
  static AccountSystem Build(IExternalAccountRepository* externalAccountRepository,
                             ISpinnerViewController* spinnerViewController, IUserRegistrator* userRegistrator,
                             IUserState* userState, IUserCache* userCache, IUserEvents* userEvents,
                             IDeviceCache* deviceCache, IDeviceState* deviceState,
                             IDeviceRegistrator* deviceRegistrator, IFriendsCache* friendsCache,
                             IFriendsEvents* friendsEvents, IFriendsDataDownloader* friendsDataDownloader,
                             IProfileAccess* profileAccess, IUserDeletion* userDeletion,
                             IAnalytics* analytics, ILogoutNotification* logoutNotification);
};

}  // namespace QuellarModules::AccountModule
