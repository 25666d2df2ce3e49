#include "player/account/AccountSystem.h"

#include <algorithm>

#include "foundation/composition/Producer.h"
#include "player/account/AccountLog.h"
#include "ui/localization/L.h"

namespace QuellarModules::AccountModule {

BUILDER(AccountSystemBuilder)

Account::Account(const AccountNeeds& needs, Commands::ICommandFactory& commandFactory)
    : needs_(needs), commandFactory_(commandFactory) {
  needs.userEvents->UserChanged.add([this](const CloudUser* user) { UserChanged(user); });
  needs.userEvents->UserUpdated.add([this](const CloudUser* user) { UserUpdated(user); });
  needs.friendsEvents->FriendsAndSettingsSynchronized.add([this] { FriendsAndSettingsSynced(); });
  needs.profileAccess->ProfileSynchronized.add([this] { ProfileSynced(); });
}

bool Account::IsPlatformSupported(const std::string& platform) const {
  for (const auto* one : needs_.externalAccountRepository->GetRegisteredAccountTypes())
    if (one->AccountType() == platform) return one->IsAccountSupportedOnPlatform();
  return false;
}

std::optional<std::string> Account::GetFirstName() const {
  const CloudUser* user = needs_.userCache->GetUser();
  return user ? std::optional(user->GetFirstName(20)) : std::nullopt;
}

std::optional<std::string> Account::GetDisplayName() const {
  const CloudUser* user = needs_.userCache->GetUser();
  return user ? std::optional(user->DisplayName) : std::nullopt;
}

Step Account::Clear() {
  needs_.deviceState->ResetDevice();
  needs_.profileAccess->ClearCache();
  co_yield needs_.userState->ClearUser({true});
}

Fiber::OnExit Account::Busy(const std::string& text) {
  return {[this, view = needs_.spinnerViewController->ShowSpinnerView(text)] {
    needs_.spinnerViewController->CloseSpinnerView(view);
  }};
}

Step Account::DoLogin(std::string externalAccountType, EnumeratorResult<bool> result) {
  result.set(false);
  if (IsUserLoggedIn()) {
    error("Trying to log in when user already is logged in!");
    co_return;
  }
  co_yield Busy(L::Get("Logging in"));
  auto command = commandFactory_.CreateLoginCommand();
  co_yield command->Run(externalAccountType, result);
  if (!result.value()) {
    warn("Login failed");
    co_return;
  }
  info("Login success");
  LoggedIn();
}

Step Account::DoLogout(EnumeratorResult<bool> result, std::optional<LogoutOptions> logoutOptions) {
  co_yield Busy(L::Get("Logging out"));
  auto command = commandFactory_.CreateLogoutCommand(logoutOptions);
  co_yield command->Run(result);
  if (!result.value()) {
    warn("Logout failed");
    co_return;
  }
  info("Logout success");
  LoggedOut();
}

Step Account::DoSwitch(std::string externalAccountType, EnumeratorResult<bool> result) {
  co_yield Busy(L::Get("Switching"));
  auto command = commandFactory_.CreateSwitchCommand();
  co_yield command->Run(externalAccountType, result);
  if (!result.value()) {
    warn("Switch failed");
    co_return;
  }
  info("Switch success");
  LoggedIn();
}

Step Account::DeleteUser(EnumeratorResult<DeleteUserResponse> result) {
  co_yield Busy(L::Get("Deleting Account"));
  auto command = commandFactory_.CreateDeleteAccountCommand();
  co_yield command->Run(result);
  if (result.value().logoutSucceeded) LoggedOut();
  if (!result.value().deleteUserSucceeded) {
    warn("Delete account failed");
    co_return;
  }
  info("Delete account success");
  UserDeleted();
}

AccountSystem AccountSystemBuilder::Build(AccountNeeds needs) {
  struct Parts {
    explicit Parts(const AccountNeeds& needs)
        : reporter(*needs.analytics),
          commands({needs, &reporter, &sessionHandler}),
          account(needs, commands),
          nativeLogouts(*needs.externalAccountRepository, *needs.userState, *needs.profileAccess,
                        *needs.logoutNotification, account),
          expirations(*needs.userEvents, *needs.logoutNotification, account) {
      nativeLogouts.Register();
      expirations.Register();
    }
    Analytics::AccountsAnalyticsReporter reporter;
    AndroidSessionHandler sessionHandler;
    Commands::CommandFactory commands;
    Account account;
    NativeLogoutMonitor nativeLogouts;
    UserExpirationMonitor expirations;
  };
  auto parts = std::make_shared<Parts>(needs);
  return {parts, &parts->account};
}

}  // namespace QuellarModules::AccountModule
