/*
 * Grants items without limit for a stretch of time, kept as a timer whose key is the item's name
 * plus a suffix. Add extends the time still left, reports it to analytics and announces it; an
 * expiring timer is removed and announced in turn. UnlimitedItems passes both announcements on to
 * listeners of the older interface.
 */
#include "meta/economy/inventory/UnlimitedItems.h"

#include <fmt/format.h>

#include "engine/core/Errors.h"
#include "meta/economy/inventory/InventoryState.h"

namespace QuellarModules::Inventory {

UnlimitedItemsService::UnlimitedItemsService(IInventoryService& inventoryService, ITimeTracker& timeTracker,
                                             IAnalyticsReporter& analyticsReporter)
    : inventoryService_(inventoryService), timeTracker_(timeTracker), analyticsReporter_(analyticsReporter) {
  expired_ = timeTracker.TimerExpired.add([this](const std::shared_ptr<ITimer>& timer) {
    std::string item = timer->GetIdentifier();
    // Other timers expire through the same event; the suffix marks the ones that belong here.
    if (!item.ends_with(SUFFIX)) return;
    // Removed before the event, so a listener that asks finds no time left, and one that adds time
    // starts from zero.
    this->timeTracker_.RemoveTimer(timer);
    // "lives_TimeStamp" loses its last 10 characters and becomes "lives".
    item.resize(item.size() - std::string_view(SUFFIX).size());
    UnlimitedItemExpired(item);
  });
}

void UnlimitedItemsService::Add(const std::string& item, TimeSpan time, const std::string& analyticsTag,
                                const std::string& purchaseSessionId,
                                const std::string& purchaseTransactionId) {
  // Zero passes; a negative span would shorten time already granted.
  if (time < TimeSpan())
    throw engine::ArgumentError(fmt::format("Should not Add Negative time : {}", time.totalSeconds()));
  if (!inventoryService_.DoesItemExist(item))
    throw engine::ArgumentError("The item " + item + " doesn't exist in the inventory definitions database");
  const std::string key = item + SUFFIX;
  const std::int32_t added = WithinInt32(time.wholeSeconds());
  // Read before AddTimer, because analytics needs the time left without the new share.
  const std::int32_t previous =
      timeTracker_.HasTimer(key) ? timeTracker_.GetTimer(key)->GetTimeLeftInSeconds() : 0;
  // Time adds up: 600 s left plus 1800 s give a timer of 2400 s. The sum is made in 64 bits so it
  // can't overflow before it is narrowed.
  timeTracker_.AddTimer(key, WithinInt32(std::int64_t{previous} + added));
  analyticsReporter_.HandleUnlimitedItemAdded(
      {item, added, analyticsTag, purchaseSessionId, purchaseTransactionId}, previous);
  // Comes last, so listeners already see the extended time.
  UnlimitedItemAdded(item);
}

TimeSpan UnlimitedItemsService::GetTimeLeft(const std::string& item) const {
  std::shared_ptr<ITimer> timer = timeTracker_.GetTimer(item + SUFFIX);
  return timer ? TimeSpan::fromSeconds(timer->GetTimeLeftInSeconds()) : TimeSpan();
}

}  // namespace QuellarModules::Inventory

// Activation is also announced when running time is merely extended. Both callbacks hold this, so
// the object must live as long as the service may call them.
UnlimitedItems::UnlimitedItems(IUnlimitedItemsService& service) : unlimitedItemsService_(service) {
  service.UnlimitedItemAdded.add(
      [this](const std::string& item) { UnlimitedItemActivated(InventoryItem(item)); });
  service.UnlimitedItemExpired.add([this](const std::string& item) { TimeExpired(InventoryItem(item)); });
}
