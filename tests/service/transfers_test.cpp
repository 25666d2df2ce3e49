/*
 * Follows data between the game and a service on this machine: configuration, lists of bundles,
 * sign-in, backups, queued requests and stored files. The fixture boots a game and takes the parts
 * under test, or what they are built from, out of its container. A test prepares the answer,
 * starts the work and lets the game run frames until a condition holds, as the work moves on with
 * those frames. What was fetched by synchronizing is then handed out by Deliver. The two storage
 * tests at the end need no game and call their objects directly.
 */
#include <gmock/gmock.h>

#include "bundles/AvailableAssetBundles.h"
#include "cloud/api/RequestFactory.h"
#include "cloud/client/CloudStorage.h"
#include "cloud/client/QuellarRequest.h"
#include "cloud/sync/CloudConfiguration.h"
#include "cloud/sync/UserSettingsBackup.h"
#include "engine/storage/Codecs.h"
#include "engine/storage/Storage.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "foundation/device/ActivityManager.h"
#include "meta/economy/lives/LivesConfig.h"
#include "player/account/Account.h"
#include "player/account/GoogleAccount.h"
#include "service/LocalService.h"
#include "support/Folder.h"
#include "support/Game.h"
#include "support/PlayerStubs.h"

using namespace QuellarModules;
using testing::ElementsAre;

namespace {

// Starts a booted game for each test, with a local service that answers from a folder. Tests
// change its answers through layOut before they synchronize.
class TransfersTest : public testing::Test {
 protected:
  // container() dereferences what Boot hands out, so the game takes some steps before a test may
  // ask for it.
  TransfersTest() { game.step(5); }
  static DIContainer& container() { return *Dunmere::BootStrapping::Boot::Container(); }
  // Runs a step within the game's frames and returns once it has ended. A failed wait leaves just
  // this helper, not the test that called it.
  void run(Step step) {
    bool done = false;
    // The lambda object is gone after this statement while its coroutine lives on, so it captures
    // nothing. Step and flag go in as parameters, which are kept in the coroutine's frame. The
    // flag is set after the yielded step is over.
    fibers.Run([](Step step, bool* done) -> Step {
      co_yield std::move(step);
      *done = true;
    }(std::move(step), &done));
    ASSERT_TRUE(game.runUntil([&] { return done; }));
  }
  // The order of these members matters: the service needs the folder's path when it is built. At
  // the end they go in reverse, so the fibers are gone before the game, and the service before its
  // folder.
  Folder cloud;
  service::LocalService service{cloud.path()};
  Game game{{.scene = "Boot"}};
  FiberRunner fibers;
};

TEST_F(TransfersTest, ANewerConfigurationComesIntoForce) {
  using CloudSynchronization::ICloudSynchronizer;
  DIContainer& built = container();
  auto system = CloudConfiguration::CloudConfigurationSystemBuilder::Build(
      built.Resolve<ICloudSynchronizer>(), built.Resolve<QuellarCloud::Api::IRequestFactory>(),
      built.Resolve<QuellarCloud::TargetingParameters::ITargetingParametersHandler>(),
      built.Resolve<Configuration::IConfigurationRepository>(),
      built.Resolve<Configuration::IConfigurationUpdateController>());
  // Taken before the update and asked again after it, so the final 60 shows that a getter handed
  // out early follows the new configuration.
  auto lives =
      built.Resolve<Configuration::IConfigurationGetterFactory>()->GetConfiguration<Lives::LivesConfig>();
  EXPECT_EQ(lives.Get()->LifeRegenerationTime, 1800);
  // Has to be in place before Synchronize, which fetches this answer.
  service.layOut(
      "/game/v3/configuration/get",
      {{"returnCode", 0},
       {"configuration",
        engine::Table{{"Version", 9}, {"LivesConfig", engine::Table{{"LifeRegenerationTime", 60}}}}}});
  EnumeratorResult<bool> ran;
  run(built.Resolve<ICloudSynchronizer>()->Synchronize(ran, true));
  EXPECT_TRUE(ran.value());
  built.Resolve<CloudSynchronization::ICloudSynchronizableDataDistributor>()->Deliver();
  EXPECT_EQ(lives.Get()->LifeRegenerationTime, 60);
}

TEST_F(TransfersTest, ANewerListOfBundlesIsKept) {
  using namespace AssetBundles;
  DIContainer& built = container();
  auto* offered = built.Resolve<IAvailableAssetBundleHandler>();
  EXPECT_TRUE(offered->AvailableAssetBundles().empty());
  // Counts the events, to tell a list that was really replaced from an answer that left it as it
  // was.
  int updates = 0;
  offered->AvailableAssetBundlesUpdated.add([&](const AssetBundleInfos&) { ++updates; });
  auto synchronize = [&](engine::Table answer) {
    service.layOut("/game/v1/asset-bundles/get", std::move(answer));
    EnumeratorResult<bool> ran;
    run(built.Resolve<CloudSynchronization::ICloudSynchronizer>()->Synchronize(ran, true));
    built.Resolve<CloudSynchronization::ICloudSynchronizableDataDistributor>()->Deliver();
  };
  const engine::Table reef{{"URL", "https://host/reef-7"}, {"Filename", "reef"}, {"ExternalId", "r"}};
  synchronize({{"returnCode", 0}, {"version", 7}, {"assetBundles", engine::Table{{"Reef", reef}}}});
  ASSERT_EQ(offered->AvailableAssetBundles().size(), 1u);
  EXPECT_EQ(offered->AvailableAssetBundles().at("Reef").Url, "https://host/reef-7");
  // The first of these answers carries a code other than 0, the second a higher version but no
  // list. Neither touches the list or raises the event, and the version kept in storage stays 7,
  // not 8.
  synchronize({{"returnCode", 1}, {"version", 7}});
  synchronize({{"returnCode", 0}, {"version", 8}});
  EXPECT_EQ(offered->AvailableAssetBundles().size(), 1u) << "an answer without a list changes nothing";
  EXPECT_EQ(updates, 1);

  // Opens the state under the same two names that the handler saves it with; other names would not
  // show what it wrote.
  auto storage = SignedStorageObject<Persistance::PersistableState>("AssetBundleManager", "PersistedState");
  Persistance::PersistableState kept = storage->Load();
  EXPECT_EQ(kept.AvailableAssetBundlesVersion, 7);
  // Builds a second cache and handler over the same storage without synchronizing, so the bundles
  // they offer can come from nowhere but the saved state.
  auto restart = [&] {
    PersistableStateCache cache(storage);
    AvailableAssetBundleHandler handler(
        cache, *built.Resolve<QuellarCloud::Api::IRequestFactory>(),
        *built.Resolve<QuellarCloud::TargetingParameters::ITargetingParametersHandler>());
    return handler.AvailableAssetBundles().size();
  };
  EXPECT_EQ(restart(), 1u);
  // The saved list is still there, but the number beside it no longer fits the running game. That
  // is enough for the list to be dropped at the next start.
  --kept.LastSeenBundleVersion;
  storage->Save(kept);
  EXPECT_EQ(restart(), 0u) << "another version of the game";
}

// The device's side of a sign-in.
struct OAuthPlugin final : engine::device::Plugin {
  // Notes each method by name. Questions are answered directly through the return value; other
  // calls report their end through the callback passed as the last argument, without which the
  // sign-in would go on waiting.
  engine::Value call(std::string_view method, const engine::List& arguments) override {
    calls += std::string(method) + " ";
    if (method == "IsInitialized") return initialized;
    // Doesn't return here: the caller is still owed the completion at the end.
    if (method == "InitializeSDK") initialized = true;
    if (method == "GetAuthorizationObject") return state;
    // Stores the text and hands it back, so a later GetAuthorizationObject gives what was set
    // last.
    if (method == "SetAuthorizationObject") return state = arguments[0].text();
    if (method == "GetUserInformation")
      return R"({"email":"anna@sea.example","subject":"7","id_token":"a.eyJwaWN0dXJlIjoiaHR0cHM6Ly9mYWNlIn0.b","name":"Anna Tar","given_name":"Anna"})";
    if (!arguments.empty()) engine::device::complete(arguments.back());
    return {};
  }
  // Begins as a successful sign-in with a code and a refresh token. The test overwrites it to play
  // a withdrawn one.
  std::string calls,
      state = R"({"lastAuthorizationResponse":{"code":"c"},"mLastTokenResponse":{"refresh_token":"r"}})";
  bool initialized = false;
};

TEST_F(TransfersTest, ASignInLastsUntilItIsRevoked) {
  auto plugin = std::make_shared<OAuthPlugin>();
  // Put in place before the sign-in is created, so that its calls to the device reach the fake.
  engine::device::addPlugin(GoogleSignin::JavaBridge::PluginClass, plugin);
  DIContainer& built = container();
  auto signin = GoogleSignin::OAuthSigninFactory::Create({"one.two.three", "openid", "issuer"});
  // The dotted parts of the client's name are reversed to form the scheme: "one.two.three" becomes
  // "three.two.one".
  EXPECT_EQ(static_cast<GoogleSignin::OAuthSignin&>(*signin).GetRedirectUrl(),
            "three.two.one:/oauth2redirect");
  // The system is given a plain pointer to signin, which the test owns. Being declared later, the
  // system is destroyed first.
  auto system = GoogleSynchronization::GoogleSynchronizationSystemBuilder::Build(
      built.Resolve<ExternalAccountsSynchronization::IExternalAccountRegistry>(), signin.get(),
      built.Resolve<CloudSynchronization::ICloudSynchronizer>(),
      built.Resolve<Foundation::IApplicationLifeCycleEvents>());
  auto* account = built.Resolve<IAccount>();
  EnumeratorResult<bool> signedIn;
  run(account->DoLogin("google", signedIn));
  EXPECT_TRUE(signedIn.value() && account->IsUserLoggedIn());
  EXPECT_EQ(system.googleSynchronizationFacade->GetCurrentGoogleUser()->PictureUrl, "https://face");
  // The names must follow one another without a gap, so a further call in between would fail this
  // as much as another order.
  EXPECT_THAT(plugin->calls,
              testing::HasSubstr("PerformAuthentication GetAuthorizationObject GetUserInformation "
                                 "PerformTokenExchange "));

  // From now on the device tells of an error and has no token. Nothing in the game notices until
  // the resume event below makes it look again, and that takes frames, hence the wait.
  plugin->state =
      R"({"mAuthorizationException":{"code":2002,"error":"invalid_grant"}, "mLastTokenResponse":{}})";
  ActivityManager::onResumeEvent()();
  EXPECT_TRUE(game.runUntil([&] { return !account->HasValidCloudUser(); }));
  EXPECT_FALSE(account->HasValidExternalUser());
}

// Level 5 is above the LevelRequired of 2 in the test's configuration, so the level doesn't hold
// the backup back.
struct Levels final : UserSettingsBackup::IUserLevelProvider {
  std::int32_t GetFurthestUnlockedLevelHumanNumber() const override { return 5; }
};

TEST_F(TransfersTest, ABackupIsSignedAndTriedAgain) {
  std::vector<service::Incoming> arrived;
  // Taken from the back: the first request gets code 10 and is tried again, the second gets 0.
  std::vector<std::string> answers{"{\"returnCode\":0}", "{\"returnCode\":10}"};
  service::Port port([&](const service::Incoming& incoming) {
    arrived.push_back(incoming);
    service::Outgoing answer{.body = answers.back()};
    answers.pop_back();
    return answer;
  });
  DIContainer& built = container();
  // Set before the backup system is built, so it finds itself enabled and with these short
  // intervals.
  built.Resolve<Configuration::IConfigurationUpdateController>()->UpdateRepository(jsonDecode(
      R"({"Version":2,"BackupConfiguration":{"Enabled":true,"BackupInterval":1,"RetryInterval":3,"LevelRequired":2}})"));
  UserSettingsBackup::IUserSettingsBackupInitializationData data{port.address(), "dunmere", "secret"};
  Levels levels;
  auto backup = UserSettingsBackup::UserSettingsBackupSystemBuilder::Build(
      {&data, built.Resolve<IUserSettings>(), built.Resolve<Configuration::IConfigurationGetterFactory>(),
       built.Resolve<ITimeTracker>(), built.Resolve<Foundation::IApplicationLifeCycleEvents>(),
       built.Resolve<ISystemInfo>(), &levels, built.Resolve<IInstallId>()});
  ActivityManager::onResumeEvent()();
  ASSERT_TRUE(game.runUntil([&] { return arrived.size() == 1; }));
  ASSERT_TRUE(game.runUntil([&] { return arrived.size() == 2; }));  // after its three seconds

  const auto& form = arrived[0].form;
  // Gives an empty string for a part that isn't there, which is how the choice between the two
  // kinds of id below is made.
  auto field = [&](const std::string& name) {
    for (const auto& part : form)
      if (part.name == name) return part.value;
    return std::string();
  };
  EXPECT_EQ(field("game"), "dunmere");
  const engine::Value document = jsonDecode(*engine::codecs::gunzip(field("userSettings")));
  EXPECT_EQ(document["privateSettings"]["in"]["it"]["Coin"].number(), 2000);
  const std::string who = field("installId").empty() ? "deviceUid" : "installId";
  // The form carries the settings as gzipped bytes, but the signed text holds them in base64
  // inside JSON. The signature is the HMAC-SHA256 of that JSON in hex, so names and encoding must
  // match what the sender used to the byte.
  engine::Table whole{{who, field(who)},
                      {"game", "dunmere"},
                      {"userSettings", engine::codecs::toBase64(field("userSettings"))}};
  EXPECT_EQ(arrived[0].header("x-quellar-backup-signature"),
            engine::codecs::toHex(engine::codecs::hmacSha256("secret", jsonEncode(whole))));
}

// While paused, two queued requests don't start. Once released they go one by one: the second
// "start" comes after the callback for "/a".
TEST_F(TransfersTest, TheQueueLetsSoManyGoAtOnce) {
  namespace Requests = QuellarModules::QuellarRequest;
  using Requests::IWebRequest, Requests::RequestPriority;
  // Answers with the path, so the text of an answer tells which request it belongs to.
  service::Port port(
      [](const service::Incoming& incoming) { return service::Outgoing{.body = incoming.path}; });
  bool paused = true;
  Requests::LegacyWebRequestFactory factory;
  // The queue asks this function again as it runs, so changing the local variable is enough to
  // release it.
  Requests::QuellarRequest queue(factory, {5, 5, 1, [&] { return paused; }});
  std::vector<std::string> happened;
  queue.RequestStarted.add([&](const std::string&) { happened.push_back("start"); });
  auto callback = [&](IWebRequest* request) { happened.push_back(request ? request->Text() : "none"); };
  fibers.Run(queue.Run(port.address() + "/a", callback, RequestPriority::Default));
  fibers.Run(queue.Run(port.address() + "/b", callback, RequestPriority::Default));
  game.step(5);
  EXPECT_THAT(happened, ElementsAre());
  paused = false;
  ASSERT_TRUE(game.runUntil([&] { return happened.size() == 4; }));
  EXPECT_THAT(happened, ElementsAre("start", "/a", "start", "/b"));
  // The runner belongs to the fixture and outlives this function, while its fibers use the local
  // queue and callback. They must end before those do.
  fibers.Terminate();  // before the queue ends
  EXPECT_THROW(Requests::QuellarRequest(factory, {1, 1, 0, {}}), engine::Error);
}

// Stands in for the connection and keeps what would be sent. It reads headers by position: the
// authorization first, the date second.
struct Bucket final : AmazonS3::IWebClient {
  void UploadData(const std::string& url, const std::string& method, const engine::web::Headers& headers,
                  const std::string& data) override {
    // Plays a broken connection, which the uploader has to turn into an UploadFailedException.
    if (data == "fail") throw engine::InputOutputError("no line");
    sent = method + " " + url + " " + headers[0].second;
    date = headers[1].second;
  }
  std::string DownloadData(const std::string& url) override { return url; }
  std::string sent, date;
};

TEST(CloudStorage, SignsWhatItSends) {
  Bucket bucket;
  AmazonS3::Uploader uploader("key", "secret", "reef", {"dunmere", "reef", "store.example"}, bucket);
  uploader.Upload("a.bin", "bytes");
  // The date depends on the clock, so it is taken from the sent header and not computed again. The
  // bucket is part of the host in the address, but stands in front of the path in the signed text:
  // "/reef/dunmere/a.bin".
  const std::string toSign =
      "PUT\n\napplication/octet-stream\n\nx-amz-date:" + bucket.date + "\n/reef/dunmere/a.bin";
  EXPECT_EQ(bucket.sent, "PUT https://reef.store.example/dunmere/a.bin AWS key:" +
                             engine::codecs::toBase64(engine::codecs::hmacSha1("secret", toSign)));
  // An empty name or empty data is refused as a wrong argument, a different error from an upload
  // that was tried and failed.
  EXPECT_THROW(uploader.Upload("", "x"), engine::ArgumentError);
  EXPECT_THROW(uploader.Upload("a", ""), engine::ArgumentError);
  EXPECT_THROW(uploader.Upload("a", "fail"), ::QuellarModules::CloudStorage::UploadFailedException);
}

TEST(CloudStorage, GivesWholeFilesOrSaysWhyNot) {
  service::Port port([](const service::Incoming& incoming) {
    // The missing file has a body too, so the downloader must go by the status, or it would hand
    // out "no such file" as content.
    return incoming.path == "/dunmere/a.bin" ? service::Outgoing{.body = "bytes"}
                                             : service::Outgoing{.status = 404, .body = "no such file"};
  });
  // The real client, to a service on this machine.
  struct Here final : AmazonS3::IWebClient {
    explicit Here(std::string address) : address(std::move(address)) {}
    void UploadData(const std::string&, const std::string&, const engine::web::Headers&,
                    const std::string&) override {}
    std::string DownloadData(const std::string& url) override {
      const std::string_view host = "https://reef.store.example";
      EXPECT_TRUE(url.starts_with(host));
      return AmazonS3::WebClientWrapper().DownloadData(address + url.substr(host.size()));
    }
    std::string address;
  } client(port.address());
  AmazonS3::Downloader files({"dunmere", "reef", "store.example"}, client);
  EXPECT_EQ(files.Download("a.bin"), "bytes");
  EXPECT_THROW(files.Download("b.bin"), ::QuellarModules::CloudStorage::DownloadFailedException);
}

}  // namespace
