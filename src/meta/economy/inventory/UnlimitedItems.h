/*
 * Declares the service for time-limited unlimited items and an adapter that offers it under an
 * older interface. The service keeps no list of its own: whether an item is unlimited follows from
 * its timer in the tracker. The adapter holds only a reference to the service and turns item names
 * into InventoryItem objects for its events.
 */
#pragma once

#include "diagnostics/timers/TimeTracker.h"
#include "meta/economy/inventory/InventoryAnalytics.h"

namespace QuellarModules::Inventory {

// An unlimited item is a timer of its name.
class UnlimitedItemsService final : public IUnlimitedItemsService {
 public:
  // Add, GetTimeLeft and the expiry callback must agree on it, since the callback recovers the
  // item's name by cutting it off.
  static constexpr const char* SUFFIX = "_TimeStamp";
  UnlimitedItemsService(IInventoryService& inventoryService, ITimeTracker& timeTracker,
                        IAnalyticsReporter& analyticsReporter);
  using IUnlimitedItemsService::Add;
  // An override hides the base's other overloads of the same name, hence the using line above.
  void Add(const std::string& item, TimeSpan time, const std::string& analyticsTag,
           const std::string& purchaseSessionId, const std::string& purchaseTransactionId) override;
  // A timer that has reached zero but isn't removed yet already counts as gone.
  bool Exists(const std::string& item) const override { return GetTimeLeft(item).wholeSeconds() > 0; }
  TimeSpan GetTimeLeft(const std::string& item) const override;

 private:
  IInventoryService& inventoryService_;
  ITimeTracker& timeTracker_;
  IAnalyticsReporter& analyticsReporter_;
  engine::ScopedToken expired_;
};

}  // namespace QuellarModules::Inventory

// The same service as older modules know it.
class IUnlimitedItems {
 public:
  virtual ~IUnlimitedItems() = default;
  // The item passed is a temporary made for the call, so listeners must copy what they want to
  // keep.
  engine::Event<const InventoryItem&> TimeExpired, UnlimitedItemActivated;
  virtual bool HasUnlimitedTime(const std::string& item) const = 0;
  virtual std::int32_t GetTimeLeftInSeconds(const std::string& item) const = 0;
};
class UnlimitedItems final : public IUnlimitedItems {
 public:
  explicit UnlimitedItems(IUnlimitedItemsService& service);
  bool HasUnlimitedTime(const std::string& item) const override {
    return unlimitedItemsService_.Exists(item);
  }
  std::int32_t GetTimeLeftInSeconds(const std::string& item) const override {
    // A plain cast without a range check: it relies on the time fitting 32 bits, which Add sees to
    // through WithinInt32.
    return std::int32_t(unlimitedItemsService_.GetTimeLeft(item).wholeSeconds());
  }

 private:
  IUnlimitedItemsService& unlimitedItemsService_;
};
