/*
 * Consumes paid-out purchases at the store, one at a time and only after a save. Purchases are
 * held until their session is completed, then moved to the queue, and the processor's fiber works
 * through it. A failure ends the run and leaves the purchase queued for a later one.
 */
#include "store/iap/ConsumableQueue.h"

#include <algorithm>

#include "engine/storage/Storage.h"
#include "store/iap/DeferredPurchases.h"
#include "store/iap/IAPLogger.h"

namespace QuellarModules::InAppPurchase {

void ConsumableQueue::Add(std::shared_ptr<IConsumable> consumable) {
  if (!purchases_.WasPaidOut(consumable->Id())) return;
  // A newer object replaces the queued one with the same id, except the front one while it is
  // being consumed: ConsumeNext is still working with that.
  auto same = std::ranges::find(consumables_, consumable->Id(), &IConsumable::Id);
  if (same == consumables_.end())
    consumables_.push_back(std::move(consumable));
  else if (!isProcessing_ || same != consumables_.begin())
    *same = std::move(consumable);
}

Step ConsumableQueue::ConsumeNext(EnumeratorResult<ConsumableQueueResult> result) {
  if (consumables_.empty()) {
    result.set(ConsumableQueueResult::QueueIsEmpty);
    co_return;
  }
  // Failed is the answer until success is proven, which also covers a second call while one is
  // running.
  result.set(ConsumableQueueResult::Failed);
  if (isProcessing_) co_return;
  isProcessing_ = true;
  // Resets the flag however the fiber ends, so a run that was cut short does not block the queue.
  co_yield Fiber::OnExit{[this] { isProcessing_ = false; }};
  // A copy of the pointer keeps the purchase alive while Add may change the vector during the
  // wait.
  const std::shared_ptr<IConsumable> next = consumables_.front();
  EnumeratorResult<IResult> outcome;
  co_yield next->Consume(outcome);
  if (outcome.value().Succeeded) {
    std::erase(consumables_, next);
    result.set(ConsumableQueueResult::Consumed);
  } else {
    // With A, B, C queued and A failing, the order becomes C, B, A, so the next run starts with
    // another purchase. A single entry stays where it is.
    std::swap(consumables_.front(), consumables_.back());
  }
}

void ConsumableQueueProcessor::ProcessQueue() {
  if (queue_.Count() > 0 && fiber_->IsTerminated()) fiber_->Start(Process());
}

Step ConsumableQueueProcessor::Process() {
  isProcessing_ = true;
  co_yield Fiber::OnExit{[this] { isProcessing_ = false; }};
  co_yield nullptr;  // the goods come in the frame in which the purchase is told
  EnumeratorResult<ConsumableQueueResult> result;
  // The save comes before each consumption; if it fails, the loop ends and nothing more is
  // consumed.
  while (engine::storage::saveTwiceToDisk()) {
    co_yield queue_.ConsumeNext(result);
    if (result == ConsumableQueueResult::Failed) co_return;
    co_yield nullptr;
    if (result == ConsumableQueueResult::QueueIsEmpty) co_return;
  }
}

void ConsumeOnPurchaseCompleted::HoldConsumableUntilPurchaseCompleted(
    std::shared_ptr<IConsumable> consumable) {
  IAPLogger::Log([] { return "[ConsumeOnPurchaseCompleted::HoldConsumableUntilPurchaseCompleted]"; });
  if (consumable) cachedConsumables_.push_back(std::move(consumable));
}

void ConsumeOnPurchaseCompleted::OnActivePurchaseCompleted(const PurchaseEventData&) {
  IAPLogger::Log([] { return "[ConsumeOnPurchaseCompleted::OnActivePurchaseCompleted]"; });
  if (cachedConsumables_.empty())
    return IAPLogger::Log([] {
      return "[ConsumeOnPurchaseCompleted::OnActivePurchaseCompleted] cachedConsumables.Count <= 0";
    });
  // The held list is emptied first. What was not paid out is turned away by Add and is then no
  // longer held here either.
  for (auto& consumable : std::exchange(cachedConsumables_, {})) queue_.Add(std::move(consumable));
  processor_.ProcessQueue();
}

}  // namespace QuellarModules::InAppPurchase
