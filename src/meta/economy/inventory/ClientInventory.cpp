/*
 * Connects the counted inventory to the registries of game items, to counters on screen and to
 * console commands. Building ClientInventorySystem registers a consumer, an amount getter and a
 * visuals factory, so a request for an inventory item ends as a call on the one IInventoryService
 * they share. Display runs the other way: a change event from the service makes a widget's
 * controller read the amount again. The console commands reach the service through a pointer that
 * the system sets when it is built and clears when it is destroyed.
 */
#include "meta/economy/inventory/ClientInventory.h"

#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "foundation/composition/Producer.h"
#include "foundation/console/Console.h"
#include "meta/economy/inventory/InventoryService.h"

namespace Larkspire::ClientInventory {

TYPE(InventoryItemVisualMetaData)
TYPE(UnlimitedItemVisualMetaData)
TYPE(InventoryGameItemInfoProvider)
TYPE(InventoryGameItemVisuals)
TYPE(InventoryWidget, engine::attributes::needs<LifecycleBroadcaster>())
SERVICE(UnlimitedItemsProvider, IInventoryService)
SERVICE(ClientInventorySystem, IInventoryService, IGameItemConsumerRegistry, IGameItemAmountGetterRegistry,
        IGameItemVisualsFactoryRegistry, IUnlimitedItemsProvider)

bool InventoryGameItemConsumer::TryConsumeGameItem(const GameItemAmount& itemAmount,
                                                   const std::string& descriptionOfOrigin) {
  const std::string item = itemAmount.Id.Item();
  // The sign picks the call, and Consume is given a positive count: -3 becomes Consume of 3, while
  // 5 and 0 go to Add unchanged. The negation is done in 64 bits because the opposite of the
  // smallest int32 does not fit in 32.
  if (itemAmount.Amount < 0)
    inventory_.Consume(item, WithinInt32(-std::int64_t{itemAmount.Amount}), descriptionOfOrigin);
  else
    inventory_.Add(item, itemAmount.Amount, descriptionOfOrigin);
  return true;
}

std::vector<GameItemInfo> InventoryGameItemInfoProvider::GetItemInfos() const {
  std::vector<GameItemInfo> infos;
  // Loads the definitions without an inventory service, so the console can list item names before
  // there is an inventory. Missing definitions give an empty list.
  auto* definitions = engine::resources::load<InventoryItemsDefinitions>("InventoryItemsDefinition");
  if (!definitions) return infos;
  definitions->Initialize();
  for (const InventoryItemMetaData* item : definitions->AllItems()) infos.push_back({item->Id(), item->Id()});
  return infos;
}

InventoryGameItemVisuals* AssetModel::CreateInventoryGameItemIcon() {
  return engine::instantiate(
      engine::resources::load<InventoryGameItemVisuals>("Inventory/InventoryGameItemIcon"));
}

void InventoryIconCollection::EnsureMetaData() {
  // Filled on the first lookup and then kept. As long as no definition with a picture is found the
  // list stays empty, and the next lookup asks again.
  if (!metaDatas_.empty()) return;
  // Neither visual class derives from the other, so each kind needs its own query and no
  // definition is found by both.
  for (auto* one : inventoryService_.GetAllItemsMetaData<InventoryItemVisualMetaData>())
    metaDatas_.push_back(one);
  for (auto* one : inventoryService_.GetAllItemsMetaData<UnlimitedItemVisualMetaData>())
    metaDatas_.push_back(one);
}

engine::Sprite* InventoryIconCollection::FindIcon(const std::string& id) {
  EnsureMetaData();
  for (const IMetaDataWithSprite* one : metaDatas_)
    if (one->Id() == id) return one->Icon();
  return nullptr;
}

engine::RectPlace* InventoryGameItemVisualFactory::TryCreateVisuals(const GameItemId& gameItemId) {
  // Items of the "Lives" domain get their picture here too. The icon is looked up by item id
  // alone, so the same id in both domains shows the same picture.
  if (gameItemId.Domain() != InventoryGameItemConsumer::DOMAIN_ID && gameItemId.Domain() != "Lives")
    return nullptr;
  InventoryGameItemVisuals* icon = assets_->CreateInventoryGameItemIcon();
  // An item without a picture still yields an icon object; its sprite is then set to null.
  icon->icon->setSprite(iconCollection_->FindIcon(gameItemId.Item()));
  return icon->object()->rect();
}

InventoryWidgetController::InventoryWidgetController(IInventoryService& inventory, InventoryWidget& widget)
    : inventory_(inventory), widget_(widget) {
  // The size of the change is not used: UpdateLabel reads the whole amount again, so the label
  // cannot drift from the service by adding up steps.
  changed_ = inventory.InventoryChanged.add([this](const ItemChangeInfo& info) {
    if (this->widget_.SupportsId(info.Item)) UpdateLabel();
  });
  UpdateLabel();
}

bool UnlimitedItemsProvider::IsUnlimitedType(const InventoryItem& inventoryItem) const {
  // The pointer is the answer: it is null for an unknown id and also for the definition of a
  // counted item.
  return inventoryService_.GetItemMetaData<UnlimitedItemMetaData>(inventoryItem);
}
bool UnlimitedItemsProvider::IsUnlimitedType(const GameItemId& gameItemId) const {
  return gameItemId.Domain() == InventoryGameItemConsumer::DOMAIN_ID &&
         IsUnlimitedType(InventoryItem(gameItemId.Item()));
}
InventoryItem UnlimitedItemsProvider::GetCorrespondingNonUnlimitedItem(
    const InventoryItem& unlimitedItem) const {
  auto* definition = inventoryService_.GetItemMetaData<UnlimitedItemMetaData>(unlimitedItem);
  return definition ? InventoryItem(definition->CorrespondingItem) : InventoryItem::None;
}
// Returns the ids of the unlimited definitions themselves. For the counted item behind one, pass
// it to GetCorrespondingNonUnlimitedItem.
std::vector<InventoryItem> UnlimitedItemsProvider::GetItemsThatCouldBeUnlimited() const {
  std::vector<InventoryItem> items;
  for (auto* definition : inventoryService_.GetAllItemsMetaData<UnlimitedItemMetaData>())
    items.emplace_back(definition->Id());
  return items;
}

ClientInventorySystem::ClientInventorySystem(IInventoryService* inventory,
                                             IGameItemConsumerRegistry* consumers,
                                             IGameItemAmountGetterRegistry* amountGetters,
                                             IGameItemVisualsFactoryRegistry* visuals,
                                             IUnlimitedItemsProvider*)
    : widgets_(*inventory) {
  consumers->Register(std::make_shared<InventoryGameItemConsumer>(*inventory));
  amountGetters->Register(std::make_shared<InventoryGameItemAmountGetter>(*inventory));
  visuals->Register(std::make_shared<InventoryGameItemVisualFactory>(
      std::make_unique<InventoryIconCollection>(*inventory), std::make_unique<AssetModel>()));
  InventoryCommandHandler::Initialize(inventory);
}

ClientInventorySystem::~ClientInventorySystem() {
  // With the pointer cleared, a later command throws from Commanded instead of using an inventory
  // that may be gone.
  InventoryCommandHandler::Initialize(nullptr);
}

// --- commands -------------------------------------------------------------------------------------------

namespace {

IInventoryService* commanded = nullptr;

IInventoryService& Commanded() {
  if (!commanded) throw engine::Error("There is no inventory yet");
  return *commanded;
}
void Give(std::string itemType, std::int32_t amount) {
  Commanded().Add(itemType, amount, "Console");
}
void Deplete(std::string itemType) {
  // Consume does nothing when asked for more than the player has, so the exact count is read
  // first: with 7 owned it asks for 7.
  Commanded().Consume(itemType, Commanded().GetAmount(itemType), "Console");
}
std::vector<std::string> ItemNames() {
  std::vector<std::string> names;
  for (const GameItemInfo& info : InventoryGameItemInfoProvider().GetItemInfos()) names.push_back(info.Item);
  return names;
}
std::vector<std::string> Amounts() {
  return {"1", "100", "1000", "10000"};
}

}  // namespace

void InventoryCommandHandler::Initialize(IInventoryService* inventory) {
  commanded = inventory;
}

CONSOLE_COMMAND("Inventory.Give", "Give inventory items", Give, ItemNames, Amounts)
CONSOLE_COMMAND("Inventory.Deplete", "removes all of specified inventory item", Deplete, ItemNames)

}  // namespace Larkspire::ClientInventory
