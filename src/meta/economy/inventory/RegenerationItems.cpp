/*
 * Gives items back over time. Evaluate compares an item's count with its maximum and starts or
 * removes that item's timer in the shared tracker. When the timer expires, the calculator turns
 * the time passed into a number of items and a remainder; the items are added and the remainder
 * becomes the length of the next timer. The service checks and registers items, and the controller
 * leads inventory changes, boot and settings syncs to Evaluate.
 */
#include "meta/economy/inventory/RegenerationItems.h"

#include <algorithm>

#include "meta/economy/inventory/InventoryState.h"

namespace QuellarModules::Inventory {

// Counted from the timer's end, not its start: the timer may be shorter than an interval, after a
// remainder or an override, yet its end still earns one item.
std::int64_t RegenerationItemCalculator::GetTimePassedAfterFirstRegeneration(const ITimer& timer) {
  return std::int64_t{timer.GetTimePassedInSeconds()} - timer.GetDuration();
}

std::int32_t RegenerationItemCalculator::GetRegeneratedItems(const ITimer& timer, std::int32_t amount,
                                                             const std::string&, std::int32_t maxItems,
                                                             TimeSpan generationTime) const {
  // One short of the maximum, a single item fills it, however long ago the timer ran out. Past
  // this line maxItems - amount is at least 2, so the clamp below has its bounds in order.
  if (std::int64_t{amount} + 1 >= maxItems) return 1;
  // The expiry earns one item and each whole interval since earns another: with an interval of
  // 1800 s, 2200 s past the end give 2200 / 1800 + 1 = 2. The division needs an interval of at
  // least one second, which Register enforces.
  const std::int64_t due = GetTimePassedAfterFirstRegeneration(timer) / generationTime.wholeSeconds() + 1;
  return WithinInt32(std::clamp<std::int64_t>(due, 0, std::int64_t{maxItems} - amount));
}

std::int32_t RegenerationItemCalculator::GetRemainingTimeForNextItem(const ITimer& timer,
                                                                     std::int32_t regenerationTime) const {
  // The same 2200 s leave 2200 % 1800 = 400 s already served, so 1400 s remain. An exact multiple
  // gives a whole interval, not zero.
  return WithinInt32(regenerationTime - GetTimePassedAfterFirstRegeneration(timer) % regenerationTime);
}

RegenerationItem::RegenerationItem(std::string item, std::int32_t maxItems, TimeSpan itemGenerationTime,
                                   ITimeTracker& timeTracker, IInventoryService& inventoryService,
                                   const IRegenerationItemCalculator& calculator)
    : itemToGenerate(std::move(item)),
      timerKey(PREFIX + itemToGenerate),
      maxItems(maxItems),
      itemGenerationTime(itemGenerationTime),
      remainingTimeForNextItem_(WithinInt32(itemGenerationTime.wholeSeconds())),
      timeTracker_(timeTracker),
      inventoryService_(inventoryService),
      calculator_(calculator) {
  expired_ =
      timeTracker.TimerExpired.add([this](const std::shared_ptr<ITimer>& timer) { OnTimerExpired(timer); });
}

// Can be called at any count change: a timer that already runs below the maximum is left alone, so
// its progress isn't lost.
void RegenerationItem::Evaluate() {
  const bool full = inventoryService_.GetAmount(itemToGenerate) >= maxItems;
  if (!timeTracker_.HasTimer(timerKey)) {
    if (!full) timeTracker_.AddTimer(timerKey, remainingTimeForNextItem_);
  } else if (full) {
    timeTracker_.RemoveTimer(timeTracker_.GetTimer(timerKey));
  }
}

// Counts until an item has come back: also for the next timer when this one is stopped before.
void RegenerationItem::OverrideDuration(std::int32_t seconds) {
  // Without a running timer the call has no effect, and the stored length stays as it was.
  if (!timeTracker_.HasTimer(timerKey)) return;
  remainingTimeForNextItem_ = seconds;
  timeTracker_.AddTimer(timerKey, seconds);
}

void RegenerationItem::OnTimerExpired(const std::shared_ptr<ITimer>& timer) {
  // The tracker announces the expiry of other timers here too.
  if (timer->GetIdentifier() != timerKey) return;
  const std::int32_t interval = WithinInt32(itemGenerationTime.wholeSeconds());
  const std::int32_t count = calculator_.GetRegeneratedItems(
      *timer, inventoryService_.GetAmount(itemToGenerate), itemToGenerate, maxItems, itemGenerationTime);
  // Both figures are read from the expired timer before the inventory changes and the timer is
  // removed.
  remainingTimeForNextItem_ = calculator_.GetRemainingTimeForNextItem(*timer, interval);
  inventoryService_.Add(itemToGenerate, count, std::nullopt);
  // Has to come before Evaluate, which starts no timer while the key is still taken.
  timeTracker_.RemoveTimer(timer);
  Evaluate();
  // The remainder holds for one timer only; later ones run a whole interval again. If the item is
  // now full, no timer was started and the remainder is dropped.
  remainingTimeForNextItem_ = interval;
  RegenerationCompleted(itemToGenerate);
}

void RegenerationItemService::Register(const std::string& item, std::int32_t maxItems,
                                       TimeSpan generationTime) {
  // All checks come before anything is built or stored, so a refused registration leaves no trace.
  if (!inventoryService_.DoesItemExist(item))
    throw engine::ArgumentError("The item " + item + " doesn't exist in the inventory definitions database");
  if (generationTime.wholeSeconds() < 1)
    throw engine::ArgumentError("The generation time should always be positive!");
  if (maxItems < 1) throw engine::ArgumentError("The max items should always be positive!");
  // The registry would replace an entry silently, so duplicates have to be stopped here.
  if (regenerationItemRegistry_.IsItemRegistered(item))
    throw RegenerationDuplicatedException("Item already registered!");
  // No timer starts here; that waits for the next evaluation.
  auto registered = std::make_shared<RegenerationItem>(item, maxItems, generationTime, timeTracker_,
                                                       inventoryService_, regenerationItemCalculator_);
  registered->RegenerationCompleted.add([this](const std::string& which) { RegenerationCompleted(which); });
  regenerationItemRegistry_.RegisterItem(item, registered);
}

// Throws for an unregistered item. Callers that should tolerate one check IsItemRegistered first.
RegenerationItem& RegenerationItemService::Registered(const std::string& item) const {
  const auto& items = regenerationItemRegistry_.RegenerationItems();
  auto found = items.find(item);
  if (found == items.end()) throw engine::Error("no generation for the item " + item + " found !");
  return *found->second;
}

// Zero stands both for an item that isn't registered and for one without a timer, such as a full
// one.
TimeSpan RegenerationItemService::GetTimeLeft(const std::string& item) const {
  if (!regenerationItemRegistry_.IsItemRegistered(item)) return {};
  std::shared_ptr<ITimer> timer = timeTracker_.GetTimer(Registered(item).timerKey);
  return timer ? TimeSpan::fromSeconds(timer->GetTimeLeftInSeconds()) : TimeSpan();
}

void RegenerationItemService::SetMaxItems(const std::string& item, std::int32_t amount) {
  Registered(item).maxItems = amount;
  // Applies the new limit at once: with 5 items, raising the maximum from 5 to 8 starts a timer,
  // and lowering it back stops that timer.
  Evaluate(item);
}

void RegenerationItemService::OverrideDuration(const std::string& item, std::int32_t newDuration) {
  Registered(item).OverrideDuration(newDuration);
}

void RegenerationItemService::EvaluateAll() {
  for (const auto& [item, registered] : regenerationItemRegistry_.RegenerationItems()) registered->Evaluate();
}

void RegenerationItemService::Evaluate(const std::string& item) {
  // Inventory changes also name items that don't regenerate, and Registered would throw for those.
  if (regenerationItemRegistry_.IsItemRegistered(item)) Registered(item).Evaluate();
}

RegenerationItemUpdateController::RegenerationItemUpdateController(
    IInventoryService& inventoryService, IUserSettings& userSettings,
    ApplicationLifeCycle::IApplicationLifeCycleEvents& applicationLifeCycleEvents,
    IRegenerationEvaluator& regenerationEvaluator) {
  // The callbacks copy this pointer, so the evaluator has to live as long as the subscriptions.
  IRegenerationEvaluator* evaluator = &regenerationEvaluator;
  changed_ = inventoryService.InventoryChanged.add(
      [evaluator](const ItemChangeInfo& info) { evaluator->Evaluate(info.Item); });
  booted_ = applicationLifeCycleEvents.BootCompleted.add([evaluator] { evaluator->EvaluateAll(); });
  synced_ = userSettings.SettingsSynced.add([evaluator] { evaluator->EvaluateAll(); });
}

}  // namespace QuellarModules::Inventory
