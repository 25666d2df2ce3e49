/*
 * Follows a crash from the moment it happens to the next start: the alert, the attachment on disk,
 * its upload and the answer to whether the last session crashed. Starts that belong together share
 * a storage folder, because that is where one session leaves word for the next. Start holds only
 * the crash handling and the container, while the first and last tests run the whole game. Dialog,
 * outside reports and constants are global to the process, so tests set them up or put them back
 * themselves.
 */
#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>

#include "diagnostics/crash/EmbraceSystem.h"
#include "engine/device/NativeDialog.h"
#include "engine/storage/Storage.h"
#include "foundation/boot/Boot.h"
#include "foundation/boot/Constants.h"
#include "foundation/composition/Container.h"
#include "foundation/console/Console.h"
#include "foundation/json/MiniJSON.h"
#include "service/LocalService.h"
#include "service/OutsideServices.h"
#include "support/Folder.h"
#include "support/Game.h"
#include "support/HomeScreen.h"

using namespace QuellarModules;
using Dunmere::BootStrapping::Boot;
using Embrace::EmbraceSystemBuilder;

namespace {

// The texts are functions, asked for only when needed, so a test can pass one that throws.
PlatformAlertViewText alertText(std::function<std::string()> description = [] { return "Sorry"; }) {
  return {[] { return "Oh"; }, std::move(description), [] { return "Ok"; }};
}

// The game as far as crashes concern it.
struct Start {
  // Crash handling is built here, before the container, so fail() works without compose(). Reports
  // are kept for the tests to read.
  explicit Start(const std::string& storage) : game({.storage = storage}) {
    service::outsideReports().kept = true;
    EmbraceSystemBuilder::PreBootBuild(alertText(), Constants::GAME_ID);
  }
  // Runs before the game member is destroyed and leaves the storage for the next Start on this
  // folder. A process ended by a signal never gets here.
  ~Start() { engine::storage::saveToDisk(); }
  // Configures the container, notes what it says of the last session, and steps on so that waiting
  // attachments can be sent.
  void compose() {
    Boot::Configure(container);
    crashed = container.Resolve<ICrashReporter>()->DidCrashInLastSession();
    game.step(10);
  }
  // Thrown from a posted callback, so that no code of the test is there to catch it.
  void fail() {
    game.exceptionsExpected = true;
    engine::App::current().post([] { throw engine::Error("On purpose"); });
    game.step(3);
  }
  Game game;
  DIContainer container;
  bool crashed = false;
};

}  // namespace

// Start 0 crashes, start 1 tells of it, and start 2 must not tell again, so both totals run 0, 1,
// 1.
TEST(Crash, AnUnhandledExceptionEndsTheGameAndIsKnownAtTheNextStart) {
  const Folder folder;
  service::LocalService service(folder.path());
  auto told = [&] {
    int times = 0;
    for (const engine::Value& record : service.collected().events)
      times += record["eventName"].text() == "gameCrashedLastSession";
    return times;
  };
  EXPECT_EQ(told(), 0);
  for (int start = 0; start < 3; start++) {
    Game game({.scene = "Boot", .storage = folder.path() + "/phone"});
    game.step(60);
    EXPECT_EQ(told(), start == 0 ? 0 : 1);
    EXPECT_EQ(service.collected().attachments.size(), start == 0 ? 0u : 1u);
    if (start == 0) {
      std::string alert;
      // The former function is kept and still called, so the dialog works as usual while its text
      // is noted.
      auto show = engine::device::nativeDialog().show;
      engine::device::nativeDialog().show = [&](const engine::device::NativeDialog::Alert& shown) {
        alert = shown.title + ": " + shown.message + " [" + shown.positiveButton + "]";
        show(shown);
      };
      game.exceptionsExpected = true;
      const std::string printed = RuntimeConsole::Console().Execute("CrashReporting.GetPreferencesAsJson");
      EXPECT_TRUE(jsonDecode(printed).isTable());
      RuntimeConsole::Console().Execute("CrashReporting.[Engine_Script_Crash]ForceCrashScriptNullReference");
      game.step(20);
      EXPECT_TRUE(engine::App::current().quitting());
      EXPECT_EQ(alert, "The game crashed: The game crashed and will now close [Ok]");
    }
    // A bare Game is used here, without the destructor of Start that would save.
    engine::storage::saveToDisk();
  }
  const std::string text = service.collected().attachments.begin()->second.text();
  EXPECT_EQ(jsonDecode(text)["IsShuttingDown"].text(), "False");
  // PlayerPrefs is JSON inside a JSON text, so it is decoded twice.
  const engine::Value preferences = jsonDecode(jsonDecode(text)["PlayerPrefs"].text());
  EXPECT_TRUE(preferences.isTable());
  // Shows that the secret does exist in storage; its absence from the attachment below is
  // therefore deliberate filtering.
  EXPECT_FALSE(engine::storage::getText("secret").empty());
  EXPECT_TRUE(preferences["secret"].isNull()) << "what the store is signed with";
  EXPECT_NE(jsonDecode(text)["ViewEvents"].text().find("ViewDidShow:PlayLevelView\n"), std::string::npos);
}

TEST(CrashDeathTest, OnlyAFatalSignalIsACrash) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // the child is a new process that comes here by itself
  const Folder folder;
  // The 0 means do not overwrite. The child creates a Folder of its own but inherits the variable,
  // so both processes use the parent's storage.
  setenv("DUNMERE_CRASHING", folder.path().c_str(), 0);
  const std::string storage = getenv("DUNMERE_CRASHING");
  // SIGKILL cannot be caught by any handler, so the game has no chance to note it and the next
  // start reports no crash.
  struct {
    int signal;
    bool crashed;
  } cases[] = {{SIGABRT, true}, {SIGKILL, false}};
  for (const auto& one : cases) {
    // With SIGKILL the process ends before the console command; with SIGABRT the command itself
    // has to end it.
    EXPECT_EXIT(
        {
          Start start(storage);
          if (one.signal == SIGKILL) std::raise(SIGKILL);
          RuntimeConsole::Console().Execute("CrashReporting.[Native_Crash]ForceCrashNative");
        },
        testing::KilledBySignal(one.signal), "");
    Start next(storage);
    next.compose();
    EXPECT_EQ(next.crashed, one.crashed);
    // exists() is asked first because is_empty() throws for a missing path.
    EXPECT_FALSE(std::filesystem::exists(storage + "/CrashAttachments") &&
                 !std::filesystem::is_empty(storage + "/CrashAttachments"));
  }
  // The start before this one ended normally.
  Start last(storage);
  last.compose();
  EXPECT_FALSE(last.crashed);
  unsetenv("DUNMERE_CRASHING");
}

TEST(Crash, AttachmentsWaitForTheService) {
  const Folder folder;
  service::LocalService service(folder.path());
  const std::string waiting = folder.path() + "/phone/CrashAttachments";
  // Throws if the folder is missing, so the last check also needs the emptied folder to remain.
  auto files = [&] {
    return std::distance(std::filesystem::directory_iterator(waiting), std::filesystem::directory_iterator());
  };
  std::string url;
  {
    Start start(folder.path() + "/phone");
    start.fail();  // before there is anybody to send it
    // The crash report names the address of the attachment before anything has been uploaded.
    for (const auto& report : service::outsideReports().crashMonitoring)
      if (report.name == "CRASH_ATTACHMENT_URL") url = report.values.text();
  }
  ASSERT_EQ(files(), 1);
  // Two files wait now. The next start drops this unreadable one and keeps the other, which the
  // service refuses with 500, leaving 1.
  folder.write("phone/CrashAttachments/broken.json", "{\"Data\":");
  service.always("/crash-attachments", service::Outgoing{.status = 500});
  service.keepRequests();
  // A temporary: it is composed, then destroyed and saved at the end of the statement.
  Start(folder.path() + "/phone").compose();
  EXPECT_EQ(files(), 1);
  service.always("/crash-attachments", {});
  Start(folder.path() + "/phone").compose();
  EXPECT_EQ(files(), 0);
  // One refused and one accepted request, both for the whole file; the broken one was not sent.
  ASSERT_EQ(service.received("/crash-attachments").size(), 2u);
  const std::string name = service.collected().attachments.begin()->first;
  EXPECT_EQ(url, "tillowby/crash-attachments/production/" + name);
  EXPECT_EQ(Embrace::CrashAttachmentsUploading::GenerateSignature(
                {"tillowby", "", "00000000-0000-0000-0000-000000000000", ""},
                "11111111-2222-4333-8444-555555555555.json"),
            "8a500ee206d23a9c6d3c28d23e1991018f5ac9728e03f051db10a7d71e1d7296");
}

// The alert's text, a data provider and the storing of the attachment all fail in the same crash,
// and the player must still see an alert.
TEST(Crash, WhatFailsAtACrashDoesNotStopTheEnd) {
  struct Provider final : ICrashAttachmentDataProvider {
    std::string GetName() const override { return "Broken"; }
    std::string GetData() const override { throw engine::Error("no data"); }
  };
  const Folder folder;
  Start start(folder.path());
  // Start has already built with a good text; this builds again with a description that throws.
  EmbraceSystemBuilder::PreBootBuild(alertText([]() -> std::string { throw engine::Error("no text"); }), "x");
  start.compose();
  auto* registry = start.container.Resolve<ICrashAttachmentDataProviderRegistry>();
  registry->Register(std::make_shared<Provider>());
  // A second object, but with the same name, and names must be unique.
  EXPECT_THROW(registry->Register(std::make_shared<Provider>()), engine::ArgumentError);
  // Without its folder the attachment cannot be stored, which causes the breadcrumb checked at the
  // end.
  std::filesystem::remove_all(folder.path() + "/CrashAttachments");
  std::string title;
  engine::device::nativeDialog().show = [&](const auto& alert) { title = alert.title; };
  // A logged error alone must not bring up the alert.
  engine::logError("No reason to end");
  EXPECT_EQ(title, "");
  start.fail();
  // Not "Oh", although that title could be had: one failing text replaces the title too.
  EXPECT_EQ(title, "Unexpected Error");
  // Keeps the last report of each name.
  std::map<std::string, std::string> told;
  for (const auto& report : service::outsideReports().crashMonitoring)
    told[report.name] = report.values.text();
  EXPECT_EQ(told["Broken"], "Exception: no data");
  EXPECT_TRUE(
      told["breadcrumb"].starts_with("CrashAttachmentsService/CreateAndStoreCrashAttachment failed: "));
}

// Whatever can't be read is a new player's; no exception, which would end the game at every start.
TEST_F(HomeScreen, NeitherRecordsCutShortNorMissingServicesEndTheGame) {
  startAt(30);
  game->step(60);
  const engine::Value stored = engine::storage::exportAll();
  // Cuts each text to half its bytes, so 9 become 4 and most JSON ends in the middle. The secret
  // stays whole because the store is signed with it.
  for (const auto& [key, value] : *stored.asTable())
    if (value.isText() && key != "secret")
      engine::storage::setText(key, value.text().substr(0, value.text().size() / 2));
  Constants::CLOUD_URL = "http://127.0.0.1:1";  // where nobody is; the other services have no address at all
  restart();
  game->step(120);
  // The constant outlives this test, so the dead address is removed for those that follow.
  Constants::CLOUD_URL.clear();
  EXPECT_FALSE(engine::App::current().quitting());
  int errors = 0;
  for (const Game::Line& line : game->log) errors += line.type == engine::LogType::Error;
  EXPECT_LT(errors, 20) << "not one for each event";
}
