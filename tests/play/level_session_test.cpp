/*
 * Checks how level contexts are compared, and in which order a session runner calls what is
 * plugged into it. In the fixture one class, Flow, plays all the roles and writes its calls into
 * the shared list told, where the handlers of the session events write too. A test sets fields
 * such as result or abandons, calls run() and compares the list. Fields and plugged-in factories
 * stay from one run to the next within a test, so the order of the runs matters.
 */
#include <gmock/gmock.h>

#include "foundation/composition/Container.h"
#include "foundation/fibers/Fiber.h"
#include "play/sessions/LevelSessions.h"

using namespace QuellarModules::LevelSessionRunner;
using testing::ElementsAre;

namespace {

TEST(LevelContext, MatchesFieldByField) {
  using Match = LevelPlayingContextMatch;
  // Case doesn't count, and a blank field agrees with anything without adding to the matches. Main
  // with two blanks against main, Normal, normal therefore has one match, while Duel against main
  // spoils the whole.
  struct Case {
    LevelPlayingContext a, b;
    Match match;
  } cases[] = {{{"Main", "", ""}, {"main", "Normal", "normal"}, Match::PartialOneMatch},
               {{"Main", "normal", ""}, {"main", "normal", "hard"}, Match::PartialTwoMatches},
               {{"Duel", "", ""}, {"main", "normal", "normal"}, Match::None},
               {{"Main", "", ""}, {"", "normal", ""}, Match::PartialNoMatch},
               {{}, {}, Match::Full}};
  for (const Case& c : cases) EXPECT_EQ(c.a.GetMatchResult(c.b), c.match) << c.a.GetFullContextKey();
  EXPECT_TRUE(cases[0].a.IsFlowContextAFullMatch("MAIN"));
  // The full key writes a blank field as "any", but that word is no wildcard here, not even for a
  // blank context.
  EXPECT_FALSE(cases[0].a.IsFlowContextAFullMatch("any"));
  EXPECT_FALSE(LevelPlayingContext().IsFlowContextAFullMatch("any"));
}

// Everything that can be plugged into a session, telling when it is asked.
class LevelSession : public testing::Test {
 protected:
  // It has all the interfaces at once so that Factory can make the same class for each of them.
  // Every Create gives a new object; what they share lies in the fixture.
  struct Flow final : ILevelAttemptFlow,
                      ILevelSessionConsumer,
                      ILevelFlowPreAttempt,
                      IFailedLevelFlow,
                      ICompletedLevelFlow {
    explicit Flow(LevelSession& t) : test(t) {}
    void tell(const char* what) { test.told.push_back(what); }
    bool TryLoadingNextAvailableLevel(ILevelSessionDataWriter&, LevelPlayingContext& context) override {
      context = {"Main", "", ""};
      return test.hasLevel;
    }
    bool CompletedLevel() const override { return test.result == LevelSessionResult::Won; }
    void Initialize(ILevelSessionDataWriter&) override { tell("initialize"); }
    Step SetupAttempt(ILevelSessionDataWriter*) override { co_return; }
    Step RunAnyAvailableTutorial() override { co_return; }
    Step RunPrePlayerInteraction(IPreAttemptData*) override { co_return; }
    Step RunAttemptUntilFinalResult(ILevelSessionEventsInvoker*, ILevelSessionDataWriter*,
                                    IContinueFlowFactory*, SessionResultHolder endResult) override {
      tell("play");
      // The holder must already have a value here: the outcome is written into the session result
      // that the runner provided.
      endResult.value()->SetSessionResult(test.result);
      co_return;
    }
    Step RunFailedLevel(std::shared_ptr<IFailedLevelFlow> flow, ILevelSessionDataWriter* data) override {
      co_yield flow->Run(data, nullptr);
    }
    Step RunCompletedLevel(std::shared_ptr<ICompletedLevelFlow> flow,
                           ILevelSessionDataWriter* data) override {
      co_yield flow->Run(data->Context(), data, nullptr);
    }
    Step CleanUp() override {
      // Without a co_return of its own this is an ordinary function: the entry is written at the
      // call, not when the returned step runs.
      tell("clean up");
      return nothing();
    }

    bool RequiresRefillBeforePlaying() override { return test.needsRefill; }
    void Consume() override { tell("consume"); }
    void ReturnConsumeItem() override { tell("give back"); }
    Step Refill(EnumeratorResult<bool>) override {
      tell("refill");
      return nothing();
    }
    Step Run(IPreAttemptDataWriter*, ILevelSessionDataWriter*, EnumeratorResult<bool> wasAbandoned) override {
      // The runner learns from this whether the player left before the attempt.
      wasAbandoned.set(test.abandons);
      co_return;
    }
    Step Run(ILevelSessionDataWriter*, ILevelAttemptViewController*) override {
      tell("failed");
      return nothing();
    }
    void GiveRewards(const LevelPlayingContext&) override { tell("reward"); }
    Step Run(LevelPlayingContext, ILevelSessionDataWriter*, ILevelAttemptViewController*) override {
      tell("completed");
      return nothing();
    }
    static Step nothing() { co_return; }
    LevelSession& test;
  };
  template <class T>
  struct Factory final : IFlowFactory<T> {
    explicit Factory(LevelSession& t) : test(t) {}
    bool SupportsContext(const LevelPlayingContext& context) const override {
      // The attempt flow fits any context, the other parts only the flow "Main", which is the one
      // TryLoadingNextAvailableLevel fills in.
      return std::is_same_v<T, ILevelAttemptFlow> || context.IsFlowContextAFullMatch("Main");
    }
    std::shared_ptr<T> Create(const LevelPlayingContext&) override { return std::make_shared<Flow>(test); }
    LevelSession& test;
  };
  template <class T>
  void plugIn() {
    auto factory = std::make_shared<Factory<T>>(*this);
    // The registry gets a bare pointer, so the fixture has to keep the factory alive. A
    // shared_ptr<void> still destroys it as its real type.
    factories.push_back(factory);
    container.Resolve<IFlowFactoryRegistry<T>>()->Register(factory.get());
  }
  std::vector<std::string> run() {
    // Each run starts with an empty list, a new fiber and a new runner, but reuses the holder end,
    // so the tests read the latest session from it.
    told.clear();
    Fiber fiber;
    auto runner = container.Resolve<ILevelSessionRunnerFactory>()->Create();
    fiber.Start(runner->Run(end));
    fiber.StepUntilTerminated();
    return told;
  }
  // Only the attempt flow is plugged in for all tests. Events are written in capitals to tell them
  // from the calls that Flow writes.
  LevelSession() {
    plugIn<ILevelAttemptFlow>();
    auto& events = *container.Resolve<ILevelSessionEvents>();
    events.SessionStarted.add([this](auto&) { told.push_back("STARTED"); });
    events.AbandonedPreAttempt.add([this](auto&) { told.push_back("ABANDONED"); });
    events.AttemptStarted.add([this](auto&) { told.push_back("ATTEMPT"); });
    // RESULT stands for any end but a win, be it failed or abandoned.
    events.FinalResult.add([this](auto& data) { told.push_back(data.CompletedLevel() ? "WON" : "RESULT"); });
    events.SessionEnded.add([this](auto&) { told.push_back("ENDED"); });
  }
  DIContainer container;
  std::vector<std::shared_ptr<void>> factories;
  std::vector<std::string> told;
  SessionResultHolder end;
  LevelSessionResult result = LevelSessionResult::Won;
  bool hasLevel = true, needsRefill = false, abandons = false;
};

// Nobody is there to consume, reward or celebrate, and the session still runs from start to end.
TEST_F(LevelSession, NeedsNothingButAnAttempt) {
  EXPECT_THAT(run(), ElementsAre("initialize", "STARTED", "ATTEMPT", "play", "WON", "clean up", "ENDED"));
  EXPECT_EQ(end.value()->Data().Context().GetFullContextKey(), "main.any.any");
  EXPECT_EQ(end.value()->Data().SessionId().size(), 36u);
}

TEST_F(LevelSession, AsksWhatIsPluggedInInItsOrder) {
  plugIn<ILevelSessionConsumer>();
  plugIn<ILevelFlowPreAttempt>();
  plugIn<IFailedLevelFlow>();
  plugIn<ICompletedLevelFlow>();
  // A win gives back what was consumed, and does so before the rewards.
  EXPECT_THAT(run(), ElementsAre("initialize", "STARTED", "consume", "ATTEMPT", "play", "WON", "give back",
                                 "reward", "completed", "clean up", "ENDED"));
  // What was consumed stays consumed after a failure, and an abandoned attempt below doesn't even
  // reach the failed flow.
  result = LevelSessionResult::Failed;
  EXPECT_THAT(run(), ElementsAre("initialize", "STARTED", "consume", "ATTEMPT", "play", "RESULT", "failed",
                                 "clean up", "ENDED"));
  result = LevelSessionResult::Abandoned;
  EXPECT_THAT(run(), ElementsAre("initialize", "STARTED", "consume", "ATTEMPT", "play", "RESULT", "clean up",
                                 "ENDED"));
  // Leaving before the attempt comes ahead of consuming, so there is nothing to give back, and
  // neither the clean-up nor the end is told.
  abandons = true;
  EXPECT_THAT(run(), ElementsAre("initialize", "STARTED", "ABANDONED"));
  EXPECT_EQ(end.value()->Data().GetCustomData<AttemptTimeClock>()->GetSecondsPlayed(), 0);
  // The player would still abandon, but the refill is asked for earlier. Flow leaves its answer
  // unset, and the session stops there.
  needsRefill = true;
  EXPECT_THAT(run(), ElementsAre("initialize", "STARTED", "refill"));
  // Without a level not even the attempt flow is initialized.
  hasLevel = false;
  EXPECT_THAT(run(), ElementsAre());
  EXPECT_EQ(end.value()->SessionResult(), LevelSessionResult::LeftPreAttempt);
}

}  // namespace
