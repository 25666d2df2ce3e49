/*
 * Tests timers that go on while the game is closed, with the clock set by hand. Each Playing is
 * one run of the game: timers() fetches the tracker and begins to note which timers expire, boot()
 * lets the tracker tell them, and the destructor writes the store that a later run in the same
 * folder reads. A run must therefore end, by leaving its block, before the next one begins.
 */
#include "diagnostics/timers/TimeTracker.h"

#include <algorithm>

#include "engine/storage/Storage.h"
#include "foundation/composition/Container.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "foundation/prefs/LocalStorage.h"
#include "foundation/runtime/DateHelper.h"
#include "support/Folder.h"
#include "support/Game.h"

namespace TimerTests {

using LifeCycle = QuellarModules::Foundation::IApplicationLifeCycleEvents;

// One run of the game at a time of day; the next one in the same folder finds what this one stored.
struct Playing {
  explicit Playing(const Folder& folder, double atSecond) : game(storedIn(folder)) { clock(atSecond); }
  ~Playing() { engine::storage::saveToDisk(); }
  static engine::App::Options storedIn(const Folder& folder) {
    engine::App::Options options;
    options.storage = folder.path();
    return options;
  }
  // Seconds count from the start of 1 May 2026 and may be negative; a tick is 100 nanoseconds, so
  // 1e7 of them make a second.
  void clock(double second) {
    game.setUtc({DateHelper::Date(2026, 5, 1).ticks + static_cast<std::int64_t>(second * 1e7),
                 engine::DateTime::Kind::Utc});
  }
  // The tracker is fetched at the first call and not in the constructor, so that a test can first
  // write the data it shall find.
  ITimeTracker& timers() {
    if (tracker) return *tracker;
    tracker = container.Resolve<ITimeTracker>();
    tracker->TimerExpired.add(
        [this](const std::shared_ptr<ITimer>& t) { expired += t->GetIdentifier() + " "; });
    return *tracker;
  }
  // The listener must be there before BootWasCompleted(), or names told from then on could be
  // missed.
  void boot() {
    timers();
    container.Resolve<LifeCycle>()->BootWasCompleted();
    game.step(90);
  }

  Game game;
  DIContainer container;
  ITimeTracker* tracker = nullptr;
  std::string expired;
};

TEST(Timers, GoOnWhileTheGameIsClosedAndEndOnce) {
  Folder folder;
  {
    Playing run(folder, 0);
    run.timers().AddTimer("life", 600);
    // The same name again replaces the timer: 60 seconds count, not 600.
    run.timers().AddTimer("life", 60);
    run.timers().AddTimer("rocket", 1000);
    auto life = run.timers().GetTimer("life");
    EXPECT_EQ(life->GetTimeLeftInSeconds(), 60);
    run.clock(70);
    EXPECT_EQ(life->GetTimeLeftInSeconds(), 0);
    EXPECT_EQ(life->GetTimePassedInSeconds(), 70);
    run.game.step(100);
    EXPECT_EQ(run.expired, "") << "not before the boot";
  }
  {
    // At 500 life, due at 60, is over, and rocket, due at 1000, is not. The run at 900 must not
    // hear of life again.
    Playing run(folder, 500);
    run.boot();
    EXPECT_EQ(run.expired, "life ");
    EXPECT_FALSE(run.timers().HasTimer("life"));
  }
  Playing run(folder, 900);
  run.boot();
  EXPECT_EQ(run.expired, "");
  run.clock(1001);
  run.game.step(5);
  EXPECT_EQ(run.expired, "rocket ");
}

TEST(Timers, MayBeReplacedAndRemovedWhileOneIsTold) {
  Folder folder;
  Playing run(folder, 0);
  std::shared_ptr<ITimer> old;
  run.timers().TimerExpired.add([&](const std::shared_ptr<ITimer>& t) {
    if (t->GetIdentifier() != "a") return;
    run.timers().AddTimer("a", 100);
    // t is the timer that expired, not the one just added under its name, which must stay.
    run.timers().RemoveTimer(t);
    run.timers().RemoveTimer(run.timers().GetTimer("b"));
  });
  run.timers().AddTimer("a", 0);
  run.timers().AddTimer("b", 50);
  run.boot();
  EXPECT_EQ(run.expired, "a ");
  ASSERT_TRUE(run.timers().HasTimer("a"));
  EXPECT_GT(run.timers().GetTimer("a")->GetTimeLeftInSeconds(), 90);
  EXPECT_FALSE(run.timers().HasTimer("b"));
}

TEST(Timers, CountTheirWholeTimeAgainAfterAClockSetBack) {
  Folder folder;
  {
    Playing run(folder, 1000);
    run.timers().AddTimer("life", 60);
  }
  Playing run(folder, 100);
  run.boot();
  EXPECT_GE(run.timers().GetTimer("life")->GetTimeLeftInSeconds(), 58);
  run.clock(0);
  EXPECT_EQ(run.timers().GetTimer("life")->GetTimeLeftInSeconds(), 60);
  engine::App::current().setPaused(true);
  engine::App::current().setPaused(false);
  // With 30 left at second 30 the start must have moved to 0, where the clock stood during the
  // pause.
  run.clock(30);
  EXPECT_EQ(run.timers().GetTimer("life")->GetTimeLeftInSeconds(), 30);
  run.clock(-500);
  // These steps let the tracker notice the clock at -500; 40 seconds later 20 of the 60 are left.
  run.game.step(2);
  run.clock(-460);
  EXPECT_EQ(run.timers().GetTimer("life")->GetTimeLeftInSeconds(), 20) << "also while the game is open";
  run.clock(61);
  run.game.step(2);
  EXPECT_EQ(run.expired, "life ") << "whatever the clock showed before";
}

TEST(Timers, LoseOnlyWhatCannotBeRead) {
  struct Case {
    const char *stored, *older;
    std::size_t errors;
    int kept;  // of "a", its duration
  };
  constexpr const char* good = R"({"timers":[{"id":"a","ts":1,"du":5}]})";
  // With "a" in both stores the newer one wins, so 5 is kept and not 9. An unreadable entry costs
  // only itself: 3 and the list as an id give two errors, and "a" survives. The last case has the
  // extremes of 32 bits, where the time left must still not be negative.
  for (const Case& c :
       {Case{good, "", 0, 5}, Case{R"({"timers":7})", "", 1, 0},
        Case{R"({"timers":[3,{"id":[]},{"id":"a","ts":1,"du":5}]})", "", 2, 5},
        Case{good, R"({"timeStamps":{"a":{"ts":"2026-05-01 00:00:00","du":9}}})", 0, 5},
        Case{"", R"({"timeStamps":{"a":{"ts":"2026-05-01 00:00:00","du":9},"b":{"ts":"once"}}})", 1, 9},
        Case{"", "[", 1, 0}, Case{"", R"({"timeStamps":1.2.3})", 1, 0},
        Case{R"({"timers":[{"id":"a","ts":-2147483648,"du":2147483647}]})", "", 0, 2147483647}}) {
    SCOPED_TRACE(std::string(c.stored) + " " + c.older);
    Folder folder;
    Playing run(folder, 0);
    PlayerPrefsSignedString("Timing", "Timers").Save(c.stored);
    PlayerPrefsSignedString older("", "PersistedTimeStampManager");
    older.Save(c.older);
    run.game.log.clear();
    auto a = run.timers().GetTimer("a");
    EXPECT_EQ(a ? a->GetDuration() : 0, c.kept);
    if (a) EXPECT_GE(a->GetTimeLeftInSeconds(), 0);
    EXPECT_EQ(std::ranges::count(run.game.log, engine::LogType::Error, &Game::Line::type), c.errors);
    // The older store ends up empty in each case, even where it could not be read.
    EXPECT_EQ(older.Load(), R"({"timeStamps":{}})");
  }
}

}  // namespace TimerTests
