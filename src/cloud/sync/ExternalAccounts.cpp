/*
 * Decides which registered outside account counts as signed in, and runs sign-in and sign-out
 * through it with a report to analytics. No current account is stored: the queries about it walk
 * the registered ones again on each call, so the answer follows their sessions. Sign-in goes by
 * account type and must pass registration, platform and configuration checks; both kinds of
 * sign-out act on whichever account is current. Build ties configuration, reporter and repository
 * together, and the last part supplies notifications that do nothing.
 */
#include "cloud/sync/ExternalAccounts.h"

#include <algorithm>

#include "diagnostics/analytics/CommonEvents.h"
#include "diagnostics/analytics/ExternalAnalytics.h"
#include "engine/core/Environment.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/logging/Logger.h"

namespace QuellarModules::ExternalAccountsSynchronization {
namespace {

constexpr QuellarLogging::LogCategory LogCategory{"ExternalAccountsSynchronization"};

void error(const std::string& text) {
  QuellarLogging::Log::Error(LogCategory, [&] { return text; });
}

}  // namespace

BUILDER(ExternalAccountsSynchronizationSystemBuilder)
TYPE(ExternalAccountsSynchronizationConfiguration, Configuration::ConfigProvider{"AccountTypes"})
using QuellarAnalytics::EventAttribute;
TYPE(ExternalUserRegisteredEvent, EventAttribute("externalUserRegistered"))
TYPE(ExternalUserDeregisteredEvent, EventAttribute("externalUserDeregistered"))
TYPE(ExternalUserDeregisteredExternallyEvent, EventAttribute("externalUserDeregisteredExternally"))

bool AccountState::IsAccountTypeEnabled(const std::string& accountType) const {
  // The first entry for a type decides, so with A off and then A on in the list, A is off. A type
  // that is not listed counts as off: a new kind of account needs an entry before anyone can sign
  // in with it.
  for (const auto& entry : configuration_.Get()->AccountTypeConfigurations)
    if (entry.AccountType == accountType) return entry.Enabled;
  return false;
}

void AnalyticsReporter::ReportRegistered(const ExternalUser& user) {
  analytics_.LogEvent(ExternalUserRegisteredEvent{{user.AccountType}});
  externalAnalytics_.Track("user_registered", user.AccountType);
}

// The user is null when the account had none just before the sign-out. That is still recorded, but
// as a client error with the call stack, since there is no user to take the account type from.
void AnalyticsReporter::ReportDeregistered(const ExternalUser* user) {
  if (user)
    analytics_.LogEvent(ExternalUserDeregisteredEvent{{user->AccountType}});
  else
    analytics_.LogEvent(Analytics::Events::ClientErrorEvent("ExternalUserLogoutNoUser", engine::stackText()));
}

void AnalyticsReporter::ReportDeregisteredExternally(const ExternalUser* user) {
  if (user)
    analytics_.LogEvent(ExternalUserDeregisteredExternallyEvent{{user->AccountType}});
  else
    analytics_.LogEvent(
        Analytics::Events::ClientErrorEvent("ExternalUserLogoutExternallyNoUser", engine::stackText()));
}

// Does not look for duplicates. Register each account once: a second entry for the same one would
// pass as another signed-in account and get it signed out.
void ExternalAccountRepository::RegisterExternalAccount(IExternalAccount* externalAccount) {
  accounts_.push_back(externalAccount);
  // The handler holds both this and the account as bare pointers, so the repository must still
  // exist whenever the account raises its event. It adds the account type, which the account's own
  // event does not carry.
  externalAccount->AccountLoggedOut.add(
      [this, externalAccount] { AccountLoggedOut(externalAccount->AccountType()); });
}

// Not a plain lookup: the first valid, supported account in registration order wins, and a further
// one can have its sign-out started. With A, B and C all valid it returns A and starts on B; while
// B's sign-out is running, C is only logged and has to wait for a later call.
IExternalAccount* ExternalAccountRepository::GetCurrentlyLoggedInAccount() {
  IExternalAccount* current = nullptr;
  for (IExternalAccount* account : accounts_) {
    if (!account->IsSessionValid() || !account->IsAccountSupportedOnPlatform()) continue;
    if (!current) {
      current = account;
      continue;
    }
    error("Multiple accounts logged in! This is not supported! Logging out of excessive account!");
    // One fiber serves these sign-outs, so the next starts only once the last has ended, and
    // repeated queries do not pile them up. LogoutEverywhere is false here, nobody reads the
    // result, and the analytics reporter is not told, since the account is called directly.
    if (silentLogout_->IsTerminated()) silentLogout_->Start(account->DoSilentLogout({false}, {}));
  }
  return current;
}

// A valid session makes an account current; its user is a separate question, so this can be false
// while IsSessionValid is true.
bool ExternalAccountRepository::HasValidUser() {
  const IExternalAccount* account = GetCurrentlyLoggedInAccount();
  return account && account->HasValidUser();
}

std::shared_ptr<const ExternalUser> ExternalAccountRepository::GetUser() {
  const IExternalAccount* account = GetCurrentlyLoggedInAccount();
  return account ? account->GetUser() : nullptr;
}

std::vector<ExternalUser> ExternalAccountRepository::GetFriendsUsers() {
  const IExternalAccount* account = GetCurrentlyLoggedInAccount();
  return account ? account->GetFriendsUsers() : std::vector<ExternalUser>();
}

bool ExternalAccountRepository::IsSessionValid() {
  const IExternalAccount* account = GetCurrentlyLoggedInAccount();
  return account && account->IsSessionValid();
}

std::optional<std::string> ExternalAccountRepository::GetLoggedInAccountType() {
  const IExternalAccount* account = GetCurrentlyLoggedInAccount();
  return account ? std::optional(account->AccountType()) : std::nullopt;
}

// The type is taken by value because a coroutine keeps its parameters across suspensions, and a
// reference could outlive the caller's string. Each refusal logs its own reason and ends before
// the account's DoLogin.
Step ExternalAccountRepository::PerformLogin(std::string type, EnumeratorResult<bool> result) {
  if (accounts_.empty()) {
    error("No external account types registered!");
    co_return;
  }
  auto found = std::find_if(accounts_.begin(), accounts_.end(),
                            [&](const IExternalAccount* one) { return one->AccountType() == type; });
  if (found == accounts_.end()) {
    error("External account type of " + type + " not registered!");
    co_return;
  }
  IExternalAccount* account = *found;
  if (!account->IsAccountSupportedOnPlatform()) {
    error("External account type of " + type + " not supported!");
    co_return;
  }
  // The configuration stops new sign-ins only. An account already signed in stays current when its
  // type is switched off, as the lookup does not ask for this.
  if (!IsAccountTypeEnabled(type)) {
    error("External account type of " + type + " is disabled from live-ops configuration!");
    co_return;
  }
  co_yield account->DoLogin(result);
  if (!result.value()) co_return;
  // A sign-in that succeeds without a user goes unreported, as the report is built from the user.
  if (auto user = account->GetUser()) analyticsReporter_.ReportRegistered(*user);
}

Step ExternalAccountRepository::PerformLogout(LogoutOptions logoutOptions, EnumeratorResult<bool> result) {
  // Set before the lookup, so that having nobody to sign out reads as false.
  result.set(false);
  IExternalAccount* account = GetCurrentlyLoggedInAccount();
  if (!account) co_return;
  // Taken before the sign-out, while the account can still name its user. The shared_ptr keeps
  // that user alive through the wait, so the report has its account type.
  std::shared_ptr<const ExternalUser> user = account->GetUser();
  co_yield account->DoLogout(logoutOptions, result);
  if (result.value()) analyticsReporter_.ReportDeregistered(user.get());
}

// Same order as PerformLogout, but through the account's silent sign-out, and reported as one that
// came from outside.
Step ExternalAccountRepository::PerformSilentLogout(LogoutOptions logoutOptions,
                                                    EnumeratorResult<bool> result) {
  result.set(false);
  IExternalAccount* account = GetCurrentlyLoggedInAccount();
  if (!account) co_return;
  std::shared_ptr<const ExternalUser> user = account->GetUser();
  co_yield account->DoSilentLogout(logoutOptions, result);
  if (result.value()) analyticsReporter_.ReportDeregisteredExternally(user.get());
}

// With no account registered this is true, so the answer means something only after registration.
bool ExternalAccountRepository::AreAllInitialized() const {
  return std::all_of(accounts_.begin(), accounts_.end(),
                     [](const auto* one) { return one->IsInitialized(); });
}

// Supported means registered here: neither the platform nor the configuration is asked, so
// PerformLogin can still refuse a type for which this is true.
bool ExternalAccountRepository::IsAccountTypeSupported(const std::string& accountType) const {
  return std::any_of(accounts_.begin(), accounts_.end(),
                     [&](const auto* one) { return one->AccountType() == accountType; });
}

ExternalAccountsSynchronizationSystem ExternalAccountsSynchronizationSystemBuilder::Build(
    IAnalytics* analytics, IExternalAnalytics* externalAnalytics,
    Configuration::IConfigurationGetterFactory* configuration) {
  struct Parts {
    Parts(IAnalytics& analytics, IExternalAnalytics& externalAnalytics, AccountState::Getter configuration)
        : reporter(analytics, externalAnalytics), accountState(configuration) {}
    AnalyticsReporter reporter;
    AccountState accountState;
    // Keeps references to the two members above, so it must stay last: members are built in this
    // order and destroyed in reverse.
    ExternalAccountRepository repository{accountState, reporter};
  };
  auto parts = std::make_shared<Parts>(
      *analytics, *externalAnalytics,
      configuration->GetConfiguration<ExternalAccountsSynchronizationConfiguration>());
  // Both pointers lead to the one repository, seen through its two interfaces. As a shared_ptr to
  // void, parts still destroys the Parts object correctly.
  return {parts, &parts->repository, &parts->repository};
}

}  // namespace QuellarModules::ExternalAccountsSynchronization

namespace Dunmere {
namespace {

struct SilentUserNotification final : QuellarModules::UserSynchronization::IUserNotification {
  // The co_return makes this a coroutine that ends at once, so a caller that waits for it simply
  // goes on.
  Step NotifyUserLogoutFromUnsupportedAccountType() override { co_return; }
};
struct SilentLogoutNotification final : QuellarModules::ProfileSynchronization::ILogoutNotification {
  void NotifyUserLoggedOutNatively(const std::string&, QuellarModules::AccountModule::IAccount&) override {}
};

}  // namespace

BUILDER(UserNotificationImplementationsSystem)

UserNotificationImplementationsSystem UserNotificationImplementationsSystem::Build() {
  return {std::make_unique<SilentUserNotification>(), std::make_unique<SilentLogoutNotification>()};
}

}  // namespace Dunmere
