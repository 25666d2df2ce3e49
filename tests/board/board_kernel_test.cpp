/*
 * Checks the board kernel without the rules of a game: the order in which systems and logic run,
 * the random numbers, the timing in steps and the profiler. Rule and OnlyStarts write letters into
 * a shared string and the coroutine count adds digits to it, so a single string shows how their
 * work interleaves. The timing and profiler tests set the global engine environment themselves, as
 * their expected figures depend on it.
 */
#include <gtest/gtest.h>

#include "board/kernel/BoardTime.h"
#include "board/kernel/TimeProfiler.h"
#include "support/KernelBoard.h"
#include "support/LogCatcher.h"

using namespace BoardEngine;

namespace {

struct Rule : ISystem, ITickableSystem {
  Rule(std::string& told, char name) : told(told), name(name) {}
  void Start() override { told += name; }
  void Tick() override {
    // Written before onTick runs, so a rule that throws has still left its letter.
    told += name;
    if (onTick) onTick();
  }
  std::string& told;
  char name;
  std::function<void()> onTick;
};
struct OnlyStarts final : ISystem {
  explicit OnlyStarts(std::string& told) : told(told) {}
  // It has no Tick, so its letter turns up at the start and in no later step.
  void Start() override { told += 's'; }
  std::string& told;
};

// Suspends after each digit, so 3 digits need a fourth resumption before the sequence counts as
// finished.
Step count(std::string* told, int times) {
  for (int i = 0; i < times; ++i) {
    *told += static_cast<char>('1' + i);
    co_yield nullptr;
  }
}

}  // namespace

TEST(Board, StepsItsSystemsInOrderThenItsLogic) {
  KernelBoard b;
  GameBoardBase& board = b.board;
  std::string told;
  Rule* first = &board.Add<Rule>(told, 'a');
  board.Add<OnlyStarts>(told);
  Rule* second = &board.Add<Rule>(told, 'b');
  EXPECT_EQ(board.GetSystem<Rule>(), first);
  EXPECT_EQ(board.GetSystem<AttackSystem>(), nullptr);
  EXPECT_EQ(board.FindSystemsImplementing<ITickableSystem>().size(), 2u);
  board.OnStart.add([&](GameBoardBase&) { told += '!'; });
  board.Start();
  EXPECT_EQ(std::exchange(told, ""), "asb!");

  // A sequence begun by a rule goes on in the same step.
  first->onTick = [&] {
    // FrameCount is already 1 during the first tick. RunLogic runs the sequence up to its first
    // yield at once, which puts the 1 between a and b; the logic step after the systems then adds
    // the 2.
    if (board.FrameCount() == 1) board.RunLogic(count(&told, 3));
  };
  EXPECT_FALSE(board.IsLogicRunning());
  board.Tick();
  EXPECT_EQ(std::exchange(told, ""), "a1b2");
  EXPECT_TRUE(board.IsLogicRunning());

  // The exception leaves the tick before the logic is stepped, so the 3 has to wait for the next
  // tick. The frame is counted all the same.
  second->onTick = [] { throw engine::Error("broken rule"); };
  EXPECT_THROW(board.Tick(), engine::Error);
  EXPECT_EQ(std::exchange(told, ""), "ab");
  EXPECT_EQ(board.FrameCount(), 2);
  second->onTick = nullptr;
  board.Tick();
  board.Tick();
  EXPECT_EQ(told, "ab3ab");
  EXPECT_FALSE(board.IsLogicRunning());
}

TEST(Board, ASeedGivesTheSameChancesToEveryRule) {
  EXPECT_EQ(KernelBoard(1, 1, 0).board.Seed(), 0);
  EXPECT_GE(KernelBoard(1, 1, -1).board.Seed(), 0);
  KernelBoard b(1, 1, 77);
  auto *one = b.board.CreateRandom(), *other = b.board.CreateRandom();
  for (int i = 0; i < 100; ++i) EXPECT_EQ(one->Range(-5, 1000), other->Range(-5, 1000));
  // The sign of a seed makes no difference: after one draw on each side, -77 and 77 go on with the
  // same float.
  SeededRandom again(-77);
  EXPECT_EQ(again.Range(3, 3), 3);       // draws all the same
  EXPECT_EQ(again.RangeFloat(5, 1), 5);  // draws nothing
  SeededRandom once(77);
  once.Range(0, 9);
  EXPECT_EQ(again.GetNextFloat(), once.GetNextFloat());
}

TEST(BoardTime, CountsSteps) {
  float before = std::exchange(engine::environment().fixedStep, 0.02f);
  // At 0.02 s a step, 0.05 s takes 3 steps because 0.04 still falls short. Plain division would
  // give 5 steps for 0.1 s, but 6 are expected.
  struct Case {
    float seconds;
    int steps;
  } cases[] = {{0, 0}, {0.05f, 3}, {0.1f, 6}, {0.2f, 11}, {1, 51}};  // single precision adds a step
  for (const Case& c : cases) {
    Fiber wait;
    wait.Start(BoardTime::Wait(c.seconds));
    int steps = 0;
    while (wait.Step()) ++steps;
    EXPECT_EQ(steps, c.steps) << c.seconds;
  }
  std::vector<float> progress;
  Fiber work;
  work.Start(BoardTime::DoUntilSeconds(0.05f, [&](float p) { progress.push_back(p); }));
  work.StepUntilTerminated();
  ASSERT_EQ(progress.size(), 3u);
  EXPECT_FLOAT_EQ(progress[0], 0);
  // Progress is told before the time of the step is added, so the calls get 0, 0.4 and 0.8 and
  // none gets 1.
  EXPECT_FLOAT_EQ(progress[2], 0.8f);
  engine::environment().fixedStep = before;
}

TEST(TimeProfiler, SumsUpOverItsFrames) {
  LogCatcher log;
  engine::environment().frameNumber = 1000;
  Profiling::TimeProfiler profiler("falls", 5);
  for (int i = 0; i < 10; ++i) {
    ++engine::environment().frameNumber;
    // Ten frames hold 20 pairs of calls. Two log lines for a span of 5 show that frames are
    // counted and not calls.
    for (int twice = 0; twice < 2; ++twice) {
      profiler.Begin();
      profiler.End();
    }
  }
  EXPECT_EQ(log.lines.size(), 2u);
  EXPECT_TRUE(log.has("falls running for 5 frames: "));
}
