#include "player/account/AccountCommands.h"

#include "engine/types/Types.h"
#include "foundation/device/ActivityManager.h"
#include "player/account/AccountLog.h"

namespace QuellarModules::AccountModule {

TYPE(Analytics::DeleteAccountFailedAnalyticEvent, QuellarAnalytics::EventAttribute("deleteAccountFailed"))
TYPE(Analytics::DeleteAccountSucceedAnalyticEvent, QuellarAnalytics::EventAttribute("deleteAccountSucceed"))

void AndroidSessionHandler::PushIgnoreAppResume() {
  ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
}
void AndroidSessionHandler::PopIgnoreAppResume() {
  ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent();
}

namespace Commands {
namespace {

class LoginCommand final : public ILoginCommand {
 public:
  explicit LoginCommand(Collaborators with) : with(with) {}
  Step Run(std::string accountType, EnumeratorResult<bool> result) override {
    co_yield with.deviceRegistrator.CreateOrUpdateDevice();
    EnumeratorResult<bool> external, user;
    external.set(with.externalAccountRepository.IsSessionValid());
    if (!external.value()) {
      with.sessionHandler.PushIgnoreAppResume();
      co_yield Fiber::OnExit{[this, popped = popped_] { Pop(*popped); }};
      co_yield with.externalAccountRepository.PerformLogin(accountType, external);
      Pop(*popped_);
    }
    result.set(false);
    if (!external.value()) {
      warn("Login " + accountType + " failed");
      co_return;
    }
    co_yield with.userRegistrator.CreateOrUpdateUser(user);
    if (!user.value()) {
      warn("Failed creating cloud user");
      co_yield with.externalAccountRepository.PerformLogout({false}, {});
      co_return;
    }
    co_yield with.friendsDataDownloader.UpdateFriendDataNow();
    with.profileAccess.ClearCachedCloudProfile();
    result.set(true);
  }

 private:
  // Once for each push, also when the sign-in is cut off.
  void Pop(bool& popped) {
    if (!std::exchange(popped, true)) with.sessionHandler.PopIgnoreAppResume();
  }
  Collaborators with;
  std::shared_ptr<bool> popped_ = std::make_shared<bool>(false);
};

class LogoutCommand : public ILogoutCommand {
 public:
  LogoutCommand(Collaborators with, LogoutOptions options) : with(with), options(options) {}
  Step Run(EnumeratorResult<bool> result) override {
    co_yield LogOut({options.LogoutEverywhere}, result);
    if (!result.value()) co_return;
    co_yield with.userState.ClearUser({options.LogoutEverywhere});
    with.profileAccess.ClearCache();
    with.friendsDataDownloader.ResetData();
  }

 protected:
  using External = ExternalAccountsSynchronization::LogoutOptions;
  virtual Step LogOut(External external, EnumeratorResult<bool> result) {
    return with.externalAccountRepository.PerformLogout(external, result);
  }
  Collaborators with;
  LogoutOptions options;
};
class LogoutSilentCommand final : public LogoutCommand {
  using LogoutCommand::LogoutCommand;
  Step LogOut(External external, EnumeratorResult<bool> result) override {
    return with.externalAccountRepository.PerformSilentLogout(external, result);
  }
};

class SwitchCommand final : public ISwitchCommand {
 public:
  SwitchCommand(std::shared_ptr<ILogoutCommand> logout, std::shared_ptr<ILoginCommand> login)
      : logout(std::move(logout)), login(std::move(login)) {}
  Step Run(std::string externalAccountType, EnumeratorResult<bool> result) override {
    co_yield logout->Run(result);
    if (result.value()) co_yield login->Run(externalAccountType, result);
  }

 private:
  std::shared_ptr<ILogoutCommand> logout;
  std::shared_ptr<ILoginCommand> login;
};

class DeleteUserCommand final : public IDeleteUserCommand {
 public:
  DeleteUserCommand(Collaborators with, std::shared_ptr<ILogoutCommand> logout)
      : with(with), logout(std::move(logout)) {}
  Step Run(EnumeratorResult<DeleteUserResponse> result) override {
    result.set({});
    if (!with.userCache.HasValidUser()) co_return;
    const CloudUser user = *with.userCache.GetUser();  // signing out forgets it
    DeleteUserResponse response;
    EnumeratorResult<bool> loggedOut;
    co_yield logout->Run(loggedOut);
    response.logoutSucceeded = loggedOut.value();
    if (response.logoutSucceeded) {
      EnumeratorResult<UserSynchronization::DeleteUserResult> deleted;
      co_yield with.userDeletion.DeleteUser(user, deleted);
      response.deleteUserSucceeded = deleted.value().succeed;
      if (!response.deleteUserSucceeded) response.error = deleted.value().error;
    } else {
      response.error = "Logout failed";
    }
    if (response.error)
      with.analyticsReporter.ReportDeleteAccountFail(*response.error, user.AccountType);
    else
      with.analyticsReporter.ReportDeleteAccountSucceed(user.AccountType);
    result.set(response);
  }

 private:
  Collaborators with;
  std::shared_ptr<ILogoutCommand> logout;
};

}  // namespace

std::shared_ptr<ILoginCommand> CommandFactory::CreateLoginCommand() {
  return std::make_shared<LoginCommand>(with);
}
std::shared_ptr<ILogoutCommand> CommandFactory::CreateLogoutCommand(
    std::optional<LogoutOptions> logoutOptions) {
  const LogoutOptions options = logoutOptions.value_or(LogoutOptions::Default);
  if (options.SilentLogout) return std::make_shared<LogoutSilentCommand>(with, options);
  return std::make_shared<LogoutCommand>(with, options);
}
std::shared_ptr<IDeleteUserCommand> CommandFactory::CreateDeleteAccountCommand() {
  return std::make_shared<DeleteUserCommand>(with, CreateLogoutCommand(LogoutOptions{true, true}));
}
std::shared_ptr<ISwitchCommand> CommandFactory::CreateSwitchCommand() {
  return std::make_shared<SwitchCommand>(CreateLogoutCommand(LogoutOptions{true, false}),
                                         CreateLoginCommand());
}

}  // namespace Commands

void NativeLogoutMonitor::Register() {
  accounts.AccountLoggedOut.add([this](const std::string& type) { fiber->Start(LoggedOut(type)); });
}

Step NativeLogoutMonitor::LoggedOut(std::string accountType) {
  info("Account of type " + accountType + " was logged out, logging out from device.");
  co_yield userState.ClearUser({true});
  profiles.ClearCache();
  notification.NotifyUserLoggedOutNatively(accountType, account);
}

void UserExpirationMonitor::Register() {
  userEvents.UserExpired.add([this](const CloudUser* user) {
    fiber->Start(Expired(user ? std::optional(user->AccountType) : std::nullopt));
  });
}

// An expiry without a user gives no notice.
Step UserExpirationMonitor::Expired(std::optional<std::string> accountType) {
  EnumeratorResult<bool> loggedOut;
  co_yield account.DoLogout(loggedOut, LogoutOptions{true, false});
  if (loggedOut.value() && accountType) notification.NotifyUserLoggedOutNatively(*accountType, account);
}

}  // namespace QuellarModules::AccountModule
