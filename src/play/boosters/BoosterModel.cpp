/*
 * Answers which boosters exist, whether they are unlocked or unlimited, and how many the player
 * owns, and wires up the objects that do so. Definitions are made from the loaded metadata, one
 * per entry, and put their questions to the model, the tokens and the services when asked. The
 * model in turn finds definitions by id and passes amounts and spending on to the inventory.
 * Because model and definitions refer to each other, the builder has to create them in a fixed
 * order.
 */
#include "play/boosters/BoosterModel.h"

#include <algorithm>

#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "meta/economy/inventory/Inventory.h"
#include "play/boosters/BoosterOverlay.h"
#include "play/boosters/FreeBoosters.h"
#include "player/progress/MainProgression.h"
#include "ui/views/ViewPresentation.h"

namespace PlayFlow {

TYPE(BoostersMetaData)

const BoostersMetaData& BoostersMetaData::Load() {
  return *AssetModels::Get<BoostersMetaData>("Boosters/BoostersMetaData");
}
const BoosterMetaData* BoostersMetaData::Get(const InventoryItem& id) const {
  // Compares by the id member and returns a pointer into the list, which stays valid only while
  // the list is unchanged.
  auto at = std::ranges::find(metaData, id, &BoosterMetaData::id);
  return at == metaData.end() ? nullptr : &*at;
}

BoosterOverlayDatabase* AssetModel::GetBoosterOverlayDatabase() {
  return AssetModels::Get<BoosterOverlayDatabase>("Boosters/BoosterOverlayDatabase");
}
BoostersMetaData* AssetModel::GetBoostersMetaData() {
  return AssetModels::Get<BoostersMetaData>("Boosters/BoostersMetaData");
}
IBoosterUnlockViewDatabase* AssetModel::GetBoosterUnlockViewDatabase() {
  return AssetModels::Get<IBoosterUnlockViewDatabase>("Boosters/BoosterUnlockViewDatabase");
}
IBoosterUnlockView* AssetModel::CreateBoosterUnlockView() {
  return AssetModels::Create<IBoosterUnlockView>("Boosters/BoosterUnlockView");
}

std::string_view BoosterMapping::GetPowerPieceId(std::string_view boosterId) {
  if (boosterId == InventoryItem::BoosterRocket) return "h";
  if (boosterId == InventoryItem::BoosterBomb) return "b";
  if (boosterId == InventoryItem::BoosterMagic) return "m";
  if (boosterId == InventoryItem::BoosterHelperMissile) return "s";
  // An id without a power piece gives an empty view rather than an error.
  return "";
}

bool BoosterDefinition::HasUnlimited() const {
  // The timed item is named after the booster: an id of X is looked up as X_Unlimited. It has to
  // exist and have time left, so an expired one does not count.
  const std::string item = metaData_.id.ToString() + "_Unlimited";
  return unlimitedItems_.Exists(item) && unlimitedItems_.GetTimeLeft(item) > TimeSpan();
}
bool BoosterDefinition::IsUnlocked() const {
  // Unlocks one step before the configured number: with unlockAtLevelIndex at 10, a progress of 9
  // is enough.
  return mainProgression_.Progress() >= metaData_.unlockAtLevelIndex - 1;
}

void BoosterDefinitions::Initialize(const BoostersMetaData& metaData, const IBoosterModel& model,
                                    IBoosterFreeTokens& freeTokens,
                                    const IUnlimitedItemsService& unlimitedItems,
                                    const IMainProgressionModel& mainProgression) {
  // The filled list is itself the sign that this has run, so empty metadata leaves the way open
  // for another call.
  if (!definitions_.empty()) return;
  for (const BoosterMetaData& one : metaData.GetAll())
    definitions_.push_back(
        std::make_shared<BoosterDefinition>(one, model, freeTokens, unlimitedItems, mainProgression));
}

std::shared_ptr<IBoosterDefinition> BoosterModel::GetBoosterDefinition(
    const InventoryItem& boosterTypeId) const {
  // Walks the list in metadata order, so the first of two equal ids wins, and an unknown id gives
  // null.
  for (const auto& definition : Boosters())
    if (definition->MetaData().id == boosterTypeId) return definition;
  return nullptr;
}
std::int32_t BoosterModel::GetAmountInInventory(const InventoryItem& boosterTypeId) const {
  return inventory_.GetAmount(boosterTypeId);
}
void BoosterModel::ConsumeBooster(const InventoryItem& boosterTypeId, std::int32_t amount,
                                  const std::string& analyticsTag) {
  inventory_.Consume(boosterTypeId, amount, analyticsTag);
}

// The parts refer to one another by address. Holding each through a unique_ptr keeps those
// addresses the same when the struct is moved.
struct BoostersSystem {
  std::unique_ptr<BoosterDefinitions> boosterDefinitions;
  std::unique_ptr<BoosterModel> boosters;
  std::unique_ptr<BoosterFreeTokens> boosterFreeTokens;
  std::unique_ptr<BoostersFreeTokenGiver> freeTokenGiver;
  std::unique_ptr<BoosterUnlockViewController> unlockViewController;
};
struct BoostersSystemBuilder {
  static BoostersSystem Build(IInventoryService* inventory, IUnlimitedItemsService* unlimitedItems,
                              IMainProgressionModel* mainProgression,
                              IPreGameBoostersTutorialProgressionRequiredGetter* tutorialProgressionRequired,
                              QuellarModules::ViewFramework::IViewStack* viewStack,
                              QuellarModules::ViewFramework::IViewPresentation* viewPresentation,
                              QuellarModules::CanvasViews::IInputController* inputController) {
    BoostersSystem system;
    // Created empty to break the circle: the model and the tokens need a reference to the
    // definitions, while each definition needs the model and the tokens.
    system.boosterDefinitions = std::make_unique<BoosterDefinitions>();
    system.boosters = std::make_unique<BoosterModel>(*inventory, *system.boosterDefinitions);
    system.boosterFreeTokens = std::make_unique<BoosterFreeTokens>(*inventory, *system.boosterDefinitions);
    // Has to follow the two lines above, whose objects it dereferences. It fills the same list
    // that the model already refers to, so the model sees the boosters without being told.
    system.boosterDefinitions->Initialize(BoostersMetaData::Load(), *system.boosters,
                                          *system.boosterFreeTokens, *unlimitedItems, *mainProgression);
    system.freeTokenGiver = std::make_unique<BoostersFreeTokenGiver>(
        *system.boosterFreeTokens, *mainProgression, *tutorialProgressionRequired, *inventory);
    system.unlockViewController = std::make_unique<BoosterUnlockViewController>(
        *system.boosterDefinitions, *mainProgression, *inventory, *viewStack, *viewPresentation,
        *inputController, std::make_unique<AssetModel>());
    return system;
  }
};
BUILDER(BoostersSystemBuilder)

}  // namespace PlayFlow
