/*
 * Holds two pieces of the reward display: a component that marks a place where items fly to and
 * passes amounts on to an inventory widget, and the lookup of an icon prefab by context.
 */
#include <algorithm>

#include "engine/core/Errors.h"
#include "meta/economy/inventory/ClientInventory.h"
#include "meta/economy/rewards/VisualRewards.h"

namespace QuellarModules::VisualRewards {

TYPE(RewardIcon)
TYPE(RewardIconDatabase)

// A place on screen where won items land, other than their counter.
class RewardTransactionTarget final : public engine::Component, public IRewardTransactionTarget {
 public:
  void fields(Fields& f) override { f("gameItemId", gameItemId_), f("inventoryWidget", inventoryWidget_); }
  ::GameItemId GameItemId() const override { return gameItemId_; }
  engine::RectPlace* RectTransform() const override { return object()->rect(); }
  // The inventory widget is optional; without one the target is just a place to fly to.
  void SetAmount(std::int32_t amount) override {
    if (inventoryWidget_) inventoryWidget_->SetAmount(amount);
  }

 private:
  ::GameItemId gameItemId_;
  Ref<Larkspire::ClientInventory::InventoryWidget> inventoryWidget_;
};
TYPE(RewardTransactionTarget)

RewardIcon* RewardIconDatabase::TryGetIconPrefab(RewardIconContext context) const {
  // A context that is listed twice gives its first entry.
  auto found = std::ranges::find(icons, context, &RewardIconEntry::context);
  return found == icons.end() ? nullptr : found->iconPrefab.get();
}

}  // namespace QuellarModules::VisualRewards
