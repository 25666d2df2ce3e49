#include "engine/types/Types.h"
#include "meta/economy/rewards/Rewards.h"

namespace QuellarModules::RewardsPresents {

TYPE(PresentsRewardPackage, JsonId{"PresentsRewardPackage"})

}  // namespace QuellarModules::RewardsPresents
