/*
 * Covers the services around the game: dates, files, device queries, background work, timers and
 * single instances. The date tests run on a clock the fixture owns, so moving its now member moves
 * time for the code under test. File tests work in a folder of their own, and tests that replace
 * global state or start fibers drive them by hand until the outcome is visible.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/core/FileError.h"
#include "engine/core/Workers.h"
#include "engine/scene/Scene.h"
#include "engine/storage/Storage.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/runtime/DateHelper.h"
#include "foundation/runtime/Platform.h"
#include "foundation/runtime/SingleInstance.h"
#include "foundation/runtime/ThreadEnumerator.h"
#include "foundation/spare/Files.h"
#include "foundation/spare/Timers.h"
#include "foundation/text/Texts.h"
#include "support/Folder.h"

namespace runtime_test {

using testing::ElementsAre;

// --- dates ------------------------------------------------------------------------------------------------

class Dates : public testing::Test {
 protected:
  Dates() {
    // Reads now on each call, so a test changes the time by assigning it. Local time is set two
    // hours ahead of UTC.
    environment.utc = [this] { return now; };
    environment.zoneOffset = [](std::int64_t& ticks) {
      ticks = 2 * DateHelper::ticksPerHour;
      return true;
    };
  }
  // Static, because now is initialised with it before the fixture's constructor body runs.
  static engine::DateTime at(const char* text) {
    return DateHelper::ParseDateTimeCultureSafe(text, "yyyy-MM-dd HH:mm:ss");
  }
  engine::DateTime now = {at("2024-03-07 12:00:00").ticks, engine::DateTime::Kind::Utc};
  engine::Environment environment;
  engine::Environment::Use use{environment};
};

TEST_F(Dates, AreReadInTheFormGiven) {
  using namespace DateHelper;
  // Separators need not match the pattern: slashes, a T and dots pass for dashes, a space and
  // colons. The digits must.
  EXPECT_EQ(at("2024/03/07T18.05.09").ticks,
            Date(2024, 3, 7).ticks + (18 * 3600 + 5 * 60 + 9) * ticksPerSecond);
  EXPECT_EQ(GetDateTimeFromString("7.3.2024 250", "d.M.yyyy fff").ticks,
            Date(2024, 3, 7).ticks + ticksPerSecond / 4);
  // In turn: seconds missing, a month of one digit, a day that does not exist, hour 24, and
  // nothing at all.
  for (const char* broken :
       {"2024-03-07 18:05", "2024-3-07 18:05:09", "2024-02-30 00:00:00", "2024-03-07 24:00:00", ""})
    EXPECT_THROW(at(broken), engine::FormatError) << broken;
  // Text left over after the pattern gives the default date here instead of an exception.
  EXPECT_EQ(GetDateTimeFromString("2024-03-07x", "yyyy-MM-dd"), engine::DateTime());
}

TEST_F(Dates, WhoWaitsCountsWhatHasPassed) {
  const QuellarDateTime clock;
  WaitingTime waiting(clock);
  const struct {
    double passes;
    // The steps add up. Setting the clock back an hour counts nothing and loses nothing: 3 stays
    // 3, and the next 2 seconds make 5.
    std::int64_t counted;
  } cases[] = {{3, 3}, {-3600, 3}, {0, 3}, {2, 5}};
  for (const auto& c : cases) {
    now = now + TimeSpan::fromSeconds(c.passes);
    EXPECT_EQ(waiting.Passed().wholeSeconds(), c.counted) << c.passes;
  }
}

TEST_F(Dates, CountDaysAndSeconds) {
  using namespace DateHelper;
  EXPECT_EQ(GetDayIDFromDate(at("2014-01-02 00:00:01")), 1);
  // Day 0 is 1 January 2014, and the hour before it also gives 0, as the division cuts toward
  // zero.
  EXPECT_EQ(GetDayIDFromDate(at("2013-12-31 23:00:00")), 0);
  EXPECT_EQ(GetHourID() / 24, GetDayID());
  EXPECT_EQ(GetLocalTimeFromDayID(31), at("2014-02-01 00:00:00"));
  // The result is the second date minus the first; the flag drops the sign.
  EXPECT_EQ(DifferenceInDays(at("2024-03-07 12:00:00"), at("2024-03-04 00:00:00"), false), -3);
  EXPECT_EQ(DifferenceInDays(at("2024-03-07 12:00:00"), at("2024-03-04 00:00:00"), true), 3);
  // 1.9 seconds after the epoch counts as 1: fractions are cut, not rounded.
  engine::DateTime early = DateTimeExtensions::ToDateTimeFromEpoch(1);
  early.ticks += 9 * ticksPerSecond / 10;
  EXPECT_EQ(GetUnixTimestampFromDateTime(early), 1);
  // 7200 is read as local time, and the zone of two hours takes it back to 0.
  EXPECT_EQ(GetUnixTimestampFromDateTime(GetDateTimeFromUnixTimestamp(7200)), 0)
      << "without a kind it is local time";
  using namespace JoinableEventHelper;
  // It is 12:00 UTC. A window of a day from midnight is open, one of an hour closed at 01:00, and
  // tomorrow's has not begun.
  EXPECT_TRUE(JoinWindowOpen(86400, "2024-03-07"));
  EXPECT_FALSE(JoinWindowOpen(3600, "2024-03-07"));
  EXPECT_FALSE(JoinWindowOpen(86400, "2024-03-08"));
  // Twelve hours of the window remain, but the result is capped at the 60 given. For the closed
  // window it is negative: 3600 - 43200 = -11 * 3600.
  EXPECT_EQ(SecondsLeft(now, 86400, 60, "2024-03-07"), 60);
  EXPECT_EQ(SecondsLeft(now, 3600, 60, "2024-03-07"), -11 * 3600);
}

TEST_F(Dates, ReadWellAsAge) {
  // Up to a point the future reads as "just now", but two days ahead gives no text. Weeks round
  // up: 13 days are 2 weeks. 31 days are too old for a text.
  struct {
    int seconds;
    const char* text;
  } cases[] = {{-12 * 3600, "just now"},    {59, "just now"},          {90, "1 minute ago"},
               {59 * 60, "59 minutes ago"}, {3600, "1 hour ago"},      {86399, "23 hours ago"},
               {86400, "yesterday"},        {6 * 86400, "6 days ago"}, {7 * 86400, "1 weeks ago"},
               {13 * 86400, "2 weeks ago"}, {31 * 86400, nullptr},     {-2 * 86400, nullptr}};
  for (auto& c : cases) {
    engine::DateTime then = DateHelper::LocalNow();
    then.ticks -= c.seconds * DateHelper::ticksPerSecond;
    auto text = PrettyDate::GetPrettyDate(then);
    EXPECT_EQ(text.value_or("none"), c.text ? c.text : "none") << c.seconds;
  }
}

// --- files and the platform -------------------------------------------------------------------------------

TEST(Files, AreWrittenListedAndRemoved) {
  Folder folder;
  Wrappers::FileSystem files;
  std::string root = folder.path();
  // The folder "new" does not exist yet; writing text creates it.
  files.WriteAllText(root + "/new/a.txt", "one");
  files.WriteAllText(root + "/new/b.bin", "two");
  files.WriteAllText(root + "/new/deep/c.txt", "three");
  EXPECT_THAT(files.EnumerateFiles(root + "/new", "*.txt", Wrappers::PathMode::NameOnly),
              ElementsAre("a.txt"));
  // The last argument also searches the folders below; without it only direct entries are listed.
  EXPECT_THAT(files.EnumerateFiles(root, "?.txt", Wrappers::PathMode::FullPath, true),
              ElementsAre(root + "/new/a.txt", root + "/new/deep/c.txt"));
  EXPECT_THAT(files.EnumerateDirectories(root + "/new", "*", Wrappers::PathMode::NameOnly),
              ElementsAre("deep"));
  EXPECT_GE(files.FileCreationTimeUtc(root + "/new/a.txt"), DateHelper::Date(2020, 1, 1));
  EXPECT_FALSE(files.ReadAllBytesNoThrow(root + "/none"));
  // A missing file is no error to delete, but a missing folder on the way to it is, as checked
  // further down.
  files.DeleteFile(root + "/new/none");
  for (auto fail :
       std::vector<std::function<void()>>{[&] { files.ReadAllText(root + "/none"); },
                                          [&] { engine::storage::replaceFile(root + "/none/a", "x"); },
                                          [&] { files.CreateFileStream(root + "/none", std::ios::in); }})
    try {
      fail();
      ADD_FAILURE() << "a missing file is an error";
    } catch (const engine::FileError& e) {
      EXPECT_TRUE(e.missing()) << e.what();
      EXPECT_FALSE(e.denied() || e.diskFull());
    }
  EXPECT_THROW(files.DeleteFile(root + "/none/a"), engine::InputOutputError);
  EXPECT_THROW(files.DeleteFile(root + "/new"), engine::InputOutputError);
  EXPECT_THROW(files.DeleteDirectory(root + "/new", false), engine::InputOutputError);

  FileDirectory directory = FileDirectory(root).GetSubDirectory("new");
  // Renaming returns a new wrapper; the old one keeps its old path and so no longer exists.
  FileWrapper a = directory.GetFile("a.txt"), renamed = a.Rename("z.txt");
  EXPECT_FALSE(a.Exists());
  EXPECT_EQ(renamed.ReadAllBytes(), "one");
  // A rename must not overwrite a file that is already there.
  EXPECT_THROW(renamed.Rename("b.bin"), engine::InputOutputError);
  EXPECT_EQ(directory.IterateFiles("*").size(), 2u);
  // Deleting the folder has to remove the link itself and not follow it into the target, which is
  // checked afterwards.
  std::filesystem::create_directory_symlink("/etc", root + "/new/link");
  directory.Delete();
  // Deleting a folder that is already gone is allowed.
  directory.Delete();
  EXPECT_FALSE(files.DirectoryExists(directory.Path()));
  EXPECT_TRUE(files.DirectoryExists("/etc"));
  // Unlike WriteAllText above, this does not create the missing folder.
  EXPECT_THROW(directory.GetFile("x").WriteAllBytes("x"), engine::InputOutputError);
  EXPECT_THROW(FileDirectory(""), engine::ArgumentError);
}

TEST(Platform, AsksTheDevice) {
  using namespace engine::device;
  // The facts are shared by the whole process, so they are put back at the end; the replacement
  // also refers to a local string.
  Facts before = facts();
  std::string opened;
  facts() = {[] { return Reachability::NotReachable; }, [] { return Orientation::LandscapeRight; },
             [&](const std::string& address) { opened = address; }};
  EXPECT_FALSE(InternetConnectionStatus().IsConnected());
  EXPECT_EQ(ScreenOrientationGetter().GetOppositeOrientation(), Orientation::Portrait);
  URLHelper::OpenURL("https://example.com");
  EXPECT_EQ(opened, "https://example.com");
  facts() = before;
}

TEST(ThreadEnumerator, CarriesTheWorkAndItsFailure) {
  auto result = std::make_shared<int>(0);
  Fiber fiber;
  // Steps the fiber until it ends and waits for the workers between steps instead of spinning.
  auto runs = [&](Step step) {
    fiber.Start(std::move(step));
    while (fiber.Step()) engine::workers::waitForNew();
  };
  auto threads = ThreadEnumeratorFactory().CreateThreadEnumerator();
  runs(threads->Run([result] { *result = 1; }));
  EXPECT_EQ(*result, 1);
  // An exception thrown by the work comes out of the fiber's Step on this thread.
  EXPECT_THROW(runs(threads->Run([] { throw engine::FormatError("broken"); })), engine::FormatError);
  // The main thread variant does the work within the first Step, so there is nothing to wait for.
  fiber.Start(ThreadEnumeratorMainThread().Run([result] { *result = 2; }));
  EXPECT_FALSE(fiber.Step());
  EXPECT_EQ(*result, 2);
}

TEST(UISafeTimer, EndsWithItsOwner) {
  engine::Environment environment;
  engine::Environment::Use use(environment);
  environment.delta = 0.5f;
  Object* owner = Object::create("owner");
  int calls = 0;
  // The timer object is a temporary that is gone after this line, yet the calls go on. None comes
  // before the first update.
  UISafeTimer(owner, [&] { ++calls; }, 1).Run();
  EXPECT_EQ(calls, 0);
  for (int i = 0; i < 3; ++i) FiberCtrl::ForceUpdate();
  EXPECT_EQ(calls, 2);
  // Destroying the owner stops the timer, so three more updates leave the count at 2.
  engine::destroy(owner);
  for (int i = 0; i < 3; ++i) FiberCtrl::ForceUpdate();
  EXPECT_EQ(calls, 2);
}

struct One : SingleInstance<One> {};
TEST(SingleInstance, AllowsOneAtATime) {
  {
    One one;
    EXPECT_THROW(One(), engine::Error);
  }
  // The first one has left its scope, so a new one is allowed.
  One again;
}

}  // namespace runtime_test
