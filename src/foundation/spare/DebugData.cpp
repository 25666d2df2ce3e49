/*
 * Listens to a container's resolve events and builds a tree of timed requests along with metrics
 * for each producer. A request that starts becomes a child of the current top and then the top
 * itself; when it ends, its time is taken and its parent is the top again. The two handlers
 * therefore have to be called in pairs, nested like brackets.
 */
#include "foundation/spare/DebugData.h"

namespace QuellarModules::DI {
namespace {

double millisecondsSince(std::chrono::steady_clock::time_point start) {
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

}  // namespace

DebugDataBuilder::DebugDataBuilder(DIContainer& container)
    : tokens_{container.PreResolveStep.add([this](const ResolveStep& s) { PreResolve(s); }),
              container.PostResolveStep.add([this](const ResolveStep& s) { PostResolve(s); }),
              container.ResolveBatchStarted.add([this] {
                // Nesting starts afresh at the root, even where an earlier request never reached
                // PostResolve.
                topInStack_ = &root_;
                resolveTimers_[&root_] = Clock::now();
              }),
              container.ResolveBatchEnded.add(
                  [this] { root_.resolveTime = millisecondsSince(resolveTimers_[&root_]); })} {}

void DebugDataBuilder::PreResolve(const ResolveStep& step) {
  auto node = std::make_unique<ResolveStepDebugData>();
  node->injection = step.injection;
  node->parent = topInStack_;
  // The node lives on the heap, so this pointer stays good when the vector of children grows.
  topInStack_ = topInStack_->children.emplace_back(std::move(node)).get();
  resolveTimers_[topInStack_] = Clock::now();
}

void DebugDataBuilder::PostResolve(const ResolveStep& step) {
  ResolveStepDebugData& node = *topInStack_;
  node.resolveTime = millisecondsSince(resolveTimers_[&node]);
  resolveTimers_.erase(&node);
  topInStack_ = node.parent;
  ProducerDebugData* data = DataOf(step.result->Producer);
  if (!data) return;
  node.producerDebugData = data;
  (node.parent == &root_ ? data->resolvedExplicitly : data->resolvedImplicitly) = true;
  // A request that constructed nothing leaves the time measured earlier in place.
  if (step.constructed) data->constructionTime = step.constructionTimeInMs;
  if (ProducerDebugData* consumer = DataOf(step.injection.consumer)) {
    consumer->dependencies.insert(data);
    data->consumers.insert(consumer);
  }
}

ProducerDebugData* DebugDataBuilder::DataOf(const Producer* producer) {
  if (!producer) return nullptr;
  // Creates the entry at first use. A std::map never moves its entries, so the pointers kept in
  // nodes and sets stay good.
  ProducerDebugData& data = metrics_[producer];
  data.producer = producer;
  return &data;
}

void DebugDataBuilder::TraverseDependencies(
    const std::function<void(const ResolveStepDebugData&)>& enter,
    const std::function<void(const ResolveStepDebugData&)>& leave) const {
  std::function<void(const ResolveStepDebugData&)> walk = [&](const ResolveStepDebugData& node) {
    enter(node);
    for (const auto& child : node.children) walk(*child);
    leave(node);
  };
  for (const auto& child : root_.children) walk(*child);
}

}  // namespace QuellarModules::DI
