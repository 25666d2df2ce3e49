#include "store/iap/ConsumableQueue.h"

#include <algorithm>

#include "engine/storage/Storage.h"
#include "store/iap/IAPLogger.h"

namespace QuellarModules::InAppPurchase {

void ConsumableQueue::Add(std::shared_ptr<IConsumable> consumable) {
  auto same = std::ranges::find(consumables, consumable->Id(), &IConsumable::Id);
  if (same == consumables.end())
    consumables.push_back(std::move(consumable));
  else if (!isProcessing || same != consumables.begin())
    *same = std::move(consumable);
}

Step ConsumableQueue::ConsumeNext(EnumeratorResult<ConsumableQueueResult> result) {
  if (consumables.empty()) {
    result.set(ConsumableQueueResult::QueueIsEmpty);
    co_return;
  }
  result.set(ConsumableQueueResult::Failed);
  if (isProcessing) co_return;
  isProcessing = true;
  co_yield Fiber::OnExit{[this] { isProcessing = false; }};
  const std::shared_ptr<IConsumable> next = consumables.front();
  EnumeratorResult<IResult> outcome;
  co_yield next->Consume(outcome);
  if (outcome.value().Succeeded) {
    std::erase(consumables, next);
    result.set(ConsumableQueueResult::Consumed);
  } else {
    std::swap(consumables.front(), consumables.back());
  }
}

ConsumableQueueProcessor::ConsumableQueueProcessor(ConsumableQueue& queue,
                                                   Foundation::IApplicationLifeCycleEvents& lifeCycle)
    : queue(queue), booted_(lifeCycle.BootCompleted.add([this] { bootCompleted = true; })) {}

void ConsumableQueueProcessor::ProcessQueue() {
  if (queue.Count() > 0 && fiber->IsTerminated()) fiber->Start(Process());
}

Step ConsumableQueueProcessor::Process() {
  isProcessing = true;
  co_yield Fiber::OnExit{[this] { isProcessing = false; }};
  // Purchases are paid out in the frame in which they are told, those of an earlier run at the end of the
  // boot.
  do co_yield nullptr;
  while (!bootCompleted);
  EnumeratorResult<ConsumableQueueResult> result;
  while (engine::storage::saveToDisk()) {
    co_yield queue.ConsumeNext(result);
    if (result == ConsumableQueueResult::Failed) co_return;
    co_yield nullptr;
    if (result == ConsumableQueueResult::QueueIsEmpty) co_return;
  }
}

void ConsumeOnPurchaseCompleted::HoldConsumableUntilPurchaseCompleted(
    std::shared_ptr<IConsumable> consumable) {
  IAPLogger::Log([] { return "[ConsumeOnPurchaseCompleted::HoldConsumableUntilPurchaseCompleted]"; });
  if (consumable) cachedConsumables.push_back(std::move(consumable));
}

void ConsumeOnPurchaseCompleted::OnActivePurchaseCompleted(const PurchaseEventData&) {
  IAPLogger::Log([] { return "[ConsumeOnPurchaseCompleted::OnActivePurchaseCompleted]"; });
  if (cachedConsumables.empty())
    return IAPLogger::Log([] {
      return "[ConsumeOnPurchaseCompleted::OnActivePurchaseCompleted] cachedConsumables.Count <= 0";
    });
  for (auto& consumable : std::exchange(cachedConsumables, {})) queue.Add(std::move(consumable));
  processor.ProcessQueue();
}

}  // namespace QuellarModules::InAppPurchase
