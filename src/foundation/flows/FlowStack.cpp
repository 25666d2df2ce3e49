/*
 * Runs each pushed flow on a fiber of fiberRunner_ and keeps stack_ and top_ in line with its
 * life. A flow is stacked, made top, run to its end and removed; if it was still top, the last one
 * left takes its place. top_ is held apart from stack_.back() because a change of top can take
 * several frames, in which the two differ.
 */
#include "foundation/flows/FlowStack.h"

#include <algorithm>

#include "foundation/composition/Producer.h"

namespace QuellarModules::PuzzleGames::GameCore {

void FlowStack::Push(Flow flow) {
  fiberRunner_.Run(PushRunAndPop(std::move(flow)));
}

Step FlowStack::PushAndWait(Flow flow) {
  // Shared, as the flow runs on a fiber of its own and either side may be ended before the other.
  auto finished = std::make_shared<bool>(false);
  fiberRunner_.Run(PushRunPopAndCallback(std::move(flow), finished));
  while (!*finished) co_yield nullptr;
}

Step FlowStack::PushRunPopAndCallback(Flow flow, std::shared_ptr<bool> finished) {
  co_yield PushRunAndPop(flow);
  *finished = true;
}

Step FlowStack::PushRunAndPop(Flow flow) {
  stack_.push_back(flow);
  co_yield ChangeTop(flow);
  co_yield flow;
  // A flow may end beneath another: with A under B, the end of A only erases it and B stays top.
  bool wasTop = top_ == flow;
  remove(flow);
  if (wasTop) co_yield ChangeTop(stack_.empty() ? nullptr : stack_.back());
}

// The old top leaves, the change is told, the new top enters.
Step FlowStack::ChangeTop(Flow value) {
  if (auto notified = std::dynamic_pointer_cast<INotifiedFlow>(top_))
    notified->Leave(value);
  else if (auto slow = std::dynamic_pointer_cast<IFlowWithTransitions>(top_))
    co_yield slow->Leave(value);
  // Up to here Top() still gives the old flow, even while its slow Leave runs.
  Flow old = std::exchange(top_, value);
  Changed(value, old);
  if (auto notified = std::dynamic_pointer_cast<INotifiedFlow>(value))
    notified->Enter(old);
  else if (auto slow = std::dynamic_pointer_cast<IFlowWithTransitions>(value))
    co_yield slow->Enter(old);
}

void FlowStack::TerminateAll() {
  // Nothing here can wait for a step, hence LeaveInstantly.
  if (auto notified = std::dynamic_pointer_cast<INotifiedFlow>(top_))
    notified->Leave(nullptr);
  else if (auto slow = std::dynamic_pointer_cast<IFlowWithTransitions>(top_))
    slow->LeaveInstantly();
  stack_.clear();
  top_ = nullptr;
  fiberRunner_.Terminate();
}

void FlowStack::remove(const Flow& flow) {
  auto at = std::find(stack_.begin(), stack_.end(), flow);
  if (at != stack_.end()) stack_.erase(at);
}

}  // namespace QuellarModules::PuzzleGames::GameCore

namespace QuellarModules::Flows {

using PuzzleGames::GameCore::IFlowStack;

struct FlowStackSystem {
  std::unique_ptr<IFlowStack> FlowStack;
};
struct FlowStackSystemBuilder {
  static FlowStackSystem Build() { return {std::make_unique<PuzzleGames::GameCore::FlowStack>()}; }
};
BUILDER(FlowStackSystemBuilder)

}  // namespace QuellarModules::Flows
