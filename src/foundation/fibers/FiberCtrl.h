#pragma once

#include <map>
#include <memory>
#include <vector>

#include "engine/core/Errors.h"
#include "foundation/fibers/Fiber.h"

namespace Fibers {

// The frame loop of fibers: steps every registered fiber once per frame, then those of its pool. A fiber that
// fails is ended, and the failure goes on as one exception that tells where the fiber was started.
class FiberCtrl {
 public:
  // Fire-and-forget work on recycled fibers.
  class FiberPool {
   public:
    std::shared_ptr<Fiber> AllocateFiber(FiberBucket bucket = FiberBucket::Pool);
    std::shared_ptr<Fiber> AllocateFiber(Fibers::Step step, FiberBucket bucket = FiberBucket::Update,
                                         std::source_location where = std::source_location::current());
    // Ends a fiber taken with AllocateFiber, takes it back and clears the variable.
    void ReleaseFiber(std::shared_ptr<Fiber>& fiber);
    void Run(Fibers::Step step, bool stepOneTime = false,
             std::source_location where = std::source_location::current());
    void Run(std::shared_ptr<IFiberRunnable> runnable, bool stepOneTime = false,
             std::source_location where = std::source_location::current());
    void Step();
    void TerminateAll();
    std::string ToString() const;
    std::string ToShortString() const;

   private:
    friend class FiberCtrl;
    std::vector<std::shared_ptr<Fiber>> running_, available_;
  };

  class FiberUnhandledException : public engine::Error {
   public:
    FiberUnhandledException(const std::string& startStack, std::exception_ptr inner,
                            const std::string& information = {});
    const char* kindName() const override { return "FiberUnhandledException"; }
  };

  static FiberCtrl& instance();
  static FiberPool& Pool() { return instance().pool_; }
  static void AddFiber(std::shared_ptr<Fiber> fiber, FiberBucket bucket);
  static void ForceUpdate() { instance().Update(); }
  static void TerminateAll();

  void Update();  // once per frame
  void StepBucket(FiberBucket bucket);
  std::string ToString() const;
  std::string ToShortString() const;
  void WriteLog() const;

 private:
  void forget(const std::shared_ptr<Fiber>& fiber);

  FiberPool pool_;
  std::map<FiberBucket, std::vector<std::shared_ptr<Fiber>>> fibers_;
};

}  // namespace Fibers

using Fibers::FiberCtrl;
