/*
 * Answers what a purchase gives out, and treats a missing package like an empty one.
 */
#include "meta/economy/shop/Purchase.h"

#include <algorithm>

namespace QuellarModules::Purchasing {

std::int32_t Purchase::Amount(const GameItemId& gameItemId) const {
  if (Rewards)
    for (const GameItemAmount& item : Rewards->Items)
      if (item.Id == gameItemId) return item.Amount;
  return 0;
}

bool Purchase::HasRewards() const {
  // The emptiness check is needed because all_of is true for an empty list.
  return Rewards && !Rewards->Items.empty() &&
         std::ranges::all_of(Rewards->Items, [](const GameItemAmount& item) { return item.Amount > 0; });
}

}  // namespace QuellarModules::Purchasing
