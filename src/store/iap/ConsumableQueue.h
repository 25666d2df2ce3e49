#pragma once

#include "foundation/fibers/Fiber.h"
#include "store/iap/PurchaseResults.h"

// The store sells a product again only once the last purchase of it was consumed. What was consumed is
// forgotten there: so it happens only after the game has the goods on disk.
namespace QuellarModules::InAppPurchase {

class ActivePurchases;

class IConsumable {
 public:
  virtual ~IConsumable() = default;
  virtual std::string Id() const = 0;  // of the purchase
  virtual Step Consume(EnumeratorResult<IResult> result) = 0;
};

enum class ConsumableQueueResult : std::int32_t { None = 0, Consumed = 1, Failed = 2, QueueIsEmpty = 3 };

class ConsumableQueue final {
 public:
  explicit ConsumableQueue(const ActivePurchases& purchases) : purchases_(purchases) {}
  std::size_t Count() const { return consumables_.size(); }
  // Only what was paid out. It takes the place of an older one of the same purchase.
  void Add(std::shared_ptr<IConsumable> consumable);
  // One that fails changes places with the last.
  Step ConsumeNext(EnumeratorResult<ConsumableQueueResult> result);

 private:
  const ActivePurchases& purchases_;
  std::vector<std::shared_ptr<IConsumable>> consumables_;
  bool isProcessing_ = false;
};

// Works the queue off until it is empty or one fails; the next run tries that one again.
class ConsumableQueueProcessor final {
 public:
  explicit ConsumableQueueProcessor(ConsumableQueue& queue) : queue_(queue) {}
  ~ConsumableQueueProcessor() { Fiber::TerminateIfAble(fiber_); }
  bool IsProcessing() const { return isProcessing_; }
  void ProcessQueue();

 private:
  Step Process();

  ConsumableQueue& queue_;
  std::shared_ptr<Fiber> fiber_ = Fiber::Create(FiberBucket::Update);
  bool isProcessing_ = false;
};

// Keeps what a session has bought until the session is over.
class ConsumeOnPurchaseCompleted final {
 public:
  ConsumeOnPurchaseCompleted(ConsumableQueue& queue, ConsumableQueueProcessor& processor)
      : queue_(queue), processor_(processor) {}
  void HoldConsumableUntilPurchaseCompleted(std::shared_ptr<IConsumable> consumable);
  void OnActivePurchaseCompleted(const PurchaseEventData& purchase);

 private:
  ConsumableQueue& queue_;
  ConsumableQueueProcessor& processor_;
  std::vector<std::shared_ptr<IConsumable>> cachedConsumables_;
};

}  // namespace QuellarModules::InAppPurchase
