/*
 * Drives the cloud synchronizer, the repository of outside accounts and the Google sign-in against
 * small fakes, with no network and no real account behind them. The fakes note down what is asked
 * of them or hand back prepared results, and the tests compare those records. Work comes as Step
 * coroutines that run() takes to their end before it returns, so an outcome can be read on the
 * next line. The sources of data share two strings, which must be cleared before a new round is
 * judged.
 */
#include <gtest/gtest.h>

#include "cloud/client/RequestInterception.h"
#include "cloud/sync/CloudSynchronizer.h"
#include "cloud/sync/ExternalAccounts.h"
#include "engine/device/Facts.h"
#include "player/account/GoogleAccount.h"
#include "support/Game.h"
#include "support/PlayerStubs.h"

using namespace QuellarModules;

namespace {

// Steps a fiber of its own until it has terminated, without drawing game frames, so it suits steps
// whose end doesn't depend on the game moving on.
void run(Step step) {
  Fiber fiber;
  fiber.Start(std::move(step));
  fiber.StepUntilTerminated();
}

// --- sources of data --------------------------------------------------------------------------------------

using CloudSynchronization::SynchronizationFrequency;
using QuellarCloud::RequestManagement::AuthenticationMode;

// One letter is added per call, so the strings show order as well as number. They stand outside
// Source because static members of a template would be separate for each letter.
std::string asked, delivered;

template <char Name>
struct Source final : CloudSynchronization::CloudSynchronizable<bool> {
  Source(AuthenticationMode mode, SynchronizationFrequency frequency) : mode(mode), frequency(frequency) {}
  AuthenticationMode GetAuthenticationMode() const override { return mode; }
  SynchronizationFrequency GetSynchronizationFrequency() const override { return frequency; }
  using CloudSynchronizable::OnNewData, CloudSynchronizable::Synchronize;
  // Leaves its result unset: the tests look at who was asked and who was told, and OnNewData
  // ignores the value it gets.
  Step Synchronize(EnumeratorResult<bool>) override {
    asked += Name;
    co_return;
  }
  void OnNewData(const bool&) override { delivered += Name; }
  AuthenticationMode mode;
  SynchronizationFrequency frequency;
};

// The repository is given a pointer to this object, so a test can change available between two
// rounds and have the synchronizer see it.
struct Known final : QuellarCloud::RequestManagement::IAuthenticationProvider {
  Known(AuthenticationMode mode, bool available) : mode(mode), available(available) {}
  AuthenticationMode GetAuthorizationMode() const override { return mode; }
  bool IsAvailable() const override { return available; }
  std::string GetSecretPart() const override { return ""; }
  AuthenticationMode mode;
  bool available;
};

// Sources are asked by mode first and then by the number given at registration: 'n' with 0 comes
// before 'd' with 10, and 'd' before 'e' with 0, although 'e' was registered earlier.
TEST(CloudSynchronizer, AsksItsSourcesInOrderAndKeepsTheirData) {
  Game game;
  AnalyticsStub analytics;
  RuntimeTools::EngineApplication application;
  QuellarCloud::RequestManagement::AuthenticationProviderRepository repository;
  Known device(AuthenticationMode::Device, true), user(AuthenticationMode::User, false);
  repository.Register(&device);
  repository.Register(&user);
  auto system =
      CloudSynchronization::CloudSynchronizableSystemBuilder::Build(&repository, &analytics, &application);

  Source<'u'> ofUser(AuthenticationMode::User, SynchronizationFrequency::Resume);
  Source<'n'> open(AuthenticationMode::None, SynchronizationFrequency::NewSession);
  Source<'d'> first(AuthenticationMode::Device, SynchronizationFrequency::Resume);
  Source<'e'> later(AuthenticationMode::Device, SynchronizationFrequency::NewSession);
  auto* all = system.cloudSynchronizer;
  all->RegisterCloudSynchronizable(&ofUser, 0);
  all->RegisterCloudSynchronizable(&open, 0);
  all->RegisterCloudSynchronizable(&later, 0);
  all->RegisterCloudSynchronizable(&first, 10);

  // Clears the two records but not what the distributor still holds from earlier rounds, which the
  // check of "dedu" relies on.
  auto synchronize = [&](bool isNewSession) {
    asked.clear();
    delivered.clear();
    EnumeratorResult<bool> ran;
    run(all->Synchronize(ran, isNewSession));
    return ran.value();
  };
  EXPECT_TRUE(synchronize(true));
  EXPECT_EQ(asked, "nde") << "and none of a user who isn't signed in";
  EXPECT_EQ(delivered, "n") << "at once, as it needs no credentials";
  user.available = true;
  // Not a new session, so the two NewSession sources 'n' and 'e' are left out. The user is
  // available by now, which lets 'u' follow 'd'.
  EXPECT_TRUE(synchronize(false));
  EXPECT_EQ(asked, "du");
  // Hands over what both rounds left waiting, oldest first: "de" from the new session, then "du".
  // The second call finds nothing left and adds no letter.
  system.cloudSynchronizableDataDistributor->Deliver();
  EXPECT_EQ(delivered, "dedu");
  system.cloudSynchronizableDataDistributor->Deliver();
  EXPECT_EQ(delivered, "dedu");
  // Two rounds have run by now, yet one event is logged, and it is marked as the first
  // synchronization.
  EXPECT_EQ(analytics.names(), "cloudSynchronized ");
  EXPECT_TRUE(analytics.logged[0].parameters["IsFirstSynchronization"]["required"].truth());

  auto& reachability = engine::device::facts().reachability;
  // The facts about the device are reached by reference and outlast this test, so the old function
  // is put back at the end. The checks in between are EXPECT and not ASSERT, which would return
  // before that.
  auto before = std::exchange(reachability, [] { return engine::device::Reachability::NotReachable; });
  EXPECT_FALSE(synchronize(true));
  EXPECT_EQ(asked, "");
  reachability = before;
}

// --- outside accounts -------------------------------------------------------------------------------------

struct Outside final : ExternalAccountsSynchronization::IExternalAccount {
  using Options = ExternalAccountsSynchronization::LogoutOptions;
  Outside(std::string type, bool in) : type(std::move(type)), in(in) {}
  std::string AccountType() const override { return type; }
  bool IsAccountSupportedOnPlatform() const override { return true; }
  bool HasValidUser() const override { return in; }
  bool IsInitialized() const override { return true; }
  bool IsSessionValid() const override { return in; }
  // There is no user object even when signed in; whether there is a valid user is told by the flag
  // alone.
  std::shared_ptr<const ExternalAccountsSynchronization::ExternalUser> GetUser() const override {
    return nullptr;
  }
  std::vector<ExternalAccountsSynchronization::ExternalUser> GetFriendsUsers() const override { return {}; }
  Step DoLogin(EnumeratorResult<bool> result) override {
    in = true;
    result.set(true);
    co_return;
  }
  Step DoLogout(Options, EnumeratorResult<bool> result) override {
    in = false;
    result.set(true);
    co_return;
  }
  // Passes on the Step of DoLogout, so both ways of signing out clear the same flag.
  Step DoSilentLogout(Options options, EnumeratorResult<bool> result) override {
    return DoLogout(options, result);
  }
  std::string type;
  bool in;
};

// Shows what a login needs: an account registered under the type, and a type that the
// configuration enables. The type is compared exactly, so "Google" fails where "google" succeeds.
TEST(ExternalAccounts, OneAtATimeAndOnlyWhatIsAllowed) {
  Game game;
  AnalyticsStub analytics;
  struct Allowed final : ExternalAccountsSynchronization::IAccountState {
    bool IsAccountTypeEnabled(const std::string& type) const override { return type == "google"; }
  } allowed;
  ExternalAccountsSynchronization::AnalyticsReporter reporter(analytics, analytics);
  ExternalAccountsSynchronization::ExternalAccountRepository accounts(allowed, reporter);
  // With no account registered there is none that isn't initialized, so the answer is true.
  EXPECT_TRUE(accounts.AreAllInitialized());
  EXPECT_FALSE(accounts.GetLoggedInAccountType());
  auto signIn = [&](const char* type) {
    EnumeratorResult<bool> done;
    run(accounts.PerformLogin(type, done));
    return done.value();
  };
  EXPECT_FALSE(signIn("google")) << "there is none yet";
  Outside google("google", false), apple("apple", false);
  accounts.RegisterExternalAccount(&google);
  accounts.RegisterExternalAccount(&apple);
  EXPECT_FALSE(signIn("apple")) << "not in this configuration";
  EXPECT_FALSE(signIn("Google"));
  EXPECT_TRUE(signIn("google"));
  // Set directly, as if the player had signed in outside PerformLogin, which leaves two accounts
  // signed in at once.
  apple.in = true;
  // Asking has an effect: during this call the repository signs the other account out, so the
  // check of apple.in has to come after it.
  EXPECT_EQ(accounts.GetLoggedInAccountType(), "google");
  EXPECT_FALSE(apple.in) << "signed out: one account counts";
  std::string native;
  accounts.AccountLoggedOut.add([&](const std::string& type) { native = type; });
  // Raised without arguments by the account; the repository's event of the same name adds the
  // type, so listeners know whose session ended.
  google.AccountLoggedOut();
  EXPECT_EQ(native, "google");
}

// --- the other sign-in ------------------------------------------------------------------------------------

struct Published final : GoogleSignin::IGoogleSigninService {
  void SetConfiguration(const GoogleSignin::GoogleSigninConfiguration& c) override { id = c.WebClientId; }
  Step Login(EnumeratorResult<GoogleSignin::Services::LoginResult> result) override {
    result.set(login);
    co_return;
  }
  void Logout() override { did += "out "; }
  void Disconnect() override { did += "disconnect "; }
  Step Refresh(EnumeratorResult<GoogleSignin::Services::RefreshResult> result) override {
    result.set(refresh);
    co_return;
  }
  GoogleSignin::Services::LoginResult login;
  GoogleSignin::Services::RefreshResult refresh;
  std::string id, did;
};

TEST(PublishedSignin, TellsWhatCameOfIt) {
  using GoogleSignin::Services::StatusCode;
  using GoogleSynchronization::RefreshState;
  Game game;
  auto owned = std::make_unique<Published>();
  // Taken before the pointer is moved into signin. The move leaves the object where it is, so the
  // reference holds as long as signin lives.
  Published& service = *owned;
  GoogleSignin::GoogleSignin signin(std::move(owned), {"client", "", ""});
  EXPECT_EQ(service.id, "client");
  auto user = std::make_shared<GoogleSynchronization::GoogleUser>();
  // A set first flag gives the fixed text "cancelled", a set second flag gives the last text and
  // not the code "Timeout", and with neither set there is no error. Success is expected exactly
  // when the error is empty.
  for (const auto& [given, error] : std::vector<std::pair<GoogleSignin::Services::LoginResult, std::string>>{
           {{true, false, nullptr, "", ""}, "cancelled"},
           {{false, true, nullptr, "Timeout", "too slow"}, "too slow"},
           {{false, false, user, "", ""}, ""}}) {
    service.login = given;
    EnumeratorResult<GoogleSynchronization::LoginResult> result;
    run(signin.Login(result));
    EXPECT_EQ(result.value().Success, error.empty());
    EXPECT_EQ(result.value().Error.value_or(""), error);
    // The user is passed through as the same pointer, and stays null in the two cases that fail.
    EXPECT_EQ(result.value().GoogleUser, given.Result);
  }
  // Just the status differs between the cases. InvalidAccount replaces the service's "why" with
  // "invalid_grant" and is the one that counts as revoked; NetworkError puts its name before
  // "why"; None leaves "why" as it is; Canceled drops it. The last three keep the state Unknown,
  // so they are no proof that access was withdrawn.
  for (auto [status, error, state] :
       {std::tuple(StatusCode::InvalidAccount, "invalid_grant", RefreshState::Revoked),
        {StatusCode::NetworkError, "NetworkError why", RefreshState::Unknown},
        {StatusCode::None, "why", RefreshState::Unknown},
        {StatusCode::Canceled, "", RefreshState::Unknown}}) {
    service.refresh = {true, nullptr, status, "why"};
    EnumeratorResult<GoogleSynchronization::RefreshResult> result;
    run(signin.RefreshLogin(result));
    EXPECT_EQ(result.value().Error.value_or(""), error);
    EXPECT_EQ(result.value().RefreshState, state) << error;
  }
  // The first logout adds "out "; the second, with true, adds "disconnect out ", so disconnecting
  // has to come before signing out.
  run(signin.Logout({false}, {}));
  run(signin.Logout({true}, {}));
  EXPECT_EQ(service.did, "out disconnect out ");
}

}  // namespace
