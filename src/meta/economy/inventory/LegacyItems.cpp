/*
 * Lets lists of the older item amounts use the newer functions by copying them into the newer type
 * and back.
 */
#include "meta/economy/inventory/LegacyItems.h"

#include "foundation/reflection/SchemaAttributes.h"

namespace schema = QuellarModules::JsonSchemaGeneration;
TYPE(ItemPackage, schema::RequireAllAttribute(),
     on("Items", schema::ArrayFormatAttribute{schema::ArrayFormat::table}))

namespace ItemAmountExtension {

using Newer = QuellarModules::Inventory::ItemAmount;

std::int32_t GetAmount(const std::vector<ItemAmount>& list, const std::string& itemId) {
  // Copying keeps only the base part of each entry, which loses nothing because the older type
  // adds no members.
  return Newer::GetAmount({list.begin(), list.end()}, itemId);
}

std::vector<ItemAmount> GetMergedItems(const std::vector<ItemAmount>& list) {
  std::vector<ItemAmount> merged;
  for (const Newer& one : Newer::GetMergedItems({list.begin(), list.end()})) merged.push_back({one});
  return merged;
}

}  // namespace ItemAmountExtension
