#include "meta/economy/shop/Purchase.h"

namespace QuellarModules::Purchasing {

std::int32_t Purchase::Amount(const GameItemId& gameItemId) const {
  if (Rewards)
    for (const GameItemAmount& item : Rewards->Items)
      if (item.Id == gameItemId) return item.Amount;
  return 0;
}

}  // namespace QuellarModules::Purchasing
