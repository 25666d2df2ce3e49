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

  bool HasValidCloudDevice() const override { return deviceCache_.HasValidDevice(); }
  const CloudDevice* GetCloudDevice() const override { return deviceCache_.GetDevice(); }
  bool HasValidCloudUser() const override { return userCache_.HasValidUser(); }
  const CloudUser* GetCloudUser() const override { return userCache_.GetUser(); }
  const std::vector<CloudUser>& GetFriendsUsers() const override {
    return friendsCache_.GetFriendsCloudUser();
  }
  bool HasValidExternalUser() const override { return accounts_.HasValidUser(); }
  std::shared_ptr<const ExternalUser> GetExternalUser() const override { return accounts_.GetUser(); }
  std::vector<ExternalUser> GetFriendsExternalUsers() const override { return accounts_.GetFriendsUsers(); }
  Step SynchronizeProfile(EnumeratorResult<std::shared_ptr<IProfile>> result) override {
    return profileAccess_.Synchronize(result);
  }
  Step EnsureProfileExists(EnumeratorResult<std::shared_ptr<IProfile>> result) override {
    return profileAccess_.EnsureProfileExists(result);
  }
  bool HasValidProfile() const override { return profileAccess_.HasValidLocalProfile(); }
  std::shared_ptr<IProfile> GetProfile() const override { return profileAccess_.GetLocalProfile(); }
  Step SetProfileInformation(std::string profileName, std::shared_ptr<Avatar> avatar,
                             EnumeratorResult<bool> result) override {
    return profileAccess_.SetProfileInformation(std::move(profileName), std::move(avatar), result);
  }
  bool IsUserLoggedIn() const override { return accounts_.IsSessionValid() && userCache_.HasValidUser(); }
  bool IsLoggedInToPlatform(const std::string& platform) const override {
    return accounts_.GetLoggedInAccountType() == platform;
  }
  bool IsPlatformSupported(const std::string& platform) const override;
  Step Clear() override;
  Step DoLogin(std::string externalAccountType, EnumeratorResult<bool> result) override;
  Step DoLogout(EnumeratorResult<bool> result, std::optional<LogoutOptions> logoutOptions) override;
  Step DoSwitch(std::string externalAccountType, EnumeratorResult<bool> result) override;
  Step DeleteUser(EnumeratorResult<DeleteUserResponse> result) override;
  bool IsAccountTypeEnabled(const std::string& type) const override {
    return accounts_.IsAccountTypeEnabled(type);
  }
  std::optional<std::string> GetFirstName() const override;
  std::optional<std::string> GetDisplayName() const override;

 private:
  // Until the calling step ends, in whatever way.
  Fiber::OnExit Busy(const std::string& text);

  const IUserCache& userCache_;
  IUserState& userState_;
  const IDeviceCache& deviceCache_;
  IDeviceState& deviceState_;
  const IFriendsCache& friendsCache_;
  IProfileAccess& profileAccess_;
  Commands::ICommandFactory& commandFactory_;
  IExternalAccountRepository& accounts_;
  ISpinnerViewController& spinner_;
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
