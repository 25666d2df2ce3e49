#pragma once

#include <functional>
#include <memory>
#include <type_traits>

#include "foundation/boot/GameStart.h"

namespace Dunmere::Controllers {

// Whoever has the whole screen: a top-level screen, or a level.
class IFullScreenOwner {
 public:
  virtual ~IFullScreenOwner() = default;
  virtual Step ScreenLost() = 0;
  virtual Step ScreenAcquired() = 0;
};

// Covers the screen while its owner changes.
class IFullScreenTransition {
 public:
  virtual ~IFullScreenTransition() = default;
  virtual Step TransitionOut() = 0;
  virtual Step TransitionIn() = 0;
};

class IFullScreenStack {
 public:
  virtual ~IFullScreenStack() = default;
  virtual std::shared_ptr<IFullScreenOwner> Top() const = 0;  // may be none
  virtual Step PushWithTransition(std::shared_ptr<IFullScreenOwner> owner) = 0;
  virtual Step PopWithTransition(std::shared_ptr<IFullScreenOwner> owner) = 0;  // throws unless it is on top
};

namespace FlowRunner {

// Runs flows of the game; several may run at once.
class IFlowRunner {
 public:
  virtual ~IFlowRunner() = default;
  // On a fiber of its own, whose first step runs at once. `onCompleted` is not called after a failure.
  template <class T>
  void Run(std::shared_ptr<T> flow,
           std::type_identity_t<std::function<void(const std::shared_ptr<T>&)>> onCompleted = {}) {
    RunFlow(flow, [flow, done = std::move(onCompleted)] {
      if (done) done(flow);
    });
  }
  // Inside the caller's fiber.
  virtual Step RunAndWait(std::shared_ptr<IFiberRunnable> flow) = 0;

 protected:
  virtual void RunFlow(std::shared_ptr<IFiberRunnable> flow, std::function<void()> onCompleted) = 0;
};

}  // namespace FlowRunner
}  // namespace Dunmere::Controllers

using Dunmere::Controllers::IFullScreenOwner;
using Dunmere::Controllers::IFullScreenStack;
using Dunmere::Controllers::IFullScreenTransition;
using Dunmere::Controllers::FlowRunner::IFlowRunner;
