#pragma once

#include "player/account/AccountCommands.h"

namespace QuellarModules::AccountModule {

class Account final : public IAccount {
 public:
  Account(const AccountNeeds& needs, Commands::ICommandFactory& commandFactory);
  engine::Event<> UserDeleted;

  bool HasValidCloudDevice() const override { return needs_.deviceCache->HasValidDevice(); }
  const CloudDevice* GetCloudDevice() const override { return needs_.deviceCache->GetDevice(); }
  bool HasValidCloudUser() const override { return needs_.userCache->HasValidUser(); }
  const CloudUser* GetCloudUser() const override { return needs_.userCache->GetUser(); }
  const std::vector<CloudUser>& GetFriendsUsers() const override {
    return needs_.friendsCache->GetFriendsCloudUser();
  }
  bool HasValidExternalUser() const override { return needs_.externalAccountRepository->HasValidUser(); }
  std::shared_ptr<const ExternalUser> GetExternalUser() const override {
    return needs_.externalAccountRepository->GetUser();
  }
  std::vector<ExternalUser> GetFriendsExternalUsers() const override {
    return needs_.externalAccountRepository->GetFriendsUsers();
  }
  Step SynchronizeProfile(EnumeratorResult<std::shared_ptr<IProfile>> result) override {
    return needs_.profileAccess->Synchronize(result);
  }
  Step EnsureProfileExists(EnumeratorResult<std::shared_ptr<IProfile>> result) override {
    return needs_.profileAccess->EnsureProfileExists(result);
  }
  bool HasValidProfile() const override { return needs_.profileAccess->HasValidLocalProfile(); }
  std::shared_ptr<IProfile> GetProfile() const override { return needs_.profileAccess->GetLocalProfile(); }
  Step SetProfileInformation(std::string profileName, std::shared_ptr<Avatar> avatar,
                             EnumeratorResult<bool> result) override {
    return needs_.profileAccess->SetProfileInformation(std::move(profileName), std::move(avatar), result);
  }
  bool IsUserLoggedIn() const override {
    return needs_.externalAccountRepository->IsSessionValid() && needs_.userCache->HasValidUser();
  }
  bool IsLoggedInToPlatform(const std::string& platform) const override {
    return needs_.externalAccountRepository->GetLoggedInAccountType() == platform;
  }
  bool IsPlatformSupported(const std::string& platform) const override;
  Step Clear() override;
  Step DoLogin(std::string externalAccountType, EnumeratorResult<bool> result) override;
  Step DoLogout(EnumeratorResult<bool> result, std::optional<LogoutOptions> logoutOptions) override;
  Step DoSwitch(std::string externalAccountType, EnumeratorResult<bool> result) override;
  Step DeleteUser(EnumeratorResult<DeleteUserResponse> result) override;
  bool IsAccountTypeEnabled(const std::string& type) const override {
    return needs_.externalAccountRepository->IsAccountTypeEnabled(type);
  }
  std::optional<std::string> GetFirstName() const override;
  std::optional<std::string> GetDisplayName() const override;

 private:
  // Until the calling step ends, in whatever way.
  Fiber::OnExit Busy(const std::string& text);

  AccountNeeds needs_;
  Commands::ICommandFactory& commandFactory_;
};

struct AccountSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IAccount* account;
};
struct AccountSystemBuilder {
  static AccountSystem Build(AccountNeeds needs);
};

}  // namespace QuellarModules::AccountModule
