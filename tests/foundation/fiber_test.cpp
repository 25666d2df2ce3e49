/*
 * Steps coroutine fibers and compares the text they log with the expected order of steps, hooks
 * and frames. The sample steps write to a string passed in by pointer, so that string has to
 * outlive the fiber running them. Tests of Fiber call Step themselves; those of FiberCtrl mostly
 * use ForceUpdate, which steps the update fibers and then the pool; the helper tests advance a
 * clock of their own and count frames.
 */
#include <gtest/gtest.h>

#include "engine/core/Environment.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/fibers/FiberHelper.h"
#include "support/Game.h"
#include "support/LogCatcher.h"

namespace {

using Log = std::string*;

struct Counted {
  explicit Counted(int& l) : live(&l) { ++*live; }
  // A copy constructor without a move constructor makes moves count as copies, so live returns to
  // 0 only if destructions match constructions exactly.
  Counted(const Counted& o) : live(o.live) { ++*live; }
  ~Counted() { --*live; }
  int* live;
};

Step nested(Log log) {
  *log += "n1 ";
  co_yield nullptr;
  *log += "n2 ";
}

Step outer(Log log, int* live) {
  co_yield Fiber::OnExit{[log, c = Counted(*live)] { *log += "exit "; }};
  *log += "a ";
  co_yield nested(log);
  *log += "b ";
  co_yield nullptr;
  *log += "c ";
}

TEST(Fiber, RunsNestedStepsInTheSameCallAndItsHooksOnce) {
  std::string log;
  int live = 0;
  Fiber fiber;
  fiber.Start(outer(&log, &live));
  EXPECT_EQ(log, "");
  EXPECT_TRUE(fiber.Step());
  EXPECT_EQ(log, "a n1 ");
  EXPECT_TRUE(fiber.Step());
  EXPECT_EQ(log, "a n1 n2 b ");
  EXPECT_FALSE(fiber.Step());
  EXPECT_EQ(log, "a n1 n2 b c exit ");
  EXPECT_FALSE(fiber.Step());
  fiber.Start(outer(&log, &live));
  fiber.Step();
  log.clear();
  fiber.Terminate();
  EXPECT_EQ(log, "exit ");
  EXPECT_EQ(live, 0) << "temporaries of a yield are destroyed exactly once";
}

Step hooked(Log log, std::string name, std::shared_ptr<Step> inner) {
  auto say = [log, name](const char* what) { return [log, name, what] { *log += name + what; }; };
  co_yield Fiber::OnExit{say(" exit twice?, ")};
  // The later OnExit takes the place of the earlier one; the text with the question mark appears
  // in no expected log.
  co_yield Fiber::OnExit{say(" exit, ")};
  co_yield Fiber::OnEnter{say(" enter, ")};
  co_yield Fiber::OnLeave{say(" leave, ")};
  co_yield Fiber::OnTerminate{say(" terminate, ")};
  if (inner) co_yield *inner;
  co_yield nullptr;
}
// Depth 2 is started first and named bottom; it yields middle, which yields top, so top runs
// innermost.
Step hooked(Log log, int depth) {
  static const char* names[] = {"top", "middle", "bottom"};
  return hooked(log, names[depth], depth ? std::make_shared<Step>(hooked(log, depth - 1)) : nullptr);
}

TEST(Fiber, HooksRunFromTheTopDown) {
  std::string log;
  Fiber fiber;
  fiber.Start(hooked(&log, 2));
  fiber.Step();
  EXPECT_EQ(log, "bottom leave, middle leave, ");
  EXPECT_EQ(fiber.Count(), 3);
  log.clear();
  fiber.Start(nested(&log));  // what ran before ends first
  EXPECT_EQ(
      log,
      "top exit, top terminate, middle enter, middle exit, middle terminate, bottom enter, bottom exit, "
      "bottom terminate, ");
  log.clear();
  // This run ends by itself: exit hooks run, terminate hooks do not, and middle is entered again
  // once top has ended.
  fiber.Start(hooked(&log, 1));
  fiber.StepUntilTerminated();
  EXPECT_EQ(log, "middle leave, top exit, middle enter, middle exit, ");
}

struct Runnable : IFiberRunnable {
  explicit Runnable(Log l) : log(l) {}
  Step Run() override {
    *log += "run ";
    return nested(log);
  }
  void OnExit() override { *log += "left "; }
  Log log;
};
struct Finished : engine::Operation {
  bool done() const override { return true; }
};
Step jumps(Log log) {
  co_yield Fiber::DetectFiber{[log] { *log += "detected "; }};
  co_yield Fiber::OnExit{[log] { *log += "jumped "; }};
  // The jump ends this step first: its exit hook logs "jumped" before nested begins, and the line
  // after is never reached.
  co_yield Fiber::Goto{nested(log)};
  *log += "never ";
}
template <class T>
Step yields(T what, Log log) {
  co_yield what;
  *log += "on ";
}

TEST(Fiber, WhatAStepYieldsDecidesWhenItGoesOn) {
  std::string log;
  // Each string is what one Step call logs, and a case must end with its last call. An operation
  // or an empty yield costs a frame, hence the empty first entry.
  struct {
    const char* name;
    Step step;
    std::vector<std::string> calls;
  } cases[] = {
      {"a runnable starts with the next call",
       yields(std::make_shared<Runnable>(&log), &log),
       {"run ", "n1 ", "n2 left on "}},
      {"an operation costs a call even when it is done",
       yields(std::make_shared<Finished>(), &log),
       {"", "on "}},
      {"a jump replaces its step", jumps(&log), {"detected jumped n1 ", "n2 "}},
      {"no step is a frame", yields(Step(), &log), {"", "on "}},
      {"no runnable is a frame", yields(std::shared_ptr<Runnable>(), &log), {"", "on "}},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    Fiber fiber;
    fiber.Start(c.step);
    for (std::size_t i = 0; i < c.calls.size(); ++i) {
      log.clear();
      EXPECT_EQ(fiber.Step(), i + 1 < c.calls.size());
      EXPECT_EQ(log, c.calls[i]) << "call " << i + 1;
    }
  }
}

Step endsItsOwnFiber(Fiber* fiber) {
  co_yield Fiber::OnExit{[] {}};
  fiber->Terminate();
  co_yield nullptr;
}
// The old step runs on to its next yield after the restart, but the hook it yields then is
// dropped, so its text is missing from the log.
Step restartsItsOwnFiber(Fiber* fiber, Log log) {
  fiber->Start(nested(log));
  co_yield Fiber::OnExit{[log] { *log += "of the old step "; }};
}
Step stepsItsOwnFiber(Fiber* fiber) {
  EXPECT_TRUE(fiber->Step());
  co_yield nullptr;
}
Step fails() {
  co_yield nullptr;
  throw std::runtime_error("broken");
}
Step waitsFor(Step step, bool* wentOn) {
  co_yield step;
  *wentOn = true;
}

TEST(Fiber, StepsMayEndRestartAndStepTheirOwnFiber) {
  std::string log;
  Fiber fiber;
  fiber.Start(endsItsOwnFiber(&fiber));
  EXPECT_FALSE(fiber.Step());
  fiber.Start(restartsItsOwnFiber(&fiber, &log));
  EXPECT_TRUE(fiber.Step());
  fiber.StepUntilTerminated();
  EXPECT_EQ(log, "n1 n2 ");
  fiber.Start(stepsItsOwnFiber(&fiber));
  EXPECT_TRUE(fiber.Step());
  EXPECT_FALSE(fiber.Step());
}

TEST(Fiber, NeverGoesOnAfterAFailure) {
  Fiber fiber;
  bool wentOn = false;
  // The failure in the inner step ends the whole fiber, so waitsFor is not resumed and wentOn
  // stays false.
  fiber.Start(waitsFor(fails(), &wentOn));
  EXPECT_TRUE(fiber.Step());
  EXPECT_THROW(fiber.Step(), std::runtime_error);
  EXPECT_FALSE(fiber.Step());
  EXPECT_FALSE(wentOn);
  fiber.Start(waitsFor(Step(), &wentOn));
  fiber.StepUntilTerminated();
  EXPECT_TRUE(wentOn) << "it can be started again";
}

class FiberCtrlTest : public testing::Test {
 protected:
  // Update fibers and pool are static and would carry over to the next test. Ending them in the
  // destructor body runs their hooks while log still exists.
  ~FiberCtrlTest() override {
    FiberCtrl::TerminateAll();
    FiberCtrl::Pool().TerminateAll();
  }
  std::string log;
};

Step repeats(Log log, std::string text) {
  for (;;) {
    *log += text;
    co_yield nullptr;
  }
}
Step starts(Log log) {
  co_yield nullptr;
  FiberCtrl::Pool().Run(repeats(log, "p"));
  Fiber::Create(repeats(log, "u"));
  *log += "s";
}

TEST_F(FiberCtrlTest, StepsUpdateFibersThenItsPool) {
  auto fiber = Fiber::Create(starts(&log));
  EXPECT_EQ(log, "");
  EXPECT_EQ(fiber->StartStackTrace().find("fiber_test.cpp") == std::string::npos, false);
  // Create steps at once, so its first "u" comes before "s", whereas Run leaves "p" to the pool's
  // turn at the end.
  FiberCtrl::ForceUpdate();
  EXPECT_EQ(log, "usup") << "a new fiber is stepped at its start, and again when the pass reaches it";
  EXPECT_TRUE(fiber->IsTerminated());
  log.clear();
  FiberCtrl::ForceUpdate();
  EXPECT_EQ(log, "up");
  FiberCtrl::TerminateAll();
  FiberCtrl::ForceUpdate();
  EXPECT_EQ(log, "upp") << "the pool goes on";
}

Step runsPooledWorkAndEnds(Log log) {
  FiberCtrl::Pool().Run(repeats(log, "inner "));
  co_return;
}

TEST_F(FiberCtrlTest, RecyclesFibersWithoutMixingTheirWork) {
  auto& pool = FiberCtrl::Pool();
  // With true the step runs right away. It starts inner and ends, so its fiber is free again while
  // inner must keep its own.
  pool.Run(runsPooledWorkAndEnds(&log), true);
  FiberCtrl::ForceUpdate();
  EXPECT_EQ(log, "inner ") << "the work it started survives the end of its starter";
  pool.TerminateAll();

  auto fiber = pool.AllocateFiber(repeats(&log, ""));
  Fiber* same = fiber.get();
  pool.ReleaseFiber(fiber);
  EXPECT_FALSE(fiber);
  log.clear();
  auto again = pool.AllocateFiber();
  EXPECT_EQ(again.get(), same);
  pool.ReleaseFiber(again);
  pool.Run(repeats(&log, "once "));
  FiberCtrl::ForceUpdate();
  EXPECT_EQ(log, "once ") << "a fiber given back is no longer stepped for its former owner";
}

Step breaksOnExit() {
  co_yield Fiber::OnExit{[] { throw std::runtime_error("exit broken"); }};
  co_yield fails();
}

TEST_F(FiberCtrlTest, EndsAFailedFiberAndTellsWhereItWasStarted) {
  LogCatcher lines;
  bool wentOn = false;
  FiberCtrl::Pool().Run(waitsFor(breaksOnExit(), &wentOn));
  FiberCtrl::Pool().Run(repeats(&log, "x"));
  // The first update reaches the yield in fails, the second throws there. The "x" fiber was
  // started later, so the exception skips it.
  FiberCtrl::ForceUpdate();
  log.clear();
  try {
    FiberCtrl::ForceUpdate();
    FAIL();
  } catch (const FiberCtrl::FiberUnhandledException& e) {
    std::string text = e.what();
    EXPECT_TRUE(text.starts_with("\n")) << text;
    EXPECT_NE(text.find("fiber_test.cpp"), std::string::npos) << text;
    EXPECT_NE(text.find("\n ---FIBER INFO--- \n  - 1: "), std::string::npos) << text;
    EXPECT_NE(text.find("waitsFor"), std::string::npos) << "the steps on its stack: " << text;
    EXPECT_NE(engine::describe(std::current_exception()).find("broken"), std::string::npos);
  }
  EXPECT_EQ(log, "") << "the rest of that frame is skipped";
  // A hook that throws while the fiber is being ended goes to the log, so that "broken", the first
  // failure, is the one reported by the exception.
  EXPECT_TRUE(lines.has("exit broken"));
  FiberCtrl::ForceUpdate();
  EXPECT_EQ(log, "x");
  EXPECT_FALSE(wentOn);
  EXPECT_STREQ(FiberCtrl::FiberUnhandledException("", nullptr).what(), "\n");
}

Step runsMore(FiberRunner* runner, Log log) {
  runner->Run(nested(log), true);
  co_return;
}

TEST_F(FiberCtrlTest, ARunnerStepsEachOfItsFibersOncePerStep) {
  FiberRunner runner(FiberBucket::Manual);
  EXPECT_TRUE(runner.IsDone());
  // runsMore starts nested at once (n1); nested comes behind b and is stepped in the same pass
  // (n2). With that it ends, which leaves just b for the second Step.
  runner.Run(runsMore(&runner, &log));
  runner.Run(repeats(&log, "b "));
  runner.Step();
  EXPECT_EQ(log, "n1 b n2 ");
  log.clear();
  runner.Step();
  EXPECT_EQ(log, "b ");
  EXPECT_FALSE(runner.IsDone());
  runner.Terminate();
  EXPECT_TRUE(runner.IsDone());
  {
    FiberRunner updated;
    updated.Run(repeats(&log, "u "), true);
    log.clear();
    FiberCtrl::ForceUpdate();
    EXPECT_EQ(log, "u ");
  }
  FiberCtrl::ForceUpdate();
  EXPECT_EQ(log, "u ") << "its fibers end with it";
}

Step givesBack(std::shared_ptr<Fiber>* first, std::shared_ptr<Fiber>* second) {
  // The yield puts the releases into a later pass, when second has been assigned. One fiber given
  // back was allocated before this one and one after it, and neither release may make the pass
  // skip or repeat a or b.
  co_yield nullptr;
  FiberCtrl::Pool().ReleaseFiber(*first);
  FiberCtrl::Pool().ReleaseFiber(*second);
}

TEST_F(FiberCtrlTest, StepsTheOthersOnceWhenTwoFibersAreGivenBack) {
  std::shared_ptr<Fiber> first, second;
  first = FiberCtrl::Pool().AllocateFiber(repeats(&log, ""));
  Fiber::Create(repeats(&log, "a"));
  Fiber::Create(givesBack(&first, &second));
  second = FiberCtrl::Pool().AllocateFiber(repeats(&log, ""));
  Fiber::Create(repeats(&log, "b"));
  for (int frame = 0; frame < 2; ++frame) {
    log.clear();
    FiberCtrl::ForceUpdate();
    EXPECT_EQ(log, "ab");
  }
}

Step endsWith(Fiber::OnExit hook) {
  co_yield std::move(hook);
  co_yield nullptr;
}

TEST_F(FiberCtrlTest, ARunnerThatEndsBearsAHookThatThrows) {
  LogCatcher lines;
  {
    FiberRunner runner;
    runner.Run(waitsFor(breaksOnExit(), nullptr));
    for (bool throws : {true, false, true, false})
      runner.Run(endsWith({[this, throws] {
        log += 'x';
        if (throws) throw std::runtime_error("exit broken");
      }}));
  }
  EXPECT_EQ(log, "xxxx");
  // Three of the five hooks throw: the one of breaksOnExit and two from the loop. Each is logged
  // and does not keep the rest from running.
  EXPECT_EQ(lines.count(engine::LogType::Exception), 3);
}

TEST_F(FiberCtrlTest, NoneOutlastsTheGame) {
  {
    Game game;
    // The hook starts a new fiber while the game is ending, and that one has to end too.
    FiberCtrl::Pool().Run(endsWith({[this] { Fiber::Create(repeats(&log, "late ")); }}), true);
  }
  log.clear();
  FiberCtrl::ForceUpdate();
  EXPECT_EQ(log, "");
}

Step frames(int count) {
  while (count-- > 0) co_yield nullptr;
}
Step waitsTwiceForOne(Fiber::Wait wait) {
  co_yield std::move(wait);
  co_yield std::move(wait);
}

TEST(FiberHelper, WaitsTheFramesItSays) {
  engine::Environment environment;
  engine::Environment::Use use(environment);
  // With 0.1 s per frame a wait of 0.25 s takes three frames: 0.1 and 0.2 are too short, 0.3 is
  // enough.
  environment.delta = 0.1f;
  int called = 0;
  using namespace FiberHelper;
  struct {
    const char* name;
    std::function<Step()> step;
    int frames;
  } cases[] = {
      {"Wait(0)", [] { return Wait(0); }, 0},
      {"Wait(0.01)", [] { return Wait(0.01f); }, 1},
      {"Wait(0.25)", [] { return Wait(0.25f); }, 3},
      {"WaitForFrames(3)", [] { return WaitForFrames(3); }, 3},
      {"WaitForRealtime", [] { return WaitForRealtime(0.25f); }, 3},
      {"Fiber::Wait counts the present frame", [] { return waitsTwiceForOne(Fiber::Wait(0.25f)); }, 3},
      {"parallel: one frame after the longest", [] { return RunParallel({frames(2), frames(3), frames(1)}); },
       4},
      {"parallel of nothing", [] { return RunParallel({}); }, 1},
      {"serial", [] { return RunSerial({frames(2), frames(0), frames(3)}); }, 5},
      {"serial of nothing", [] { return RunSerial({}); }, 0},
      {"while",
       [&] {
         // The counter gives 0, 1 and 2 in turn: two frames pass and the third test stops the run
         // before frames(9) is through.
         called = 0;
         return RunWhile(frames(9), [&] { return called++ < 2; });
       },
       2},
      {"delayed", [&] { return RunDelayed(0.1f, [&] { called = 100; }); }, 1},
  };
  for (auto& c : cases) {
    Fiber fiber;
    fiber.Start(c.step());
    int frames = 0;
    // Counts the calls that leave the fiber running, so a step that ends in its first call takes 0
    // frames. The clock advances after each of them.
    for (; fiber.Step(); ++frames) environment.real += 0.1;
    EXPECT_EQ(frames, c.frames) << c.name;
  }
  EXPECT_EQ(called, 100);
}

TEST(FiberHelper, EndsItsChildrenWithItself) {
  for (auto compose : {FiberHelper::RunParallel, FiberHelper::RunSerial}) {
    std::string log;
    Fiber fiber;
    fiber.Start(compose({hooked(&log, 0), hooked(&log, 0)}));
    fiber.Step();
    EXPECT_EQ(log, "");
    fiber.Terminate();
    // Just the beginning is compared, since a second child may add hooks of its own.
    EXPECT_TRUE(log.starts_with("top exit, top terminate, ")) << log;
  }
}

}  // namespace
