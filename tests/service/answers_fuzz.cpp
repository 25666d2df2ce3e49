/*
 * Feeds arbitrary bytes to the composed game as the body of its cloud answers, and aborts when the
 * account ends up with a user or profile whose id is empty. The container is built once and two of
 * its bindings are replaced by objects kept here. Each input then changes the answer's text and
 * the player's token, runs askForEverything in a fiber and steps the fibers until the done flag is
 * set. The container lives on between inputs, so the coroutine first drops some of what the last
 * one left.
 */
#include "cloud/api/RequestFactory.h"
#include "cloud/sync/FriendsSynchronization.h"
#include "cloud/sync/UserSynchronization.h"
#include "engine/core/App.h"
#include "engine/core/Workers.h"
#include "foundation/boot/Boot.h"
#include "foundation/boot/Constants.h"
#include "foundation/composition/Container.h"
#include "foundation/fibers/FiberCtrl.h"
#include "player/account/Account.h"
#include "player/settings/CloudSettings.h"
#include "player/settings/DeviceSynchronization.h"
#include "support/DocumentMutator.h"

using namespace QuellarModules;
using QuellarCloud::RequestManagement::ICloudRequestRunner;

namespace {

// Whatever is asked, the answer is the same text.
struct OneAnswer final : ICloudRequestRunner {
  Step ExecuteRequest(std::string, engine::Value, QuellarCloud::RequestManagement::RequestPriority,
                      QuellarCloud::RequestManagement::AuthenticationMode,
                      std::function<std::shared_ptr<QuellarCloud::RequestManagement::ICloudResponse>()> empty,
                      QuellarCloud::RequestManagement::ResponseHolder result) override {
    // The caller's own factory makes the response, so it has the type which that request expects,
    // whatever the text turns out to be.
    auto response = empty();
    // The body is taken in before the response is handed over, since whoever waits for the result
    // reads it from then on.
    co_yield response->SetBody(text);
    result.set(response);
  }
  std::string text;
};

// An account that is always supported, initialized and signed in, so that registration is not held
// up for want of a user. Just the token changes from input to input. The login and logout steps
// end at once and leave their results unset.
struct Player final : ExternalAccountsSynchronization::IExternalAccount {
  using Options = ExternalAccountsSynchronization::LogoutOptions;
  std::string AccountType() const override { return "google"; }
  bool IsAccountSupportedOnPlatform() const override { return true; }
  bool HasValidUser() const override { return true; }
  bool IsInitialized() const override { return true; }
  bool IsSessionValid() const override { return true; }
  std::shared_ptr<const ExternalAccountsSynchronization::ExternalUser> GetUser() const override {
    return std::make_shared<ExternalAccountsSynchronization::ExternalUser>(
        ExternalAccountsSynchronization::ExternalUser{"Anna", "Anna", "", "7", "", token, "google"});
  }
  std::vector<ExternalAccountsSynchronization::ExternalUser> GetFriendsUsers() const override { return {}; }
  Step DoLogin(EnumeratorResult<bool>) override { co_return; }
  Step DoLogout(Options, EnumeratorResult<bool>) override { co_return; }
  Step DoSilentLogout(Options, EnumeratorResult<bool>) override { co_return; }
  std::string token;
};

// Takes the other game whenever there is a choice.
struct Chooser final : UserSettings::IUserSettingsProvider {
  void ShowIncompatibilityInfo(const std::string&) override {}
  Step ShowApplicationQuitView() override { co_return; }
  Step ChooseUserSettingsForUserSwitch(engine::Value, engine::Value,
                                       EnumeratorResult<UserSettings::LoginPickResult> result) override {
    result.set(UserSettings::LoginPickResult::Continue);
    co_return;
  }
};

OneAnswer answer;
Player player;
Chooser chooser;
// Made in LLVMFuzzerInitialize and kept for the whole process, so what the services cache outlives
// a single input.
DIContainer* game = nullptr;

// Goes through device, user, friends, profile and settings one after the other, each step waiting
// for the one before. The flag belongs to the caller, whose loop does not end until it is set
// here, so the pointer stays valid.
Step askForEverything(bool* done) {
  // The length picks the path, so the input itself decides and a failure can be repeated: 3 bytes
  // clear the whole profile cache and the settings' cloud data, 4 bytes clear the cached cloud
  // profile alone.
  const bool first = answer.text.size() % 2;
  EnumeratorResult<bool> registered;
  game->Resolve<DeviceSynchronization::Persistance::IDeviceState>()->ResetDevice();
  co_yield game->Resolve<DeviceSynchronization::IDeviceRegistrator>()->CreateOrUpdateDevice();
  co_yield game->Resolve<UserSynchronization::IUserRegistrator>()->CreateOrUpdateUser(registered);
  co_yield game->Resolve<FriendsSynchronization::IFriendsDataDownloader>()->UpdateFriendDataNow();
  auto* profiles = game->Resolve<ProfileSynchronization::IProfileAccess>();
  first ? profiles->ClearCache() : profiles->ClearCachedCloudProfile();
  co_yield profiles->EnsureProfileExists({});
  co_yield profiles->Synchronize({});
  auto* settings = game->Resolve<IUserSettings>();
  // A cast to a reference throws std::bad_cast if the settings lack this interface, so the step
  // can't be skipped unnoticed.
  if (first) dynamic_cast<UserSettings::ICloudDataCache&>(*settings).Set(std::nullopt);
  co_yield settings->SyncUserSettingsAndWaitForFinish();
  *done = true;
}

}  // namespace

// One document has to serve all the requests, so it holds the fields of every answer side by side.
// The ids fit together: the settings belong to user "u", the friend's settings to friend "f", and
// the external id 7 is the one that Player also gives.
std::string startingDocument(unsigned) {
  return R"({"returnCode":0,"errorInfo":"","time":1700000000,"nonce":{"session":"s","value":"v"},)"
         R"("device":{"_id":"d","pushEnabled":true,"countryCode":"US"},)"
         R"("user":{"_id":"u","externalId":"7","displayName":"Anna Tar","authSecret":"x","pushEnabled":true},)"
         R"("friends":[{"_id":"f","externalId":"8"}],"settings":[{"userId":"f","publicSettings":{}}],)"
         R"("profile":{"_id":"p","userName":"Anna","publicData":{"a":{"b":1}},)"
         R"("avatar":{"type":"game","value":"seal","features":{"frame":"gold"}}},"minCompatibleVersion":"1.0.0",)"
         R"("userSettings":{"_id":"s","userId":"u","version":2,"publicSettings":{},)"
         R"("privateSettings":{"in":{"it":{"Coin":2000}},"userProgression":{"progress":3}}}})";
}

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  engine::App::current().start({.offscreen = true});
  engine::environment().log = [](auto, auto, auto) {};
  Constants::CLOUD_URL = "http://127.0.0.1:1";  // else a service works in threads while the target ends
  game = new DIContainer;
  Dunmere::BootStrapping::Boot::Configure(*game);
  // Both bindings are replaced after Boot has made its own and before the first Resolve, so that
  // services are put together with these objects. They are globals, as the container is given just
  // their addresses.
  game->Configuration.ForAll().WhenInjecting<ICloudRequestRunner>().UseObject(&answer);
  game->Configuration.ForAll().WhenInjecting<UserSettings::IUserSettingsProvider>().UseObject(&chooser);
  game->Resolve<ExternalAccountsSynchronization::IExternalAccountRegistry>()->RegisterExternalAccount(
      &player);
  return 0;
}

// Any text as the service's answer to everything: nothing throws, and nobody is known without an id.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static FiberRunner fibers;
  static int asked = 0;
  answer.text.assign(reinterpret_cast<const char*>(data), size);
  player.token = std::to_string(++asked);  // else there is nothing new to register
  bool done = false;
  fibers.Run(askForEverything(&done));
  // Work done in other threads is awaited first, then the fibers take a step and may pick it up.
  // This repeats until the coroutine has reached its last line.
  while (!done) {
    engine::workers::waitForNew();
    FiberCtrl::ForceUpdate();
  }
  // Ends what the services still have running in the shared pool, so that no fiber of this input
  // goes on into the next.
  FiberCtrl::Pool().TerminateAll();
  auto* account = game->Resolve<IAccount>();
  // An answer such as {"user":{}} brings a user without an id, which must not count as valid. The
  // fuzzer notices a broken rule by the abort.
  if (account->HasValidCloudUser() && account->GetCloudUser()->CloudId.empty()) std::abort();
  if (account->HasValidProfile() && account->GetProfile()->Id().empty()) std::abort();
  return 0;
}
