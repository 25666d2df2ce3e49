/*
 * Declares the commands that change the account, the factory that makes them, and two monitors
 * that react to sign-outs from outside. The needed modules come in as one bundle of pointers,
 * which the factory copies into the commands it creates. A caller asks for a command, runs it as a
 * Step and reads the result afterwards. The commands sit behind interfaces, so that the switch and
 * delete commands can hold a logout without knowing which kind it is.
 */
#pragma once

#include <memory>

#include "cloud/sync/FriendsSynchronization.h"
#include "cloud/sync/UserSynchronization.h"
#include "player/account/Account.h"
#include "player/settings/DeviceSynchronization.h"
#include "ui/screens/SharedViewControllers.h"

// What changes the player's account: one object for each time, which leads the modules through it.
namespace QuellarModules::AccountModule {

using DeviceSynchronization::IDeviceRegistrator;
using DeviceSynchronization::DeviceInfo::IDeviceCache;
using DeviceSynchronization::Persistance::IDeviceState;
using ExternalAccountsSynchronization::IExternalAccountRepository;
using FriendsSynchronization::IFriendsDataDownloader;
using FriendsSynchronization::IFriendsEvents;
using ProfileSynchronization::ILogoutNotification;
using ProfileSynchronization::IProfileAccess;
using Tessaly::SharedViewControllers::ISpinnerViewController;
using UserSynchronization::IUserCache;
using UserSynchronization::IUserDeletion;
using UserSynchronization::IUserEvents;
using UserSynchronization::IUserRegistrator;
using UserSynchronization::IUserState;

// The pointers are borrowed. The bundle is copied from factory to command, so the modules have to
// outlive both.
struct AccountNeeds {
  IExternalAccountRepository* externalAccountRepository;
  ISpinnerViewController* spinnerViewController;
  IUserRegistrator* userRegistrator;
  IUserState* userState;
  // Const, because commands just read the user here; changes go through userState and
  // userRegistrator.
  const IUserCache* userCache;
  IUserEvents* userEvents;
  const IDeviceCache* deviceCache;
  IDeviceState* deviceState;
  IDeviceRegistrator* deviceRegistrator;
  const IFriendsCache* friendsCache;
  IFriendsEvents* friendsEvents;
  IFriendsDataDownloader* friendsDataDownloader;
  IProfileAccess* profileAccess;
  IUserDeletion* userDeletion;
  IAnalytics* analytics;
  ILogoutNotification* logoutNotification;
};

// Coming back from an outside sign-in is no return to the game.
class ISessionHandler {
 public:
  virtual ~ISessionHandler() = default;
  // Every push needs one pop, or the app would go on waiting to ignore a resume; LoginCommand
  // keeps a flag for that.
  virtual void PushIgnoreAppResume() = 0;
  virtual void PopIgnoreAppResume() = 0;
};
class AndroidSessionHandler final : public ISessionHandler {
 public:
  void PushIgnoreAppResume() override;
  void PopIgnoreAppResume() override;
};
// Lets LoginCommand push and pop without checking for null where there is nothing to ignore.
class NullSessionHandler final : public ISessionHandler {
 public:
  void PushIgnoreAppResume() override {}
  void PopIgnoreAppResume() override {}
};

namespace Analytics {

// Holds both the reason and the account type, as the user is already signed out when the event is
// sent and can't be looked up any more.
struct DeleteAccountFailedAnalyticEvent {
  QuellarAnalytics::RequiredParam<std::string> FailReason, AccountType;
  void fields(Fields& f) { f("FailReason", FailReason), f("AccountType", AccountType); }
};
struct DeleteAccountSucceedAnalyticEvent {
  QuellarAnalytics::RequiredParam<std::string> AccountType;
  void fields(Fields& f) { f("AccountType", AccountType); }
};
// Keeps the event types away from the commands, which pass plain strings.
class IAnalyticsReporter {
 public:
  virtual ~IAnalyticsReporter() = default;
  virtual void ReportDeleteAccountFail(const std::string& failReason, const std::string& accountType) = 0;
  virtual void ReportDeleteAccountSucceed(const std::string& accountType) = 0;
};
class AccountsAnalyticsReporter final : public IAnalyticsReporter {
 public:
  explicit AccountsAnalyticsReporter(IAnalytics& analytics) : analytics_(analytics) {}
  void ReportDeleteAccountFail(const std::string& failReason, const std::string& accountType) override {
    analytics_.LogEvent(DeleteAccountFailedAnalyticEvent{failReason, accountType});
  }
  void ReportDeleteAccountSucceed(const std::string& accountType) override {
    analytics_.LogEvent(DeleteAccountSucceedAnalyticEvent{accountType});
  }

 private:
  IAnalytics& analytics_;
};

}  // namespace Analytics

namespace Commands {

class ILoginCommand {
 public:
  virtual ~ILoginCommand() = default;
  // The result is false after a failed sign-in or a cloud user that couldn't be created, and true
  // once the friends' data has been asked for.
  virtual Step Run(std::string accountType, EnumeratorResult<bool> result) = 0;
};
class ILogoutCommand {
 public:
  virtual ~ILogoutCommand() = default;
  // Takes no options: they are fixed when the command is made, so a command that contains a logout
  // can't alter them.
  virtual Step Run(EnumeratorResult<bool> result) = 0;
};
class ISwitchCommand {
 public:
  virtual ~ISwitchCommand() = default;
  // The account type is that of the new account. A false result doesn't tell whether the logout or
  // the login failed; after a failed login the old user is already signed out.
  virtual Step Run(std::string externalAccountType, EnumeratorResult<bool> result) = 0;
};
class IDeleteUserCommand {
 public:
  virtual ~IDeleteUserCommand() = default;
  // Answers with a response and not a bool, because logout and deletion can fail separately.
  virtual Step Run(EnumeratorResult<DeleteUserResponse> result) = 0;
};

class ICommandFactory {
 public:
  virtual ~ICommandFactory() = default;
  virtual std::shared_ptr<ILoginCommand> CreateLoginCommand() = 0;
  // Without options the defaults apply: not silent, and everywhere.
  virtual std::shared_ptr<ILogoutCommand> CreateLogoutCommand(std::optional<LogoutOptions> logoutOptions) = 0;
  virtual std::shared_ptr<IDeleteUserCommand> CreateDeleteAccountCommand() = 0;
  virtual std::shared_ptr<ISwitchCommand> CreateSwitchCommand() = 0;
};
// Whom the commands lead.
struct Collaborators : AccountNeeds {
  // These two are made for the commands, while the inherited pointers are the modules' own
  // services.
  Analytics::IAnalyticsReporter* analyticsReporter;
  ISessionHandler* sessionHandler;
};
class CommandFactory final : public ICommandFactory {
 public:
  explicit CommandFactory(Collaborators collaborators) : with_(collaborators) {}
  std::shared_ptr<ILoginCommand> CreateLoginCommand() override;
  std::shared_ptr<ILogoutCommand> CreateLogoutCommand(std::optional<LogoutOptions> logoutOptions) override;
  std::shared_ptr<IDeleteUserCommand> CreateDeleteAccountCommand() override;
  std::shared_ptr<ISwitchCommand> CreateSwitchCommand() override;

 private:
  // Copied into most commands; the switch command gets just the two commands it runs.
  Collaborators with_;
};

}  // namespace Commands

// Clears the user when the outside service has signed him out by itself.
class NativeLogoutMonitor final {
 public:
  NativeLogoutMonitor(IExternalAccountRepository& accounts, IUserState& userState, IProfileAccess& profiles,
                      ILogoutNotification& notification, IAccount& account)
      : accounts_(accounts),
        userState_(userState),
        profiles_(profiles),
        notification_(notification),
        account_(account) {}
  // Nothing is heard before this call, and a second call would add a second handler. The handler
  // holds this, so the monitor must live as long as the event can be raised.
  void Register();

 private:
  Step LoggedOut(std::string accountType);
  IExternalAccountRepository& accounts_;
  IUserState& userState_;
  IProfileAccess& profiles_;
  ILogoutNotification& notification_;
  IAccount& account_;
  // The event handler can't wait, so the clearing runs here on the monitor's own fiber.
  std::shared_ptr<Fiber> fiber_ = Fiber::Create();
};

// Signs out a user whom the game web service takes for expired.
class UserExpirationMonitor final {
 public:
  UserExpirationMonitor(IUserEvents& userEvents, ILogoutNotification& notification, IAccount& account)
      : userEvents_(userEvents), notification_(notification), account_(account) {}
  // Call once, after construction; the handler refers to this monitor, which has to outlast the
  // event's use.
  void Register();

 private:
  // Goes through the account's own DoLogout, silently and for this device, because here the
  // outside session may still be open. The notice follows if that succeeds.
  Step Expired(std::optional<std::string> accountType);
  IUserEvents& userEvents_;
  ILogoutNotification& notification_;
  IAccount& account_;
  std::shared_ptr<Fiber> fiber_ = Fiber::Create();
};

}  // namespace QuellarModules::AccountModule
