#pragma once

#include <map>
#include <utility>

#include "engine/core/Environment.h"
#include "foundation/fibers/Step.h"
#include "player/progress/LevelAbstractions.h"

namespace engine {
class Place;
}

// The order in which one attempt at a level goes; what happens at each step is plugged in, chosen by the
// level's context.
namespace QuellarModules::LevelSessionRunner {

using namespace LevelAbstractions;

enum class LevelSessionResult : std::int32_t {
  Invalid = 0,
  LeftPreAttempt = 1,
  Abandoned = 2,
  Won = 3,
  Failed = 4
};

class ILevelSessionResultData {
 public:
  virtual ~ILevelSessionResultData() = default;
  virtual LevelSessionResult SessionResult() const = 0;
  virtual void SetSessionResult(LevelSessionResult result) = 0;
  virtual ILevelSessionData& Data() const = 0;
};
// None until a session has begun.
using SessionResultHolder = EnumeratorResult<std::shared_ptr<ILevelSessionResultData>>;

class ILevelSessionDataWriter : public ILevelSessionData {
 public:
  virtual void SetContext(LevelPlayingContext context) = 0;
  virtual void SetCompletedStatus(bool isCompleted) = 0;
  // Under the type that the caller names, once for each.
  template <class T>
  void AddCustomData(std::type_identity_t<std::shared_ptr<T>> value) {
    void* object = value.get();
    StoreCustomData(typeid(T), std::move(value), object);
  }

 protected:
  virtual void StoreCustomData(const std::type_info& type, std::shared_ptr<ICustomLevelSessionData> value,
                               void* object) = 0;
};

// How long the attempt has lasted.
class AttemptTimeClock final : public ICustomLevelSessionData {
 public:
  void StartAttemptTimeClock();
  std::int32_t GetSecondsPlayed() const;  // 0 before the start

 private:
  engine::DateTime levelAttemptStartedTime_;
  bool clockStarted_ = false;
};

// What the screen before a level hands to the level.
class IPreAttemptData {
 public:
  virtual ~IPreAttemptData() = default;
  template <class T>
  T* TryGetData() const {
    return static_cast<T*>(Find(typeid(T)));
  }

 protected:
  virtual void* Find(std::type_index type) const = 0;
};
class IPreAttemptDataWriter : public IPreAttemptData {
 public:
  template <class T>
  void AddData(std::shared_ptr<T> value) {  // the first of a type stays
    Store(typeid(T), std::move(value));
  }

 protected:
  virtual void Store(std::type_index type, std::shared_ptr<void> value) = 0;
};

// The attempt's view as the flows after it get it; main levels hand out none.
class ILevelAttemptViewController {
 public:
  virtual ~ILevelAttemptViewController() = default;
  virtual engine::Place* ViewTransform() const = 0;
  virtual Step AnimateIn() = 0;
  virtual Step AnimateOut() = 0;
  virtual Step CleanUp() = 0;
};

// --- what is plugged in -----------------------------------------------------------------------------------

// Takes something for an attempt: a life.
class ILevelSessionConsumer {
 public:
  virtual ~ILevelSessionConsumer() = default;
  virtual bool RequiresRefillBeforePlaying() = 0;
  virtual void Consume() = 0;
  virtual void ReturnConsumeItem() = 0;
  virtual Step Refill(EnumeratorResult<bool> succeeded) = 0;
};

class ILevelFlowPreAttempt {
 public:
  virtual ~ILevelFlowPreAttempt() = default;
  virtual Step Run(IPreAttemptDataWriter* preAttemptData, ILevelSessionDataWriter* data,
                   EnumeratorResult<bool> wasAbandoned) = 0;
};

class IFailedLevelFlow {
 public:
  virtual ~IFailedLevelFlow() = default;
  virtual Step Run(ILevelSessionDataWriter* data, ILevelAttemptViewController* view) = 0;
};

class ICompletedLevelFlow {
 public:
  virtual ~ICompletedLevelFlow() = default;
  virtual void GiveRewards(const LevelPlayingContext& context) = 0;
  virtual Step Run(LevelPlayingContext context, ILevelSessionDataWriter* data,
                   ILevelAttemptViewController* view) = 0;
};

enum class ContinueLevelAction : std::int32_t { Undefined = 0, Continue = 1, ContinueFromAds = 2, Quit = 3 };
struct ContinueResult {
  ContinueLevelAction ContinueAction = ContinueLevelAction::Undefined;
  std::int32_t AddedMoves = 0;
  std::map<std::string, std::int32_t> BoostersAdded;
};
class IContinueFlow {
 public:
  virtual ~IContinueFlow() = default;
  virtual Step Run(ILevelSessionDataWriter* data, ILevelAttemptViewController* view,
                   EnumeratorResult<ContinueResult> canContinue) = 0;
};

// A maker of one of these, for the contexts that it supports.
template <class TFlow>
class IFlowFactory {
 public:
  virtual ~IFlowFactory() = default;
  virtual bool SupportsContext(const LevelPlayingContext& context) const = 0;
  virtual std::shared_ptr<TFlow> Create(const LevelPlayingContext& context) = 0;
};
// The first registered one that supports a context makes the flow.
template <class TFlow>
class IFlowFactoryRegistry {
 public:
  virtual ~IFlowFactoryRegistry() = default;
  virtual void Register(IFlowFactory<TFlow>* factory) = 0;
};
using IContinueFlowFactory = IFlowFactory<IContinueFlow>;

class ILevelAttemptFlow {
 public:
  virtual ~ILevelAttemptFlow() = default;
  virtual bool TryLoadingNextAvailableLevel(ILevelSessionDataWriter& data, LevelPlayingContext& context) = 0;
  virtual bool CompletedLevel() const = 0;
  virtual void Initialize(ILevelSessionDataWriter& data) = 0;
  virtual Step SetupAttempt(ILevelSessionDataWriter* data) = 0;
  virtual Step RunAnyAvailableTutorial() = 0;
  virtual Step RunPrePlayerInteraction(IPreAttemptData* preAttemptData) = 0;
  virtual Step RunAttemptUntilFinalResult(ILevelSessionEventsInvoker* events, ILevelSessionDataWriter* data,
                                          IContinueFlowFactory* continueFactory,
                                          SessionResultHolder endResult) = 0;
  virtual Step RunFailedLevel(std::shared_ptr<IFailedLevelFlow> failedFlow,
                              ILevelSessionDataWriter* data) = 0;
  virtual Step RunCompletedLevel(std::shared_ptr<ICompletedLevelFlow> completedFlow,
                                 ILevelSessionDataWriter* data) = 0;
  virtual Step CleanUp() = 0;
};

using ILevelAttemptFlowFactory = IFlowFactory<ILevelAttemptFlow>;
using ILevelAttemptFlowFactoryRegistry = IFlowFactoryRegistry<ILevelAttemptFlow>;
using ILevelSessionConsumerFactory = IFlowFactory<ILevelSessionConsumer>;
using ILevelSessionConsumerFactoryRegistry = IFlowFactoryRegistry<ILevelSessionConsumer>;
using ILevelFlowPreAttemptFactory = IFlowFactory<ILevelFlowPreAttempt>;
using ILevelFlowPreAttemptFactoryRegistry = IFlowFactoryRegistry<ILevelFlowPreAttempt>;
using IFailedLevelFlowFactory = IFlowFactory<IFailedLevelFlow>;
using IFailedLevelFlowFactoryRegistry = IFlowFactoryRegistry<IFailedLevelFlow>;
using ILevelCompletedFlowFactory = IFlowFactory<ICompletedLevelFlow>;
using ILevelCompletedFlowFactoryRegistry = IFlowFactoryRegistry<ICompletedLevelFlow>;
using IContinueFlowFactoryRegistry = IFlowFactoryRegistry<IContinueFlow>;

// Is told of the sessions whose context it observes.
class ILevelSessionAnalyticsObserver {
 public:
  virtual ~ILevelSessionAnalyticsObserver() = default;
  virtual bool IsObservingContext(const LevelPlayingContext& context) const = 0;
  virtual void ReceivedSessionStarted(const ILevelSessionData& data) = 0;
  virtual void ReceivedAbandonedPreAttempt(const ILevelSessionData& data) = 0;
  virtual void ReceivedAttemptStarted(const ILevelSessionData& data) = 0;
  virtual void ReceivedContinue(const ILevelSessionData& data) = 0;
  virtual void ReceivedFinalResult(const ILevelSessionData& data) = 0;
  virtual void ReceivedSessionEnded(const ILevelSessionData& data) = 0;
};
class ILevelSessionAnalyticsObservers {
 public:
  virtual ~ILevelSessionAnalyticsObservers() = default;
  virtual void Register(ILevelSessionAnalyticsObserver* observer) = 0;
};

// --- the sessions themselves ------------------------------------------------------------------------------

// One session: run it once. Its data stay valid for as long as somebody holds the result or the runner.
class ILevelSessionRunner {
 public:
  virtual ~ILevelSessionRunner() = default;
  virtual Step Run(SessionResultHolder endResult) = 0;
};
class ILevelSessionRunnerFactory {
 public:
  virtual ~ILevelSessionRunnerFactory() = default;
  virtual std::shared_ptr<ILevelSessionRunner> Create() = 0;
};

}  // namespace QuellarModules::LevelSessionRunner
