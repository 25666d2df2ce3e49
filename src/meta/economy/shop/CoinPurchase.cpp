/*
 * Registers CoinPurchase with the type system under its JSON id.
 */
#include "engine/types/Types.h"
#include "meta/economy/shop/Shop.h"

namespace QuellarModules::CoinPurchasing {

TYPE(CoinPurchase, JsonId{"CoinPurchase"})

}  // namespace QuellarModules::CoinPurchasing
