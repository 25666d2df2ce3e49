/*
 * Runs cooperative tasks, each a stack of coroutine steps. Step resumes the top one through
 * advance, which acts on what it yielded: it pushes a nested step, replaces the yielding one,
 * stores a hook or ends the call. A finished step is popped with its hooks, and its parent goes on
 * in the same call. Update fibers take their first step in Start and join the controller if steps
 * remain, while Manual and Pool fibers wait to be stepped. FiberRunner holds a group of fibers and
 * starts ended ones again for new work.
 */
#include "foundation/fibers/Fiber.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/core/SmallBlocks.h"
#include "engine/input/Input.h"
#include "engine/types/TypeName.h"
#include "foundation/fibers/FiberCtrl.h"

namespace Fibers {

// --- steps ----------------------------------------------------------------------------------------------

namespace {

// The frame's time is taken off before the yield: 0.05 at 0.02 a frame leaves 0.03, 0.01 and
// -0.01, so it yields three times and ends at the fourth resume. A time of 0 or less ends without
// a yield.
Step waitLoop(Fiber::Wait wait) {
  while (wait.TimeToWait > 0) {
    wait.TimeToWait -= engine::environment().delta;
    if (wait.clickToFinish && engine::input::anyPressOrSpace()) co_return;
    co_yield nullptr;
  }
}

// The frame holds its own shared_ptr, so the operation lives as long as it is polled. One that is
// already done costs no yield.
Step pollOperation(std::shared_ptr<engine::Operation> operation) {
  while (!operation->done()) co_yield nullptr;
}

// Yielding the runnable, rather than starting it here, lets advance push its Run step and tie
// OnExit to that step's state.
Step runnableLoop(std::shared_ptr<IFiberRunnable> runnable) {
  co_yield runnable;
}

}  // namespace

void* Step::promise_type::operator new(std::size_t size) {
  return engine::takeBlock(size);
}
// Takes the same size that operator new asked for, since giveBlock is told the size of what it
// gets back.
void Step::promise_type::operator delete(void* memory, std::size_t size) {
  engine::giveBlock(memory, size);
}

bool Step::advance() const {
  if (!frame_) throw engine::NullReferenceError("A fiber state without a step was advanced");
  if (frame_.done()) return false;
  Step running = *this;  // the stack may drop its entry while the step runs
  promise_type& promise = running.frame_.promise();
  // Cleared before the resume, so that a value from the last one is not taken for a new one.
  promise.yielded = nullptr;
  promise.running = true;
  running.frame_.resume();
  promise.running = false;
  // The error is taken out of the promise as it is thrown, so it is told once. The running mark is
  // already off by then.
  if (promise.error) std::rethrow_exception(std::exchange(promise.error, nullptr));
  return !running.frame_.done();
}

std::string Step::ToString() const {
  if (!frame_) return "empty";
  const std::source_location& place = frame_.promise().place;
  if (place.line() == 0) return "step";
  return fmt::format("{} ({}:{})", place.function_name(), place.file_name(), place.line());
}

// --- fibers ---------------------------------------------------------------------------------------------

Fiber::Fiber(FiberBucket b) : bucket(b) {}
// Runs no hooks; an owner who needs them calls Terminate first.
Fiber::~Fiber() {
  while (!states_.empty()) states_.pop_back();  // a nested step may still refer to its parent
}

std::shared_ptr<Fiber> Fiber::Create(FiberBucket bucket) {
  return std::make_shared<Fiber>(bucket);
}
std::shared_ptr<Fiber> Fiber::Create(Fibers::Step step, FiberBucket bucket, std::source_location where) {
  auto fiber = Create(bucket);
  fiber->Start(std::move(step), where);
  return fiber;
}

void Fiber::Start(Fibers::Step step, std::source_location where) {
  // A restart ends the old steps with their hooks before the new one is pushed.
  if (!states_.empty()) Terminate();
  push(std::move(step));
  if (bucket == FiberBucket::Manual) return;
  start_ = where;
  hasStart_ = true;
  if (bucket == FiberBucket::Pool) return;
  try {
    // The first step runs within Start. A fiber that ends in it is not registered at all.
    if (Step()) registerWithController();
  } catch (...) {  // nobody steps it any more: it ends here
    std::exception_ptr error = std::current_exception();
    try {
      Terminate();
    } catch (...) {
      engine::logCurrentException("Ending a failed fiber");
    }
    // The step's own error goes to the caller; one thrown by a hook during the clean-up is just
    // logged.
    std::rethrow_exception(error);
  }
}

void Fiber::Start(std::shared_ptr<IFiberRunnable> runnable, std::source_location where) {
  Start(FiberRunnableToEnumerator(std::move(runnable)), where);
}

Fibers::Step Fiber::FiberRunnableToEnumerator(std::shared_ptr<IFiberRunnable> runnable) {
  return runnableLoop(std::move(runnable));
}

void Fiber::registerWithController() {
  // shared_from_this throws bad_weak_ptr unless a shared_ptr owns the fiber.
  FiberCtrl::AddFiber(shared_from_this(), bucket);
}

void Fiber::push(Fibers::Step step) {
  std::unique_ptr<State> state;
  if (spare_.empty()) {
    state = std::make_unique<State>();
  } else {
    // Pop has reset the spare to a fresh State, so no hook of an earlier step comes along.
    state = std::move(spare_.back());
    spare_.pop_back();
  }
  state->code = std::move(step);
  states_.push_back(std::move(state));
}

void Fiber::leaveTop() {
  // Calls a copy of the hook, since the hook may pop the very state that holds it.
  if (!states_.empty())
    if (Handler leave = states_.back()->onLeave) leave();
}

bool Fiber::Step() {
  // The call after a failure runs the remaining hooks through Terminate and resumes no step.
  if (failed_) {
    Terminate();
    return false;
  }
  try {
    return advance();
  } catch (...) {
    // If the failing step had already emptied the stack, there is nothing left to end and the mark
    // stays off.
    failed_ = !states_.empty();
    throw;
  }
}

bool Fiber::advance() {
  while (!states_.empty()) {
    Fibers::Step code = states_.back()->code;
    if (code.running()) return true;  // stepped from inside its own step
    bool more = code.advance();
    // The step may have ended or restarted its own fiber: what it yielded then means nothing any more.
    if (states_.empty() || !(states_.back()->code == code)) return !states_.empty();
    // The parent goes on in this same call, so returning from a nested step costs no frame.
    if (!more) {
      Pop();
      continue;
    }
    Yield* yielded = code.yielded();
    if (!yielded) return true;
    struct Visitor {
      Fiber& fiber;
      State& top;
      // Each gives whether the fiber goes on in this call.
      bool operator()(std::monostate) { return false; }
      bool operator()(Fibers::Step& nested) {
        // An empty step counts like a null yield: the call ends and the yielding step goes on next
        // time.
        if (!nested) return false;
        Fibers::Step step = std::move(nested);
        fiber.leaveTop();
        fiber.push(std::move(step));
        return true;
      }
      bool operator()(std::shared_ptr<IFiberRunnable>& yieldedRunnable) {
        if (!yieldedRunnable) return false;
        std::shared_ptr<IFiberRunnable> runnable = yieldedRunnable;
        fiber.leaveTop();
        fiber.push(runnable->Run());
        // The hook's copy of the pointer keeps the runnable alive until its step is popped,
        // whether that step finishes or is terminated. The false below leaves the first resume of
        // Run's step to the next call.
        fiber.states_.back()->onExit = [runnable] { runnable->OnExit(); };
        return false;
      }
      bool operator()(OnExit& h) {
        // The hook belongs to the yielding step, and a second one of the same kind replaces the
        // first. Storing it uses up no frame, as the step is resumed at once.
        top.onExit = std::move(h.handler);
        return true;
      }
      bool operator()(OnLeave& h) {
        top.onLeave = std::move(h.handler);
        return true;
      }
      bool operator()(OnEnter& h) {
        top.onEnter = std::move(h.handler);
        return true;
      }
      bool operator()(OnTerminate& h) {
        top.onTerminate = std::move(h.handler);
        return true;
      }
      bool operator()(Goto& g) {
        // Taken out before Pop, which runs the old step's onExit and the parent's onEnter. Only
        // then is the new step pushed.
        Fibers::Step next = std::move(g.code);
        fiber.Pop();
        fiber.push(std::move(next));
        return true;
      }
      bool operator()(Wait& w) {
        // True lets the wait start in this call, so the present frame's time counts.
        fiber.push(waitLoop(std::move(w)));
        return true;
      }
      bool operator()(std::shared_ptr<engine::Operation>& o) {
        // False puts the first look at the operation off to the next call.
        if (o) fiber.push(pollOperation(o));
        return false;
      }
      bool operator()(DetectFiber& h) {
        h.handler();
        return true;
      }
    };
    // States sit behind unique_ptr, so the reference to the top one holds when a push makes the
    // vector grow.
    if (!std::visit(Visitor{*this, *states_.back()}, yielded->kind)) return !states_.empty();
  }
  return false;
}

void Fiber::Pop(bool terminating) {
  if (states_.empty()) return;
  // The state leaves the stack before its hooks run. A hook that throws therefore cannot bring it
  // back, and a repeated Terminate gets further each time.
  std::unique_ptr<State> state = std::move(states_.back());
  states_.pop_back();
  if (state->onExit) state->onExit();
  if (terminating && state->onTerminate) state->onTerminate();
  if (!states_.empty())
    if (Handler enter = states_.back()->onEnter) enter();
  *state = State{};
  // The reset above has released the step and its hooks, so a spare keeps nothing alive. At most
  // four are kept.
  if (spare_.size() < 4) spare_.push_back(std::move(state));
}

void Fiber::Terminate() {
  while (!states_.empty()) Pop(true);
  failed_ = false;
}

void Fiber::Push(Fibers::Step step) {
  bool idle = states_.empty();
  leaveTop();
  push(std::move(step));
  // An idle fiber may have dropped out of the controller's list when it ended, so it has to join
  // again. The step first runs when the controller gets to it.
  if (idle && bucket == FiberBucket::Update) registerWithController();
}

void Fiber::GotoState(Fibers::Step step) {
  bool idle = states_.empty();
  // Called from within the top step, this changes the top, which advance notices; it then ignores
  // what the old step yielded.
  Pop();
  push(std::move(step));
  if (idle && bucket == FiberBucket::Update) registerWithController();
}

std::string Fiber::StartStackTrace() const {
  if (!hasStart_) return {};
  return fmt::format("{}:{} {}", start_.file_name(), start_.line(), start_.function_name());
}

std::string Fiber::ToString() const {
  std::string text = " - ";
  for (std::size_t i = 0; i < states_.size(); ++i) {
    const State& s = *states_[i];
    if (i > 0) text += "   " + std::string(2 * i, ' ');
    text += fmt::format("{}: {} ", i + 1, s.code.ToString());
    if (s.onEnter) text += "\n onEnter = " + engine::typeName(s.onEnter.target_type());
    if (s.onExit) text += "\n onExit = " + engine::typeName(s.onExit.target_type());
    if (s.onLeave) text += "\n onLeave = " + engine::typeName(s.onLeave.target_type());
    if (s.onTerminate) text += "\n onTerminate = " + engine::typeName(s.onTerminate.target_type());
    text += "\n";
  }
  return text;
}

std::string Fiber::ToShortString() const {
  std::string text;
  for (const auto& s : states_) text += s->code.ToString() + " ";
  return text;
}

void Fiber::Log() const {
  engine::logInfo(fmt::format("[{}] fiber:{}  code:{}", engine::environment().frameNumber, ToString(),
                              states_.empty() ? "empty" : states_.back()->code.ToString()));
}

// --- runner ---------------------------------------------------------------------------------------------

FiberRunner::~FiberRunner() {
  // Errors are logged below because an exception that leaves a destructor ends the program.
  if (bucket_ == FiberBucket::Manual) return;
  try {
    Terminate();
  } catch (...) {
    engine::logCurrentException("Ending the fibers of a runner");
  }
}

void FiberRunner::Run(Fibers::Step step, bool stepOnce, std::source_location where) {
  RemoveAllTerminatedFibers();
  std::shared_ptr<Fiber> fiber;
  if (available_.empty()) {
    fiber = Fiber::Create(bucket_);
  } else {
    fiber = std::move(available_.back());
    available_.pop_back();
  }
  fibers_.push_back(fiber);
  fiber->Start(std::move(step), where);
  // Start merely pushes the step of a Manual fiber, so this call is what first runs it.
  if (stepOnce) fiber->Step();
}

void FiberRunner::Run(std::shared_ptr<IFiberRunnable> runnable, bool stepOnce, std::source_location where) {
  Run(Fiber::FiberRunnableToEnumerator(std::move(runnable)), stepOnce, where);
}

void FiberRunner::Step() {
  // A count and not a flag, since a step may step this runner again; the destructor takes it back
  // even when a step throws.
  struct Pass {
    explicit Pass(int& d) : depth(d) { ++depth; }
    ~Pass() { --depth; }
    int& depth;
  } pass(stepping_);
  // The size is read anew each time, so fibers run during the pass are stepped in it too. The copy
  // below keeps its fiber alive if the list changes.
  for (std::size_t i = 0; i < fibers_.size(); ++i) {
    std::shared_ptr<Fiber> fiber = fibers_[i];
    fiber->Step();
  }
}

bool FiberRunner::IsDone() const {
  // A runner without fibers counts as done.
  return std::all_of(fibers_.begin(), fibers_.end(), [](const auto& f) { return f->IsTerminated(); });
}

void FiberRunner::Terminate() {
  std::exception_ptr first;
  for (std::size_t i = 0; i < fibers_.size(); ++i) {
    std::shared_ptr<Fiber> fiber = fibers_[i];
    // Each throw has cost the fiber at least one step, so trying again makes progress. The first
    // error is kept until every fiber has ended, later ones are logged.
    while (!fiber->IsTerminated()) {
      try {
        fiber->Terminate();
      } catch (...) {
        if (first)
          engine::logCurrentException("Ending the fibers of a runner");
        else
          first = std::current_exception();
      }
    }
  }
  RemoveAllTerminatedFibers();
  available_.clear();
  if (first) std::rethrow_exception(first);
}

// Not while the list is being stepped: the next fiber would be skipped in that pass.
void FiberRunner::RemoveAllTerminatedFibers() {
  if (stepping_) return;
  std::erase_if(fibers_, [this](std::shared_ptr<Fiber>& f) {
    if (!f->IsTerminated()) return false;
    available_.push_back(std::move(f));
    return true;
  });
}

}  // namespace Fibers
