/*
 * Tests the frame loop of the engine: how input, worker results and elapsed time reach components,
 * and how a run ends. Small components record or check what they see in fixedStep() and frame(),
 * while the tests drive the app by step(), which needs no real time, or by frame() with a chosen
 * number of seconds. App::current() is shared by the tests, so each start() is followed by a
 * reset().
 */
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/core/Workers.h"
#include "engine/input/Input.h"
#include "engine/scene/Scene.h"
#include "engine/storage/Storage.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"

namespace {

using namespace engine;

// Writes one letter for each call: s for a step and f for a frame, S and F if the press is new in
// it, U for a frame with a release. The press is asked for first, so a frame with both would show
// F.
struct Watcher : Component {
  std::string story;
  void fixedStep() override {
    EXPECT_EQ(environment().delta, environment().fixedStep);
    story += input::primaryWentDown() ? 'S' : 's';
  }
  void frame() override { story += input::primaryWentDown() ? 'F' : input::primaryWentUp() ? 'U' : 'f'; }
};

class AppTest : public ::testing::Test {
 protected:
  void SetUp() override {
    folder.write("resources/a.txt", "a");
    App::Options options;
    options.offscreen = true;
    options.content = folder.path();
    options.storage = folder.path();
    app.start(options);
  }
  void TearDown() override { app.reset(); }
  Folder folder;
  LogCatcher log;
  App& app = App::current();
};

TEST_F(AppTest, APressIsSeenByOneFrameAndOneStepAndATapByTwoFrames) {
  auto* w = Object::create("w")->add<Watcher>();
  app.step();
  input::happen({input::Happening::Kind::Press, {3, 4}, 0, {}});
  input::happen({input::Happening::Kind::Release, {3, 4}, 0, {}});
  // The three frames read SF, sU and sf: the release came together with the press but is held back
  // for one frame, or a quick tap would never be seen as down.
  app.step(3);
  EXPECT_EQ(w->story, "sfSFsUsf");
  EXPECT_EQ(input::pointer(), Vec2(3, 4));
  EXPECT_EQ(environment().frameNumber, 4);
}

TEST_F(AppTest, OnlyTheFirstFingerCountsUnlessAllAreAllowed) {
  using K = input::Happening::Kind;
  input::happen({K::FingerDown, {1, 1}, 77, {}});
  input::happen({K::FingerDown, {2, 2}, 78, {}});
  app.step();
  ASSERT_EQ(input::touches().size(), 1u);
  EXPECT_TRUE(input::primaryWentDown());
  input::happen({K::FingerUp, {1, 1}, 77, {}});
  app.step();
  EXPECT_EQ(input::touches()[0].phase, input::Touch::Phase::Ended);
  app.step();
  EXPECT_TRUE(input::touches().empty());
}

TEST_F(AppTest, FingersThatTakeTurnsWithinAFrameBothCountAndNothingStaysHeld) {
  using K = input::Happening::Kind;
  input::happen({K::FingerDown, {1, 1}, 77, {}});
  app.step();
  input::happen({K::FingerUp, {1, 1}, 77, {}});
  input::happen({K::FingerDown, {5, 5}, 78, {}});
  // Finger 78 came down in the frame in which 77 went up. This frame shows only the release; the
  // new press follows in the next one, at 5, 5.
  app.step();
  EXPECT_TRUE(input::primaryWentUp());
  app.step();
  EXPECT_TRUE(input::primaryWentDown());
  EXPECT_EQ(input::pointer(), Vec2(5, 5));
  input::happen({K::KeyDown, {}, 0, "Space"});
  app.step();
  // Losing or gaining the focus drops what is held, here finger 78 and the space key, whose
  // release might never be reported.
  input::happen({K::Focus, {}, 0, {}});
  app.step();
  EXPECT_FALSE(input::primaryHeld() || input::keyHeld("Space"));
  input::setMouseTouches(true);
  input::happen({K::Press, {2, 2}, 0, {}});
  app.step();
  ASSERT_EQ(input::touches().size(), 1u);
  EXPECT_EQ(input::touches()[0].position, Vec2(2, 2));
  // Nobody would tell this finger that the button was let go, and it would keep out all others.
  input::setMouseTouches(false);
  app.step();
  EXPECT_TRUE(input::touches().empty());
}

TEST_F(AppTest, MessagesAndWorkArriveInALaterFrame) {
  bool told = false;
  auto work = workers::run([&] { app.post([&] { told = true; }); });
  auto failing = workers::run([] { throw std::runtime_error("broken"); });
  app.step();
  EXPECT_TRUE(work->done());
  EXPECT_TRUE(told);
  // The exception waits in the request for whoever calls check(), so nothing is logged for it.
  EXPECT_THROW(failing->check(), std::runtime_error);
  EXPECT_EQ(log.lines.size(), 0u);
  // The request is dropped at once, so nobody can call check(), and the failure goes to the log
  // instead.
  workers::run([] { throw std::runtime_error("nobody waits"); });
  app.step(2);
  EXPECT_EQ(log.count(LogType::Error), 1) << "no exception, which would end the game";
}

TEST_F(AppTest, SlowWorkHoldsNothingUp) {
  for (int round = 0; round < 20; ++round) {
    workers::run([] {});
    std::this_thread::sleep_for(std::chrono::milliseconds(2));  // its thread waits for more
    std::atomic<bool> next = false;
    // The slow work waits for a flag that only the quick one sets, so the two have to run side by
    // side to end soon. It gives up after 2000 naps, so that the test cannot hang. Both must be
    // done before the round ends, since they refer to its local flag.
    auto slow = workers::run([&] {
      for (int i = 0; i < 2000 && !next; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    });
    auto quick = workers::run([&] { next = true; });
    while (!slow->done() || !quick->done()) std::this_thread::yield();
    ASSERT_TRUE(next);
  }
}

TEST_F(AppTest, OneStepAFrameAtTheScreensPaceElseAsManyAsAreOwed) {
  auto* w = Object::create("w")->add<Watcher>();
  double before = environment().now;
  // At a step of 1/60 second the frames of 1/59 and 1/61 take one step each, 0.1 seconds takes
  // six, and the two of 0.004 take none. Ten seconds would owe 600 steps but get 15, a quarter of
  // a second, so that a long halt does not lead to a flood of steps.
  for (double elapsed : {1 / 59.0, 1 / 61.0, 0.1, 0.004, 0.004, 10.0}) app.frame(elapsed);
  EXPECT_EQ(w->story,
            "sf"
            "sf"
            "ssssssf"
            "f"
            "f" +
                std::string(15, 's') + "f");
  EXPECT_NEAR(environment().now - before, 10.14, 0.01) << "nothing is lost from the clock";
  w->story.clear();
  double real = environment().real;
  app.setPaused(true);
  // While paused neither steps nor frames reach the component, yet the real time goes on.
  app.frame(5);
  EXPECT_EQ(w->story, "");
  EXPECT_EQ(environment().real, real + 5);
  app.setPaused(false);
}

struct StepCounter : Component {
  int steps = 0;
  double lastStep = 0;
  void fixedStep() override {
    ++steps;
    EXPECT_GT(environment().now, lastStep);
    lastStep = environment().now;
  }
  void frame() override { EXPECT_LE(lastStep, environment().now); }
};

// Each frame begins up to two milliseconds early or late. A display of about 60 Hz sets the pace; all others
// see the same speed.
TEST_F(AppTest, KeepsItsPaceOnEveryDisplay) {
  auto* counter = Object::create("counter")->add<StepCounter>();
  Random random(7);
  for (int rate : {50, 59, 60, 61, 90, 120, 144, 240}) {
    SCOPED_TRACE(rate);
    // One second at an even pace lets the app settle on this rate before anything is counted.
    for (int i = 0; i < rate; ++i) app.frame(1.0 / rate);
    counter->steps = 0;
    int without = 0, doubled = 0;
    double late = 0, before = 0;
    for (int i = 0; i < 10 * rate; ++i, before = late) {
      const int steps = counter->steps;
      late = random.range(-0.002f, 0.002f);
      // The previous delay is taken off again, so the errors do not add up and ten seconds remain
      // ten seconds. Even at 240 Hz the time stays positive: 4.17 milliseconds less at most 4.
      app.frame(1.0 / rate + late - before);
      without += counter->steps == steps;
      doubled += counter->steps > steps + 1;
    }
    // Near 60 Hz each frame must have exactly one step, so 59 Hz gives 590 in ten seconds. Other
    // rates must come to 600, however the steps fall on the frames.
    if (std::abs(rate - 60) > 1) {
      EXPECT_NEAR(counter->steps, 600, 2);
      continue;
    }
    EXPECT_EQ(without, 0);
    EXPECT_EQ(doubled, 0);
  }
}

TEST_F(AppTest, RefusesSenselessSteps) {
  const float senseless[] = {
      0, -1, 1e-12f, 1e30f, std::numeric_limits<float>::infinity(), std::numeric_limits<float>::quiet_NaN()};
  for (float step : senseless) app.setFixedStep(step);
  EXPECT_EQ(log.count(LogType::Error), std::size(senseless));
  auto* counter = Object::create("counter")->add<StepCounter>();
  for (float step : {0.0001f, 0.02f, 1.0f}) {
    app.setFixedStep(step);
    app.step(10);
    EXPECT_EQ(environment().delta, step);
    EXPECT_EQ(std::exchange(counter->steps, 0), 10) << step;
  }
  // The app outlives this test, so the usual step is put back.
  app.setFixedStep(1.0f / 60);
}

TEST(App, TellsAFailureByItsExitCode) {
  Folder folder;
  folder.write("resources/a.txt", "a");
  App& app = App::current();
  App::Options options;
  options.offscreen = true;
  options.seconds = 0.01;
  options.content = folder.path();
  LogCatcher log;
  options.scene = "Nowhere";
  EXPECT_THROW(app.start(options), InputOutputError);
  // Needed after a failed start() too, before the app is started again.
  app.reset();
  options.scene.clear();
  // On Linux each write to /dev/full fails for want of space, so the picture cannot be saved and
  // run() returns 1.
  for (const char* picture : {"", "/dev/full"}) {
    options.picture = picture;
    app.start(options);
    EXPECT_EQ(app.run(), *picture ? 1 : 0);
    app.reset();
  }
  options.picture.clear();
  app.start(options);
  app.quit(1);
  EXPECT_EQ(app.run(), 1);
  app.reset();
}

// It sets the player to that level, which must not happen to a game that somebody plays.
// In a process of its own, since a drawing context that was there once stays with all that follows.
TEST(App, ALevelAskedForIsPlayedOnAStoreOfItsOwn) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  Folder folder;
  folder.write("resources/a.txt", "a");
  const std::string players = folder.path() + "/dunmere", named = folder.path() + "/named";
  // Runs in the child process of a death test and tells by its exit code whether the store lies in
  // the expected folder: 1 for yes, 0 for no. _Exit() runs no destructors, so the folder is
  // removed by hand.
  auto storesIn = [&](int level, const std::string& storage, const std::string& expected) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
    App::Options options;
    options.content = folder.path();
    options.level = level;
    options.storage = storage;
    App::current().start(options);
    const bool is = storage::persistentFolder() == expected;
    App::current().reset();
    std::filesystem::remove_all(folder.path());
    std::_Exit(is);
  };
  EXPECT_EXIT(storesIn(0, "", players), testing::ExitedWithCode(true), "");
  // Level 3 without a named store must not end up in the player's own folder, which the case
  // before has shown to be the default.
  EXPECT_EXIT(storesIn(3, "", players), testing::ExitedWithCode(false), "");
  EXPECT_EXIT(storesIn(3, named, named), testing::ExitedWithCode(true), "");
}

}  // namespace
