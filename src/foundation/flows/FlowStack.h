#pragma once

#include <memory>
#include <vector>

#include "engine/core/Event.h"
#include "foundation/fibers/Fiber.h"

namespace QuellarModules::PuzzleGames::GameCore {

// A piece of the game that spans frames and may lie on the stack of what the player is in: a view and its
// outcome, a visit to the shop, a task.
class IFlow : public virtual IFiberRunnable {};

// Is told at once when it becomes the top of the stack and when it stops being it.
class INotifiedFlow : public virtual IFlow {
 public:
  virtual void Enter(std::shared_ptr<IFlow> previousFlow) = 0;
  virtual void Leave(std::shared_ptr<IFlow> nextFlow) = 0;
};

// Takes its time to come and to go.
class IFlowWithTransitions : public virtual IFlow {
 public:
  virtual Step Enter(std::shared_ptr<IFlow> oldFlow) = 0;
  virtual Step Leave(std::shared_ptr<IFlow> newFlow) = 0;
  virtual void LeaveInstantly() = 0;
};

// The flows the player is inside, one on top of another.
class IFlowStack {
 public:
  using Flow = std::shared_ptr<IFlow>;
  virtual ~IFlowStack() = default;

  engine::Event<Flow, Flow> Changed;  // (new top, old top), before the new one enters
  virtual Flow Top() const = 0;
  virtual void Push(Flow flow) = 0;
  virtual Step PushAndWait(Flow flow) = 0;  // goes on when the flow has ended and left the stack
  virtual const std::vector<Flow>& TraverseStack() const = 0;  // the lowest first
  virtual void TerminateAll() = 0;

  template <class T>
  std::shared_ptr<T> Find() const {
    for (const Flow& flow : TraverseStack())
      if (auto found = std::dynamic_pointer_cast<T>(flow)) return found;
    return nullptr;
  }
  template <class T>
  bool IsFlowInStack() const {
    return Find<T>() != nullptr;
  }
};

class FlowStack final : public IFlowStack {
 public:
  Flow Top() const override { return top_; }
  void Push(Flow flow) override;
  Step PushAndWait(Flow flow) override;
  const std::vector<Flow>& TraverseStack() const override { return stack_; }
  void TerminateAll() override;
  bool FibersAreDone() const { return fiberRunner_.IsDone(); }

 private:
  Step PushRunAndPop(Flow flow);
  Step PushRunPopAndCallback(Flow flow, std::shared_ptr<bool> finished);
  Step ChangeTop(Flow value);
  void remove(const Flow& flow);

  std::vector<Flow> stack_;
  Flow top_;
  FiberRunner fiberRunner_{FiberBucket::Update};
};

}  // namespace QuellarModules::PuzzleGames::GameCore
