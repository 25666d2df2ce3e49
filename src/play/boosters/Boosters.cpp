/*
 * Converts an inventory item to text, or to null when it has no value; reading another kind fails
 * and leaves the item unchanged.
 */
#include "play/boosters/Boosters.h"

namespace PlayFlow {

engine::Value toValue(const InventoryItem& item) {
  return item.value ? engine::Value(*item.value) : engine::Value();
}
bool fromValue(const engine::Value& from, InventoryItem& item) {
  if (!from.isText() && !from.isNull()) return false;
  item.value = from.isText() ? std::optional(*from.asText()) : std::nullopt;
  return true;
}

}  // namespace PlayFlow
