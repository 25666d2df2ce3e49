#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "foundation/composition/Container.h"

namespace QuellarModules::DI {

// What one builder or service cost, and how it hangs together with the others.
struct ProducerDebugData {
  const DI::Producer* producer = nullptr;
  bool resolvedImplicitly = false, resolvedExplicitly = false;  // for another one, or by itself
  double constructionTime = 0;                                  // milliseconds
  std::set<const ProducerDebugData*> dependencies, consumers;
};

// One request and those it led to.
struct ResolveStepDebugData {
  Injection injection;
  double resolveTime = 0;  // milliseconds, with everything below
  const DI::ProducerDebugData* producerDebugData = nullptr;
  ResolveStepDebugData* parent = nullptr;
  std::vector<std::unique_ptr<ResolveStepDebugData>> children;
};

// Records how a container composes the game, as long as both live.
class DebugDataBuilder {
 public:
  explicit DebugDataBuilder(DIContainer& container);

  const ResolveStepDebugData& Root() const { return root_; }  // no request itself
  const std::map<const Producer*, ProducerDebugData>& GetProducerMetrics() const { return metrics_; }
  // Every request in order, those it led to between its `enter` and its `leave`.
  void TraverseDependencies(const std::function<void(const ResolveStepDebugData&)>& enter,
                            const std::function<void(const ResolveStepDebugData&)>& leave) const;

 private:
  using Clock = std::chrono::steady_clock;
  void PreResolve(const ResolveStep& step);
  void PostResolve(const ResolveStep& step);
  ProducerDebugData* DataOf(const Producer* producer);

  ResolveStepDebugData root_;
  ResolveStepDebugData* topInStack_ = &root_;
  std::map<const ResolveStepDebugData*, Clock::time_point> resolveTimers_;
  std::map<const Producer*, ProducerDebugData> metrics_;
  engine::ScopedToken tokens_[4];
};

}  // namespace QuellarModules::DI
