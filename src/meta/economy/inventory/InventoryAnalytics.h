/*
 * Defines what is measured when the inventory changes: the reporter that services call, the user
 * data offered to it, and the shapes of the events. InventoryService hands over a finished change
 * together with the new total, while merges of stored state arrive through a static pointer,
 * because the merger is given no services. A decorator adds the current number of lives to basic
 * events. The event records build on each other, and a derived record lists its base's fields
 * before its own.
 */
#pragma once

#include "diagnostics/analytics/CommonEvents.h"
#include "diagnostics/analytics/ExternalAnalytics.h"
#include "meta/economy/inventory/Inventory.h"

// What is measured of the inventory.
namespace QuellarModules::Inventory {

// Who plays, as the game sees it at this moment.
struct AnalyticsUserData {
  std::string Context, FlowLocation;
  std::int32_t UserLives = 0, UserProgression = 0;
  // Both stay without a value until their setter runs, so a missing id can be told from a known
  // one.
  std::optional<std::string> FacebookId, AppleId;
  void SetFacebookId(std::string id) { FacebookId = std::move(id); }
  void SetAppleId(std::string id) { AppleId = std::move(id); }
};
class IAnalyticsDataProvider {
 public:
  virtual ~IAnalyticsDataProvider() = default;
  // Returns a snapshot by value: what changes in the game afterwards does not reach data already
  // handed out.
  virtual AnalyticsUserData GetUserData() const = 0;
};

class IAnalyticsReporter {
 public:
  virtual ~IAnalyticsReporter() = default;
  // totalAmount is the count after the change: InventoryService changes the state first and then
  // reads the count for this call.
  virtual void HandleInventoryChanged(std::int32_t totalAmount, const ItemChangeInfo& info) = 0;
  virtual void HandleUnlimitedItemAdded(const ItemChangeInfo& info, std::int32_t previousTimeLeft) = 0;
  // The merger reports every item of the incoming state, even one whose count stayed the same;
  // info then carries a change of 0.
  virtual void HandleInventoryMergedFromCloud(std::int32_t totalAmount, const ItemChangeInfo& info) = 0;
};
class AnalyticsReporter final : public IAnalyticsReporter {
 public:
  // Keeps only references, so the three services must outlive the reporter.
  AnalyticsReporter(IAnalytics& analytics, IExternalAnalytics& externalAnalytics,
                    const IAnalyticsDataProvider& analyticsDataProvider)
      : analytics_(analytics),
        externalAnalytics_(externalAnalytics),
        analyticsDataProvider_(analyticsDataProvider) {}
  void HandleInventoryChanged(std::int32_t totalAmount, const ItemChangeInfo& info) override;
  void HandleUnlimitedItemAdded(const ItemChangeInfo& info, std::int32_t previousTimeLeft) override;
  void HandleInventoryMergedFromCloud(std::int32_t totalAmount, const ItemChangeInfo& info) override;

 private:
  IAnalytics& analytics_;
  IExternalAnalytics& externalAnalytics_;
  const IAnalyticsDataProvider& analyticsDataProvider_;
};

// The merge happens in a record that knows no services; it reaches them through the one that stands.
class AnalyticsReporterForPersistableState final {
 public:
  AnalyticsReporterForPersistableState(IAnalyticsReporter& reporter,
                                       const IInventoryService& inventoryService)
      : analyticsReporter_(reporter), inventoryService_(inventoryService) {
    // The newest object takes over, even while an older one still stands.
    Instance = this;
  }
  ~AnalyticsReporterForPersistableState() {
    // Clears the pointer only if it is still its own: when B was built after A, the end of A must
    // leave B reachable.
    if (Instance == this) Instance = nullptr;
  }
  // Instance holds the address of one object; a copy would not pass through the constructor above
  // and so would not register itself.
  AnalyticsReporterForPersistableState(const AnalyticsReporterForPersistableState&) = delete;
  void HandleInventoryMergedFromCloud(const ItemChangeInfo& info) {
    // The merger passes only the change; the total is asked of the service at the moment of the
    // call.
    analyticsReporter_.HandleInventoryMergedFromCloud(inventoryService_.GetAmount(info.Item), info);
  }
  // Null while none stands, so callers test it first; a merge then goes on without being measured.
  static inline AnalyticsReporterForPersistableState* Instance = nullptr;

 private:
  IAnalyticsReporter& analyticsReporter_;
  const IInventoryService& inventoryService_;
};

// Puts the number of lives into every basic event.
class InventoryServiceBasicEventDecorator final : public IEventDecorator<BasicEvent> {
 public:
  explicit InventoryServiceBasicEventDecorator(const IInventoryService& service)
      : inventoryService_(service) {}
  void Decorate(BasicEvent& eventObject) override {
    // Read anew for each event, so the event carries the lives at the time it is decorated.
    eventObject.SetInventoryManagerParameters(inventoryService_.GetAmount(InventoryItem::Life));
  }

 private:
  const IInventoryService& inventoryService_;
};

// --- events -----------------------------------------------------------------------------------------------

using QuellarAnalytics::OptionalParam;
using QuellarAnalytics::RequiredParam;

struct BasicItemsChangedEvent : BasicEvent {
  RequiredParam<std::int32_t> TotalAmount;
  RequiredParam<std::string> ShopItemProduct;
  void fields(Fields& f) {
    // This function takes the place of the base's, so without this call the base's fields would be
    // missing from the list.
    BasicEvent::fields(f);
    f("TotalAmount", TotalAmount), f("ShopItemProduct", ShopItemProduct);
  }
};
struct CoinsReceivedEvent : BasicItemsChangedEvent {
  RequiredParam<std::int32_t> AmountReceived;
  // Optional because Add itself takes both ids as optional: a gain need not come from a purchase.
  OptionalParam<std::string> TransactionId, PurchaseSessionId;
  void fields(Fields& f) {
    BasicItemsChangedEvent::fields(f);
    f("AmountReceived", AmountReceived), f("TransactionId", TransactionId),
        f("PurchaseSessionId", PurchaseSessionId);
  }
};
struct CoinsUsedEvent : BasicItemsChangedEvent {
  RequiredParam<std::int32_t> AmountUsed;
  void fields(Fields& f) {
    BasicItemsChangedEvent::fields(f);
    f("AmountUsed", AmountUsed);
  }
};
struct ItemsChangedEvent : BasicItemsChangedEvent {
  // Coin events go without this field: they derive from BasicItemsChangedEvent directly, as their
  // own type already names the item.
  RequiredParam<std::string> ItemType;
  void fields(Fields& f) {
    BasicItemsChangedEvent::fields(f);
    f("ItemType", ItemType);
  }
};
struct ItemsReceivedEvent : ItemsChangedEvent {
  RequiredParam<std::int32_t> AmountReceived;
  OptionalParam<std::string> TransactionId, PurchaseSessionId;
  void fields(Fields& f) {
    ItemsChangedEvent::fields(f);
    f("AmountReceived", AmountReceived), f("TransactionId", TransactionId),
        f("PurchaseSessionId", PurchaseSessionId);
  }
};
struct ItemsUsedEvent : ItemsChangedEvent {
  RequiredParam<std::int32_t> AmountUsed;
  void fields(Fields& f) {
    ItemsChangedEvent::fields(f);
    f("AmountUsed", AmountUsed);
  }
};
struct UnlimitedItemActivatedEvent : BasicEvent {
  RequiredParam<std::string> ItemType;
  RequiredParam<std::int32_t> TimeUnlimited;
  RequiredParam<bool> CurrentlyActive;
  RequiredParam<std::int32_t> TotalTimeUnlimited;
  RequiredParam<std::string> ShopItemProduct;
  void fields(Fields& f) {
    BasicEvent::fields(f);
    f("ItemType", ItemType), f("TimeUnlimited", TimeUnlimited), f("CurrentlyActive", CurrentlyActive);
    f("TotalTimeUnlimited", TotalTimeUnlimited), f("ShopItemProduct", ShopItemProduct);
  }
};
// Not a BasicEvent, so the decorator above cannot fill in the lives; it lists for itself the same
// values that AnalyticsUserData holds.
struct ItemsAndCoinsReceivedFromCloudMergingEvent {
  RequiredParam<std::string> ItemType;
  RequiredParam<std::int32_t> AmountReceived, TotalAmount;
  RequiredParam<std::string> Context, FlowLocation;
  RequiredParam<std::int32_t> UserLives, UserProgression;
  OptionalParam<std::string> FacebookId, AppleId;
  void fields(Fields& f) {
    f("ItemType", ItemType), f("AmountReceived", AmountReceived), f("TotalAmount", TotalAmount);
    f("Context", Context), f("FlowLocation", FlowLocation), f("UserLives", UserLives);
    f("UserProgression", UserProgression), f("FacebookId", FacebookId), f("AppleId", AppleId);
  }
};

}  // namespace QuellarModules::Inventory
