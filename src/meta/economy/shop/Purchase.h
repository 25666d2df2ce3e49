#pragma once

#include <memory>
#include <string>

#include "meta/economy/items/GameItems.h"

namespace QuellarModules::Purchasing {

// Something for sale: what the buyer receives, and by its class how it is paid for.
class Purchase {
 public:
  Purchase() = default;
  explicit Purchase(std::shared_ptr<GameItemsPackage> rewards) : Rewards(std::move(rewards)) {}
  virtual ~Purchase() = default;
  virtual std::string PurchaseTypeName() const = 0;  // as analytics have it
  std::int32_t Amount(const GameItemId& gameItemId) const;
  bool HasRewards() const;  // each of them at least once
  virtual void fields(Fields& f) { f("Rewards", Rewards); }

  std::shared_ptr<GameItemsPackage> Rewards;
};

class FreePurchase final : public Purchase {
 public:
  using Purchase::Purchase;
  std::string PurchaseTypeName() const override { return "Free"; }
};

}  // namespace QuellarModules::Purchasing

using QuellarModules::Purchasing::FreePurchase;
using QuellarModules::Purchasing::Purchase;
