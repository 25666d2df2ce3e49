/*
 * Runs the analytics client against a local service and compares what was logged with what
 * arrived. The fixture builds a game, a container and an Analytics on top of each other, and
 * start() repeats this over the same storage folder, so records still waiting can be followed
 * through a restart. Each event carries a running number, which makes losses and duplicates
 * visible. Tests script the answers of the service first, then log events and step the game. The
 * last test leaves the client out and hands signed requests straight to service::Collectors.
 */
#include <gtest/gtest.h>

#include <set>

#include "diagnostics/analytics/DefaultEvents.h"
#include "diagnostics/analytics/QuellarAnalytics.h"
#include "diagnostics/crash/CrashReporter.h"
#include "engine/storage/Storage.h"
#include "foundation/boot/SetupData.h"
#include "foundation/composition/Container.h"
#include "foundation/device/ActivityManager.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/runtime/DateHelper.h"
#include "service/LocalService.h"
#include "support/Folder.h"
#include "support/Game.h"

using namespace QuellarAnalytics;

namespace {

// The default status with a result code in the body: code(-5) answers {"rc":-5}.
service::Outgoing code(int rc) {
  return {.body = "{\"rc\":" + std::to_string(rc) + "}"};
}

class CollectorsTest : public ::testing::Test {
 protected:
  CollectorsTest() { service.keepRequests(); }
  // Called again, it is a restart: the old game's storage is saved while that game still exists,
  // then everything is torn down in reverse order of building, since analytics uses what the
  // container resolved. The numbering of events goes on.
  void start(std::int32_t sendToStagingModulo = 0, std::optional<engine::DateTime> utc = {}) {
    if (game) engine::storage::saveToDisk();
    analytics.reset();
    container.reset();
    game.reset();
    game.emplace(engine::App::Options{.storage = folder.path() + "/phone"});
    // Set before the container and analytics exist, so they are built on the given day.
    if (utc) game->setUtc(*utc);
    container.emplace();
    // One service plays all three collectors; the path prefix tells them apart in received().
    const std::string at = service.address();
    analytics = std::make_unique<Analytics>(
        ApplicationData{"tillowby", "1.2", 3}, "abc", QuellarAnalyticsConfiguration{sendToStagingModulo},
        crashes, *container->Resolve<ISystemInfo>(),
        AnalyticsSetupData{at + "/main", at + "/europe", at + "/staging", service.analyticsSecret});
  }
  // Steps the game after each event, so sending goes on between events and not only after the
  // last. The number is raised first, so the first event is "1".
  void log(int events = 1) {
    while (events--) {
      analytics->LogEvent(QuellarModules::Analytics::Events::UserIdChangedEvent{std::to_string(++logged)});
      game->step(30);
    }
  }
  // Of both collectors; nothing: as they should.
  void answer(std::optional<service::Outgoing> with) {
    // Staging is not among them and keeps its own answer.
    for (const char* path : {"/main/collect/v3/tillowby", "/europe/collect/v3/tillowby",
                             "/main/count/v1/tillowby", "/europe/count/v1/tillowby"})
      service.always(path, with);
  }
  // A multiset, because a record that arrives twice must show: {1, 1, 2} differs from {1, 2}.
  // Events the client logs by itself are skipped.
  std::multiset<int> arrived() {
    std::multiset<int> numbers;
    for (const engine::Value& record : service.collected().events)
      if (record["eventName"].text() == "userIdChanged") numbers.insert(std::stoi(record["s_param1"].text()));
    return numbers;
  }
  std::multiset<int> all() const {
    std::multiset<int> numbers;
    for (int i = 1; i <= logged; i++) numbers.insert(i);
    return numbers;
  }

  struct : ICrashReporter {
    bool DidCrashInLastSession() const override { return false; }
  } crashes;
  // The order of these members matters: the service needs the folder's path, and destruction runs
  // backwards, so analytics goes first and the folder last.
  Folder folder;
  service::LocalService service{folder.path()};
  std::optional<Game> game;
  std::optional<DIContainer> container;
  std::unique_ptr<Analytics> analytics;
  int logged = 0;
};

}  // namespace

// Each of the seven troubles sees one event before it, two during it and one after it. With the
// last two that makes 7 * 4 + 2 = 30 events, each expected exactly once.
TEST_F(CollectorsTest, EveryRecordArrivesOnceAndIsCounted) {
  start();
  for (const service::Outgoing& trouble :
       {service::Outgoing{.status = 500}, service::Outgoing{.cut = true}, code(-1000), code(-1001),
        service::Outgoing{.body = "<html>Please pay for this network</html>"},
        service::Outgoing{.body = "{\"rc\":\"fine\"}"}, service::Outgoing{.body = "{\"rc\":1-"}}) {
    log();
    answer(trouble);
    log(2);
    // Restarts while the trouble still lasts, so the waiting records have to come back from
    // storage.
    if (trouble.cut) start();
    answer({});
    log();
  }
  log(2);
  EXPECT_EQ(arrived(), all());
  // Records are counted one by one, counts are summed by eventCount; for every event name the two
  // must agree.
  std::map<std::string, int> events, counts;
  for (const engine::Value& record : service.collected().events) events[record["eventName"].text()]++;
  for (const engine::Value& one : service.collected().counts)
    counts[one["eventName"].text()] += int(one["eventCount"].number());
  EXPECT_EQ(events, counts);
}

// Event 2 meets the refusal. Its record is not sent again in this session, hence {1, 3}, but
// arrives after the restart. Its count is gone for good, so four events give a count of 3.
TEST_F(CollectorsTest, ARefusedBatchWaitsForTheNextStartARefusedPackageIsDropped) {
  start();
  log();
  answer(code(-5));
  log();
  answer({});
  log();
  EXPECT_EQ(arrived(), (std::multiset{1, 3}));
  start();
  log();
  EXPECT_EQ(arrived(), all());
  int counted = 0;
  for (const engine::Value& one : service.collected().counts)
    if (one["eventName"].text() == "userIdChanged") counted += int(one["eventCount"].number());
  EXPECT_EQ(counted, 3);
}

TEST_F(CollectorsTest, ABusyCollectorIsLeftUntilTheGameIsInFrontAgain) {
  start();
  auto asked = [&](const char* path) { return service.received(path).size(); };
  log();
  EXPECT_EQ(asked("/europe/collect/v3/tillowby"), 0u);  // the hash of the player's id is even
  // Only one request is told to come back later; after it main would answer normally again.
  service.next("/main/collect/v3/tillowby", code(-1000));
  log();
  // Taken after the busy answer, so one more request to main would fail the check below.
  const std::size_t before = asked("/main/collect/v3/tillowby");
  log();
  EXPECT_EQ(asked("/europe/collect/v3/tillowby"), 1u);
  EXPECT_EQ(asked("/main/collect/v3/tillowby"), before);
  // Raised by hand, as if the game had come back to the front.
  ActivityManager::onResumeEvent()();
  log();
  EXPECT_GT(asked("/main/collect/v3/tillowby"), before);
  EXPECT_EQ(asked("/staging/collect/v3/tillowby"), 0u);
  start(1);  // everybody
  log();
  EXPECT_GT(asked("/staging/collect/v3/tillowby"), 0u);
  EXPECT_GT(asked("/staging/count/v1/tillowby"), 0u);
}

TEST_F(CollectorsTest, CountsArePackedByDayAndWaitThirtyDays) {
  const char* path = "/main/count/v1/tillowby";
  service.always(path, service::Outgoing{.status = 500});
  start(0, DateHelper::Date(2026, 3, 1));
  log();
  game->setUtc(DateHelper::Date(2026, 3, 2));
  log();
  service.next(path, code(0));  // now two packages wait, and each event asks for both again
  log(4);
  std::size_t before = service.received(path).size();
  service.always(path, {});
  log();
  // Moves `before` forward as it reads, so a second call returns only newer requests. Refused
  // requests are in received() too.
  auto sentSince = [&] {
    std::multiset<std::string> days;
    const std::vector<service::Incoming> all = service.received(path);
    for (; before < all.size(); before++) days.insert(jsonDecode(all[before].body)["eventDate"].text());
    return days;
  };
  EXPECT_EQ(sentSince(), (std::multiset<std::string>{"2026-03-01", "2026-03-02", "2026-03-02"}));

  service.always(path, service::Outgoing{.status = 500});
  game->setUtc(DateHelper::Date(2026, 3, 3));
  log();
  game->setUtc(DateHelper::Date(2026, 3, 4));
  log();
  service.always(path, {});
  // Skips the failed attempts made on 3 and 4 March, which would otherwise count as sent.
  before = service.received(path).size();
  // 3 April is 31 days after 3 March and 30 days after 4 March, so the first package is too old
  // and the second just young enough.
  start(0, DateHelper::Date(2026, 4, 3));
  log();
  const std::multiset<std::string> sent = sentSince();
  EXPECT_FALSE(sent.contains("2026-03-03"));
  EXPECT_TRUE(sent.contains("2026-03-04"));
}

TEST(Collectors, CheckWhatTheyAreSent) {
  const std::string secret = "00000000-0000-0000-0000-000000000000";
  const std::string body = "{\"eventList\":[]}";
  const engine::web::Headers signatures =
      AndroidSignatureHeadersGenerator("quellar", secret, "desktop").GenerateSignatureHeaders(body);
  // Pinned results for a fixed secret and body, so a change in how requests are signed shows here.
  EXPECT_EQ(signatures[1].second, "0ae60621c94a068c63848b7a645de240e0f87760d34f2316844798ca1fff55b2");
  EXPECT_EQ(signatures[2].second, "0dfb933d05dab4a6996701558abd70d6386982615a6b443c4b97ec98d192e746");

  service::Collectors collectors(secret, secret);
  service::Incoming good{"POST", "/main/collect/v3/tillowby", signatures, body, {}};
  // Appended last, so pop_back() in the case for -3 removes app-version-code.
  for (const char* name : {"bundle-identifier", "app-version-name", "app-version-code"})
    good.headers.emplace_back(std::string("x-quellar-analytics-") + name, "1");
  // Each case spoils one thing in a good request. "{}" no longer fits its signature either but
  // gives -1, so the form of the body is checked before the signature. A trailing space leaves the
  // JSON equal and still gives -5: the exact bytes are signed. The second signature begins with 0,
  // so writing 1 there really changes it.
  struct {
    int code;
    void (*change)(service::Incoming&);
  } cases[] = {{0, [](service::Incoming&) {}},
               {-1, [](service::Incoming& i) { i.body = "{}"; }},
               {-2, [](service::Incoming& i) { i.path += "2"; }},
               {-3, [](service::Incoming& i) { i.headers.pop_back(); }},
               {-4, [](service::Incoming& i) { i.headers[0].second = "somebody"; }},
               {-5, [](service::Incoming& i) { i.body += " "; }},
               {-5, [](service::Incoming& i) { i.headers[2].second[0] = '1'; }}};
  for (const auto& one : cases) {
    service::Incoming incoming = good;
    one.change(incoming);
    EXPECT_EQ(jsonDecode(collectors.answer(incoming, false).body)["rc"].number(), one.code);
  }
}
