/*
 * Offers the older global names for item records on top of the newer types, adding comparison and
 * a package of amounts.
 */
#pragma once

#include "meta/economy/inventory/InventoryService.h"

// Older records of items, as configurations still have them.

class InventoryItemMetaData : public QuellarModules::Inventory::InventoryItemMetaData {
 public:
  std::string FormattedQuantity(std::int32_t value) const {
    // The qualified name fixes this version of the format, even for a subclass that has its own.
    return QuellarModules::Inventory::InventoryItemMetaData::GetFormattedString(value);
  }
};

struct ItemAmount : QuellarModules::Inventory::ItemAmount {
  // Written out because the base has no comparison that could be defaulted; ItemPackage needs it
  // to compare its lists.
  friend bool operator==(const ItemAmount& a, const ItemAmount& b) {
    return a.ItemId == b.ItemId && a.Amount == b.Amount;
  }
};

namespace ItemAmountExtension {
std::int32_t GetAmount(const std::vector<ItemAmount>& list, const std::string& itemId);
std::vector<ItemAmount> GetMergedItems(const std::vector<ItemAmount>& list);
}  // namespace ItemAmountExtension

struct ItemPackage {
  std::vector<ItemAmount> Items;
  void fields(Fields& f) { f("Items", Items); }
  // The order counts: A 1, B 2 is not equal to B 2, A 1.
  friend bool operator==(const ItemPackage&, const ItemPackage&) = default;
};
