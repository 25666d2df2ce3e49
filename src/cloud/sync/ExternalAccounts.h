/*
 * Defines the contract for sign-ins with outside services and the repository that presents many
 * possible accounts as at most one current one. Account kinds implement IExternalAccount and enter
 * through the registry; questions about the signed-in user go to the repository, which passes them
 * to the current account. Sign-in and sign-out are steps that report success through a result, and
 * the reporter turns successes into analytics events. Live configuration can switch off sign-in
 * for an account type. The notification interfaces at the end let a game choose how it tells a
 * player of a sign-out.
 */
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "diagnostics/analytics/Analytics.h"
#include "engine/core/Event.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/fibers/Fiber.h"

class IExternalAnalytics;

// Sign-ins with outside identity services: what each kind must offer, and which one counts.
namespace QuellarModules::ExternalAccountsSynchronization {

struct ExternalUser {
  std::string DisplayName, FirstName, LastName;
  std::string Id;  // at the outside service
  // The analytics reporter passes on AccountType and nothing else of this struct, so the token and
  // the personal fields stay out of its events.
  std::string Email, AccessToken, AccountType;
};

struct LogoutOptions {
  // On unless a caller says otherwise: the repository passes false when it signs out an excess
  // account.
  bool LogoutEverywhere = true;
  static const LogoutOptions Default;
};
// Defined out here because the struct is still incomplete inside its own braces; inline lets many
// source files include the header and share a single object.
inline const LogoutOptions LogoutOptions::Default{};

class IExternalAccount {
 public:
  virtual ~IExternalAccount() = default;
  // The repository subscribes at registration and raises its own event of the same name in turn.
  engine::Event<> AccountLoggedOut;  // from outside the game
  virtual std::string AccountType() const = 0;
  virtual bool IsAccountSupportedOnPlatform() const = 0;
  // Independent of IsSessionValid, which together with platform support decides whether an account
  // can be the current one.
  virtual bool HasValidUser() const = 0;
  virtual bool IsInitialized() const = 0;
  virtual bool IsSessionValid() const = 0;
  // Shared and const, so a user fetched before a sign-out can still be read after it.
  virtual std::shared_ptr<const ExternalUser> GetUser() const = 0;  // null for none
  virtual std::vector<ExternalUser> GetFriendsUsers() const = 0;
  // On true the repository asks GetUser and reports the registration, so the user should be in
  // place by the time this step ends.
  virtual Step DoLogin(EnumeratorResult<bool> result) = 0;
  virtual Step DoLogout(LogoutOptions logoutOptions, EnumeratorResult<bool> result) = 0;
  // Used in place of DoLogout for excess accounts and for PerformSilentLogout.
  virtual Step DoSilentLogout(LogoutOptions logoutOptions, EnumeratorResult<bool> result) = 0;
};

class IExternalAccountRegistry {
 public:
  virtual ~IExternalAccountRegistry() = default;
  // The caller keeps ownership. There is no call to unregister, so the account has to outlive the
  // repository's use of it.
  virtual void RegisterExternalAccount(IExternalAccount* externalAccount) = 0;
};

// The account that is signed in: the first with a valid session that this device supports. A second one at
// the same time is signed out.
class IExternalAccountRepository {
 public:
  virtual ~IExternalAccountRepository() = default;
  // The string is a temporary made for the call, so a handler that needs it later must copy it.
  engine::Event<const std::string&> AccountLoggedOut;  // by its account type
  // Not const, like the other questions about the current account: looking it up can start the
  // sign-out of a second one.
  virtual bool HasValidUser() = 0;
  virtual std::shared_ptr<const ExternalUser> GetUser() = 0;
  virtual std::vector<ExternalUser> GetFriendsUsers() = 0;
  virtual bool IsSessionValid() = 0;
  virtual Step PerformLogin(std::string externalAccountType, EnumeratorResult<bool> result) = 0;
  virtual Step PerformLogout(LogoutOptions logoutOptions, EnumeratorResult<bool> result) = 0;
  virtual Step PerformSilentLogout(LogoutOptions logoutOptions, EnumeratorResult<bool> result) = 0;
  virtual std::optional<std::string> GetLoggedInAccountType() = 0;
  virtual bool IsAccountTypeEnabled(const std::string& accountType) const = 0;  // by the live configuration
  // A copy of the list, so later registrations do not show in it; the pointers still lead to the
  // live accounts.
  virtual std::vector<IExternalAccount*> GetRegisteredAccountTypes() const = 0;
  virtual bool AreAllInitialized() const = 0;
  virtual bool IsAccountTypeSupported(const std::string& accountType) const = 0;
};

struct ExternalAccountsSynchronizationConfiguration {
  struct Entry {
    std::string AccountType;
    // Off by default, so an entry that names only its type does not open it for sign-in.
    bool Enabled = false;
    void fields(Fields& f) { f("AccountType", AccountType), f("Enabled", Enabled); }
  };
  std::vector<Entry> AccountTypeConfigurations;
  void fields(Fields& f) { f("AccountTypeConfigurations", AccountTypeConfigurations); }
};

class IAccountState {
 public:
  virtual ~IAccountState() = default;
  virtual bool IsAccountTypeEnabled(const std::string& accountType) const = 0;
};
class AccountState final : public IAccountState {
 public:
  using Getter = Configuration::IConfigGetter<ExternalAccountsSynchronizationConfiguration>;
  explicit AccountState(Getter configuration) : configuration_(configuration) {}
  bool IsAccountTypeEnabled(const std::string& accountType) const override;

 private:
  // The getter is kept, not the configuration itself: each question fetches the value anew with
  // Get.
  Getter configuration_;
};

struct ExternalUserRegistrationBase {
  QuellarAnalytics::RequiredParam<std::string> AccountType;
  void fields(Fields& f) { f("AccountType", AccountType); }
};
// The three events share their field but are separate types, because the event name is attached to
// the type in the source file. Hence the doubled braces where they are made: the outer pair is for
// the event, the inner one for its base.
struct ExternalUserRegisteredEvent : ExternalUserRegistrationBase {};
struct ExternalUserDeregisteredEvent : ExternalUserRegistrationBase {};
struct ExternalUserDeregisteredExternallyEvent : ExternalUserRegistrationBase {};

class IAnalyticsReporter {
 public:
  virtual ~IAnalyticsReporter() = default;
  virtual void ReportRegistered(const ExternalUser& user) = 0;
  // Takes a pointer, unlike ReportRegistered, since a sign-out may find no user; null leads to a
  // client error event instead.
  virtual void ReportDeregistered(const ExternalUser* user) = 0;
  virtual void ReportDeregisteredExternally(const ExternalUser* user) = 0;
};
class AnalyticsReporter final : public IAnalyticsReporter {
 public:
  AnalyticsReporter(IAnalytics& analytics, IExternalAnalytics& externalAnalytics)
      : analytics_(analytics), externalAnalytics_(externalAnalytics) {}
  void ReportRegistered(const ExternalUser& user) override;
  void ReportDeregistered(const ExternalUser* user) override;
  void ReportDeregisteredExternally(const ExternalUser* user) override;

 private:
  IAnalytics& analytics_;
  IExternalAnalytics& externalAnalytics_;
};

class ExternalAccountRepository final : public IExternalAccountRegistry, public IExternalAccountRepository {
 public:
  ExternalAccountRepository(const IAccountState& accountState, IAnalyticsReporter& analyticsReporter)
      : accountState_(accountState), analyticsReporter_(analyticsReporter) {}
  void RegisterExternalAccount(IExternalAccount* externalAccount) override;
  bool HasValidUser() override;
  std::shared_ptr<const ExternalUser> GetUser() override;
  std::vector<ExternalUser> GetFriendsUsers() override;
  bool IsSessionValid() override;
  Step PerformLogin(std::string externalAccountType, EnumeratorResult<bool> result) override;
  Step PerformLogout(LogoutOptions logoutOptions, EnumeratorResult<bool> result) override;
  Step PerformSilentLogout(LogoutOptions logoutOptions, EnumeratorResult<bool> result) override;
  std::optional<std::string> GetLoggedInAccountType() override;
  bool IsAccountTypeEnabled(const std::string& type) const override {
    return accountState_.IsAccountTypeEnabled(type);
  }
  std::vector<IExternalAccount*> GetRegisteredAccountTypes() const override { return accounts_; }
  bool AreAllInitialized() const override;
  bool IsAccountTypeSupported(const std::string& accountType) const override;

 private:
  IExternalAccount* GetCurrentlyLoggedInAccount();

  const IAccountState& accountState_;
  IAnalyticsReporter& analyticsReporter_;
  // Borrowed pointers. Order of registration is order of precedence when several sessions are
  // valid, so register the preferred kind first.
  std::vector<IExternalAccount*> accounts_;
  // A member, so that a later lookup can see whether the last clean-up has ended before it starts
  // another.
  std::shared_ptr<Fiber> silentLogout_ = Fiber::Create();
};

struct ExternalAccountsSynchronizationSystem {
  std::shared_ptr<void> parts;  // owns the rest
  // This and the next pointer are two views of the same object, valid only while parts is held.
  IExternalAccountRegistry* externalAccountRegistry;
  IExternalAccountRepository* externalAccountRepository;
};
struct ExternalAccountsSynchronizationSystemBuilder {
  static ExternalAccountsSynchronizationSystem Build(
      IAnalytics* analytics, IExternalAnalytics* externalAnalytics,
      Configuration::IConfigurationGetterFactory* configuration);
};

}  // namespace QuellarModules::ExternalAccountsSynchronization

namespace QuellarModules::AccountModule {
class IAccount;
}

namespace QuellarModules::UserSynchronization {

// The game's part when a player is signed out unasked. This game says nothing then.
class IUserNotification {
 public:
  virtual ~IUserNotification() = default;
  // Returns a Step, so an implementation may take its time, for instance with a dialog, while the
  // caller waits; the other notification is a plain call.
  virtual Step NotifyUserLogoutFromUnsupportedAccountType() = 0;
};

}  // namespace QuellarModules::UserSynchronization

namespace QuellarModules::ProfileSynchronization {

class ILogoutNotification {
 public:
  virtual ~ILogoutNotification() = default;
  virtual void NotifyUserLoggedOutNatively(const std::string& accountType,
                                           AccountModule::IAccount& account) = 0;
};

}  // namespace QuellarModules::ProfileSynchronization

namespace Dunmere {

// The unique_ptr members make this struct move-only: whoever receives it from Build owns both
// objects, and pointers taken from it must not outlive it.
struct UserNotificationImplementationsSystem {
  std::unique_ptr<QuellarModules::UserSynchronization::IUserNotification> userNotification;
  std::unique_ptr<QuellarModules::ProfileSynchronization::ILogoutNotification> logoutNotification;
  static UserNotificationImplementationsSystem Build();
};

}  // namespace Dunmere
