/*
 * Plays whole sessions of one or more phones against a service that runs in the test, and checks
 * what becomes of accounts, progress, coins and profiles when answers are late, lost, empty or
 * refused. A folder stands for the storage of a phone and another for that of the service, so a
 * phone is switched off by ending its block and on again by making a new one on the same folder.
 * Steps run as fibers while the game's frames advance. Tests bend single answers of the service
 * beforehand and then look at the player's records, the requests received or the service's own
 * data.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "cloud/sync/UserSynchronization.h"
#include "engine/canvas/Text.h"
#include "engine/device/Facts.h"
#include "engine/device/Phone.h"
#include "engine/resources/Resources.h"
#include "engine/storage/Storage.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "foundation/logging/Logger.h"
#include "meta/economy/inventory/InventoryState.h"
#include "meta/world/customisation/Episodes.h"
#include "player/account/Account.h"
#include "player/progress/MainProgressionModel.h"
#include "player/settings/CloudSettings.h"
#include "player/settings/DeviceSynchronization.h"
#include "service/LocalService.h"
#include "support/Folder.h"
#include "support/Game.h"
#include "ui/screens/MainView.h"

using namespace QuellarModules;
using ExternalAccountsSynchronization::ExternalUser;

namespace {

// An outside service that knows one player.
struct SignIn final : ExternalAccountsSynchronization::IExternalAccount {
  using Options = ExternalAccountsSynchronization::LogoutOptions;
  std::string AccountType() const override { return "google"; }
  bool IsAccountSupportedOnPlatform() const override { return true; }
  // The user pointer is the whole state: set means signed in with a valid session, null means
  // signed out.
  bool HasValidUser() const override { return user != nullptr; }
  bool IsInitialized() const override { return true; }
  bool IsSessionValid() const override { return user != nullptr; }
  std::shared_ptr<const ExternalUser> GetUser() const override { return user; }
  std::vector<ExternalUser> GetFriendsUsers() const override {
    std::vector<ExternalUser> users;
    // Only the id is filled in; names of friends have to come from the service.
    for (const std::string& id : friends) users.emplace_back().Id = id;
    return users;
  }
  // Signs in whoever is named in who at that moment, so a test changes players by setting who
  // first. "Anna" becomes "Anna Tar" with "id-Anna" and "token-Anna", values that other tests look
  // for.
  Step DoLogin(EnumeratorResult<bool> result) override {
    user = std::make_shared<ExternalUser>(
        ExternalUser{who + " Tar", who, "Tar", "id-" + who, "", "token-" + who, "google"});
    result.set(true);
    co_return;
  }
  Step DoLogout(Options, EnumeratorResult<bool> result) override {
    user.reset();
    result.set(true);
    co_return;
  }
  Step DoSilentLogout(Options options, EnumeratorResult<bool> result) override {
    return DoLogout(options, result);
  }
  std::string who;
  std::vector<std::string> friends;
  std::shared_ptr<const ExternalUser> user;
};

// A phone from being switched on to being switched off. The container is reached through a static
// function, so the tests end one phone before they make the next.
struct Phone {
  Phone(const Folder& storage, const std::string& player, const std::string& version = "1.0.0",
        const std::string& id = "")
      : game({.scene = "Boot", .storage = storage.path()}) {
    outside.who = player;
    // Version and id are set before the first frames run, so that what starts in those frames
    // already sees them.
    engine::device::phone().versionName = version;
    engine::device::phone().id = id;
    game.step(5);
    container().Resolve<ExternalAccountsSynchronization::IExternalAccountRegistry>()->RegisterExternalAccount(
        &outside);
    settings = container().Resolve<IUserSettings>();
    account = container().Resolve<IAccount>();
  }
  // Stores the records and writes them to disk while the game still exists. Without this a later
  // phone on the same folder would miss the last changes.
  ~Phone() {
    settings->SaveLocalSettings();
    engine::storage::saveToDisk();
  }
  static DIContainer& container() { return *Dunmere::BootStrapping::Boot::Container(); }
  // Gives a reference into the live record, so tests set the level by assigning to it.
  std::int32_t& progress() {
    return settings->GetSettings<GameCore::MainProgression::MainProgressionModel::PersistableState>()
        ->Progress;
  }
  Inventory::PersistableState& items() { return *settings->GetSettings<Inventory::PersistableState>(); }
  Dunmere::Episodes::IEpisodeModel& episodes() {
    return *container().Resolve<Dunmere::Episodes::IEpisodeModel>();
  }
  void run(Step step) {
    bool done = false;
    // The step and the pointer are passed as parameters because a coroutine keeps its parameters
    // in its own frame; captures would be lost with the lambda, which is gone at the end of this
    // statement. The flag turns true only after the inner step has finished.
    fibers.Run([](Step step, bool* done) -> Step {
      co_yield std::move(step);
      *done = true;
    }(std::move(step), &done));
    EXPECT_TRUE(game.runUntil([&] { return done; }));
  }
  // Logs in and then waits for a full synchronization, so the records are already merged when it
  // returns.
  void signIn() {
    EnumeratorResult<bool> signedIn;
    run(account->DoLogin("google", signedIn));
    EXPECT_TRUE(signedIn.value());
    synchronize();
  }
  void synchronize() { run(settings->SyncUserSettingsAndWaitForFinish()); }

  // Declared before the game and so destroyed after it, as the game's container is given a pointer
  // to this object.
  SignIn outside;
  Game game;
  FiberRunner fibers;
  IUserSettings* settings;
  IAccount* account;
};

TEST(Account, APlayersProgressFollowsToAnotherPhone) {
  Folder cloud, oldPhone, newPhone;
  std::int32_t coins = 0;
  service::LocalService service(cloud.path());
  {
    Phone phone(oldPhone, "Anna");
    phone.progress() = 12;
    phone.items().Set("Coin", 700);
    phone.episodes().SetCurrentEpisode("second");
    phone.signIn();
    EXPECT_EQ(phone.account->GetFirstName(), "Anna");
  }
  {
    Phone phone(newPhone, "Anna");
    phone.signIn();
    EXPECT_EQ(phone.progress(), 12);
    EXPECT_EQ(phone.episodes().CurrentEpisode(), "second") << "the king thanks once";
    phone.episodes().SetCurrentEpisode("third");
    // Reckoned before either phone earns anything more: 100 will be added here and 50 on the old
    // phone, which doesn't know of the 100. Both gains must be in the sum at the end.
    coins = phone.items().Get("Coin") + 100 + 50;
    phone.progress() = 14;
    phone.items().Add("Coin", 100);
    phone.synchronize();
  }
  {
    Phone phone(oldPhone, "Anna");
    EXPECT_EQ(phone.account->GetDisplayName(), "Anna Tar");  // still signed in
    phone.progress() = 13;
    phone.items().Add("Coin", 50);
    phone.synchronize();
    EXPECT_EQ(phone.progress(), 14);  // no level and no coin is lost
    // The level follows from phone to phone, but an episode already chosen here is not replaced by
    // the "third" of the other phone.
    EXPECT_EQ(phone.episodes().CurrentEpisode(), "second") << "he stays where he is";
    EXPECT_EQ(phone.items().Get("Coin"), coins);
    // The service holds settings by user, and with a single user the first entry is Anna's.
    EXPECT_EQ(coins, service.data()["settings"]
                         .asTable()
                         ->begin()
                         ->second["privateSettings"]["in"]["it"]["Coin"]
                         .number());
  }
}

// The service has taken it, or has not: the player can't know. Meanwhile another phone may go on.
TEST(Account, WhatWasSentCountsOnceThoughTheAnswerIsLost) {
  // Three passes share one cloud: the first document, a change to it, and a change after a new
  // installation. In each the phone saves four times without ever getting an answer. With
  // isOtherFaster a second phone synchronizes before the first one is heard again.
  for (bool isOtherFaster : {false, true}) {
    Folder cloud, storage, installedAnew, other;
    service::LocalService service(cloud.path());
    service.keepRequests();
    const char *create = "/game/v1/user-settings/create", *patch = "/game/v2/user-settings/patch",
               *get = "/game/v1/user-settings/get";
    const service::Outgoing cut{.cut = true};
    std::int32_t coins = 1000;
    for (const auto& [path, folder] :
         {std::pair(create, &storage), {patch, &storage}, {patch, &installedAnew}}) {
      {
        Phone phone(*folder, "Anna", "1.0.0", "first");
        service.always(create, cut);
        // In the first pass the phone brings the coins itself. After a new installation it begins
        // with 0, so the full count seen after signing in can only have come from the cloud. A
        // phone that is still signed in keeps what it has.
        if (!phone.account->HasValidCloudUser()) phone.items().Set("Coin", path == create ? coins : 0);
        if (path == patch) phone.signIn();
        EXPECT_EQ(phone.items().Get("Coin"), coins);
        service.always(patch, cut);
        for (int save = 0; save < 4; ++save) {  // the service takes the second one
          phone.items().Add("Coin", 100);
          path == create&& save == 0 ? phone.signIn() : phone.synchronize();
          if (save != 1) continue;
          service.always(path, {});
          // Hands the last request to the service again, this time with the path open, so the
          // service stores it although the phone saw its own attempt fail. Then the path is cut
          // once more, and fetching too, so the phone can't find out.
          service.answer(service.received(path).back());
          service.always(path, cut);
          service.always(get, cut);
        }
        coins += 400;
      }
      for (const char* restored : {create, patch, get}) service.always(restored, {});
      if (isOtherFaster) {
        Phone phone(other, "Anna", "1.0.0", "other");
        if (!phone.account->HasValidCloudUser()) phone.items().Set("Coin", 0);
        phone.signIn();
        // Of the four gains of 100 the service has two. In the first pass that is 1000 + 200 =
        // 1200 against 1400 on the phone, and the 1 added here makes the expected total 1401.
        EXPECT_EQ(phone.items().Get("Coin"), coins - 200);
        phone.items().Add("Coin", 1);
        phone.synchronize();
        coins += 1;
      }
      // The first phone synchronizes, then the other, then the first again, so a gain counted
      // twice on either side would show by the last round at the latest.
      for (const Folder* one : {folder, &other, folder}) {
        if (one == &other && !isOtherFaster) continue;
        Phone phone(*one, "Anna", "1.0.0", one == &other ? "other" : "first");
        phone.synchronize();
        phone.synchronize();  // after what was fetched, what is new here
        EXPECT_EQ(phone.items().Get("Coin"), coins) << path;
      }
    }
  }
}

// After damage the store is as it was a save before, and the cloud may have had the coins since.
TEST(Account, AnOlderStoreBringsNoCoinTwice) {
  Folder cloud, storage, before;
  service::LocalService service(cloud.path());
  std::int32_t coins;
  {
    Phone phone(storage, "Anna", "1.0.0", "first");
    phone.signIn();
    phone.items().Add("Coin", 100);
    coins = phone.items().Get("Coin");
    phone.settings->SaveLocalSettings();
    engine::storage::saveToDisk();
    // The copy has the 100 coins but nothing of the synchronization that follows. The block's end
    // writes to the first folder and leaves the copy as it is.
    Folder::copy(storage.path(), before.path());
    phone.synchronize();
  }
  // The same device id makes this the same phone with an older memory: to it the 100 coins look
  // unsent, though the cloud has them.
  Phone phone(before, "Anna", "1.0.0", "first");
  phone.synchronize();
  EXPECT_EQ(phone.items().Get("Coin"), coins);
}

TEST(Account, SecretsAreNeitherLoggedNorStoredInTheClear) {
  Folder cloud, storage;
  service::LocalService service(cloud.path());
  std::string log;
  const auto modules = std::make_shared<QuellarLogging::EngineDebugTransport>();
  QuellarLogging::Log::logger().AddTransport(modules);
  {
    Phone phone(storage, "Anna");
    // The answer carries a secret but is otherwise incomplete, so the login fails. Reporting such
    // a failure must not put the answer's text in the log.
    const char* broken = R"({"returnCode":0,"time":null,"user":{"_id":"7","authSecret":"hidden-in-fog"}})";
    service.next("/users/v4/create-or-update", {.body = broken});
    EnumeratorResult<bool> signedIn;
    phone.run(phone.account->DoLogin("google", signedIn));
    EXPECT_FALSE(signedIn.value());
    phone.signIn();
    for (const auto& line : phone.game.log) log += line.text + "\n";
  }
  QuellarLogging::Log::logger().RemoveTransport(modules);
  // Proves that the log was really collected; with an empty one the searches below would pass
  // without testing anything.
  EXPECT_NE(log.find("Login success"), log.npos) << "the modules' log is heard";
  const std::string secret = service.data()["users"].asTable()->begin()->second["authSecret"].text();
  // An empty text is found in every string, so the searches would fail for the wrong reason.
  ASSERT_FALSE(secret.empty());
  for (const std::string& hidden : {secret, std::string("token-Anna"), std::string("hidden-in-fog")}) {
    EXPECT_EQ(log.find(hidden), log.npos) << hidden;
    // The phone's block has ended, so the files searched include what was written when it was
    // switched off.
    for (const auto& file : std::filesystem::recursive_directory_iterator(storage.path()))
      if (file.is_regular_file())
        EXPECT_EQ(engine::resources::readFile(file.path().string()).find(hidden), std::string::npos)
            << file.path();
  }
  EXPECT_TRUE(Phone(storage, "Anna").account->HasValidCloudUser());
  // With the key file gone, the stored account counts as absent and the player is simply not
  // signed in.
  std::filesystem::remove(storage.path() + "/device.key");
  EXPECT_FALSE(Phone(storage, "Anna").account->HasValidCloudUser()) << "nobody can read it any more";
}

// Each has stored something, says so, and forgets to send it.
TEST(Account, AnAnswerWithoutWhatItShouldHoldIsAFailure) {
  Folder cloud, storage;
  service::LocalService service(cloud.path());
  // Reports success with return code 0 and holds nothing else. Each part below gets this answer
  // once or more, checks that nothing was taken over, and then mostly lets the same request
  // succeed.
  const service::Outgoing empty{.body = R"({"returnCode":0})"};
  service.keepRequests();
  service.always("/devices/v1/create-or-update", empty);
  Phone phone(storage, "Anna");
  // The phone registers by itself after starting, so the test waits for that request and then a
  // few frames for the answer to be worked through.
  ASSERT_TRUE(phone.game.runUntil([&] { return !service.received("/devices/v1/create-or-update").empty(); }));
  phone.game.step(5);
  EXPECT_FALSE(phone.account->HasValidCloudDevice());
  service.always("/devices/v1/create-or-update", {});

  service.next("/users/v4/create-or-update", empty);
  EnumeratorResult<bool> done;
  phone.run(phone.account->DoLogin("google", done));
  EXPECT_FALSE(done.value() || phone.account->HasValidCloudUser());

  service.next("/game/v1/user-settings/create", empty);
  phone.signIn();
  auto& cache = dynamic_cast<QuellarModules::UserSettings::ICloudDataCache&>(*phone.settings);
  // The login itself succeeds, as signIn() checks, but no cloud document may be remembered from an
  // answer without one. The next synchronization gets it.
  EXPECT_FALSE(cache.HasCachedData());
  phone.synchronize();
  ASSERT_TRUE(cache.HasCachedData());
  const std::int32_t version = cache.Get()->Version;
  phone.progress() = 3;
  service.next("/game/v2/user-settings/patch", empty);
  phone.synchronize();
  // The patch was answered without a version, so the remembered document must stay at the old one.
  EXPECT_EQ(cache.Get()->Version, version);

  auto face = std::make_shared<QuellarModules::AccountModule::Avatar>("game", "seal");
  // In the first round there is no profile yet, so the name goes out as a creation. "Bella" then
  // succeeds, which is why the second round is an update and has "Bella" as the name to keep.
  for (const char* path : {"/profile/v1/create", "/profile/v1/update"}) {
    const std::string before = phone.account->GetProfile()->Name();
    service.next(path, empty);
    phone.run(phone.account->SetProfileInformation("Anna", face, done));
    EXPECT_FALSE(done.value()) << path;
    EXPECT_EQ(phone.account->GetProfile()->Name(), before);
    phone.run(phone.account->SetProfileInformation("Bella", face, done));
    EXPECT_TRUE(done.value()) << path;
  }
}

TEST(Account, ADeviceTellsOfItselfWhenSomethingIsNewAndOnceAMonth) {
  Folder cloud, storage;
  service::LocalService service(cloud.path());
  service.keepRequests();
  Phone phone(storage, "Anna");
  ASSERT_TRUE(phone.game.runUntil([&] { return phone.account->HasValidCloudDevice(); }));
  std::size_t told = service.received("/devices/v1/create-or-update").size();
  const engine::DateTime start = engine::environment().utc();
  int minutes = 0;
  // The facts are shared by the whole process and are put back at the end, so that later tests
  // don't get this test's language.
  const engine::device::Facts before = engine::device::facts();
  const struct {
    int day;
    const char* language;
    bool tells;
  } cases[] = {{0, "en", false}, {29, "en", false}, {29, "de", true}, {58, "de", false}, {59, "de", true}};
  for (const auto& c : cases) {
    // A tick is a ten-millionth of a second. The extra minute for each case keeps the clock moving
    // forward, even between the two cases of day 29.
    phone.game.setUtc({start.ticks + (c.day * 24 * 60 + ++minutes) * 60LL * 10'000'000, start.kind});
    engine::device::facts().locale = [c] { return engine::device::Locale{c.language, ""}; };
    phone.run(phone.container().Resolve<DeviceSynchronization::IDeviceRegistrator>()->CreateOrUpdateDevice());
    // Adds 1 to the expected count only when the case tells, so one comparison covers both a
    // missing and a needless request.
    EXPECT_EQ(service.received("/devices/v1/create-or-update").size(), told += c.tells)
        << c.day << c.language;
  }
  engine::device::facts() = before;
}

TEST(Account, FriendsComeWithTheSignInAndGoWithIt) {
  Folder cloud, one, other;
  service::LocalService service(cloud.path());
  {
    // Ben has to be known to the service first. This phone is a temporary and is switched off at
    // the end of the statement, before Anna's starts.
    Phone(one, "Ben").signIn();
  }
  Phone phone(other, "Anna");
  phone.outside.friends = {"id-Ben", "id-Nobody"};
  phone.signIn();
  // The service knows no "id-Nobody", so of the two ids only Ben's yields a friend.
  ASSERT_EQ(phone.account->GetFriendsUsers().size(), 1u);
  EXPECT_EQ(phone.account->GetFriendsUsers()[0].DisplayName, "Ben Tar");
  EnumeratorResult<bool> out;
  phone.run(phone.account->DoLogout(out, {}));
  EXPECT_TRUE(out.value());
  EXPECT_TRUE(phone.account->GetFriendsUsers().empty());
}

TEST(Account, EndsByDeletionOrWhenTheServiceTakesItForExpired) {
  Folder cloud, storage;
  service::LocalService service(cloud.path());
  Phone phone(storage, "Anna");
  // Gives back, in this order, whether the player was logged out, whether the user was deleted,
  // and the error text, or an empty one if there was none.
  auto remove = [&] {
    EnumeratorResult<QuellarModules::AccountModule::DeleteUserResponse> result;
    phone.run(phone.account->DeleteUser(result));
    return std::tuple(result.value().logoutSucceeded, result.value().deleteUserSucceeded,
                      result.value().error.value_or(""));
  };
  EXPECT_EQ(remove(), std::tuple(false, false, "")) << "nobody is signed in";
  phone.signIn();
  service.next("/users/v2/delete", {.body = R"({"returnCode":-2,"errorInfo":"later"})"});
  // A refused deletion still logs the player out, so the test has to sign in again before the next
  // try.
  EXPECT_EQ(remove(), std::tuple(true, false, "later"));
  phone.signIn();
  EXPECT_EQ(remove(), std::tuple(true, true, ""));
  EXPECT_TRUE(service.data()["users"].asTable()->empty());

  phone.signIn();
  phone.outside.friends = {"id-Ben"};  // something new to tell
  service.next("/users/v4/create-or-update", {.body = R"({"returnCode":-13})"});
  EnumeratorResult<bool> updated;
  phone.run(phone.container().Resolve<UserSynchronization::IUserRegistrator>()->CreateOrUpdateUser(updated));
  EXPECT_FALSE(updated.value());
  // The logout isn't part of the registration's result, so frames must go on until it has taken
  // place.
  EXPECT_TRUE(phone.game.runUntil([&] { return !phone.account->IsUserLoggedIn(); }));
}

TEST(Account, AnOldGameLeavesANewerDocumentAlone) {
  Folder cloud, storage;
  service::LocalService service(cloud.path());
  service.keepRequests();
  // The three versions use one storage in turn. Progress that the older ones weren't allowed to
  // send stays on the phone, and 2.5.0, which meets the minimum exactly, sends it in a single
  // patch.
  for (const char* version : {"1.0.0", "2.4.9", "2.5.0"}) {
    Phone phone(storage, "Anna", version);
    if (version == std::string("1.0.0")) {
      phone.signIn();
      service.setMinCompatibleVersion("2.5.0");
      phone.progress() = 20;
      phone.synchronize();  // learns it
    }
    const std::size_t before = service.received("/game/v2/user-settings/patch").size();
    phone.progress() = 21;
    phone.synchronize();
    // Compared as strings, since == on two const char pointers would compare addresses.
    const bool may = version == std::string("2.5.0");
    EXPECT_EQ(service.received("/game/v2/user-settings/patch").size(), before + may) << version;
    const auto status = phone.container()
                            .Resolve<QuellarModules::UserSettings::IUserSettingsStatus>()
                            ->GetCompatibilityStatus();
    EXPECT_EQ(status.IsSynchronizationEnabled, may);
    EXPECT_EQ(status.RequiredApplicationVersion.value_or("any"), may ? "any" : "2.5.0");
  }
}

// After a time-out the player would have two.
TEST(Account, AProfileIsMadeUnaskedOnlyWhenThereIsNone) {
  Folder cloud, storage;
  service::LocalService service(cloud.path());
  service.keepRequests();
  Phone phone(storage, "Anna");
  ASSERT_TRUE(phone.game.runUntil([&] { return phone.account->HasValidCloudDevice(); }));
  // The number is the total of creations so far. A status of 500 or the code -2 leaves open
  // whether a profile exists, so none is made; only -19 leads to one.
  for (const auto& [answer, made] :
       std::vector<std::pair<service::Outgoing, std::size_t>>{{{.status = 500}, 0},
                                                              {{.body = R"({"returnCode":-2})"}, 0},
                                                              {{.body = R"({"returnCode":-19})"}, 1}}) {
    service.next("/profile/v1/get", answer);
    phone.run(phone.account->EnsureProfileExists({}));
    EXPECT_EQ(service.received("/profile/v1/create").size(), made);
    EXPECT_EQ(phone.account->HasValidProfile(), made == 1);
  }
}

// What others see is sent until the service has it.
TEST(Account, AProfileThatCouldNotBeUpdatedIsSentAgain) {
  Folder cloud, storage;
  service::LocalService service(cloud.path());
  service.keepRequests();
  Phone phone(storage, "Anna");
  ASSERT_TRUE(phone.game.runUntil([&] { return phone.account->HasValidCloudDevice(); }));
  service.next("/profile/v1/get",
               {.body = R"({"returnCode":0,"profile":{"_id":"7","publicData":{"from":"long ago"}}})"});
  service.always("/profile/v1/update", service::Outgoing{.status = 500});
  // Each synchronization sends one more update, as the one before was refused. The old "from"
  // entry in the service's profile must not find its way into the phone's public data.
  for (std::size_t sent : {1, 2}) {
    phone.run(phone.account->SynchronizeProfile({}));
    EXPECT_EQ(service.received("/profile/v1/update").size(), sent);
    EXPECT_TRUE(phone.account->GetProfile()->PublicData().asTable()->empty());
  }
}

// If there is no line break, find gives npos and substr returns the whole text. The object and its
// text must exist.
std::string firstLine(const Phone& phone, const std::string& path) {
  const std::string text = phone.game.object(path)->get<engine::Text>()->text();
  return text.substr(0, text.find('\n'));
}

TEST(Account, AnotherPlayerChoosesWhoseGameGoesOn) {
  Folder cloud, storage, other;
  service::LocalService service(cloud.path());
  {
    Phone phone(other, "Ben");
    phone.progress() = 57;
    phone.signIn();
  }
  // Ben's level 57 is in the cloud, 12 is on this phone. In the first round Anna signs out, Ben
  // signs in and the phone's game is kept; the second starts from the same storage, still at 12,
  // and takes the cloud's.
  for (bool takes : {false, true}) {
    Phone phone(storage, takes ? "Ben" : "Anna");
    if (!takes) {
      phone.progress() = 12;
      phone.game.step(60);  // to the home screen
      phone.signIn();
      EnumeratorResult<bool> out;
      phone.run(phone.account->DoLogout(out, {}));
      phone.outside.who = "Ben";
    }
    EnumeratorResult<bool> signedIn;
    // Started without waiting, because the login goes on only once the player has answered; run()
    // would wait for an end that needs the taps below.
    phone.fibers.Run(phone.account->DoLogin("google", signedIn));
    ASSERT_TRUE(phone.game.runUntil([&] { return phone.game.object("UserSettingsSecondaryLoginView"); }));
    phone.game.step(40);
    // A screen that comes meanwhile doesn't cover the question.
    auto* screen = AssetModels::Create<Dunmere::MainScreen::MainView>("MainScreen/MainView");
    phone.run(phone.container().Resolve<ViewFramework::IViewStack>()->PushView(screen, true));
    phone.game.tap("UserSettingsSecondaryLoginView/Panel/Compare");
    ASSERT_TRUE(phone.game.runUntil([&] { return phone.game.object("UserSettingsDiffView"); }));
    phone.game.step(40);
    const std::string view = "UserSettingsDiffView/Panel/";
    EXPECT_EQ(firstLine(phone, view + "Local/List"), "• Level: 12");
    EXPECT_EQ(firstLine(phone, view + "Remote/List"), "• Level: 57");
    phone.game.tap(view + (takes ? "Take" : "Keep"));
    if (takes) {
      ASSERT_TRUE(phone.game.runUntil([&] { return phone.game.object("ApplicationQuitView"); }));
      phone.game.step(40);
      phone.game.tap("ApplicationQuitView/Panel/Close");
      phone.game.step(120);
      const auto last = engine::environment().frameNumber;
      phone.game.step();
      // A step that no longer raises the frame number shows that the game has stopped.
      EXPECT_EQ(engine::environment().frameNumber, last) << "the game has ended";
    } else {
      // Keeping the phone's game means not being signed in as Ben, so the test waits until there
      // is no cloud user.
      ASSERT_TRUE(phone.game.runUntil([&] { return !phone.account->HasValidCloudUser(); }));
    }
    EXPECT_EQ(phone.progress(), takes ? 57 : 12);
  }
}

// The page of the gallery: a tap leads from one screen to the next.
TEST(Account, ScreensThatFewPlayersSeeStandInTheGallery) {
  Game game({.scene = "Widgets"});
  const std::string button = "WidgetGallery/List/Content/TwoPhones/Button",
                    tooOld = "UserSettingsIncompatibilityView/Panel/";
  ASSERT_TRUE(game.runUntil([&] { return game.object(button) != nullptr; }));
  game.step(30);
  // The taps must come in this order, as each opens the screen on which the next name is found.
  // The last one leads to the message about a version that is too old.
  for (const std::string& next :
       {button, std::string("UserSettingsSecondaryLoginView/Panel/Compare"),
        std::string("UserSettingsDiffView/Panel/Keep"), std::string("ApplicationQuitView/Panel/Close")}) {
    ASSERT_TRUE(game.object(next)) << next;
    game.tap(next);
    game.step(50);
    EXPECT_TRUE(game.object("CloudUrl/Screen/Bar"));
  }
  EXPECT_EQ(game.object(tooOld + "Message")->get<engine::Text>()->text(),
            "Your progress needs version 2.5.0. You have 1.0.0: please update the game.");
  game.tap(tooOld + "Update");
  game.step(50);
  // The update button closes the message and the page with the address together.
  EXPECT_FALSE(game.object("UserSettingsIncompatibilityView") || game.object("CloudUrl"));
}

}  // namespace
