/*
 * Steps fibers once a frame and ends them before a reset. Update goes through the Update bucket
 * first and then the pool, both by way of stepAll, which copes with steps that change the list
 * they are in. A fiber's failure is wrapped with its start place and its stack, then thrown on.
 * The pool keeps ended fibers and hands them out again, so a fiber must be out of the controller's
 * lists before it is given back.
 */
#include "foundation/fibers/FiberCtrl.h"

#include <algorithm>

#include "engine/core/App.h"
#include "engine/core/Environment.h"

namespace Fibers {
namespace {

const char* nameOf(FiberBucket bucket) {
  // Indexed by the enum's value, so the order must follow Manual 0, Update 1, Pool 2.
  static constexpr const char* names[] = {"Manual", "Update", "Pool"};
  return names[static_cast<int>(bucket)];
}

[[noreturn]] void fail(Fiber& fiber, std::exception_ptr error) {
  // Written down before Terminate, which empties the stack it describes.
  std::string text = fiber.ToString();
  try {
    fiber.Terminate();
  } catch (...) {  // the first failure is the one to tell; the fiber's next step ends the rest of it
    engine::logCurrentException("Ending a failed fiber");
  }
  throw FiberCtrl::FiberUnhandledException(fiber.StartStackTrace(), error, text);
}

// Steps each fiber once; those that ended leave the list, by way of `ended`.
template <class Ended>
void stepAll(std::vector<std::shared_ptr<Fiber>>& fibers, Ended ended) {
  for (std::size_t i = 0; i < fibers.size(); ++i) {
    std::shared_ptr<Fiber> fiber = fibers[i];
    if (!fiber) {  // it was given back
      // The next fiber moves into this place, so the index steps back. At 0 it wraps around, and
      // the loop's ++ brings it to 0 again.
      fibers.erase(fibers.begin() + static_cast<std::ptrdiff_t>(i--));
      continue;
    }
    bool more = false;
    try {
      more = fiber->Step();
    } catch (...) {
      // This throws out of the pass. The failed fiber stays listed until a later pass finds it
      // ended and removes it.
      fail(*fiber, std::current_exception());
    }
    if (more) continue;
    // The step may have changed the list: remove this very fiber.
    auto at = std::find(fibers.begin(), fibers.end(), fiber);
    // Something else has already taken it out, so `ended` is not called for it.
    if (at == fibers.end()) continue;
    // Counted from where the fiber is now: if it moved from 3 to 2, i becomes 1 and the loop goes
    // on at 2, with the fiber that followed.
    i = static_cast<std::size_t>(at - fibers.begin()) - 1;
    fibers.erase(at);
    ended(fiber);
  }
}

}  // namespace

FiberCtrl& FiberCtrl::instance() {
  static FiberCtrl controller;
  return controller;
}

void FiberCtrl::AddFiber(std::shared_ptr<Fiber> fiber, FiberBucket bucket) {
  auto& list = instance().fibers_[bucket];
  // A fiber restarted while still listed is not added again, so it gets one step a pass.
  if (std::find(list.begin(), list.end(), fiber) == list.end()) list.push_back(std::move(fiber));
}

// Leaves an empty place: the list may be in the middle of its pass.
void FiberCtrl::forget(const std::shared_ptr<Fiber>& fiber) {
  for (auto& [bucket, list] : fibers_)
    std::replace(list.begin(), list.end(), fiber, std::shared_ptr<Fiber>());
}

void FiberCtrl::Update() {
  // Before the pool, so that a pool fiber started by an Update fiber gets its step in the same
  // frame.
  StepBucket(FiberBucket::Update);
  pool_.Step();
}

void FiberCtrl::StepBucket(FiberBucket bucket) {
  auto found = fibers_.find(bucket);
  if (found != fibers_.end()) stepAll(found->second, [](const auto&) {});
}

void FiberCtrl::TerminateAll() {
  for (auto& [bucket, list] : instance().fibers_) {
    // By index, since hooks may add fibers while the list is walked. Empty places left by forget
    // are skipped.
    for (std::size_t i = 0; i < list.size(); ++i) {
      if (std::shared_ptr<Fiber> fiber = list[i]) fiber->Terminate();
    }
    list.clear();
  }
}

std::string FiberCtrl::ToString() const {
  std::string text = "FiberCtrl:\n" + pool_.ToString();
  for (const auto& [bucket, list] : fibers_) {
    text += std::string(nameOf(bucket)) + " Bucket: ";
    for (const auto& f : list)
      if (f) text += "\n" + f->ToString();
    text += "\n\n";
  }
  return text;
}

std::string FiberCtrl::ToShortString() const {
  std::string text;
  for (const auto& [bucket, list] : fibers_) {
    text += std::string(nameOf(bucket)) + ":";
    for (const auto& f : list)
      if (f) text += f->ToShortString();
  }
  return text;
}

void FiberCtrl::WriteLog() const {
  auto found = fibers_.find(FiberBucket::Update);
  if (found == fibers_.end()) return;
  engine::logInfo("Bucket Update");
  for (const auto& f : found->second)
    if (f) f->Log();
}

FiberCtrl::FiberUnhandledException::FiberUnhandledException(const std::string& startStack,
                                                            std::exception_ptr inner,
                                                            const std::string& information)
    : Error("\n" + startStack + (information.empty() ? "" : "\n ---FIBER INFO--- \n " + information), inner) {
}

std::shared_ptr<Fiber> FiberCtrl::FiberPool::AllocateFiber(FiberBucket bucket) {
  if (available_.empty()) return Fiber::Create(bucket);
  std::shared_ptr<Fiber> fiber = std::move(available_.back());
  available_.pop_back();
  // The fiber may last have served another bucket, and Start decides by this field whether to step
  // and register it.
  fiber->bucket = bucket;
  return fiber;
}

std::shared_ptr<Fiber> FiberCtrl::FiberPool::AllocateFiber(Fibers::Step step, FiberBucket bucket,
                                                           std::source_location where) {
  std::shared_ptr<Fiber> fiber = AllocateFiber(bucket);
  fiber->Start(std::move(step), where);
  return fiber;
}

void FiberCtrl::FiberPool::ReleaseFiber(std::shared_ptr<Fiber>& fiber) {
  if (!fiber) return;
  // The caller's pointer is null from here on, so a second release of it does nothing.
  std::shared_ptr<Fiber> released = std::exchange(fiber, nullptr);
  if (!released->IsTerminated()) released->Terminate();
  FiberCtrl::instance().forget(released);  // else it would be stepped twice a frame in its next use
  available_.push_back(std::move(released));
}

void FiberCtrl::FiberPool::Run(Fibers::Step step, bool stepOneTime, std::source_location where) {
  std::shared_ptr<Fiber> fiber = AllocateFiber(std::move(step), FiberBucket::Pool, where);
  running_.push_back(fiber);
  // A fiber that ends in its first step goes straight back to the free ones instead of waiting for
  // the next pass.
  if (!stepOneTime || fiber->Step()) return;
  // Removed by identity: the step may have run further fibers, so it need not be the last.
  std::erase(running_, fiber);
  available_.push_back(std::move(fiber));
}

void FiberCtrl::FiberPool::Run(std::shared_ptr<IFiberRunnable> runnable, bool stepOneTime,
                               std::source_location where) {
  Run(Fiber::FiberRunnableToEnumerator(std::move(runnable)), stepOneTime, where);
}

void FiberCtrl::FiberPool::Step() {
  stepAll(running_, [this](const std::shared_ptr<Fiber>& f) { available_.push_back(f); });
}

void FiberCtrl::FiberPool::TerminateAll() {
  while (!running_.empty()) {
    std::shared_ptr<Fiber> fiber = std::move(running_.back());
    // Off the list before its hooks run; fibers those hooks start in the pool land on the list and
    // are ended by this loop as well.
    running_.pop_back();
    fiber->Terminate();
  }
}

std::string FiberCtrl::FiberPool::ToString() const {
  std::string text = "FiberPool: \n";
  for (const auto& f : running_) text += f->ToString() + "\n";
  return text;
}

std::string FiberCtrl::FiberPool::ToShortString() const {
  std::string text;
  for (const auto& f : running_) text += f->ToShortString() + ", ";
  return text;
}

namespace {

void updateFibers() {
  FiberCtrl::ForceUpdate();
}
FRAME_PART(Frame, 100, updateFibers)

void endFibers() {
  // The controller's fibers go first, so that what their hooks start in the pool is ended by the
  // next call.
  FiberCtrl::TerminateAll();
  FiberCtrl::Pool().TerminateAll();
  FiberCtrl::TerminateAll();  // what those have started on their way out
}
LOAD_HOOK(BeforeReset, 0, endFibers)

}  // namespace
}  // namespace Fibers
