/*
 * Two stacks share ownership of their entries and treat the last element of a vector as the top,
 * and a runner starts flows on fibers. Pushes, pops and runs that are waited for come back as a
 * Step, so they can spread over several frames. The controller stack holds a reference to the
 * full-screen stack, which in turn is given the transition and the input controller to use around
 * a change. None of the classes owns the services handed to its constructor.
 */
#pragma once

#include <vector>

#include "foundation/composition/InstanceLocator.h"
#include "foundation/fibers/Fiber.h"
#include "ui/screens/Flows.h"
#include "ui/views/CanvasViews.h"

namespace Dunmere::Controllers {

// The game's top-level screens, one on top of another.
class PresentationControllerStack final : public IPresentationControllerStack {
 public:
  // Both pointers are dereferenced at once and kept as references, so neither may be null and both
  // must outlive the stack.
  PresentationControllerStack(IDIInstanceLocator* instances, IFullScreenStack* fullScreenStack)
      : diInstanceLocator_(*instances), fullScreenStack_(*fullScreenStack) {}
  Step Push(std::shared_ptr<IPresentationController> controller) override;
  Step Pop(std::shared_ptr<IPresentationController> controller) override;
  // Null for an empty stack, so a caller has to check before using the result; otherwise the
  // caller shares ownership, and the controller survives a pop while it is held.
  std::shared_ptr<IPresentationController> Top() const override {
    return controllers_.empty() ? nullptr : controllers_.back();
  }

 private:
  IDIInstanceLocator& diInstanceLocator_;
  IFullScreenStack& fullScreenStack_;
  std::vector<std::shared_ptr<IPresentationController>> controllers_;
};

// Who has the whole screen. Each change is covered by a transition, and no view takes input meanwhile.
class FullScreenStack final : public IFullScreenStack {
 public:
  FullScreenStack(IFullScreenTransition* transition, QuellarModules::CanvasViews::IInputController* input)
      : transition_(*transition), input_(std::make_shared<Input>(*input)) {}
  std::shared_ptr<IFullScreenOwner> Top() const override {
    return entries_.empty() ? nullptr : entries_.back();
  }
  Step PushWithTransition(std::shared_ptr<IFullScreenOwner> owner) override;
  Step PopWithTransition(std::shared_ptr<IFullScreenOwner> owner) override;

 private:
  Step Change(std::shared_ptr<IFullScreenOwner> from, std::shared_ptr<IFullScreenOwner> to);
  // Held through a shared_ptr, so whoever copies that pointer can still reach the count after the
  // stack is destroyed. The controller is just referenced and has to outlive all holders.
  struct Input {
    explicit Input(QuellarModules::CanvasViews::IInputController& controller) : controller(controller) {}
    QuellarModules::CanvasViews::IInputController& controller;
    int changes = 0;
  };
  class InputOff;
  IFullScreenTransition& transition_;
  std::shared_ptr<Input> input_;
  std::vector<std::shared_ptr<IFullScreenOwner>> entries_;
};

namespace FlowRunner {

class FlowRunner final : public IFlowRunner {
 public:
  explicit FlowRunner(IDIInstanceLocator* instances) : instanceLocator_(*instances) {}
  Step RunAndWait(std::shared_ptr<IFiberRunnable> flow) override;

 private:
  // Private here, so code that holds a FlowRunner by its own type has to use RunAndWait.
  void RunFlow(std::shared_ptr<IFiberRunnable> flow, std::function<void()> onCompleted) override;
  void Inject(IFiberRunnable& flow);
  IDIInstanceLocator& instanceLocator_;
  FiberRunner fiberRunner_{FiberBucket::Update};
};

}  // namespace FlowRunner
}  // namespace Dunmere::Controllers
