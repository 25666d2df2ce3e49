/*
 * Carries out sign-in, sign-out, switching and deletion as coroutines that lead the account
 * modules one step after another. The factory picks a command and its options, and each command
 * writes its outcome to the result it was given. Switching and deletion are built from the logout
 * and login commands, and they stop when the logout fails. Two monitors start the same kind of
 * clearing when the outside service or an expired user calls for it, each on its own fiber.
 */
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
  explicit LoginCommand(Collaborators with) : with_(with) {}
  Step Run(std::string accountType, EnumeratorResult<bool> result) override {
    // The device is registered before the sign-in and before the user is created.
    co_yield with_.deviceRegistrator->CreateOrUpdateDevice();
    EnumeratorResult<bool> external, user;
    // With a session that is still valid the outside sign-in is skipped, and the flow goes
    // straight on to the cloud user.
    external.set(with_.externalAccountRepository->IsSessionValid());
    if (!external.value()) {
      with_.sessionHandler->PushIgnoreAppResume();
      // Covers the case that the fiber ends during PerformLogin, where the Pop below isn't
      // reached. If both run, the shared flag lets the first one through.
      co_yield Fiber::OnExit{[this, popped = popped_] { Pop(*popped); }};
      co_yield with_.externalAccountRepository->PerformLogin(accountType, external);
      Pop(*popped_);
    }
    // Set before the checks, so that both early exits leave false behind.
    result.set(false);
    if (!external.value()) {
      warn("Login " + accountType + " failed");
      co_return;
    }
    co_yield with_.userRegistrator->CreateOrUpdateUser(user);
    if (!user.value()) {
      warn("Failed creating cloud user");
      // Takes the outside session back, on this device. Otherwise the next attempt would find it
      // valid and skip the sign-in, though there is no cloud user. Nobody reads the second result.
      co_yield with_.externalAccountRepository->PerformLogout({false}, {});
      co_return;
    }
    co_yield with_.friendsDataDownloader->UpdateFriendDataNow();
    // The cached cloud profile may belong to whoever played before, so it goes before success is
    // reported.
    with_.profileAccess->ClearCachedCloudProfile();
    result.set(true);
  }

 private:
  // Once for each push, also when the sign-in is cut off.
  void Pop(bool& popped) {
    if (!std::exchange(popped, true)) with_.sessionHandler->PopIgnoreAppResume();
  }
  Collaborators with_;
  // Not set back to false, so a command is good for one sign-in; the factory makes a new one for
  // each.
  std::shared_ptr<bool> popped_ = std::make_shared<bool>(false);
};

class LogoutCommand : public ILogoutCommand {
 public:
  LogoutCommand(Collaborators with, LogoutOptions options) : with(with), options(options) {}
  Step Run(EnumeratorResult<bool> result) override {
    co_yield LogOut({options.LogoutEverywhere}, result);
    // If the service refuses, user, profile and friends all stay, so the player remains signed in
    // as before.
    if (!result.value()) co_return;
    co_yield with.userState->ClearUser({options.LogoutEverywhere});
    with.profileAccess->ClearCache();
    with.friendsDataDownloader->ResetData();
  }

 protected:
  using External = ExternalAccountsSynchronization::LogoutOptions;
  // The one step that the silent variant replaces; the clearing in Run is shared.
  virtual Step LogOut(External external, EnumeratorResult<bool> result) {
    return with.externalAccountRepository->PerformLogout(external, result);
  }
  Collaborators with;
  LogoutOptions options;
};
class LogoutSilentCommand final : public LogoutCommand {
  using LogoutCommand::LogoutCommand;
  Step LogOut(External external, EnumeratorResult<bool> result) override {
    return with.externalAccountRepository->PerformSilentLogout(external, result);
  }
};

class SwitchCommand final : public ISwitchCommand {
 public:
  SwitchCommand(std::shared_ptr<ILogoutCommand> logout, std::shared_ptr<ILoginCommand> login)
      : logout_(std::move(logout)), login_(std::move(login)) {}
  Step Run(std::string externalAccountType, EnumeratorResult<bool> result) override {
    // Both commands write to the same result: a failed logout leaves its false there, and after a
    // good one the login's answer takes its place.
    co_yield logout_->Run(result);
    if (result.value()) co_yield login_->Run(externalAccountType, result);
  }

 private:
  std::shared_ptr<ILogoutCommand> logout_;
  std::shared_ptr<ILoginCommand> login_;
};

class DeleteUserCommand final : public IDeleteUserCommand {
 public:
  DeleteUserCommand(Collaborators with, std::shared_ptr<ILogoutCommand> logout)
      : with_(with), logout_(std::move(logout)) {}
  Step Run(EnumeratorResult<DeleteUserResponse> result) override {
    // Without a valid user this empty response is the answer, and no analytics event is sent.
    result.set({});
    if (!with_.userCache->HasValidUser()) co_return;
    const CloudUser user = *with_.userCache->GetUser();  // signing out forgets it
    DeleteUserResponse response;
    EnumeratorResult<bool> loggedOut;
    co_yield logout_->Run(loggedOut);
    response.logoutSucceeded = loggedOut.value();
    // The logout comes first, and if it fails the account isn't deleted: the response carries
    // "Logout failed" and that is reported as the reason.
    if (response.logoutSucceeded) {
      EnumeratorResult<UserSynchronization::DeleteUserResult> deleted;
      co_yield with_.userDeletion->DeleteUser(user, deleted);
      response.deleteUserSucceeded = deleted.value().succeed;
      if (!response.deleteUserSucceeded) response.error = deleted.value().error;
    } else {
      response.error = "Logout failed";
    }
    if (response.error)
      with_.analyticsReporter->ReportDeleteAccountFail(*response.error, user.AccountType);
    else
      with_.analyticsReporter->ReportDeleteAccountSucceed(user.AccountType);
    result.set(response);
  }

 private:
  Collaborators with_;
  std::shared_ptr<ILogoutCommand> logout_;
};

}  // namespace

std::shared_ptr<ILoginCommand> CommandFactory::CreateLoginCommand() {
  return std::make_shared<LoginCommand>(with_);
}
std::shared_ptr<ILogoutCommand> CommandFactory::CreateLogoutCommand(
    std::optional<LogoutOptions> logoutOptions) {
  const LogoutOptions options = logoutOptions.value_or(LogoutOptions::Default);
  // SilentLogout is settled here by the choice of class, so Run looks at LogoutEverywhere alone.
  if (options.SilentLogout) return std::make_shared<LogoutSilentCommand>(with_, options);
  return std::make_shared<LogoutCommand>(with_, options);
}
std::shared_ptr<IDeleteUserCommand> CommandFactory::CreateDeleteAccountCommand() {
  // Silent and everywhere, since the account itself is about to go.
  return std::make_shared<DeleteUserCommand>(with_, CreateLogoutCommand(LogoutOptions{true, true}));
}
std::shared_ptr<ISwitchCommand> CommandFactory::CreateSwitchCommand() {
  // Silent and for this device alone, so a switch here leaves the player's other devices signed
  // in.
  return std::make_shared<SwitchCommand>(CreateLogoutCommand(LogoutOptions{true, false}),
                                         CreateLoginCommand());
}

}  // namespace Commands

void NativeLogoutMonitor::Register() {
  accounts_.AccountLoggedOut.add([this](const std::string& type) { fiber_->Start(LoggedOut(type)); });
}

Step NativeLogoutMonitor::LoggedOut(std::string accountType) {
  info("Account of type " + accountType + " was logged out, logging out from device.");
  // The outside session has already ended, so the user is cleared directly and no logout command
  // runs. The notice comes last, when user and profile are gone.
  co_yield userState_.ClearUser({true});
  profiles_.ClearCache();
  notification_.NotifyUserLoggedOutNatively(accountType, account_);
}

void UserExpirationMonitor::Register() {
  userEvents_.UserExpired.add([this](const CloudUser* user) {
    // Copies the account type out of the event's user now, because the logout that follows in the
    // fiber forgets the user.
    fiber_->Start(Expired(user ? std::optional(user->AccountType) : std::nullopt));
  });
}

// An expiry without a user gives no notice.
Step UserExpirationMonitor::Expired(std::optional<std::string> accountType) {
  EnumeratorResult<bool> loggedOut;
  co_yield account_.DoLogout(loggedOut, LogoutOptions{true, false});
  if (loggedOut.value() && accountType) notification_.NotifyUserLoggedOutNatively(*accountType, account_);
}

}  // namespace QuellarModules::AccountModule
