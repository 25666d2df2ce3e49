#pragma once

#include <cstdint>

#include "meta/economy/items/GameItems.h"

namespace engine {
class RectPlace;
}

namespace QuellarModules::VisualRewards {

// Something on screen that shows how much of an item the player has, and where won ones fly to.
class IRewardTransactionTarget {
 public:
  virtual ::GameItemId GameItemId() const = 0;  // Empty: takes whatever has no target of its own
  virtual engine::RectPlace* RectTransform() const = 0;
  virtual void SetAmount(std::int32_t amount) = 0;  // shown at once

 protected:
  ~IRewardTransactionTarget() = default;
};

}  // namespace QuellarModules::VisualRewards

using QuellarModules::VisualRewards::IRewardTransactionTarget;
