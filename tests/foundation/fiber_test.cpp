#include <gtest/gtest.h>

#include "engine/core/Environment.h"
#include "foundation/fibers/FiberCtrl.h"

namespace {

struct Counted {
  explicit Counted(int& l) : live(&l) { ++*live; }
  Counted(const Counted& o) : live(o.live) { ++*live; }
  ~Counted() { --*live; }
  int* live;
};

Step nested(std::string* log) {
  *log += "n1 ";
  co_yield nullptr;
  *log += "n2 ";
}

Step outer(std::string* log, int* live) {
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
  fiber.Start(outer(&log, &live));
  fiber.Step();
  log.clear();
  fiber.Terminate();
  EXPECT_EQ(log, "exit ");
  EXPECT_EQ(live, 0) << "temporaries of a yield are destroyed exactly once";
}

Step endsItsOwnFiber(Fiber* fiber) {
  fiber->Terminate();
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

TEST(Fiber, MayEndItselfAndNeverGoesOnAfterAFailure) {
  Fiber fiber;
  fiber.Start(endsItsOwnFiber(&fiber));
  EXPECT_FALSE(fiber.Step());
  bool wentOn = false;
  fiber.Start(waitsFor(fails(), &wentOn));
  EXPECT_TRUE(fiber.Step());
  EXPECT_THROW(fiber.Step(), std::runtime_error);
  EXPECT_FALSE(fiber.Step());
  EXPECT_FALSE(wentOn);
}

TEST(FiberCtrl, EndsAFailedFiberAndTellsWhereItWasStarted) {
  FiberCtrl controller;
  FiberCtrl::Pool().Run(fails());
  FiberCtrl::ForceUpdate();
  try {
    FiberCtrl::ForceUpdate();
    FAIL();
  } catch (const FiberCtrl::FiberUnhandledException& e) {
    EXPECT_NE(std::string(e.what()).find("fiber_test.cpp"), std::string::npos);
    EXPECT_NE(engine::describe(std::current_exception()).find("broken"), std::string::npos);
  }
  FiberCtrl::ForceUpdate();
}

}  // namespace
