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
  void fields(Fields& f) override { f("gameItemId", gameItemId), f("inventoryWidget", inventoryWidget); }
  ::GameItemId GameItemId() const override { return gameItemId; }
  engine::RectPlace* RectTransform() const override { return object()->rect(); }
  void SetAmount(std::int32_t amount) override {
    if (inventoryWidget) inventoryWidget->SetAmount(amount);
  }

 private:
  ::GameItemId gameItemId;
  Ref<Larkspire::ClientInventory::InventoryWidget> inventoryWidget;
};
TYPE(RewardTransactionTarget)

RewardIcon* RewardIconDatabase::TryGetIconPrefab(RewardIconContext context) const {
  auto found = std::ranges::find(icons, context, &RewardIconEntry::context);
  return found == icons.end() ? nullptr : found->iconPrefab.get();
}

}  // namespace QuellarModules::VisualRewards
