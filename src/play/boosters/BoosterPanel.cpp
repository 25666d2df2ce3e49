/*
 * Builds a row of booster buttons and redraws them as selection, stock and permission change.
 * Initialize comes first, since SetupBoosterButtons draws each new button with the stored attempt.
 * A press travels from the button's OnClick to the panel's BoosterButtonClicked and changes no
 * selection here. SelectedBooster and DisableAllBoosters are set from outside and show at the next
 * redraw, which passes through UpdateButton.
 */
#include "play/boosters/BoosterPanel.h"

#include <algorithm>

#include "play/stages/LevelStage.h"
#include "ui/localization/L.h"

namespace PlayFlow {

TYPE(BoosterButton)
TYPE(BoosterPanel)
TYPE(InGameBoosterPanel)

// --- one button -------------------------------------------------------------------------------------------

void BoosterButton::started() {
  button->clicked.add(engine::Ref<engine::Component>(this), [this] { InvokeClick(); });
}
void BoosterButton::SetData(std::shared_ptr<IBoosterDefinition> definition) {
  booster_ = std::move(definition);
  if (tutorialHighlightElement && booster_) tutorialHighlightElement->SetElementID(BoosterId());
}
// The pivots left by the last UpdateButton decide whether a press counts. A deactive button stays
// interactable, so this check is what stops it; a selected one still reports its press.
void BoosterButton::InvokeClick() {
  if (booster_ && !deactivePivot->active() && !lockedPivot->active()) OnClick(BoosterId());
}

// Pass one of the four state members itself: the match is by address, so a copy would hide all
// four. The selected content moves under the shared pivot while selected and back under its button
// otherwise.
void BoosterButton::ShowOnly(const engine::Ref<engine::Object>& pivot) {
  engine::Place* home =
      &pivot == &selectedPivot && SelectedContentPivot ? SelectedContentPivot.get() : place();
  if (selectedPivot->place()->parent() != home) selectedPivot->place()->setParent(home);
  for (auto* one : {&selectedPivot, &activePivot, &deactivePivot, &lockedPivot})
    (*one)->setActive(one == &pivot);
}

// Needs a definition from SetData. Locked wins over selected, selected over deactive, and active
// is what remains.
void BoosterButton::UpdateButton(DunmereGameBoard::IVisualLevelAttempt& visualLevelAttempt, bool deactive,
                                 bool isSelected, bool isFree) {
  const BoosterMetaData& data = booster_->MetaData();
  activeIcon->setSprite(data.sprite);
  selectedIcon->setSprite(data.sprite);
  deactiveIcon->setSprite(data.deactivedSprite);
  const bool locked = visualLevelAttempt.BoosterUtility().IsBoosterLocked(*data.id.value);
  button->interactable = !locked;
  // Selecting a free booster hides its mark, but a locked one keeps it, as it gets the locked look
  // even with isSelected set.
  freePivot->setActive(isFree && (locked || !isSelected));
  if (locked) return ShowOnly(lockedPivot);
  if (isSelected) {
    if (selectedNameLabel) selectedNameLabel->setText(L::Get(data.name));
    if (selectedDescriptionLabel) selectedDescriptionLabel->setText(L::Get(data.inGameDescription));
    return ShowOnly(selectedPivot);
  }
  if (deactive) return ShowOnly(deactivePivot);
  ShowOnly(activePivot);
  // With 2 owned and not free, the amount shows 2; with 0 owned, the plus sign replaces it; a free
  // booster shows neither.
  const std::int32_t owned = booster_->GetAmountInInventory();
  plusSign->setActive(!isFree && owned < 1);
  amountPivot->setActive(!isFree && owned > 0);
  SetAmount(owned);
}

// --- the panel --------------------------------------------------------------------------------------------

void BoosterPanel::Initialize(DunmereGameBoard::IVisualLevelAttempt& visualLevelAttempt) {
  visualLevelAttempt_ = &visualLevelAttempt;
  stageChanged_ =
      visualLevelAttempt.StageChanged.add([this](play::ILevelStage& stage) { levelStage_ = &stage; });
}

void BoosterPanel::SetupBoosterButtons(BoosterDefinitionList boosters, IBoosterUtility& boosterUtility) {
  boosterUtility_ = &boosterUtility;
  // Equal unlock levels keep their given order: 9, 5, 9 becomes 5, then the first 9, then the
  // second.
  std::ranges::stable_sort(boosters, {},
                           [](const auto& booster) { return booster->MetaData().unlockAtLevelIndex; });
  boosterUtility.InjectBoosterDefinitions(boosters);
  for (const auto& booster : boosters) {
    BoosterButton* button = engine::instantiate(buttonTemplate.get(), panel.get());
    // Set before UpdateButton, because ShowOnly picks the parent of the selected content from it.
    button->SelectedContentPivot = selectedBoosterButtonPivot;
    button->SetData(booster);
    button->UpdateButton(*visualLevelAttempt_, false, booster->MetaData().id == SelectedBooster, false);
    button->OnClick.add([this](const InventoryItem& id) { BoosterButtonClicked(id); });
    buttons_.emplace_back(button);
  }
  OnButtonsSetup();
}

void BoosterPanel::UpdateAfterBoosterUsage(const InventoryItem&) {
  for (const auto& button : buttons_) {
    const InventoryItem& id = button->BoosterId();
    const bool isSelected = id == SelectedBooster;
    const bool deactive = DisableAllBoosters || (SelectedBooster.value && !isSelected) ||
                          !boosterUtility_->IsBoosterAllowed(*id.value);
    button->UpdateButton(*visualLevelAttempt_, deactive, isSelected,
                         boosterUtility_->IsBoosterFree(*id.value));
  }
}

void BoosterPanel::SetHidden(bool hide) {
  // Asking again for the current state leaves a running animation alone.
  if (std::exchange(hidden_, hide) == hide) return;
  Fiber::TerminateIfAble(showHideFiber_);
  showHideFiber_ = Fiber::Create(hide ? showHideAnimator->AnimateOut() : showHideAnimator->AnimateIn());
}

engine::Place* BoosterPanel::GetButton(const InventoryItem& boosterId) const {
  auto at = std::ranges::find_if(buttons_, [&](const auto& one) { return one->BoosterId() == boosterId; });
  return at == buttons_.end() ? nullptr : (*at)->place();
}

void InGameBoosterPanel::OnButtonsSetup() {
  // Raises a flag instead of redrawing, so several changes before a frame cost one redraw.
  availabilityChanged_ =
      boosterUtility_->BoosterAvailabilityChanged.add([this] { buttonStateDirty_ = true; });
}

void InGameBoosterPanel::frame() {
  if (!visualLevelAttempt_ || !levelStage_) return;
  const bool hasMoved = levelStage_->GameBoard().MovesTracker.MovesUsed() >= 1;
  // Once a move is used and the activation pivot is on, each frame redraws; otherwise it takes a
  // raised flag.
  if (!(hasMoved && HasActivePivot()) && !buttonStateDirty_) return;
  // An attempt that has not started counts as running, and its runner is asked only after the
  // start.
  const bool isRunning = !levelStage_->AttemptStarted() || !levelStage_->AttemptRunner().IsDecided();
  for (const auto& button : buttons_) {
    const std::string& id = *button->BoosterId().value;
    const bool isSelected = button->BoosterId() == SelectedBooster;
    const bool usable = isRunning && !DisableAllBoosters && (!SelectedBooster.value || isSelected) &&
                        boosterUtility_->IsBoosterAllowed(id);
    button->UpdateButton(*visualLevelAttempt_, !usable, isSelected, boosterUtility_->IsBoosterFree(id));
  }
  buttonStateDirty_ = false;
}

}  // namespace PlayFlow
