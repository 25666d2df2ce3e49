/*
 * Checks how events become records on disk. Event types list their parameters through fields(),
 * from which a definition with typed columns is generated; Analytics writes records by it into
 * pools, which are files in a folder. The fixture starts sessions on one storage folder, so a
 * second start within a test finds what the first has left, and it reads results back from disk
 * and not from the running object. The last tests damage, fill, remove or block those files to see
 * what is kept and what is reported.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "diagnostics/analytics/DefaultEvents.h"
#include "diagnostics/analytics/QuellarAnalytics.h"
#include "diagnostics/crash/CrashReporter.h"
#include "engine/core/Errors.h"
#include "engine/storage/Storage.h"
#include "engine/types/Types.h"
#include "foundation/boot/SetupData.h"
#include "foundation/composition/Container.h"
#include "foundation/device/ActivityManager.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/prefs/QuellarPlayerPrefs.h"
#include "support/Game.h"

using namespace QuellarAnalytics;

struct SharedEvent {
  RequiredParam<std::int32_t> lives;
  void fields(Fields& f) { f("lives", lives); }
};
// The parameters are listed out of order and in mixed case, so that the test can tell sorted
// columns from declared ones. Those of the base are included only because fields() calls the
// base's.
struct SampleEvent : SharedEvent {
  RequiredParam<std::string> Zeta, alpha;
  OptionalParam<std::string> Beta;
  OptionalParam<engine::DateTime> when;
  void fields(Fields& f) {
    SharedEvent::fields(f);
    f("Zeta", Zeta), f("alpha", alpha), f("Beta", Beta), f("when", when);
  }
};
TYPE(SampleEvent, EventAttribute("sample"))
struct WrongEvent {
  RequiredParam<float> speed;
  void fields(Fields& f) { f("speed", speed); }
};
TYPE(WrongEvent, EventAttribute("wrong"))
struct TwiceNamedEvent : SampleEvent {};
// It derives from a type that already has the event name "sample", and generating a definition for
// it has to throw.
TYPE(TwiceNamedEvent, EventAttribute("again"))

namespace {

// Lets a test choose what the next session is told about the last one; the flag must be set before
// start().
struct Crashes final : ICrashReporter {
  bool DidCrashInLastSession() const override { return crashed; }
  bool crashed = false;
};

class AnalyticsTest : public ::testing::Test {
 protected:
  std::unique_ptr<Analytics> start(std::string user = "player") {
    return std::make_unique<Analytics>(ApplicationData{"app", "1.2", 3}, user,
                                       QuellarAnalyticsConfiguration{}, crashes,
                                       *container.Resolve<ISystemInfo>(), AnalyticsSetupData{});
  }
  std::string folder() const {
    return engine::storage::persistentFolder() + "/QuellarAnalytics/production/PersistedEvents";
  }
  // Opens a store of its own on the folder, so it sees only what has been written out. A pool's
  // text is records with a comma after each, not yet valid JSON, which is why it is converted to a
  // list before decoding.
  std::vector<engine::Value> stored() const {
    std::vector<engine::Value> records;
    const EventsStore store("QuellarAnalytics/production/PersistedEvents");
    for (const auto& pool : store.Pools()) {
      const engine::Value list = jsonDecode(EventsStore::ConvertToJsonList(pool->ReadText()));
      records.insert(records.end(), list.asList()->begin(), list.asList()->end());
    }
    return records;
  }
  std::string names() const {
    std::string all;
    for (const engine::Value& one : stored()) all += one["eventName"].text() + " ";
    return all;
  }
  Game game;
  DIContainer container;
  Crashes crashes;
};

}  // namespace

TEST(EventDefinitions, ColumnsFollowTheSortedNames) {
  const EventDefinition sample =
      EventDefinitions::GenerateEventDefinition(*engine::types::find(typeid(SampleEvent)));
  // Seven common columns come first in fixed order, then the parameters by lower-case name.
  // Numbers are given after sorting and separately for each type: alpha, beta and zeta become
  // s_param1 to s_param3 although Zeta is listed first, while lives and when each start at 1 under
  // their own prefix.
  EXPECT_EQ(
      sample.GetEventSchemaHashBasis(),
      "sample,eventName,eventTimestamp,userId,sessionId,platform,versionName,versionCode,alpha=s_param1,"
      "beta=s_param2,lives=i_param1,when=ts_param1,zeta=s_param3");
  const EventDefinition started =
      EventDefinitions().GetEventDefinition(typeid(QuellarModules::Analytics::Events::GameStartedEvent));
  // A fixed value, so that a change which alters this event's hash is noticed here.
  EXPECT_EQ(started.SchemaHash, "073515bfbfd1dfa66705c533b5fa6b43");
  for (const std::type_info* wrong : {&typeid(WrongEvent), &typeid(TwiceNamedEvent)})
    EXPECT_THROW(EventDefinitions::GenerateEventDefinition(*engine::types::find(*wrong)), engine::Error);
  EXPECT_EQ(UserIdHash(""), 371857150);
  EXPECT_EQ(UserIdHash("abc"), 1099313834);
}

TEST_F(AnalyticsTest, EverySessionTellsOfItself) {
  std::string first;
  {
    // The scope ends the first session before the second starts on the same folder.
    auto analytics = start();
    first = analytics->GetSessionId();
    EXPECT_EQ(names(), "newPlayer gameStarted clientDevice ");
    EXPECT_EQ(stored()[1]["b_param1"], engine::Value(true));
    EXPECT_EQ(stored()[1]["s_param3"].text(), "google");
    EXPECT_EQ(stored()[1]["versionCode"].number(), 3);
  }
  crashes.crashed = true;
  auto analytics = start("somebody else");
  EXPECT_EQ(names(),
            "newPlayer gameStarted clientDevice gameEnded gameCrashedLastSession newPlayer userIdChanged "
            "gameStarted clientDevice ");
  // Index 3 is gameEnded. It bears the first session's id, although it is followed by records of
  // the second.
  EXPECT_EQ(stored()[3]["sessionId"].text(), first);
  // Index 6 is userIdChanged, which names the user before the change.
  EXPECT_EQ(stored()[6]["s_param1"].text(), "player");
}

TEST_F(AnalyticsTest, WhatOlderVersionsHaveKeptIsTakenOver) {
  // The second text is not valid JSON, since 1.2.3 is no number; starting must survive it and
  // remove the keys all the same. The folder is kept between the two passes, so in the second the
  // names still begin with the records taken over in the first.
  for (const char* older : {R"([{"eventName":"old"},{"eventName":"older"}])", R"([{"eventName":1.2.3}])"}) {
    QuellarPlayerPrefs::SetSignedString("QuellarAnalyticsEvents", older);
    start();
    EXPECT_TRUE(names().starts_with("old older newPlayer ")) << names();
    for (const char* key : {"QuellarAnalyticsEvents", "QuellarAnalyticsEvents_production"})
      EXPECT_FALSE(QuellarPlayerPrefs::HasKey(key));
  }
}

TEST_F(AnalyticsTest, WhatAnEventLacksIsTold) {
  auto analytics = start();
  std::string logged;
  // Subscribed after the start, so the session's own opening events are not in the list.
  analytics->EventLogged.add(
      [&](const std::string& name, const EventDefinition&, const engine::Table&) { logged += name + " "; });
  QuellarModules::Analytics::Events::NewPlayerEvent event;  // without its store
  analytics->LogEvent(event);
  // The complaint is logged before the event it is about, and that event is still stored, with an
  // empty value for what it lacks.
  EXPECT_EQ(logged, "requiredParamMissing newPlayer ");
  EXPECT_EQ(stored().back()["s_param1"], engine::Value());
}

TEST_F(AnalyticsTest, PoolsSurviveWhatHappensToFiles) {
  std::filesystem::create_directories(folder());
  // The first string contains the very characters that separate two records, so a split at "},{"
  // would go wrong. The last record breaks off and must be dropped. Each stream is a temporary,
  // closed and thus written before the store opens the folder.
  std::ofstream(folder() + "/100.rawevents") << R"({"a":"},{"},{"b":1},{"c":"cut of)";
  std::ofstream(folder() + "/200.rawevents") << "";
  std::ofstream(folder() + "/abc.rawevents") << R"({"d":1},)";
  EventsStore store("QuellarAnalytics/production/PersistedEvents", 3);
  // The empty 200 is not taken as a pool, and the name that is no number sorts as the oldest.
  ASSERT_EQ(store.Pools().size(), 2u);
  EXPECT_EQ(store.Pools()[0]->Filename(), "abc.rawevents");
  EXPECT_EQ(store.Pools()[1]->ReadText(), R"({"a":"},{"},{"b":1},)");
  store.AddEvent(std::string(16000, 'x'));  // the last that fits
  store.AddEvent("1");
  EXPECT_EQ(store.Pools().size(), 3u);
  auto held = store.LockNextReadableEventsPool();
  EXPECT_EQ(held->Filename(), "abc.rawevents");
  // A locked pool takes no more events, so the next one needs a new file. That would be the fourth
  // where 3 are allowed, and abc goes even though it is the one held.
  store.Pools().back()->IsLocked = true;
  store.AddEvent("2");  // a fourth pool: the oldest goes
  EXPECT_EQ(store.Pools().size(), 3u);
  EXPECT_FALSE(std::filesystem::exists(folder() + "/abc.rawevents"));
}

TEST_F(AnalyticsTest, OnlyAFolderThatIsGoneOrClosedIsWorthAnotherTry) {
  EventsStore store("QuellarAnalytics/production/PersistedEvents");
  store.AddEvent("1");
  auto again = [&] {
    try {
      store.AddEvent("2");
    } catch (const engine::Error&) {
      // Has to be asked inside the handler, because outside it there is no current exception.
      return EventsStore::IsStorageException(std::current_exception());
    }
    throw std::logic_error("It was stored");
  };
  const std::string pool = store.Pools()[0]->Filepath();
  std::filesystem::remove(pool);
  // /dev/full can be opened, but each write to it fails as on a full disk; trying again would not
  // help there.
  std::filesystem::create_symlink("/dev/full", pool);
  EXPECT_FALSE(again());
  std::filesystem::remove_all(folder());
  EXPECT_TRUE(again());
}

TEST_F(AnalyticsTest, AFolderThatCannotBeUsedCostsTheRecordsAlone) {
  std::filesystem::create_directories(engine::storage::persistentFolder());
  // A plain file where a folder is needed makes creating the store's folder fail. The parent is
  // created first, or the stream would fail silently and block nothing.
  std::ofstream(engine::storage::persistentFolder() + "/QuellarAnalytics") << "a file in its place";
  auto analytics = start();
  game.step(20);
  EXPECT_TRUE(std::any_of(game.log.begin(), game.log.end(),
                          [](const Game::Line& line) { return line.type == engine::LogType::Error; }));
}
