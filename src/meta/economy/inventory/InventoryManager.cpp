/*
 * Keeps one shared manager behind a weak pointer and passes the service's changes on to the
 * manager's own listeners, leaving the purchase ids empty.
 */
#include "meta/economy/inventory/InventoryManager.h"

std::weak_ptr<InventoryManager>& InventoryManager::instance() {
  static std::weak_ptr<InventoryManager> one;
  return one;
}

std::shared_ptr<InventoryManager> InventoryManager::CreateInstance(IInventoryService& inventoryService) {
  std::shared_ptr<InventoryManager> standing = instance().lock();
  // Plain new, because std::make_shared could not reach the private constructor.
  if (!standing)
    instance() = standing = std::shared_ptr<InventoryManager>(new InventoryManager(inventoryService));
  return standing;
}

InventoryManager::InventoryManager(IInventoryService& service) : inventoryService_(service) {
  changed_ = service.InventoryChanged.add([this](const ItemChangeInfo& info) {
    InventoryChanged(ItemChangeInfo{info.Item, info.ChangeByAmount, info.ProductOrCause, {}, {}});
  });
}
