#include "player/account/AccountSystem.h"

#include <algorithm>

#include "foundation/composition/Producer.h"
#include "player/account/AccountLog.h"
#include "ui/localization/L.h"

namespace QuellarModules::AccountModule {

BUILDER(AccountSystemBuilder)

Account::Account(const IUserCache& userCache, IUserState& userState, IUserEvents& userEvents,
                 const IDeviceCache& deviceCache, IDeviceState& deviceState,
                 const IFriendsCache& friendsCache, IFriendsEvents& friendsEvents,
                 IProfileAccess& profileAccess, Commands::ICommandFactory& commandFactory,
                 IExternalAccountRepository& externalAccountRepository,
                 ISpinnerViewController& spinnerViewController)
    : userCache_(userCache),
      userState_(userState),
      deviceCache_(deviceCache),
      deviceState_(deviceState),
      friendsCache_(friendsCache),
      profileAccess_(profileAccess),
      commandFactory_(commandFactory),
      accounts_(externalAccountRepository),
      spinner_(spinnerViewController) {
  userEvents.UserChanged.add([this](const CloudUser* user) { UserChanged(user); });
  userEvents.UserUpdated.add([this](const CloudUser* user) { UserUpdated(user); });
  friendsEvents.FriendsAndSettingsSynchronized.add([this] { FriendsAndSettingsSynced(); });
  profileAccess.ProfileSynchronized.add([this] { ProfileSynced(); });
}

bool Account::IsPlatformSupported(const std::string& platform) const {
  for (const auto* one : accounts_.GetRegisteredAccountTypes())
    if (one->AccountType() == platform) return one->IsAccountSupportedOnPlatform();
  return false;
}

std::optional<std::string> Account::GetFirstName() const {
  const CloudUser* user = userCache_.GetUser();
  return user ? std::optional(user->GetFirstName(20)) : std::nullopt;
}

std::optional<std::string> Account::GetDisplayName() const {
  const CloudUser* user = userCache_.GetUser();
  return user ? std::optional(user->DisplayName) : std::nullopt;
}

Step Account::Clear() {
  deviceState_.ResetDevice();
  profileAccess_.ClearCache();
  co_yield userState_.ClearUser({true});
}

Fiber::OnExit Account::Busy(const std::string& text) {
  return {[this, view = spinner_.ShowSpinnerView(text)] { spinner_.CloseSpinnerView(view); }};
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

AccountSystem AccountSystemBuilder::Build(
    IExternalAccountRepository* externalAccountRepository, ISpinnerViewController* spinnerViewController,
    IUserRegistrator* userRegistrator, IUserState* userState, IUserCache* userCache, IUserEvents* userEvents,
    IDeviceCache* deviceCache, IDeviceState* deviceState, IDeviceRegistrator* deviceRegistrator,
    IFriendsCache* friendsCache, IFriendsEvents* friendsEvents, IFriendsDataDownloader* friendsDataDownloader,
    IProfileAccess* profileAccess, IUserDeletion* userDeletion, IAnalytics* analytics,
    ILogoutNotification* logoutNotification) {
  struct Parts {
    explicit Parts(IAnalytics& analytics) : reporter(analytics) {}
    Analytics::AccountsAnalyticsReporter reporter;
    AndroidSessionHandler sessionHandler;
    std::optional<Commands::CommandFactory> commands;
    std::optional<Account> account;
    std::optional<NativeLogoutMonitor> nativeLogouts;
    std::optional<UserExpirationMonitor> expirations;
  };
  auto parts = std::make_shared<Parts>(*analytics);
  parts->commands.emplace(Commands::Collaborators{
      *deviceRegistrator, *userRegistrator, *profileAccess, *friendsDataDownloader, *userState,
      *externalAccountRepository, *userDeletion, *userCache, parts->reporter, parts->sessionHandler});
  Account& account = parts->account.emplace(*userCache, *userState, *userEvents, *deviceCache, *deviceState,
                                            *friendsCache, *friendsEvents, *profileAccess, *parts->commands,
                                            *externalAccountRepository, *spinnerViewController);
  parts->nativeLogouts
      .emplace(*externalAccountRepository, *userState, *profileAccess, *logoutNotification, account)
      .Register();
  parts->expirations.emplace(*userEvents, *logoutNotification, account).Register();
  return {parts, &account};
}

}  // namespace QuellarModules::AccountModule
