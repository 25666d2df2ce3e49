/*
 * Turns inventory changes into analytics events. AnalyticsReporter picks the event by the sign of
 * the change and by whether the item is coins, and the changed template fills in the fields that
 * the chosen type has. Time-limited items and merges from the cloud have handlers of their own.
 * The merge event also carries data about the player, which comes through IAnalyticsDataProvider;
 * ClientAnalyticsSystem builds the implementation that reads the main progression.
 */
#include "meta/economy/inventory/InventoryAnalytics.h"

#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "meta/economy/inventory/InventoryState.h"
#include "player/progress/MainProgression.h"

namespace QuellarModules::Inventory {

using QuellarAnalytics::EventAttribute;

TYPE(CoinsReceivedEvent, EventAttribute("coinsReceived"),
     QuellarAnalytics::EventCategoryAttribute{"Inventory"})
TYPE(CoinsUsedEvent, EventAttribute("coinsUsed"))
TYPE(ItemsReceivedEvent, EventAttribute("itemsReceived"))
TYPE(ItemsUsedEvent, EventAttribute("itemsUsed"))
TYPE(UnlimitedItemActivatedEvent, EventAttribute("unlimitedItemActivated"))
TYPE(ItemsAndCoinsReceivedFromCloudMergingEvent, EventAttribute("itemsAndCoinsReceivedFromCloudMerging"))

namespace {

// One function serves the four received and used events. The fields are chosen at compile time, so
// an event type need not have the ones in the branches it does not take.
template <class Event>
Event changed(std::int32_t totalAmount, const ItemChangeInfo& info) {
  Event event;
  event.TotalAmount = totalAmount;
  event.ShopItemProduct = info.ProductOrCause;
  if constexpr (std::is_base_of_v<ItemsChangedEvent, Event>) event.ItemType = info.Item;
  // Having a field AmountUsed marks an event as spending. The amount is then reported as positive,
  // so a change of -30 gives AmountUsed 30. The purchase and transaction ids are filled in only
  // for received items.
  if constexpr (requires { event.AmountUsed; }) {
    event.AmountUsed = WithinInt32(-std::int64_t{info.ChangeByAmount});
  } else {
    event.AmountReceived = info.ChangeByAmount;
    event.TransactionId = info.TransactionId;
    event.PurchaseSessionId = info.PurchaseSessionId;
  }
  return event;
}

}  // namespace

void AnalyticsReporter::HandleInventoryChanged(std::int32_t totalAmount, const ItemChangeInfo& info) {
  // A missing cause means the change is not to be reported. An empty text is still a cause and
  // passes, so test for presence and not for content. A change of zero is neither received nor
  // used.
  if (!info.ProductOrCause || info.ChangeByAmount == 0) return;
  const bool coins = info.Item == InventoryItem::Coin;
  if (info.ChangeByAmount > 0) {
    if (coins)
      analytics_.LogEvent(changed<CoinsReceivedEvent>(totalAmount, info));
    else
      analytics_.LogEvent(changed<ItemsReceivedEvent>(totalAmount, info));
  } else if (coins) {
    analytics_.LogEvent(changed<CoinsUsedEvent>(totalAmount, info));
    externalAnalytics_.Track("coins_used", info.ChangeByAmount);
  } else {
    analytics_.LogEvent(changed<ItemsUsedEvent>(totalAmount, info));
  }
}

// ChangeByAmount holds the added time here, in the same unit as previousTimeLeft. With 600 left
// and 1800 added, CurrentlyActive is true and the total is 2400; with 0 left it is false and the
// total is 1800. Unlike HandleInventoryChanged, this reports a missing cause too.
void AnalyticsReporter::HandleUnlimitedItemAdded(const ItemChangeInfo& info, std::int32_t previousTimeLeft) {
  UnlimitedItemActivatedEvent event;
  event.ItemType = info.Item;
  event.TimeUnlimited = info.ChangeByAmount;
  event.CurrentlyActive = previousTimeLeft > 0;
  event.TotalTimeUnlimited = WithinInt32(std::int64_t{previousTimeLeft} + info.ChangeByAmount);
  event.ShopItemProduct = info.ProductOrCause;
  analytics_.LogEvent(event);
}

void AnalyticsReporter::HandleInventoryMergedFromCloud(std::int32_t totalAmount, const ItemChangeInfo& info) {
  const AnalyticsUserData user = analyticsDataProvider_.GetUserData();
  // The values are matched by position, so their order must follow the fields of the event.
  analytics_.LogEvent(ItemsAndCoinsReceivedFromCloudMergingEvent{
      info.Item, info.ChangeByAmount, totalAmount, user.Context, user.FlowLocation, user.UserLives,
      user.UserProgression, user.FacebookId, user.AppleId});
}

}  // namespace QuellarModules::Inventory

namespace Dunmere::Analytics {

// Who plays, for the events of the inventory.
class AnalyticsDataProvider final : public QuellarModules::Inventory::IAnalyticsDataProvider {
 public:
  explicit AnalyticsDataProvider(const IMainProgressionModel& progression) : progression_(progression) {}
  QuellarModules::Inventory::AnalyticsUserData GetUserData() const override {
    // Progress is read at each call, so an event carries the value of that moment.
    return {"Game", "Game", 0, progression_.Progress(), {}, {}};
  }

 private:
  const IMainProgressionModel& progression_;
};
struct ClientAnalyticsSystem {
  std::unique_ptr<QuellarModules::Inventory::IAnalyticsDataProvider> analyticsDataProvider;
  // The provider keeps a reference to the progression, which must not be null and must outlive the
  // built system.
  static ClientAnalyticsSystem Build(IMainProgressionModel* progression) {
    return {std::make_unique<AnalyticsDataProvider>(*progression)};
  }
};
BUILDER(ClientAnalyticsSystem)

}  // namespace Dunmere::Analytics
