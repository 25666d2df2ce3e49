#pragma once

#include <functional>

#include "play/boosters/Boosters.h"

// The offer of three more of a booster, for coins.
namespace BoosterRefill {

using PlayFlow::IBoosterDefinition;

struct RefillData {
  bool Succeeded = false;
  std::shared_ptr<IBoosterDefinition> BoosterDefinition;
};

class IBoosterRefiller {
 public:
  virtual ~IBoosterRefiller() = default;
  virtual Step TryAndRefill(std::shared_ptr<IBoosterDefinition> boosterToRefill,
                            std::function<void(const RefillData&)> onDone) = 0;
};
class IBoosterRefillerFactory {
 public:
  virtual ~IBoosterRefillerFactory() = default;
  virtual std::shared_ptr<IBoosterRefiller> Create() = 0;  // keep it while its step runs
};

class IBoostersCostProvider {
 public:
  virtual ~IBoostersCostProvider() = default;
  virtual std::string PurchaseCurrency() const = 0;
  virtual std::int32_t PurchaseAmount() const = 0;
  virtual std::int32_t GetCost(const PlayFlow::InventoryItem& boosterId) const = 0;  // of one purchase
};

}  // namespace BoosterRefill

using BoosterRefill::IBoosterRefillerFactory;
