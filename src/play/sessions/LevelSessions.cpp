/*
 * Runs one level session from choosing the level to cleaning up, with the flow for each stage made
 * by a factory that suits the level's context. The runner passes through refill, pre-attempt,
 * attempt and final result, and a session can be left early at the first two. Its stages share one
 * session data object, which the events also carry to the analytics observers. Factories are
 * registered through the system built at the end, and the runners read those same registries, so a
 * factory has to be registered before a session reaches its stage.
 */
#include <algorithm>

#include "engine/core/Errors.h"
#include "engine/core/TimeSpan.h"
#include "engine/storage/Codecs.h"
#include "engine/types/TypeName.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/Fiber.h"
#include "play/sessions/LevelSessions.h"

namespace QuellarModules::LevelSessionRunner {

// Calling it again starts the count afresh.
void AttemptTimeClock::StartAttemptTimeClock() {
  levelAttemptStartedTime_ = engine::environment().utc();
  clockStarted_ = true;
}
std::int32_t AttemptTimeClock::GetSecondsPlayed() const {
  if (!clockStarted_) return 0;
  // Taken from the UTC clock and not summed over frames, so time in which no frame ran counts too.
  // A span of 90.7 seconds gives 90.
  engine::TimeSpan played{engine::environment().utc().ticks - levelAttemptStartedTime_.ticks};
  return static_cast<std::int32_t>(played.wholeSeconds());
}

namespace {

// The id of the newest session.
struct LevelSessionIdContainer {
  std::string LevelSessionId;
  void GenerateNewLevelSessionId() { LevelSessionId = engine::codecs::randomGuid(); }
};

class LevelSessionData final : public ILevelSessionDataWriter {
 public:
  explicit LevelSessionData(std::shared_ptr<LevelSessionIdContainer> id) : id_(std::move(id)) {}
  // Read through the shared container: once another runner has been created, this gives the newer
  // session's id.
  const std::string& SessionId() const override { return id_->LevelSessionId; }
  bool CompletedLevel() const override { return completedLevel_; }
  const LevelPlayingContext& Context() const override { return context_; }
  void SetContext(LevelPlayingContext context) override { context_ = std::move(context); }
  void SetCompletedStatus(bool isCompleted) override { completedLevel_ = isCompleted; }

 protected:
  // Matches the exact type that the data was stored under, not a base of it; null if there is
  // none.
  void* FindCustomData(std::type_index type) const override {
    auto found = customData_.find(type);
    return found == customData_.end() ? nullptr : found->second.second;
  }
  // Keeps two pointers to one object: value owns it, and object is its address as the type it is
  // stored under. FindCustomData returns the latter because, with several bases, the address of
  // the ICustomLevelSessionData part can differ.
  void StoreCustomData(const std::type_info& type, std::shared_ptr<ICustomLevelSessionData> value,
                       void* object) override {
    // try_emplace leaves an existing entry as it is and reports false, so a second object of the
    // same type throws instead of replacing the first.
    if (!customData_.try_emplace(type, std::move(value), object).second)
      throw engine::Error("Already added ICustomLevelFlowData of type: " + engine::typeName(type));
  }

 private:
  std::shared_ptr<LevelSessionIdContainer> id_;
  LevelPlayingContext context_;
  bool completedLevel_ = false;
  std::map<std::type_index, std::pair<std::shared_ptr<ICustomLevelSessionData>, void*>> customData_;
};

// Shares ownership of the session data, so a caller who holds the result can still read them after
// the runner is gone.
class LevelSessionResultData final : public ILevelSessionResultData {
 public:
  explicit LevelSessionResultData(std::shared_ptr<LevelSessionData> data) : data_(std::move(data)) {}
  LevelSessionResult SessionResult() const override { return sessionResult_; }
  void SetSessionResult(LevelSessionResult result) override { sessionResult_ = result; }
  ILevelSessionData& Data() const override { return *data_; }

 private:
  std::shared_ptr<LevelSessionData> data_;
  // Stays Invalid until a stage sets it; with that value the final stage does nothing but clean
  // up.
  LevelSessionResult sessionResult_ = LevelSessionResult::Invalid;
};

class PreAttemptData final : public IPreAttemptDataWriter {
 protected:
  void* Find(std::type_index type) const override {
    auto found = data_.find(type);
    return found == data_.end() ? nullptr : found->second.get();
  }
  // Unlike the session's custom data, a second value of the same type is dropped without an error.
  void Store(std::type_index type, std::shared_ptr<void> value) override {
    data_.try_emplace(type, std::move(value));
  }

 private:
  // A shared_ptr<void> still destroys its object as the type it was made with, so values of
  // unrelated types can lie in one map.
  std::map<std::type_index, std::shared_ptr<void>> data_;
};

// --- what happens where nothing is plugged in -------------------------------------------------------------

class LevelWithNoConsumeRequired final : public ILevelSessionConsumer {
  bool RequiresRefillBeforePlaying() override { return false; }
  void Consume() override {}
  void ReturnConsumeItem() override {}
  // The runner doesn't get here, as no refill is required; a direct caller is told that it
  // succeeded.
  Step Refill(EnumeratorResult<bool> succeeded) override {
    succeeded.set(true);
    co_return;
  }
};
class LevelFlowWithNoPreAttemptRequired final : public ILevelFlowPreAttempt {
  Step Run(IPreAttemptDataWriter*, ILevelSessionDataWriter*, EnumeratorResult<bool> wasAbandoned) override {
    // False lets the runner go on to the attempt.
    wasAbandoned.set(false);
    co_return;
  }
};
class LevelFlowWithNoRequiredFailFlow final : public IFailedLevelFlow {
  Step Run(ILevelSessionDataWriter*, ILevelAttemptViewController*) override { co_return; }
};
class LevelWithNoCompletedFlow final : public ICompletedLevelFlow {
  void GiveRewards(const LevelPlayingContext&) override {}
  Step Run(LevelPlayingContext, ILevelSessionDataWriter*, ILevelAttemptViewController*) override {
    co_return;
  }
};
class LevelFlowWithNoContinueFlow final : public IContinueFlow {
  Step Run(ILevelSessionDataWriter*, ILevelAttemptViewController*,
           EnumeratorResult<ContinueResult> canContinue) override {
    // With nobody to offer a continue, the answer is to quit, with no moves and no boosters added.
    canContinue.set({ContinueLevelAction::Quit, 0, {}});
    co_return;
  }
};

// Lets the first factory that supports a context make the flow; without one it makes a TNone.
template <class TFlow, class TNone = void>
class CompositeFactory final : public IFlowFactory<TFlow>, public IFlowFactoryRegistry<TFlow> {
 public:
  explicit CompositeFactory(bool supportsEveryContext) : supportsEveryContext_(supportsEveryContext) {}
  bool SupportsContext(const LevelPlayingContext& context) const override {
    // With the flag set this is true even when no factory matches, because Create then falls back
    // on TNone.
    return supportsEveryContext_ || Find(context);
  }
  std::shared_ptr<TFlow> Create(const LevelPlayingContext& context) override {
    // The same search as in SupportsContext, so a registered factory goes before the fallback.
    if (IFlowFactory<TFlow>* found = Find(context)) return found->Create(context);
    if constexpr (std::is_void_v<TNone>)
      return nullptr;
    else
      return std::make_shared<TNone>();
  }
  // Not owned: a factory has to live for as long as flows may be asked for. The order of
  // registration decides, so of two that support a context the earlier one is used.
  void Register(IFlowFactory<TFlow>* factory) override { factories_.push_back(factory); }

 private:
  IFlowFactory<TFlow>* Find(const LevelPlayingContext& context) const {
    auto found = std::ranges::find_if(factories_, [&](auto* one) { return one->SupportsContext(context); });
    return found == factories_.end() ? nullptr : *found;
  }
  std::vector<IFlowFactory<TFlow>*> factories_;
  bool supportsEveryContext_;
};

// Only attempt has no fallback and can give null, which the runner treats as an error. The flag of
// continues is false although it has a fallback, so whoever asks it can tell whether a continue is
// really on offer for the context.
struct Factories {
  CompositeFactory<ILevelAttemptFlow> attempt{false};
  CompositeFactory<ILevelSessionConsumer, LevelWithNoConsumeRequired> consumer{true};
  CompositeFactory<ILevelFlowPreAttempt, LevelFlowWithNoPreAttemptRequired> preAttempt{true};
  CompositeFactory<IFailedLevelFlow, LevelFlowWithNoRequiredFailFlow> failed{true};
  CompositeFactory<ICompletedLevelFlow, LevelWithNoCompletedFlow> completed{true};
  CompositeFactory<IContinueFlow, LevelFlowWithNoContinueFlow> continues{false};
};

// --- the runner -------------------------------------------------------------------------------------------

class LevelSessionRunner final : public ILevelSessionRunner {
 public:
  LevelSessionRunner(std::shared_ptr<LevelSessionIdContainer> id, ILevelSessionEventsInvoker& events,
                     Factories& factories)
      : events_(events), factories_(factories) {
    // The id is renewed when the runner is created, not when it runs. It must come before the next
    // line, which moves the pointer away.
    id->GenerateNewLevelSessionId();
    data_ = std::make_shared<LevelSessionData>(std::move(id));
    // Added before the start, so that the clock can be found at any time; until then it reports 0
    // seconds.
    data_->AddCustomData<AttemptTimeClock>(clock_);
  }
  Step Run(SessionResultHolder endResult) override;

 private:
  Step Refill(std::shared_ptr<ILevelSessionConsumer> consumer, ILevelSessionResultData* result);
  Step RunPreAttempt(ILevelSessionResultData* result);
  Step RunFinalResult(std::shared_ptr<ILevelSessionConsumer> consumer, LevelSessionResult result);

  // Borrowed, as are the factories: both must outlive the runner.
  ILevelSessionEventsInvoker& events_;
  Factories& factories_;
  std::shared_ptr<LevelSessionData> data_;
  std::shared_ptr<AttemptTimeClock> clock_ = std::make_shared<AttemptTimeClock>();
  // Filled by the pre-attempt flow and read by the attempt flow just before the player takes over.
  PreAttemptData preAttemptData_;
  std::shared_ptr<ILevelAttemptFlow> attemptFlow_;
};

// The coroutine works on this runner's members, so the caller has to keep the runner until the
// step has finished.
Step LevelSessionRunner::Run(SessionResultHolder endResult) {
  // No level is loaded yet, so this choice rests on the context the data start with; the later
  // factories see the loaded level's.
  attemptFlow_ = factories_.attempt.Create(data_->Context());
  auto result = std::make_shared<LevelSessionResultData>(data_);
  // Handed out before anything can fail, so the caller has a result, still Invalid, even if the
  // next line throws.
  endResult.set(result);
  if (!attemptFlow_) throw engine::Error("No attempt flow for " + data_->Context().GetFullContextKey());

  LevelPlayingContext context;
  // No level to play counts as leaving before the attempt, and no event is raised, as the session
  // hasn't started.
  if (!attemptFlow_->TryLoadingNextAvailableLevel(*data_, context)) {
    result->SetSessionResult(LevelSessionResult::LeftPreAttempt);
    co_return;
  }
  // Has to come before the first event, because observers are picked by the context in the data.
  data_->SetContext(std::move(context));
  attemptFlow_->Initialize(*data_);
  events_.InvokeSessionStarted(*data_);

  std::shared_ptr<ILevelSessionConsumer> consumer = factories_.consumer.Create(data_->Context());
  co_yield Refill(consumer, result.get());
  // Leaving here raises no event of its own, unlike leaving the pre-attempt below.
  if (result->SessionResult() == LevelSessionResult::LeftPreAttempt) co_return;
  co_yield RunPreAttempt(result.get());
  if (result->SessionResult() == LevelSessionResult::LeftPreAttempt) {
    events_.InvokeAbandonedPreAttempt(*data_);
    co_return;
  }

  // Started only now, so the time spent on refilling and before the level isn't counted.
  clock_->StartAttemptTimeClock();
  // Both ways out lie above, so whoever turns back there has nothing taken.
  consumer->Consume();
  events_.InvokeAttemptStarted(*data_);
  co_yield attemptFlow_->SetupAttempt(data_.get());
  co_yield attemptFlow_->RunAnyAvailableTutorial();
  co_yield attemptFlow_->RunPrePlayerInteraction(&preAttemptData_);
  // The attempt flow must write its outcome into the object already in endResult. Were it to put
  // another there, the final stage below would still read the first one.
  co_yield attemptFlow_->RunAttemptUntilFinalResult(&events_, data_.get(), &factories_.continues, endResult);
  // Set before the event, so that observers of the final result see whether the level was
  // completed.
  data_->SetCompletedStatus(attemptFlow_->CompletedLevel());
  events_.InvokeFinalResult(*data_);

  co_yield RunFinalResult(consumer, result->SessionResult());
  events_.InvokeSessionEnded(*data_);
}

// The consumer is taken by value, so the coroutine holds its own share while suspended; result is
// borrowed from Run, which waits for this step.
Step LevelSessionRunner::Refill(std::shared_ptr<ILevelSessionConsumer> consumer,
                                ILevelSessionResultData* result) {
  if (!consumer->RequiresRefillBeforePlaying()) co_return;
  EnumeratorResult<bool> succeeded;
  // The holder is passed by copy, yet the answer is read from it afterwards: its copies share one
  // value.
  co_yield consumer->Refill(succeeded);
  if (!succeeded) result->SetSessionResult(LevelSessionResult::LeftPreAttempt);
}

Step LevelSessionRunner::RunPreAttempt(ILevelSessionResultData* result) {
  EnumeratorResult<bool> wasAbandoned;
  // Kept in a local, so that the flow lives until its own coroutine has finished.
  auto flow = factories_.preAttempt.Create(data_->Context());
  co_yield flow->Run(&preAttemptData_, data_.get(), wasAbandoned);
  if (wasAbandoned) result->SetSessionResult(LevelSessionResult::LeftPreAttempt);
}

// Only Failed and Won have a flow of their own; an abandoned attempt goes straight to the cleaning
// up, which the other two reach as well.
Step LevelSessionRunner::RunFinalResult(std::shared_ptr<ILevelSessionConsumer> consumer,
                                        LevelSessionResult result) {
  if (result == LevelSessionResult::Failed) {
    co_yield attemptFlow_->RunFailedLevel(factories_.failed.Create(data_->Context()), data_.get());
  } else if (result == LevelSessionResult::Won) {
    // A win gives back what Consume took at the start of the attempt.
    consumer->ReturnConsumeItem();
    auto completed = factories_.completed.Create(data_->Context());
    // Rewards are given before the completed flow runs, so they don't depend on its reaching the
    // end. The same object then goes on to that flow.
    completed->GiveRewards(data_->Context());
    co_yield attemptFlow_->RunCompletedLevel(completed, data_.get());
  }
  co_yield attemptFlow_->CleanUp();
}

class LevelSessionRunnerFactory final : public ILevelSessionRunnerFactory {
 public:
  LevelSessionRunnerFactory(ILevelSessionEventsInvoker& events, Factories& factories)
      : events_(events), factories_(factories) {}
  std::shared_ptr<ILevelSessionRunner> Create() override {
    return std::make_shared<LevelSessionRunner>(id_, events_, factories_);
  }

 private:
  // One container for all runners made here, which is why a new runner changes the id that older
  // ones report.
  std::shared_ptr<LevelSessionIdContainer> id_ = std::make_shared<LevelSessionIdContainer>();
  ILevelSessionEventsInvoker& events_;
  Factories& factories_;
};

// --- those who watch --------------------------------------------------------------------------------------

class LevelSessionAnalyticsObservers final : public ILevelSessionAnalyticsObservers {
 public:
  explicit LevelSessionAnalyticsObservers(ILevelSessionEvents& events) {
    using Observer = ILevelSessionAnalyticsObserver;
    // Subscribed at construction; observers that register later are reached too, since the handler
    // looks at the list when an event comes.
    Forward(events.SessionStarted, &Observer::ReceivedSessionStarted);
    Forward(events.AbandonedPreAttempt, &Observer::ReceivedAbandonedPreAttempt);
    Forward(events.AttemptStarted, &Observer::ReceivedAttemptStarted);
    Forward(events.Continue, &Observer::ReceivedContinue);
    Forward(events.FinalResult, &Observer::ReceivedFinalResult);
    Forward(events.SessionEnded, &Observer::ReceivedSessionEnded);
  }
  void Register(ILevelSessionAnalyticsObserver* observer) override { observers_.push_back(observer); }

 private:
  void Forward(engine::Event<const ILevelSessionData&>& event,
               void (ILevelSessionAnalyticsObserver::*received)(const ILevelSessionData&)) {
    tokens_.emplace_back(event.add([this, received](const ILevelSessionData& data) {
      // Goes by index and reads the size anew each time, so an observer may register another
      // during the call: growth of the vector would invalidate iterators. The new one is then told
      // of this event as well.
      for (std::size_t i = 0; i < observers_.size(); ++i)
        if (observers_[i]->IsObservingContext(data.Context())) (observers_[i]->*received)(data);
    }));
  }
  std::vector<ILevelSessionAnalyticsObserver*> observers_;
  // Declared after observers_, so the subscriptions go before the list that their handlers read.
  std::vector<engine::ScopedToken> tokens_;
};

}  // namespace

struct LevelSessionRunnerSystem {
  // The registry pointers below point into this object, and the runner factory refers to it. As
  // the first member it is destroyed last.
  std::shared_ptr<void> factories;  // owns the registries
  ILevelAttemptFlowFactoryRegistry* attemptFlowFactoryRegistry;
  ILevelFlowPreAttemptFactoryRegistry* preAttemptFactoryRegistry;
  ILevelSessionConsumerFactoryRegistry* consumerFactoryRegistry;
  IFailedLevelFlowFactoryRegistry* failedFlowFactoryRegistry;
  ILevelCompletedFlowFactoryRegistry* completedFactoryRegistry;
  IContinueFlowFactoryRegistry* continueFactoryRegistry;
  std::unique_ptr<ILevelSessionAnalyticsObservers> analyticsObservers;
  std::unique_ptr<ILevelSessionRunnerFactory> levelSessionRunnerFactory;

  static LevelSessionRunnerSystem Build(ILevelSessionEvents* events, ILevelSessionEventsInvoker* invoker) {
    auto f = std::make_shared<Factories>();
    // Follows the order of the members above, not that in Factories, where consumer comes before
    // preAttempt. Each registry is the very object the runners create from, so what is registered
    // here reaches them directly.
    return {f,
            &f->attempt,
            &f->preAttempt,
            &f->consumer,
            &f->failed,
            &f->completed,
            &f->continues,
            std::make_unique<LevelSessionAnalyticsObservers>(*events),
            std::make_unique<LevelSessionRunnerFactory>(*invoker, *f)};
  }
};
BUILDER(LevelSessionRunnerSystem)

}  // namespace QuellarModules::LevelSessionRunner
