#pragma once

#include <cstdint>
#include <source_location>
#include <string>
#include <vector>

#include "foundation/fibers/Step.h"

namespace Fibers {

// Who steps a fiber: its owner, the controller each frame, or the controller's pool.
enum class FiberBucket : std::int32_t { Manual = 0, Update = 1, Pool = 2 };

// A cooperative task: a stack of steps of which the top one runs. Fibers of the buckets Update and Pool are
// made with Create, since the controller holds them too.
class Fiber : public std::enable_shared_from_this<Fiber> {
 public:
  using Handler = std::function<void()>;

  // What a step may yield besides other steps, runnables and operations.
  struct OnExit {
    Handler handler;
  };  // runs when the yielding step ends, in whatever way
  struct OnLeave {
    Handler handler;
  };  // runs when a nested step starts above it
  struct OnEnter {
    Handler handler;
  };  // runs when it is on top again
  struct OnTerminate {
    Handler handler;
  };  // runs after OnExit when it is ended from outside
  struct DetectFiber {
    Handler handler;
  };  // runs at once
  struct Goto {
    Step code;
  };  // replaces the yielding step
  struct Wait {  // frame time, this frame's included; waits once
    float TimeToWait = 0;
    bool clickToFinish = false;
    Wait(float seconds, bool click = false) : TimeToWait(seconds), clickToFinish(click) {}
    Wait(Wait&& o) noexcept : TimeToWait(std::exchange(o.TimeToWait, 0.0f)), clickToFinish(o.clickToFinish) {}
  };

  explicit Fiber(FiberBucket bucket = FiberBucket::Manual);
  ~Fiber();
  Fiber(const Fiber&) = delete;
  static std::shared_ptr<Fiber> Create(FiberBucket bucket = FiberBucket::Update);
  static std::shared_ptr<Fiber> Create(Step step, FiberBucket bucket = FiberBucket::Update,
                                       std::source_location where = std::source_location::current());

  void Start(Step step, std::source_location where = std::source_location::current());
  void Start(std::shared_ptr<IFiberRunnable> runnable,
             std::source_location where = std::source_location::current());
  // Advances the fiber; true while it holds steps. One that has failed ends at its next step: its parent
  // steps never go on as if the work had succeeded.
  bool Step();
  void StepUntilTerminated() {
    while (Step()) {
    }
  }
  void Terminate();
  bool IsTerminated() const { return states_.empty(); }
  std::int32_t Count() const { return static_cast<std::int32_t>(states_.size()); }
  void Push(Fibers::Step step);
  void GotoState(Fibers::Step step);

  static void TerminateIfAble(const std::shared_ptr<Fiber>& fiber) {
    if (fiber && !fiber->IsTerminated()) fiber->Terminate();
  }
  static Fibers::Step FiberRunnableToEnumerator(std::shared_ptr<IFiberRunnable> runnable);

  FiberBucket bucket;
  // Where the fiber was last started; empty for one its owner steps.
  std::string StartStackTrace() const;
  std::string ToString() const;
  std::string ToShortString() const;
  void Log() const;

 private:
  struct State {
    Fibers::Step code;
    Handler onExit, onLeave, onEnter, onTerminate;
  };
  bool advance();
  void push(Fibers::Step step);
  void leaveTop();
  void Pop(bool terminating = false);
  void registerWithController();

  std::vector<std::unique_ptr<State>> states_;
  std::vector<std::unique_ptr<State>> spare_;
  std::source_location start_;
  bool hasStart_ = false, failed_ = false;
};

// A yielded value: what the fiber does next. Implicit from every kind a step may yield.
struct Yield {
  using Kinds = std::variant<std::monostate, Step, std::shared_ptr<IFiberRunnable>, Fiber::OnExit,
                             Fiber::OnLeave, Fiber::OnEnter, Fiber::OnTerminate, Fiber::Goto, Fiber::Wait,
                             std::shared_ptr<engine::Operation>, Fiber::DetectFiber>;
  Kinds kind;

  Yield(Step s) : kind(std::move(s)) {}
  Yield(Fiber::OnExit h) : kind(std::move(h)) {}
  Yield(Fiber::OnLeave h) : kind(std::move(h)) {}
  Yield(Fiber::OnEnter h) : kind(std::move(h)) {}
  Yield(Fiber::OnTerminate h) : kind(std::move(h)) {}
  Yield(Fiber::DetectFiber h) : kind(std::move(h)) {}
  Yield(Fiber::Goto g) : kind(std::move(g)) {}
  Yield(Fiber::Wait w) : kind(std::move(w)) {}
  template <class T>
    requires std::is_convertible_v<T*, IFiberRunnable*>
  Yield(std::shared_ptr<T> runnable) : kind(std::shared_ptr<IFiberRunnable>(std::move(runnable))) {}
  template <class T>
    requires std::is_convertible_v<T*, engine::Operation*>
  Yield(std::shared_ptr<T> operation) : kind(std::shared_ptr<engine::Operation>(std::move(operation))) {}
};

// The fibers of one owner: run, stepped, asked and ended together. Fibers of an Update runner end with it;
// those of a Manual one are dropped without running their hooks.
class FiberRunner {
 public:
  explicit FiberRunner(FiberBucket bucket = FiberBucket::Update) : bucket_(bucket) {}
  ~FiberRunner();
  FiberRunner(const FiberRunner&) = delete;

  void Run(Step step, bool stepOnce = false, std::source_location where = std::source_location::current());
  void Run(std::shared_ptr<IFiberRunnable> runnable, bool stepOnce = false,
           std::source_location where = std::source_location::current());
  void Step();
  bool IsDone() const;
  void Terminate();

 private:
  void RemoveAllTerminatedFibers();

  std::vector<std::shared_ptr<Fiber>> fibers_, available_;
  FiberBucket bucket_;
  int stepping_ = 0;
};

}  // namespace Fibers

using Fibers::Fiber;
using Fibers::FiberBucket;
using Fibers::FiberRunner;
