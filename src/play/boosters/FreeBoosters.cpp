/*
 * Hands out boosters as the player progresses and keeps count of free tokens in the inventory. Two
 * listeners react to ProgressChanged: one lends tokens for the pre-game lesson and swaps them for
 * real boosters a level later, the other gives some of each newly unlocked booster. The second
 * then starts a fiber that shows one unlock view after another on the main view. Tokens and real
 * boosters share the inventory but have different ids, so spending one leaves the other alone.
 */
#include "play/boosters/FreeBoosters.h"

#include <algorithm>

#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "meta/economy/inventory/Inventory.h"
#include "player/progress/MainProgression.h"
#include "ui/localization/L.h"
#include "ui/screens/MainView.h"
#include "ui/views/ViewPresentation.h"

namespace PlayFlow {

using BoosterAnalyticsTags::FreeBoosters;

TYPE(PreGameBoostersTutorialConditionSettings)
TYPE(BoosterUnlockViewDatabaseEntry)
TYPE(BoosterUnlockViewDatabase)
TYPE(BoosterUnlockView)

// --- tokens -----------------------------------------------------------------------------------------------

namespace {

// An item that reads "Bomb" has its tokens counted under "Bomb_Free".
std::string tokenOf(const InventoryItem& booster) {
  return booster.ToString() + BoosterFreeTokens::FREE_TAG;
}
// Any type other than PreGame matches the definitions whose preGame is false.
bool isOfType(const IBoosterDefinition& definition, Tokens type) {
  return definition.MetaData().preGame == (type == Tokens::PreGame);
}

}  // namespace

std::int32_t BoosterFreeTokens::Amount(const InventoryItem& boosterTypeId) const {
  return inventory_.GetAmount(tokenOf(boosterTypeId));
}
// Looks only at boosters that have a definition; a token for another id is not noticed here.
bool BoosterFreeTokens::HasAnyOfType(Tokens type) const {
  return std::ranges::any_of(definitions_.GetAll(), [&](const auto& definition) {
    return isOfType(*definition, type) && HasToken(definition->MetaData().id);
  });
}
bool BoosterFreeTokens::TrySpendToken(const InventoryItem& boosterTypeId, const std::string& analyticsTag) {
  // An id without a definition is refused even if tokens are stored for it. Both checks come
  // before Consume, so a false result means the inventory was not touched.
  const bool known = std::ranges::any_of(definitions_.GetAll(), [&](const auto& definition) {
    return definition->MetaData().id == boosterTypeId;
  });
  if (!known || !HasToken(boosterTypeId)) return false;
  inventory_.Consume(tokenOf(boosterTypeId), 1, analyticsTag);
  return true;
}
void BoosterFreeTokens::AddTokens(const InventoryItem& boosterTypeId, std::int32_t amount,
                                  const std::string& analyticsTag) {
  inventory_.Add(tokenOf(boosterTypeId), amount, analyticsTag);
}
void BoosterFreeTokens::AddTokensForAllOfType(Tokens type, std::int32_t amount,
                                              const std::string& analyticsTag) {
  for (const auto& definition : definitions_.GetAll())
    if (isOfType(*definition, type)) AddTokens(definition->MetaData().id, amount, analyticsTag);
}
// Consumes the whole amount at once, so a booster with 4 tokens ends with none, while its real
// count stays as it is.
void BoosterFreeTokens::RemoveAllTokensForType(Tokens type, const std::string& analyticsTag) {
  for (const auto& definition : definitions_.GetAll()) {
    const InventoryItem& id = definition->MetaData().id;
    if (isOfType(*definition, type)) inventory_.Consume(tokenOf(id), Amount(id), analyticsTag);
  }
}

class PreGameBoostersTutorialProgressionRequiredGetter final
    : public IPreGameBoostersTutorialProgressionRequiredGetter {
 public:
  std::int32_t Get() override {
    // The settings asset is read on the first call and the number kept, so later calls do not load
    // it again.
    if (!required_)
      required_ = AssetModels::Get<PreGameBoostersTutorialConditionSettings>(
                      "PreGameBoostersTutorialConditionSettings")
                      ->progressionRequired;
    return *required_;
  }

 private:
  std::optional<std::int32_t> required_;
};
SERVICE(PreGameBoostersTutorialProgressionRequiredGetter)

BoostersFreeTokenGiver::BoostersFreeTokenGiver(
    IBoosterFreeTokens& freeTokens, IMainProgressionModel& mainProgression,
    IPreGameBoostersTutorialProgressionRequiredGetter& progressionRequired, IInventoryService& inventory)
    : freeTokens_(freeTokens),
      mainProgression_(mainProgression),
      inventory_(inventory),
      progressionRequired_(progressionRequired.Get()),
      progressChanged_(mainProgression.ProgressChanged.add([this] { OnProgressChanged(); })) {}

// Compares progress for equality, not for having passed a level. With 3 required, tokens are lent
// when progress is 3 and real boosters given when it is 4; other values do nothing.
void BoostersFreeTokenGiver::OnProgressChanged() {
  static constexpr const char* lent[] = {InventoryItem::BoosterBomb, InventoryItem::BoosterRocket,
                                         InventoryItem::BoosterMagic};
  const std::int32_t progress = mainProgression_.Progress();
  if (progress == progressionRequired_) {
    for (const char* booster : lent)
      if (!freeTokens_.HasToken(booster)) freeTokens_.AddTokens(booster, 1, FreeBoosters);
  } else if (progress == progressionRequired_ + 1) {
    // A token the player has already used makes TrySpendToken return false, which is ignored: the
    // 3 real boosters are added either way.
    for (const char* booster : lent) freeTokens_.TrySpendToken(booster, FreeBoosters);
    for (const char* booster : lent) inventory_.Add(booster, 3, FreeBoosters);
  }
}

// --- unlock views -----------------------------------------------------------------------------------------

const IBoosterUnlockViewDatabaseEntry* BoosterUnlockViewDatabase::GetEntryMatchingDefinition(
    const IBoosterDefinition& definition) const {
  // The first entry with the id wins. The pointer leads into the entries vector, so it holds only
  // while that vector is unchanged.
  auto at = std::ranges::find(entries, definition.MetaData().id, &BoosterUnlockViewDatabaseEntry::id);
  return at == entries.end() ? nullptr : &*at;
}

// Title, subtitle and body are looked up through L::Get, while the amount is shown as a plain
// number.
void BoosterUnlockView::Initialize(const IBoosterUnlockViewDatabaseEntry& entry,
                                   const engine::Asset<engine::Sprite>& boosterSprite) {
  titleLabel->setText(L::Get(entry.Title()));
  subtitleLabel->setText(L::Get(entry.Subtitle()));
  bodyLabel->setText(L::Get(entry.Body()));
  amountLabel->setText(std::to_string(entry.AmountToGiveForFree()));
  boosterIcon->setSprite(boosterSprite);
  // The click only sets a flag. Introduce polls it and closes the view itself.
  button->clicked.add(engine::Ref<engine::Component>(this), [this] { isDone_ = true; });
}

// The database is taken from assets_, not from the parameter, which has been moved from by then.
// This relies on assets_ being declared before database_.
BoosterUnlockViewController::BoosterUnlockViewController(
    const IBoosterDefinitions& definitions, IMainProgressionModel& mainProgression,
    IInventoryService& inventory, QuellarModules::ViewFramework::IViewStack& viewStack,
    QuellarModules::ViewFramework::IViewPresentation& viewPresentation,
    const QuellarModules::CanvasViews::IInputController& inputController, std::unique_ptr<IAssetModel> assets)
    : definitions_(definitions),
      mainProgression_(mainProgression),
      inventory_(inventory),
      viewStack_(viewStack),
      viewPresentation_(viewPresentation),
      inputController_(inputController),
      assets_(std::move(assets)),
      database_(*assets_->GetBoosterUnlockViewDatabase()),
      progressChanged_(mainProgression.ProgressChanged.add([this] { OnProgressChanged(); })) {}

void BoosterUnlockViewController::OnProgressChanged() {
  BoosterDefinitionList unlocked;
  for (const auto& definition : definitions_.GetAll()) {
    const IBoosterUnlockViewDatabaseEntry* entry = database_.GetEntryMatchingDefinition(*definition);
    // Progress counts finished levels and unlockAtLevelIndex starts from 1, so at progress 7 a
    // booster with index 8 is given, but not one with 7 or 9. Without a database entry there is no
    // gift and no view.
    if (!entry || definition->MetaData().unlockAtLevelIndex != mainProgression_.Progress() + 1) continue;
    // Given at once and not when the view is closed, so the gift does not depend on the view being
    // shown.
    inventory_.Add(entry->Id(), entry->AmountToGiveForFree(), FreeBoosters);
    unlocked.push_back(definition);
  }
  if (!unlocked.empty()) fibers_.Run(Introduce(std::move(unlocked)));
}

// Shows the views one by one and waits for the main view before each, as the player may have moved
// on meanwhile.
Step BoosterUnlockViewController::Introduce(BoosterDefinitionList unlocked) {
  for (const auto& definition : unlocked) {
    // Not while it comes in, before what was won, nor while a chest opens there.
    while (!dynamic_cast<Dunmere::MainScreen::MainView*>(viewStack_.TopView()) ||
           !inputController_.InputEnabled())
      co_yield nullptr;
    IBoosterUnlockView* view = assets_->CreateBoosterUnlockView();
    // Tells whether the view's object still exists. If something else destroys it, the wait ends
    // and the view is not closed a second time.
    const engine::Ref<engine::Object> object(view->gameObject());
    viewPresentation_.ShowView(view);
    // The entry is not null, because OnProgressChanged puts only definitions with an entry in the
    // list.
    view->Initialize(*database_.GetEntryMatchingDefinition(*definition), definition->MetaData().sprite);
    while (object && !view->IsDone()) co_yield nullptr;
    if (object) viewPresentation_.CloseAndDestroyView(view, true);
  }
}

}  // namespace PlayFlow
