/*
 * Boots the game against a content folder and a store made for each test, and checks what survives
 * from one run to the next. BootTest::start() begins a run, booted() steps it until Boot has a
 * container, and restart() saves, resets and starts again, so that a second run reads the store of
 * the first. The later tests damage or swap stored texts and secrets between runs and look at what
 * is still read. The app, the constants and the store are shared by the whole process, so a test
 * has to put them back.
 */
#include <gmock/gmock.h>
#include <sys/wait.h>

#include <set>

#include "board/levels/LevelDatabase.h"
#include "engine/core/App.h"
#include "engine/resources/Resources.h"
#include "engine/storage/Storage.h"
#include "engine/types/TypeName.h"
#include "foundation/boot/Boot.h"
#include "foundation/boot/BootLoadingScreen.h"
#include "foundation/boot/Constants.h"
#include "foundation/boot/GameStart.h"
#include "foundation/boot/SetupData.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "foundation/logging/Logger.h"
#include "foundation/prefs/LocalStorage.h"
#include "foundation/runtime/BuildProperties.h"
#include "foundation/runtime/Platform.h"
#include "foundation/runtime/PushNotifications.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"

namespace BootTests {

using Dunmere::BootStrapping::Boot;
using QuellarModules::Configuration::IConfigurationRepository;
using QuellarModules::Configuration::IConfigurationUpdateController;
using LifeCycle = QuellarModules::Foundation::IApplicationLifeCycleEvents;

// Its default height of 3 differs from the 5 of the packaged configuration and the 8 of the
// received one, so a height tells which of them was used.
struct TideConfig {
  std::int32_t height = 3;
  std::vector<std::int32_t> hours;
  void fields(Fields& f) { f("h", height), f("hs", hours); }
};
TYPE(TideConfig, ConfigProvider{"Tide"})

// A game of its own, with a start-up scene and a packaged configuration. It has no content for all the
// modules.
class BootTest : public ::testing::Test {
 protected:
  // Lays out the content before a run can start. The secret is set here as well because the texts
  // are signed with it, and one test compares a signature worked out for exactly this value.
  BootTest() {
    folder.write("content/resources/Configuration/configuration.json", R"({"Version": 4, "Tide": {"h": 5}})");
    folder.write("content/resources/Scenes/Boot.scene.json", R"({"objects": [
      {"name": "Boot", "components": [{"type": "BootTestKing"}]},
      {"name": "Loading", "components": [{"type": "BootLoadingScreen"}]}]})");
    Constants::SHARED_GAME_SECRET = "01234567-89ab-cdef-0123-456789abcdef";
  }
  // Resets the app while the folder and the log catcher still exist, since members are destroyed
  // after this body. The secret is static and would otherwise carry over into the next test.
  ~BootTest() override {
    app.reset();
    Constants::SHARED_GAME_SECRET.clear();
  }
  // Without a scene the store and the resources are open but the game isn't booted, which suits
  // tests that use the store alone or build a container by hand.
  void start(const std::string& scene = {}) {
    engine::App::Options options;
    options.offscreen = true;
    options.content = folder.path() + "/content";
    options.storage = folder.path() + "/store";
    options.scene = scene;
    app.start(options);
    // The catcher is made once and kept over restarts, so its counts cover all runs of a test
    // after the first start. What that first start itself logs is not caught.
    if (!log) log.emplace();  // the game has a log of its own
  }
  // Saves explicitly before the reset, so what the next run finds doesn't depend on whether the
  // game has saved by itself.
  void restart(const std::string& scene = {}) {
    engine::storage::saveToDisk();
    app.reset();
    start(scene);
  }
  // Needs a run that has booted: before that, Container() is null.
  template <class T>
  T* get() {
    return Boot::Container()->Resolve<T>();
  }
  bool booted() {
    return app.runUntil([] { return Boot::Container() != nullptr; }, 10);
  }

  Folder folder;
  std::optional<LogCatcher> log;
  engine::App& app = engine::App::current();
};

// Two steps leave the container null and the third one makes it. The configuration's version 4
// shows that the packaged file was read.
TEST_F(BootTest, ComposesTheGameInItsThirdFrame) {
  start("Boot");
  app.step(2);
  EXPECT_FALSE(Boot::Container());
  app.step();
  ASSERT_TRUE(Boot::Container());
  EXPECT_EQ(get<LifeCycle>(), get<QuellarModules::ApplicationLifeCycle::IApplicationLifeCycleEvents>());
  EXPECT_EQ(get<IConfigurationRepository>()->GetVersion(), 4);
  EXPECT_TRUE(BootLoadingScreen::IsShowing());
  BootLoadingScreen::Clear();
  // A second call on a screen that is already gone must do no harm.
  BootLoadingScreen::Clear();
  EXPECT_FALSE(BootLoadingScreen::IsShowing());
  EXPECT_EQ(log->count(engine::LogType::Error) + log->count(engine::LogType::Exception), 0);
}

TEST_F(BootTest, KnowsWhetherTheRunBeforeGotThroughItsBoot) {
  start("Boot");
  ASSERT_TRUE(booted());
  EXPECT_FALSE(get<LifeCycle>()->DidCompleteBootstrappingPreviousSession()) << "the first run";
  restart("Boot");
  ASSERT_TRUE(booted());
  EXPECT_TRUE(get<LifeCycle>()->DidCompleteBootstrappingPreviousSession());

  // Starts without a scene, so that the process below can begin a boot of its own on the same
  // store. The parent waits for it to end before it goes on.
  restart();
  if (pid_t run = fork()) {
    waitpid(run, nullptr, 0);
  } else {  // one that dies while the second module is built
    DIContainer unfinished;
    unfinished.Resolve<LifeCycle>();
    // SIGKILL runs no destructors and no exit handlers, so the next run can learn of the
    // unfinished boot only from what had been written by then.
    kill(getpid(), SIGKILL);
  }
  restart("Boot");
  ASSERT_TRUE(booted());
  EXPECT_FALSE(get<LifeCycle>()->DidCompleteBootstrappingPreviousSession());

  int completed = 0, foreground = 0;
  get<LifeCycle>()->BootCompleted.add([&] { ++completed; });
  get<LifeCycle>()->ApplicationWillEnterForeground.add([&] { ++foreground; });
  // The boot has already raised this event, so reporting it again must not reach a listener that
  // came later. Pausing and resuming, however, raises the foreground event once.
  get<LifeCycle>()->BootWasCompleted();
  app.setPaused(true);
  app.setPaused(false);
  EXPECT_EQ(completed, 0) << "it was raised in the boot";
  EXPECT_EQ(foreground, 1);
}

TEST_F(BootTest, AReceivedConfigurationReplacesEveryInstanceAndIsDroppedAfterAFailedBoot) {
  start("Boot");
  ASSERT_TRUE(booted());
  // The getter is taken once and asked again after the update. Its height goes from 5 to 8, so it
  // must follow the repository and not keep the first instance.
  auto tide = get<IConfigurationGetterFactory>()->GetConfiguration<TideConfig>();
  EXPECT_EQ(tide.Get()->height, 5);
  auto* controller = get<IConfigurationUpdateController>();
  int updated = 0;
  get<IConfigurationRepository>()->ConfigurationUpdated.add([&] { ++updated; });
  controller->UpdateRepository(jsonDecode(R"({"Version": 5, "Tide": {"h": 8, "hs": [1]}})"));
  EXPECT_EQ(tide.Get()->height, 8);
  EXPECT_EQ(updated, 1);

  restart("Boot");
  ASSERT_TRUE(booted());
  EXPECT_EQ(get<IConfigurationRepository>()->GetVersion(), 5) << "kept over a restart";
  // Values of the wrong kind cost their section alone, now and at the next start.
  get<IConfigurationUpdateController>()->UpdateRepository(
      jsonDecode(R"({"Version": [], "Tide": {"h": 8, "hs": 1}})"));
  // The height of 8 is valid, but "hs" is a number where a list belongs. The whole section falls
  // back to its defaults, so the height is 3 and not 8.
  EXPECT_EQ(get<IConfigurationManager>()->GetConfig<TideConfig>()->height, 3);
  EXPECT_EQ(log->count(engine::LogType::Exception), 0) << "it was handled";
  EXPECT_TRUE(log->has("Configuration \"Tide\" can't be read"));

  restart();
  {
    // Resolving the life cycle begins a boot, and the container goes away before it is completed.
    // The next start takes that for a failed boot and drops the received configuration.
    DIContainer unfinished;
    unfinished.Resolve<LifeCycle>();
  }
  restart("Boot");
  ASSERT_TRUE(booted());
  EXPECT_EQ(get<IConfigurationRepository>()->GetVersion(), 4) << "back to the packaged one";

  get<IConfigurationUpdateController>()->UpdateRepository(jsonDecode(R"({"Version": 5})"));
  // Overwrites the configuration just received with text that can't be read as one, so version 5
  // is lost and the packaged version 4 is used.
  QuellarPlayerPrefs::SetString("ConfigurationPersistentConfiguration", std::string(80, 'x'));
  restart("Boot");
  ASSERT_TRUE(booted());
  EXPECT_EQ(get<IConfigurationRepository>()->GetVersion(), 4) << "it stands in for one that was damaged";
}

TEST(Boot, ComposesTheModulesOfTheGamesOwnContent) {
  Folder folder;
  engine::App& app = engine::App::current();
  engine::App::Options options;
  options.offscreen = true;
  options.storage = folder.path();
  options.scene = "Boot";
  app.start(options);
  LogCatcher log;
  ASSERT_TRUE(app.runUntil([] { return Boot::Container() != nullptr; }, 10));
  EXPECT_EQ(Boot::Container()->Resolve<PushNotifications::IPushNotification>()->GetPlayerId(), "<noname>");
  EXPECT_EQ(Boot::Container()->Resolve<IBuildProperties>()->GetBuildId(), -1);
  EXPECT_GT(Boot::Container()->Resolve<IQuellarDateTime>()->UtcNow().ticks, 0);
  EXPECT_EQ(Boot::Container()->Resolve<RuntimeTools::IEngineApplication>()->GetEngineVersion(), "1.0");
  EXPECT_GT(
      Boot::Container()->Resolve<BoardEngine::ILevelDatabaseLocator>()->GetLevelDatabase().NumAvailable(), 0);

  // These stand ready for a game that wants them.
  std::set<std::string> leftOut{"QuellarModules.ManagedAssetBundles.ManagedAssetBundleSystemBuilder",
                                "QuellarModules.AmazonS3.AmazonS3SystemBuilder",
                                "QuellarModules.CloudConfiguration.CloudConfigurationSystemBuilder",
                                "QuellarModules.QuellarRequest.QuellarRequestSystemBuilder",
                                "QuellarModules.UserSettingsBackup.UserSettingsBackupSystemBuilder",
                                "QuellarModules.RewardsPresents.RewardsPresentsSystem",
                                "Dunmere.NoMap.NoMapSystem",
                                "QuellarModules.GoogleSignin.GoogleSigninSystemBuilder",
                                "QuellarModules.GoogleSynchronization.GoogleSynchronizationSystemBuilder",
                                "QuellarModules.Ads.AdsSystemBuilder",
                                "QuellarModules.RewardsPresents.PresentsGallery",
                                "PlayFlow.BoosterSelectionModel",
                                "Dunmere.UserSettings.UserSettingsGallery"};
  // A module without a product has to be in the list, as erase() returns 0 for an unknown name and
  // the check then fails with that name. Names still in the set afterwards belong to modules that
  // do have a product, so the list must match exactly in both directions.
  for (const QuellarModules::DI::Producer* module : Boot::Container()->GetAllProducers())
    if (const std::string name = engine::typeName(*module->type); !Boot::Container()->FindProduct(module))
      EXPECT_TRUE(leftOut.erase(name)) << name << " was forgotten in Boot.cpp, and does nothing";
  EXPECT_THAT(leftOut, testing::IsEmpty()) << "part of the game by now";
  // There is no fixture here to end the run, and it has to end before the folder with its store is
  // destroyed.
  app.reset();
}

// --- the start of the game -------------------------------------------------------------------------------

std::string story;
// The container makes FirstTime itself, so the answer reaches it through this global, which play()
// sets before each run.
bool firstTime = false;
// Writes its name when it is first resumed and the name with a slash one step later, so the story
// shows whether one step had ended before the next began. The text is taken by value because the
// coroutine outlives the call, and a reference to a temporary would dangle.
Step tell(std::string what) {
  story += what + " ";
  co_yield nullptr;
  story += "/" + what + " ";
}
struct Consents final : Dunmere::IPlayerConsentsPresenter {
  Step Show() override { return tell("consents"); }
};
struct FirstTime final : Dunmere::IFirstTimePlayingProvider {
  bool IsFirstTimePlaying() const override { return firstTime; }
};
struct Flow final : IFiberRunnable {
  Step Run() override { return tell("level"); }
  // The level runs to its end in this test, so a call of OnExit() counts as a failure.
  void OnExit() override { ADD_FAILURE(); }
};
struct Flows final : Dunmere::IMainLevelFlowFactory {
  std::shared_ptr<IFiberRunnable> Create() override { return std::make_shared<Flow>(); }
  std::shared_ptr<IFiberRunnable> CreateForWonLevel() override { return nullptr; }
};
// Stands in for both the stack and the factory of its screens. Create() may return null because
// Push() never looks at its argument; it only records whether the loading screen was up at that
// moment.
struct Screens final : Dunmere::Controllers::IPresentationControllerStack,
                       Dunmere::Controllers::IMainViewControllerFactory {
  using Screen = std::shared_ptr<Dunmere::Controllers::IPresentationController>;
  Screen Create() override { return nullptr; }
  Step Push(Screen) override { return tell(BootLoadingScreen::IsShowing() ? "push(loading)" : "push"); }
  Step Pop(Screen) override { return {}; }
  Screen Top() const override { return nullptr; }
};

TEST_F(BootTest, OpensTheMainScreenAndForSomebodyNewTheFirstLevel) {
  namespace DI = QuellarModules::DI;
  // The app is not stepped afterwards, so the game's own Boot composes nothing, while the scene's
  // loading screen is already showing.
  start("Boot");
  // The container is given pointers into this array, so the array is declared first and destroyed
  // last.
  const DI::Producer producers[] = {
      DI::detail::fromClass<Consents>("tests"), DI::detail::fromClass<FirstTime>("tests"),
      DI::detail::fromClass<Flows>("tests"), DI::detail::fromClass<Screens>("tests")};
  DIContainer container({&producers[0], &producers[1], &producers[2], &producers[3]});
  // Resolves the fakes up front, so that their instances exist when StartGame() gets the locator.
  container.Resolve<Consents>();
  container.Resolve<FirstTime>();
  container.Resolve<Flows>();
  container.Resolve<Screens>();
  // Runs StartGame() to its end in a fiber of its own and returns a copy of the story, which the
  // next call clears.
  auto play = [&](bool first) {
    story.clear();
    firstTime = first;
    Fiber fiber;
    fiber.Start(Boot::StartGame(&container.InstanceLocator()));
    fiber.StepUntilTerminated();
    return story;
  };
  // The loading screen still shows during the first push and is gone by the second run. The level
  // is played only for somebody new, and after the main screen has been pushed.
  EXPECT_EQ(play(true), "consents /consents push(loading) /push(loading) level /level ");
  EXPECT_EQ(play(false), "consents /consents push /push ");
}

// --- constants, store, log -------------------------------------------------------------------------------

TEST_F(BootTest, ConstantsAreFoundByNameAndSecretsReadFromTheirFile) {
  start("Boot");
  ASSERT_TRUE(booted());
  using QuellarModules::Foundation::ConstantsProvider;
  using QuellarModules::Foundation::IConstantsProvider;
  ConstantsProvider provider;
  // The provider knows no constants until a repository has been added. After that, names are
  // matched by case, and adding the same type again throws.
  EXPECT_THROW(provider.GetConstantValue("GAME_ID"), engine::Error);
  const auto& type =
      *engine::types::find(typeid(Constants))->attribute<QuellarModules::Foundation::ConstantsType>();
  provider.AddConstantRepository(type);
  EXPECT_EQ(provider.GetConstantValue("QUELLAR_ANALYTICS_APP_ID"), "tillowby");
  EXPECT_EQ(provider.GetConstantValue("GCM_SENDER_ID"), "");
  EXPECT_THROW(provider.GetConstantValue("game_id"), engine::Error);
  EXPECT_THROW(provider.AddConstantRepository(type), engine::ArgumentError);

  folder.write("secrets.json", R"({"CLOUD_URL": "https://a", "OTHER": "b"})");
  Constants::ReadSecrets(folder.path() + "/secrets.json");
  // Reads the constant and resets it in one go, as it is static and would outlast the test.
  EXPECT_EQ(std::exchange(Constants::CLOUD_URL, ""), "https://a");
  EXPECT_TRUE(log->has("\"OTHER\" is no constant"));
  folder.write("secrets.json", "{CLOUD_URL}");
  restart();
  EXPECT_TRUE(log->has("secrets.json:1:2")) << "it stands beside the content";
}

TEST_F(BootTest, ASignedTextThatWasChangedReadsAsItsDefault) {
  start();
  // Worked out with openssl: the digest of the name, the signature of text and name.
  const std::string key = "2182edbefe1017af88fc46b519be52ae";
  const std::string signature = "1876a68cd1af156c8c5c23e55397613de7fda92ce0694044a5e78e94ad32c9e2";
  PlayerPrefsSignedString text("Domain", "Key");
  text.Save("hello");
  // An entry is the text followed directly by its signature of 64 characters, stored under the
  // digest instead of the readable name.
  EXPECT_EQ(engine::storage::getText(key), "hello" + signature);
  EXPECT_EQ(text.Load(), "hello");
  // Keeps the signature of "hello" under a changed text, so the two no longer match.
  engine::storage::setText(key, "jello" + signature);
  EXPECT_EQ(text.Load(), "");
  EXPECT_FALSE(text.Exists());
  // Leaves 63 characters, one fewer than a signature has.
  engine::storage::setText(key, signature.substr(1));
  EXPECT_EQ(text.Load(), "");
  EXPECT_TRUE(text.Exists()) << "too short for a signature: kept";

  QuellarPlayerPrefs::SetInt("two", 2);
  EXPECT_FALSE(QuellarPlayerPrefs::GetBool("two"));
  EXPECT_TRUE(QuellarPlayerPrefs::GetBool("missing", true));

  // Uses the same entry as the text above, which at this point is the one too short to read, so
  // the record starts with the default height.
  LocalStorageJSONObject<TideConfig> record(std::make_shared<PlayerPrefsSignedString>("Domain", "Key"));
  EXPECT_EQ(record.Load().height, 3);
  // This text is signed properly and fails only later, when a list is read as a number. That gives
  // one error in the log and no exception.
  text.Save(R"({"h":[]})");
  EXPECT_EQ(record.Load().height, 3) << "a record that can't be read is a new one";
  EXPECT_EQ(log->count(engine::LogType::Error), 1);
  EXPECT_EQ(log->count(engine::LogType::Exception), 0);
}

// Also in a store as older games have left it, without a digest.
TEST_F(BootTest, ADamagedTextIsWhatItWasBefore) {
  start();
  PlayerPrefsSignedString text("Domain", "Key");
  // After two saves store.json holds "hello again" and the version before it holds "hello". Both
  // rounds damage the newer one by a single letter.
  for (bool hasDigest : {true, false}) {
    text.Save("hello");
    engine::storage::saveToDisk();
    text.Save("hello again");
    engine::storage::saveToDisk();
    std::string stored = engine::resources::readFile(folder.path() + "/store/store.json");
    stored[stored.find("again")] = 'A';
    // The digest is the last entry, so cutting at the last comma and closing the brace leaves
    // valid JSON without it. Only the signature can then reveal the damage.
    if (!hasDigest) stored = stored.substr(0, stored.rfind(",\n")) + "\n}";
    folder.write("store/store.json", stored);
    // The second start checks that the recovered text lasts. Since restart() saves first, this
    // relies on saveToDisk() leaving a damaged file alone while nothing has changed in memory.
    for (int start = 0; start < 2; ++start) {
      restart();
      EXPECT_EQ(text.Load(), "hello") << hasDigest;
    }
  }
}

// Both versions are damaged, and a digit of the newest one's secret is another one.
TEST_F(BootTest, ADamagedSecretIsWhatItWasBefore) {
  Constants::SHARED_GAME_SECRET.clear();
  start();
  PlayerPrefsSignedString text("Domain", "Key");
  for (const char* one : {"hello", "hello again"}) {
    text.Save(one);
    engine::storage::saveToDisk();
  }
  const std::string secret = engine::storage::getText("secret");
  for (const auto& [file, damaged] :
       {std::pair("store.json", secret), {"store.before.json", std::string("hello")}}) {
    const std::string path = std::string("store/") + file;
    std::string stored = engine::resources::readFile(folder.path() + "/" + path);
    char& character = stored[stored.find(damaged)];
    // Picks a character that surely differs: a '0' becomes '1' and anything else becomes '0', so
    // "hello" turns into "0ello".
    character = character == '0' ? '1' : '0';
    folder.write(path, stored);
  }
  // Resets without the save that restart() would do, so the run reads the files as they were
  // damaged.
  app.reset();
  start();
  EXPECT_NE(engine::storage::getText("secret"), secret);
  // The newer file still has a whole text and the older one a whole secret, and the two fit
  // together. Once the text has been loaded, later starts must find the right secret again.
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(text.Load(), "hello again");
    restart();
  }
  EXPECT_EQ(engine::storage::getText("secret"), secret);
}

// In a file of its own; the game reads before it writes.
TEST_F(BootTest, TheSecretOfAnOldInstallationGoesOn) {
  Constants::SHARED_GAME_SECRET.clear();
  start();
  PlayerPrefsSignedString text("Domain", "Key");
  text.Save("hello");
  // Builds the old layout by hand. The secret is copied to its own file before it is erased, as
  // the store holds the only copy.
  folder.write("store/store.secret", engine::storage::getText("secret"));
  engine::storage::erase("secret");
  restart();
  EXPECT_EQ(text.Load(), "hello");
}

// It stands beside what it signs: where the build has a secret, whoever can write the store could sign
// anything with one of his own.
TEST_F(BootTest, OnlyWithoutTheBuildsSecretDoesOneOfTheInstallationCount) {
  const std::string ofTheBuild = std::exchange(Constants::SHARED_GAME_SECRET, "");
  start();
  PlayerPrefsSignedString text("Domain", "Key");
  for (const char* coins : {"2000", "999999"}) {  // the version before, too
    text.Save(coins);
    restart();
    EXPECT_EQ(text.Load(), coins);
  }
  Constants::SHARED_GAME_SECRET = ofTheBuild;
  // No restart lies between the change of the secret and this read, so the secret is looked up at
  // the time of loading.
  EXPECT_EQ(text.Load(), "");
  EXPECT_FALSE(text.Exists());
}

TEST_F(BootTest, NoEntryIsLostForWantOfTheSecretThatSignedIt) {
  start();
  PlayerPrefsSignedString text("Domain", "Key"), other("Domain", "Other");
  text.Save("hello");
  // It waits for a build that has the secret.
  const std::string ofTheBuild = std::exchange(Constants::SHARED_GAME_SECRET, "");
  restart();
  other.Save("new");
  // Reading the unverifiable entry and saving the store again must not remove it, so this is done
  // over two starts.
  for (int start = 0; start < 2; ++start) {
    EXPECT_EQ(text.Load(), "");
    EXPECT_EQ(other.Load(), "new");
    restart();
  }
  Constants::SHARED_GAME_SECRET = ofTheBuild;
  EXPECT_EQ(text.Load(), "hello");
  // This entry was signed with the installation's own secret, which no longer counts once the
  // build has one.
  EXPECT_EQ(other.Load(), "");
}

// It signs all requests, and the store leaves the phone with every report of a crash.
TEST_F(BootTest, TheBuildsSecretIsNeverStored) {
  start();
  PlayerPrefsSignedString text("Domain", "Key");
  text.Save("hello");
  EXPECT_FALSE(engine::storage::has("secret"));
  engine::storage::setText("secret", Constants::SHARED_GAME_SECRET);  // as older games have done
  restart();
  EXPECT_EQ(text.Load(), "hello");
  text.Save("hello again");
  EXPECT_FALSE(engine::storage::has("secret"));
  restart();
  EXPECT_EQ(text.Load(), "hello again");
}

TEST_F(BootTest, TheStoreIsWrittenAtOnceThenOnceInTenSeconds) {
  start();
  QuellarPlayerPrefs::Configure();
  // Reads the file itself and not the store in memory. The file need not exist before the first
  // save, and then the answer is empty.
  auto onDisk = [&] {
    std::string file = folder.path() + "/store/store.json";
    return std::filesystem::exists(file) ? engine::resources::readFile(file) : "";
  };
  QuellarPlayerPrefs::SetString("a", "first");
  QuellarPlayerPrefs::Save();
  app.step();
  EXPECT_NE(onDisk().find("first"), std::string::npos);
  QuellarPlayerPrefs::SetString("a", "second");
  QuellarPlayerPrefs::Save();
  // At 60 steps a second, ten seconds are 600 steps: 599 fall just short and five more pass the
  // mark.
  app.step(599);
  EXPECT_EQ(onDisk().find("second"), std::string::npos);
  app.step(5);
  EXPECT_NE(onDisk().find("second"), std::string::npos);
  QuellarPlayerPrefs::SetString("a", "third");
  QuellarPlayerPrefs::Save();
  // Pausing writes at once, although the ten seconds since the last write are not over.
  app.setPaused(true);
  EXPECT_NE(onDisk().find("third"), std::string::npos);
}

TEST(Logging, BuildsOnlyWhatIsShown) {
  using namespace QuellarLogging;
  std::vector<std::string> lines;
  Logger logger;
  int built = 0;
  auto write = [&](Level level) {
    logger.Log(level, "Configuration", [&] { return std::to_string(++built); });
  };
  // There is no transport yet, so even a fatal message must not be built.
  write(Level::Fatal);
  logger.AddTransport(std::make_shared<EngineDebugTransport>(
      [&](engine::LogType type, std::string_view text, std::string_view tag) {
        lines.push_back(std::to_string(static_cast<int>(type)) + std::string(text) + std::string(tag));
      }));
  logger.LogLevel = Level::Warning;
  // Trace and Info lie below Warning and are dropped, so only Warning and Fatal are built, as
  // messages 1 and 2.
  for (Level level : {Level::Trace, Level::Info, Level::Warning, Level::Fatal}) write(level);
  logger.DisableCategory("Configuration");
  write(Level::Error);
  logger.EnableCategory("Configuration");
  logger.LogLevel = Level::Trace;
  write(Level::Trace);
  logger.LogLevel = Level::Off;
  write(Level::Fatal);
  // A line is the engine's log type, the number of the message and the category: "21Configuration"
  // is type 2, message 1. The numbers run 1, 2, 3 without a gap, so none of the dropped messages
  // was built in between.
  EXPECT_EQ(lines, (std::vector<std::string>{"21Configuration", "02Configuration", "33Configuration"}));
  EXPECT_EQ(built, 3);
  // The transport was added to the local logger and must not show up in the shared one.
  EXPECT_FALSE(Log::logger().TransportOfTypeExists<EngineDebugTransport>());
}

}  // namespace BootTests
