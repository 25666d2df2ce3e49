#include "meta/economy/inventory/RegenerationItems.h"

#include <algorithm>

#include "meta/economy/inventory/InventoryState.h"

namespace QuellarModules::Inventory {

std::int64_t RegenerationItemCalculator::GetTimePassedAfterFirstRegeneration(const ITimer& timer) {
  return std::int64_t{timer.GetTimePassedInSeconds()} - timer.GetDuration();
}

std::int32_t RegenerationItemCalculator::GetRegeneratedItems(const ITimer& timer, std::int32_t amount,
                                                             const std::string&, std::int32_t maxItems,
                                                             TimeSpan generationTime) const {
  if (std::int64_t{amount} + 1 >= maxItems) return 1;
  const std::int64_t due = GetTimePassedAfterFirstRegeneration(timer) / generationTime.wholeSeconds() + 1;
  return WithinInt32(std::clamp<std::int64_t>(due, 0, std::int64_t{maxItems} - amount));
}

std::int32_t RegenerationItemCalculator::GetRemainingTimeForNextItem(const ITimer& timer,
                                                                     std::int32_t regenerationTime) const {
  return WithinInt32(regenerationTime - GetTimePassedAfterFirstRegeneration(timer) % regenerationTime);
}

RegenerationItem::RegenerationItem(std::string item, std::int32_t maxItems, TimeSpan itemGenerationTime,
                                   ITimeTracker& timeTracker, IInventoryService& inventoryService,
                                   const IRegenerationItemCalculator& calculator)
    : itemToGenerate(std::move(item)),
      timerKey(PREFIX + itemToGenerate),
      maxItems(maxItems),
      itemGenerationTime(itemGenerationTime),
      remainingTimeForNextItem(WithinInt32(itemGenerationTime.wholeSeconds())),
      timeTracker(timeTracker),
      inventoryService(inventoryService),
      calculator(calculator) {
  expired_ =
      timeTracker.TimerExpired.add([this](const std::shared_ptr<ITimer>& timer) { OnTimerExpired(timer); });
}

void RegenerationItem::Evaluate() {
  const bool full = inventoryService.GetAmount(itemToGenerate) >= maxItems;
  if (!timeTracker.HasTimer(timerKey)) {
    if (!full) timeTracker.AddTimer(timerKey, remainingTimeForNextItem);
  } else if (full) {
    timeTracker.RemoveTimer(timeTracker.GetTimer(timerKey));
  }
}

// Counts until an item has come back: also for the next timer when this one is stopped before.
void RegenerationItem::OverrideDuration(std::int32_t seconds) {
  if (!timeTracker.HasTimer(timerKey)) return;
  remainingTimeForNextItem = seconds;
  timeTracker.AddTimer(timerKey, seconds);
}

void RegenerationItem::OnTimerExpired(const std::shared_ptr<ITimer>& timer) {
  if (timer->GetIdentifier() != timerKey) return;
  const std::int32_t interval = WithinInt32(itemGenerationTime.wholeSeconds());
  const std::int32_t count = calculator.GetRegeneratedItems(
      *timer, inventoryService.GetAmount(itemToGenerate), itemToGenerate, maxItems, itemGenerationTime);
  remainingTimeForNextItem = calculator.GetRemainingTimeForNextItem(*timer, interval);
  inventoryService.Add(itemToGenerate, count, std::nullopt);
  timeTracker.RemoveTimer(timer);
  Evaluate();
  remainingTimeForNextItem = interval;
  RegenerationCompleted(itemToGenerate);
}

void RegenerationItemService::Register(const std::string& item, std::int32_t maxItems,
                                       TimeSpan generationTime) {
  if (!inventoryService.DoesItemExist(item))
    throw engine::ArgumentError("The item " + item + " doesn't exist in the inventory definitions database");
  if (generationTime.wholeSeconds() < 1)
    throw engine::ArgumentError("The generation time should always be positive!");
  if (maxItems < 1) throw engine::ArgumentError("The max items should always be positive!");
  if (regenerationItemRegistry.IsItemRegistered(item))
    throw RegenerationDuplicatedException("Item already registered!");
  auto registered = std::make_shared<RegenerationItem>(item, maxItems, generationTime, timeTracker,
                                                       inventoryService, regenerationItemCalculator);
  registered->RegenerationCompleted.add([this](const std::string& which) { RegenerationCompleted(which); });
  regenerationItemRegistry.RegisterItem(item, registered);
}

RegenerationItem& RegenerationItemService::Registered(const std::string& item) const {
  const auto& items = regenerationItemRegistry.RegenerationItems();
  auto found = items.find(item);
  if (found == items.end()) throw engine::Error("no generation for the item " + item + " found !");
  return *found->second;
}

TimeSpan RegenerationItemService::GetTimeLeft(const std::string& item) const {
  if (!regenerationItemRegistry.IsItemRegistered(item)) return {};
  std::shared_ptr<ITimer> timer = timeTracker.GetTimer(Registered(item).timerKey);
  return timer ? TimeSpan::fromSeconds(timer->GetTimeLeftInSeconds()) : TimeSpan();
}

void RegenerationItemService::SetMaxItems(const std::string& item, std::int32_t amount) {
  Registered(item).maxItems = amount;
  Evaluate(item);
}

void RegenerationItemService::OverrideDuration(const std::string& item, std::int32_t newDuration) {
  Registered(item).OverrideDuration(newDuration);
}

void RegenerationItemService::EvaluateAll() {
  for (const auto& [item, registered] : regenerationItemRegistry.RegenerationItems()) registered->Evaluate();
}

void RegenerationItemService::Evaluate(const std::string& item) {
  if (regenerationItemRegistry.IsItemRegistered(item)) Registered(item).Evaluate();
}

RegenerationItemUpdateController::RegenerationItemUpdateController(
    IInventoryService& inventoryService, IUserSettings& userSettings,
    ApplicationLifeCycle::IApplicationLifeCycleEvents& applicationLifeCycleEvents,
    IRegenerationEvaluator& regenerationEvaluator) {
  IRegenerationEvaluator* evaluator = &regenerationEvaluator;
  changed_ = inventoryService.InventoryChanged.add(
      [evaluator](const ItemChangeInfo& info) { evaluator->Evaluate(info.Item); });
  booted_ = applicationLifeCycleEvents.BootCompleted.add([evaluator] { evaluator->EvaluateAll(); });
  synced_ = userSettings.SettingsSynced.add([evaluator] { evaluator->EvaluateAll(); });
}

}  // namespace QuellarModules::Inventory
