/*
 * Checks a stack of flows and the fiber animations by driving them frame by frame. In the stack
 * tests, flows and a change callback append to one shared string, so comparing that string checks
 * both what happened and in which order. Time moves when a test forces an update. The animation
 * tests step their own fiber under an environment with a fixed frame length, which makes each
 * value predictable.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "engine/core/Environment.h"
#include "engine/scene/Scene.h"
#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/flows/FlowStack.h"

namespace {

using namespace QuellarModules::PuzzleGames::GameCore;

struct Notified : INotifiedFlow {
  Notified(std::string n, std::string* l) : name(std::move(n)), log(l) {}
  static std::string nameOf(const std::shared_ptr<IFlow>& flow) {
    // The cast is to a reference, so a flow of another type throws std::bad_cast; an empty pointer
    // gives "none".
    return flow ? dynamic_cast<Notified&>(*flow).name : "none";
  }
  void Enter(std::shared_ptr<IFlow> from) override { *log += name + " enters from " + nameOf(from) + ", "; }
  void Leave(std::shared_ptr<IFlow> to) override { *log += name + " leaves to " + nameOf(to) + ", "; }
  Step Run() override { return run(this); }
  // The coroutine keeps a plain pointer, so the flow must outlive it; the tests hold their flows
  // in shared pointers. It looks at ended again on each resume.
  static Step run(Notified* self) {
    while (!self->ended) co_yield nullptr;
  }
  void OnExit() override { *log += name + " exits, "; }
  std::string name;
  std::string* log;
  bool ended = false;
};

struct Slow : IFlowWithTransitions {
  Step frame() { co_yield nullptr; }
  Step Enter(std::shared_ptr<IFlow>) override { return frame(); }
  Step Leave(std::shared_ptr<IFlow>) override { return frame(); }
  void LeaveInstantly() override { left = true; }
  Step Run() override { return {}; }
  bool left = false;
};

// Takes the flow by value, so the coroutine frame owns a share of it while it waits.
Step pushAndWait(IFlowStack* stack, std::shared_ptr<IFlow> flow, std::string* log) {
  co_yield stack->PushAndWait(flow);
  *log += "waited, ";
}

TEST(FlowStack, TellsWhoIsOnTop) {
  std::string log;
  auto a = std::make_shared<Notified>("a", &log), b = std::make_shared<Notified>("b", &log);
  FlowStack stack;
  // The callback gets the new top first, though the log prints old->new. Top() must already give
  // the new flow when the callback runs.
  auto token = stack.Changed.add([&](auto now, auto old) {
    log += fmt::format("{}->{}, ", Notified::nameOf(old), Notified::nameOf(now));
    EXPECT_EQ(stack.Top(), now);
  });
  // Taking the text out with exchange empties the log, so each check covers just what happened
  // since the one before.
  auto expect = [&](std::string_view text) {
    FiberCtrl::ForceUpdate();
    FiberCtrl::ForceUpdate();
    EXPECT_EQ(std::exchange(log, ""), text);
  };
  stack.Push(a);
  EXPECT_EQ(std::exchange(log, ""), "none->a, a enters from none, ") << "inside the call";
  auto waiting = Fiber::Create(pushAndWait(&stack, b, &log));
  expect("a leaves to b, a->b, b enters from a, ");
  EXPECT_TRUE(stack.IsFlowInStack<Notified>());
  EXPECT_EQ(stack.Find<Notified>(), a) << "the lower one";
  // The order matters: b exits and leaves, the change is told, a enters again, and only then does
  // the waiting fiber go on.
  b->ended = true;
  expect("b exits, b leaves to a, b->a, a enters from b, waited, ");
  // b->ended is still true, so b enters and ends again within the same two updates.
  stack.Push(b);
  expect("a leaves to b, a->b, b enters from a, b exits, b leaves to a, b->a, a enters from b, ");

  b->ended = false;
  stack.Push(b);
  // The next check sees nothing of b entering, so that has already happened inside Push.
  log.clear();
  // a ends while b covers it: it exits, but neither leaves nor changes the top. When b ends later
  // there is nothing to return to, hence "none".
  a->ended = true;
  expect("a exits, ");
  b->ended = true;
  expect("b exits, b leaves to none, b->none, ");
  EXPECT_TRUE(stack.FibersAreDone());
}

TEST(FlowStack, TransitionsTakeTheirTimeAndEndAtOnceWhenAllDo) {
  std::string log;
  FlowStack stack;
  auto slow = std::make_shared<Slow>();
  auto next = std::make_shared<Notified>("next", &log);
  stack.Push(slow);
  FiberCtrl::ForceUpdate();
  // slow is still in its transition, so it stays on top although the stack already counts both
  // flows.
  stack.Push(next);
  EXPECT_EQ(stack.Top(), slow);
  EXPECT_EQ(stack.TraverseStack().size(), 2u);
  stack.TerminateAll();
  EXPECT_TRUE(slow->left);
  EXPECT_FALSE(stack.Top());
  EXPECT_FALSE(stack.IsFlowInStack<IFlow>());
  // One more update shows that next, which had not entered yet, does not start after the stack was
  // ended.
  FiberCtrl::ForceUpdate();
  EXPECT_EQ(log, "");
}

class FiberAnimationTest : public testing::Test {
 protected:
  FiberAnimationTest() { environment.delta = 0.1f; }
  std::vector<float> values(float duration, engine::Curve curve = {}, bool clamped = false) {
    std::vector<float> seen;
    Fiber fiber;
    fiber.Start(
        FiberAnimation::Animate(duration, std::move(curve), [&](float f) { seen.push_back(f); }, clamped));
    // Counts the last Step too, the one that returns false, so an animation that ends in its first
    // Step gives 1.
    for (calls = 1; fiber.Step();) ++calls;
    return seen;
  }
  engine::Environment environment;
  // Must stand after environment: members are built in this order and destroyed in reverse.
  engine::Environment::Use use{environment};
  int calls = 0;
};

TEST_F(FiberAnimationTest, WalksTheWholeCurveInItsDuration) {
  auto expect = [](const std::vector<float>& got, std::vector<float> wanted) {
    ASSERT_EQ(got.size(), wanted.size());
    for (std::size_t i = 0; i < got.size(); ++i) EXPECT_NEAR(got[i], wanted[i], 1e-5) << i;
  };
  expect(values(0.25f), {0, 0.4f, 0.8f, 1});
  expect(values(0), {0, 0.4f, 0.8f, 1});
  auto line = engine::Curve::linear(0, 1, 0.5f, 3);
  // The line runs from 1 to 3, so 0.1 s of 0.25 s gives 1 + 2 * 0.4 = 1.8.
  expect(values(0.25f, line), {1, 1.8f, 2.6f, 3});
  EXPECT_EQ(values(0, line).size(), 7u) << "as long as its curve";
  // 0.25 s holds 7.5 frames of 1/30 s: eight values from frame 0 to 7, then the end value.
  EXPECT_EQ(values(0.25f, {}, true).size(), 9u) << "a long frame counts as a thirtieth of a second";
  FiberAnimation::FastForwardNextAnimation = true;
  expect(values(0.25f), {0, 0.4f, 0.8f, 1});
  EXPECT_EQ(calls, 1);
  // With no time passing, fast forward still has to finish; it gives the first and the last value.
  environment.delta = 0;
  FiberAnimation::FastForwardNextAnimation = true;
  expect(values(0.25f), {0, 1});
}

TEST_F(FiberAnimationTest, MovesPlacesAndLetsGoOfThoseThatEnd) {
  Ref<Place> place = Object::create("moved")->place();
  Fiber fiber;
  fiber.Start(FiberAnimation::MoveLocalTransform(place, {1, 0}, {3, 0}, {}, 0.2f));
  fiber.StepUntilTerminated();
  EXPECT_EQ(place->position(), engine::Vec3(3, 0));
  fiber.Start(FiberAnimation::ShakeDecreasingLocalPosition(place));
  fiber.Step();
  fiber.Step();
  EXPECT_FALSE(place->position() == engine::Vec3(3, 0));
  // Ending the shake early must put the place back where it stood before.
  fiber.Terminate();
  EXPECT_EQ(place->position(), engine::Vec3(3, 0));
  fiber.Start(FiberAnimation::ScaleTransform(place, {0, 0, 0}, {1, 1, 1}, {}, 0.2f));
  fiber.Step();
  EXPECT_EQ(place->scale(), engine::Vec3());
  // The animated object goes away midway; the fiber has to end by itself or the next line would
  // not return.
  engine::destroy(place->object());
  fiber.StepUntilTerminated();
}

}  // namespace
