/*
 * Keeps the stacks of presentation controllers and of full-screen owners, and runs flows on
 * fibers. A pushed controller gets its properties injected before OnPushed, and if it is also a
 * full-screen owner, the second stack changes the screen to it with a transition. Input is off
 * during such a change. Flows are injected in the same way before they run.
 */
#include "ui/screens/PresentationControllerStack.h"

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"
#include "foundation/composition/Producer.h"
#include "ui/screens/PropertyInjector.h"

namespace Dunmere::Controllers {

SERVICE(PresentationControllerStack, IDIInstanceLocator, IFullScreenStack)
SERVICE(FullScreenStack, IFullScreenTransition, QuellarModules::CanvasViews::IInputController)

namespace {

void log(const char* what, const IPresentationController& controller) {
  // The interface is polymorphic, so typeid gives the class of the actual object.
  engine::logInfo(what + std::string(engine::shortTypeName(typeid(controller))));
}

}  // namespace

Step PresentationControllerStack::Push(std::shared_ptr<IPresentationController> controller) {
  controllers_.push_back(controller);
  PropertyInjector::InjectPropertiesForObject(*controller, [this](const std::type_info& type) -> void* {
    // The cast matters: the pointer travels as void*, so it must already point to the very base
    // that the receiver will read.
    if (type == typeid(IPresentationControllerStack)) return static_cast<IPresentationControllerStack*>(this);
    return type == typeid(*this) ? this : diInstanceLocator_.Get(type);
  });
  controller->OnPushed();
  log("Pushed ", *controller);
  if (auto owner = std::dynamic_pointer_cast<IFullScreenOwner>(controller))
    co_yield fullScreenStack_.PushWithTransition(owner);
}

Step PresentationControllerStack::Pop(std::shared_ptr<IPresentationController> controller) {
  co_yield controller->OnPopped();
  if (auto at = std::find(controllers_.begin(), controllers_.end(), controller); at != controllers_.end())
    controllers_.erase(at);
  if (auto owner = std::dynamic_pointer_cast<IFullScreenOwner>(controller))
    co_yield fullScreenStack_.PopWithTransition(owner);
  log("Popped ", *controller);
}

// However the change ends, also after the game itself.
class FullScreenStack::InputOff final {
 public:
  explicit InputOff(const std::shared_ptr<Input>& input) : input_(input) {
    if (++input->changes == 1) input->controller.SetInputEnabled(false);
  }
  ~InputOff() {
    // Changes can overlap: counts of 1, 2, 1, 0 switch input off at the first and on at the last.
    // The weak pointer lets a change end quietly after the shared input state is gone.
    if (auto input = input_.lock(); input && --input->changes == 0) input->controller.SetInputEnabled(true);
  }
  InputOff(const InputOff&) = delete;

 private:
  std::weak_ptr<Input> input_;
};

Step FullScreenStack::Change(std::shared_ptr<IFullScreenOwner> from, std::shared_ptr<IFullScreenOwner> to) {
  const InputOff inputOff(input_);
  // Without a former owner there is nothing to cover, so TransitionOut is skipped and TransitionIn
  // alone runs.
  if (from) {
    co_yield transition_.TransitionOut();
    co_yield from->ScreenLost();
  }
  if (to) co_yield to->ScreenAcquired();
  co_yield transition_.TransitionIn();
}

Step FullScreenStack::PushWithTransition(std::shared_ptr<IFullScreenOwner> owner) {
  co_yield Change(Top(), owner);
  // Added after the change, so Top() names the old owner until then.
  entries_.push_back(owner);
}

Step FullScreenStack::PopWithTransition(std::shared_ptr<IFullScreenOwner> owner) {
  if (owner != Top()) throw engine::Error("popping wrong fullscreen owner");
  // Removed first, so Top() already gives the owner beneath: with A and B stacked, popping B runs
  // Change(B, A).
  entries_.pop_back();
  co_yield Change(owner, Top());
}

namespace FlowRunner {

SERVICE(FlowRunner, IDIInstanceLocator)

namespace {

// Keeps the flow until its callback has returned.
Step RunAndTell(std::shared_ptr<IFiberRunnable> flow, std::function<void()> onCompleted) {
  co_yield flow->Run();
  onCompleted();
}

}  // namespace

void FlowRunner::Inject(IFiberRunnable& flow) {
  PropertyInjector::InjectPropertiesForObject(
      flow, [this](const std::type_info& type) { return instanceLocator_.Get(type); });
}

void FlowRunner::RunFlow(std::shared_ptr<IFiberRunnable> flow, std::function<void()> onCompleted) {
  // Must come before the fiber starts, because the first step runs at once and may use the
  // injected properties.
  Inject(*flow);
  fiberRunner_.Run(RunAndTell(flow, std::move(onCompleted)), true);
}

Step FlowRunner::RunAndWait(std::shared_ptr<IFiberRunnable> flow) {
  Inject(*flow);
  co_yield flow->Run();
}

}  // namespace FlowRunner
}  // namespace Dunmere::Controllers
