/*
 * Declares the parts that let items regenerate and how they are wired. RegenerationItem handles
 * the timer of one item, the registry owns these objects by name, and the calculator holds the
 * arithmetic without any state. RegenerationItemService is the entry point for callers and also
 * the evaluator that the update controller drives. The parts refer to each other by reference, so
 * whoever builds them must keep the tracker, inventory, registry and calculator alive longer than
 * their users.
 */
#pragma once

#include <map>
#include <memory>

#include "diagnostics/timers/TimeTracker.h"
#include "engine/core/Errors.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "foundation/prefs/UserSettings.h"
#include "meta/economy/inventory/Inventory.h"

// Items that come back by themselves: a timer runs while the player has fewer than the maximum.
namespace QuellarModules::Inventory {

// A type of its own, so a caller can tell a second registration from the ArgumentError thrown for
// bad arguments.
class RegenerationDuplicatedException final : public engine::Error {
 public:
  using Error::Error;
  const char* kindName() const override { return "RegenerationDuplicatedException"; }
};

// Kept apart from RegenerationItem so the arithmetic can be replaced. Both methods expect a timer
// that has run out.
class IRegenerationItemCalculator {
 public:
  virtual ~IRegenerationItemCalculator() = default;
  // How many are due when the timer has run out: also those of the intervals since.
  virtual std::int32_t GetRegeneratedItems(const ITimer& timer, std::int32_t amount,
                                           const std::string& inventoryItem, std::int32_t maxItems,
                                           TimeSpan generationTime) const = 0;
  // Takes the interval in seconds, which must not be zero because it is used as a divisor. The
  // result lies between 1 and that interval.
  virtual std::int32_t GetRemainingTimeForNextItem(const ITimer& timer,
                                                   std::int32_t regenerationTime) const = 0;
};
class RegenerationItemCalculator final : public IRegenerationItemCalculator {
 public:
  // The item's name doesn't influence the result here; only the timer, the count, the limit and
  // the interval do.
  std::int32_t GetRegeneratedItems(const ITimer& timer, std::int32_t amount, const std::string& inventoryItem,
                                   std::int32_t maxItems, TimeSpan generationTime) const override;
  std::int32_t GetRemainingTimeForNextItem(const ITimer& timer, std::int32_t regenerationTime) const override;

 private:
  // Negative while the timer still runs, zero at the moment it ends. It is 64 bits wide so that
  // the subtraction can't overflow.
  static std::int64_t GetTimePassedAfterFirstRegeneration(const ITimer& timer);
};

// Subscribes to the tracker when constructed and handles only the timer under its own key. The
// count isn't cached here but asked from the inventory each time.
class RegenerationItem final {
 public:
  // Keeps these timers apart from others in the same tracker: the item "energy" gets the key
  // "RegeneratingItemService_energy".
  static constexpr const char* PREFIX = "RegeneratingItemService_";
  RegenerationItem(std::string itemToGenerate, std::int32_t maxItems, TimeSpan itemGenerationTime,
                   ITimeTracker& timeTracker, IInventoryService& inventoryService,
                   const IRegenerationItemCalculator& calculator);
  void Evaluate();  // starts or stops the timer as the count requires
  void OverrideDuration(std::int32_t seconds);

  // The declaration order matters: the constructor builds timerKey from itemToGenerate, which must
  // be initialised first.
  const std::string itemToGenerate, timerKey;
  // Changing it doesn't touch the timer, so an Evaluate has to follow, as in SetMaxItems.
  std::int32_t maxItems;
  const TimeSpan itemGenerationTime;
  // Raised last in the expiry handling, once the items are added and the next timer, if one is
  // needed, is running. It is raised once per expiry, even if several items came back.
  engine::Event<const std::string&> RegenerationCompleted;

 private:
  void OnTimerExpired(const std::shared_ptr<ITimer>& timer);
  // Seconds that the next timer started by Evaluate will run: the whole interval, unless an
  // override or the remainder of an expired timer is pending.
  std::int32_t remainingTimeForNextItem_;
  ITimeTracker& timeTracker_;
  IInventoryService& inventoryService_;
  const IRegenerationItemCalculator& calculator_;
  // The subscription's callback captures this, so the token belongs to the object it calls.
  engine::ScopedToken expired_;
};

class IRegenerationItemRegistry {
 public:
  virtual ~IRegenerationItemRegistry() = default;
  // The registry's own map, not a copy, so later registrations show up in it.
  virtual const std::map<std::string, std::shared_ptr<RegenerationItem>>& RegenerationItems() const = 0;
  virtual void RegisterItem(const std::string& item, std::shared_ptr<RegenerationItem> regenerationItem) = 0;
  virtual bool IsItemRegistered(const std::string& item) const = 0;
};
class RegenerationItemRegistry final : public IRegenerationItemRegistry {
 public:
  const std::map<std::string, std::shared_ptr<RegenerationItem>>& RegenerationItems() const override {
    return items_;
  }
  // An existing entry under the same name is replaced without an error; the service checks for
  // duplicates before it calls this.
  void RegisterItem(const std::string& item, std::shared_ptr<RegenerationItem> regenerationItem) override {
    items_[item] = std::move(regenerationItem);
  }
  bool IsItemRegistered(const std::string& item) const override { return items_.contains(item); }

 private:
  std::map<std::string, std::shared_ptr<RegenerationItem>> items_;
};

// The narrow view that the update controller needs: it can trigger evaluations but not register or
// change items.
class IRegenerationEvaluator {
 public:
  virtual ~IRegenerationEvaluator() = default;
  virtual void EvaluateAll() = 0;
  virtual void Evaluate(const std::string& item) = 0;
};

// Keeps no item state of its own; limits and pending times live in the registered RegenerationItem
// objects.
class RegenerationItemService : public IRegenerationItemService, public IRegenerationEvaluator {
 public:
  RegenerationItemService(ITimeTracker& timeTracker, IInventoryService& inventoryService,
                          IRegenerationItemRegistry& registry, const IRegenerationItemCalculator& calculator)
      : timeTracker_(timeTracker),
        inventoryService_(inventoryService),
        regenerationItemRegistry_(registry),
        regenerationItemCalculator_(calculator) {}
  void Register(const std::string& item, std::int32_t maxItems, TimeSpan generationTime) override;
  TimeSpan GetTimeLeft(const std::string& item) const override;
  void SetMaxItems(const std::string& item, std::int32_t amount) override;
  // Throws for an unregistered item, unlike GetTimeLeft, which answers zero.
  std::int32_t GetMaxItems(const std::string& item) const override { return Registered(item).maxItems; }
  void OverrideDuration(const std::string& item, std::int32_t newDuration) override;
  void EvaluateAll() override;
  void Evaluate(const std::string& item) override;

 private:
  // Const, yet it gives a changeable item: the map's constness doesn't extend to what its shared
  // pointers point to.
  RegenerationItem& Registered(const std::string& item) const;

  ITimeTracker& timeTracker_;
  IInventoryService& inventoryService_;
  IRegenerationItemRegistry& regenerationItemRegistry_;
  const IRegenerationItemCalculator& regenerationItemCalculator_;
};

// Looks at items whenever their counts may have changed.
class IRegenerationItemUpdateController {
 public:
  virtual ~IRegenerationItemUpdateController() = default;
};
class RegenerationItemUpdateController final : public IRegenerationItemUpdateController {
 public:
  RegenerationItemUpdateController(
      IInventoryService& inventoryService, IUserSettings& userSettings,
      ApplicationLifeCycle::IApplicationLifeCycleEvents& applicationLifeCycleEvents,
      IRegenerationEvaluator& regenerationEvaluator);

 private:
  // One token for each source of evaluations; they are kept for as long as the controller exists.
  engine::ScopedToken changed_, booted_, synced_;
};

}  // namespace QuellarModules::Inventory

// The older name of the service.
class RegeneratingItemService final : public QuellarModules::Inventory::RegenerationItemService {
 public:
  // Adds no state and overrides nothing, so both names behave alike. The controller pointer is
  // accepted but not stored.
  RegeneratingItemService(ITimeTracker& timeTracker, IInventoryService& inventoryService,
                          QuellarModules::Inventory::IRegenerationItemRegistry& registry,
                          const QuellarModules::Inventory::IRegenerationItemCalculator& calculator,
                          const QuellarModules::Inventory::IRegenerationItemUpdateController*)
      : RegenerationItemService(timeTracker, inventoryService, registry, calculator) {}
};
