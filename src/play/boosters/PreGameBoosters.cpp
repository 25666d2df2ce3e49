/*
 * Lets the player choose boosters before a level and puts the chosen ones on the board when it
 * starts. The controller clears the selection, has the view make one button per pre-game booster
 * and listens to its clicks. A click goes from the button through the view to the controller,
 * which changes the selection or starts a refill and then redraws the row from the selection and
 * the inventory. Choosing costs nothing: the applier later walks the same selection, and the
 * result handler pays when a booster is triggered.
 */
#include "play/boosters/PreGameBoosters.h"

#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberHelper.h"
#include "meta/economy/inventory/Inventory.h"
#include "ui/animations/ElementAnimation.h"

namespace PlayFlow {

TYPE(PreGameBoosterButton, method("InvokeClick", &PreGameBoosterButton::InvokeClick))
TYPE(PreGameBoostersView)

// --- the choice -------------------------------------------------------------------------------------------

SERVICE(SelectedPreGameBoosters)
SERVICE(BoosterSelectionModel)

bool SelectedPreGameBoosters::IsSelected(const std::shared_ptr<IBoosterDefinition>& definition) const {
  // Compares pointers, so a second definition object with the same id would not count as selected.
  return std::ranges::find(selectedDefinitions_, definition) != selectedDefinitions_.end();
}
void SelectedPreGameBoosters::Deselect(const std::shared_ptr<IBoosterDefinition>& definition) {
  // Erasing keeps the others in the order of choice, and a definition that isn't listed changes
  // nothing.
  auto at = std::ranges::find(selectedDefinitions_, definition);
  if (at != selectedDefinitions_.end()) selectedDefinitions_.erase(at);
}

// --- one button -------------------------------------------------------------------------------------------

void PreGameBoosterButton::fields(engine::Fields& f) {
  f("activeIcon", activeIcon), f("activePivot", activePivot), f("plusSign", plusSign),
      f("amountLabel", amountLabel), f("amountPivot", amountPivot), f("activeBackground", activeBackground);
  f("deactiveIcon", deactiveIcon), f("deactivePivot", deactivePivot), f("lockImage", lockImage),
      f("lockImageBackground", lockImageBackground);
  f("freeBoosterText", freeBoosterText), f("selectedIcon", selectedIcon), f("selectedPivot", selectedPivot),
      f("unlimited", unlimited), f("freeBoosterPivot", freeBoosterPivot), f("checkmark", checkmark),
      f("unlimitedTimer", unlimitedTimer);
  f("hidePivot", hidePivot), f("selectedOrActiveBackground", selectedOrActiveBackground),
      f("fadeCurve", fadeCurve), f("fadeInDuration", fadeInDuration),
      f("fadeInAmountStatusDuration", fadeInAmountStatusDuration),
      f("fadeInAmountStatusDelay", fadeInAmountStatusDelay), f("delayPerOrder", delayPerOrder),
      f("scaleCurve", scaleCurve), f("maxScaleMultiplier", maxScaleMultiplier);
}

// Has to come before the methods that set a state, since ShowAmountStatus reads the definition
// without a check.
void PreGameBoosterButton::Initialize(std::shared_ptr<IBoosterDefinition> booster) {
  definition_ = std::move(booster);
  activeIcon->setSprite(definition_->MetaData().sprite);
  selectedIcon->setSprite(definition_->MetaData().sprite);
  deactiveIcon->setSprite(definition_->MetaData().deactivedSprite);
}

// Shows at most one of plus sign, amount and free mark. A free token wins over the inventory: with
// a token and 3 owned just the free mark is on, without a token 3 owned show the amount and 0
// owned the plus sign. The free mark does not look at isActive, so SetAsSelected sets it again
// afterwards.
void PreGameBoosterButton::ShowAmountStatus(bool isActive) {
  const bool isFree = definition_->HasFreeToken();
  const std::int32_t owned = definition_->GetAmountInInventory();
  plusSign->setActive(isActive && !isFree && owned < 1);
  amountPivot->setActive(isActive && !isFree && owned > 0);
  freeBoosterPivot->setActive(isFree);
}
void PreGameBoosterButton::SetPivots(ButtonState state) {
  selectedOrActiveBackground->setActive(state != ButtonState::Deactive);
  deactivePivot->setActive(state == ButtonState::Deactive);
  activePivot->setActive(state == ButtonState::Active);
  selectedPivot->setActive(state == ButtonState::Selected);
  unlimited->object()->setActive(state == ButtonState::Selected);
  checkmark->setActive(state == ButtonState::Selected);
  ShowAmountStatus(state == ButtonState::Active);
}
void PreGameBoosterButton::SetAsActive(std::int32_t amountAvailable) {
  SetPivots(ButtonState::Active);
  // Undoes the zero alpha that SetToPreActiveStateAnimation may have left on the icon.
  activeIcon->setAlpha(1);
  SetAmount(amountAvailable);
}
// SetPivots turns on both the unlimited image and the checkmark, so it has to run first and the
// lines after it narrow that down. With neither flag set the checkmark remains; either flag
// removes it.
void PreGameBoosterButton::SetAsSelected(bool hasUnlimited, bool isFree) {
  SetPivots(ButtonState::Selected);
  unlimited->object()->setActive(hasUnlimited);
  freeBoosterPivot->setActive(isFree);
  checkmark->setActive(!hasUnlimited && !isFree);
}
void PreGameBoosterButton::InvokeClick() {
  if (definition_ && !deactivePivot->active()) Clicked(definition_->MetaData().id);
}

// Below one second the last text stays. 3725.9 seconds are cut to 3725 and read 01:02:05; hours
// are not wrapped into days, so 360000 seconds read 100:00:00.
void PreGameBoosterButton::UpdateUnlimitedTimer(double secondsLeft) {
  if (secondsLeft < 1) return;
  const auto seconds = static_cast<std::int64_t>(secondsLeft);
  unlimitedTimer->setText(fmt::format("{:02}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60));
}

// The starting point for AnimateActiveStateIn, which fades the background and an icon up from 0
// and lets FadeInAmountStatus bring the marks back.
void PreGameBoosterButton::SetToPreActiveStateAnimation() {
  for (const auto& pivot : {plusSign, amountPivot, freeBoosterPivot}) pivot->setActive(false);
  activeBackground->setAlpha(0);
  activeIcon->setAlpha(0);
}

// Plays a button's entrance, later for each place in the row: with a delayPerOrder of 0.1 the
// button of order 3 starts after 0.3 seconds.
Step PreGameBoosterButton::AnimateActiveStateIn(std::int32_t order) {
  const engine::Ref<PreGameBoosterButton> self(this);
  co_yield FiberHelper::Wait(static_cast<float>(order) * delayPerOrder);
  // The button may have been destroyed during the wait, and from here on its members are used.
  if (!self) co_return;
  Show();
  const bool isLocked = deactivePivot->active();
  const auto& icon = isLocked ? deactiveIcon : unlimited->object()->active() ? unlimited : activeIcon;
  engine::Place* pivot = (isLocked ? deactivePivot : activePivot)->place();
  std::vector<Step> steps;
  steps.push_back(UIFadeUtility::FadeAlpha(activeBackground, 0, 1, fadeInDuration, fadeCurve));
  steps.push_back(UIFadeUtility::FadeAlpha(icon, 0, 1, fadeInDuration, fadeCurve));
  steps.push_back(FiberAnimation::ScaleTransform(pivot, pivot->scale(), pivot->scale() * maxScaleMultiplier,
                                                 scaleCurve, fadeInDuration));
  steps.push_back(FadeInAmountStatus());
  co_yield FiberHelper::RunParallel(std::move(steps));
}

Step PreGameBoosterButton::FadeInAmountStatus() {
  const engine::Ref<PreGameBoosterButton> self(this);
  // Made transparent before the wait, or the lock would be visible until its own fade begins.
  lockImage->setAlpha(0);
  lockImageBackground->setAlpha(0);
  co_yield FiberHelper::Wait(fadeInAmountStatusDelay);
  if (!self) co_return;
  ShowAmountStatus(true);
  std::vector<engine::Ref<engine::Graphic>> shown;
  // The lock has to be asked about first, because ShowAmountStatus(true) above can turn on the
  // plus sign of a locked booster too.
  if (deactivePivot->active())
    shown = {lockImage, lockImageBackground};
  else if (plusSign->active())
    shown = {plusSign->get<engine::Graphic>()};
  else if (definition_->HasFreeToken())
    shown = {freeBoosterPivot->get<engine::Graphic>(), freeBoosterText};
  else
    shown = {amountPivot->get<engine::Graphic>(), amountLabel};
  std::vector<Step> steps;
  for (const auto& graphic : shown)
    if (graphic)
      steps.push_back(UIFadeUtility::FadeAlpha(graphic, 0, 1, fadeInAmountStatusDuration, fadeCurve));
  co_yield FiberHelper::RunParallel(std::move(steps));
}

// --- the row ----------------------------------------------------------------------------------------------

void PreGameBoostersView::CreateButtonsForDefinitions(const BoosterDefinitionList& definitions) {
  for (const auto& definition : definitions) {
    PreGameBoosterButton* button =
        engine::instantiate(preGameBoosterButtonTemplate.get(), buttonsParent.get());
    button->Clicked.add([this, definition](const InventoryItem&) { ButtonClicked(definition); });
    button->Initialize(definition);
    buttons_.push_back(button);
  }
}

PreGameBoostersViewController::PreGameBoostersViewController(const PreGameBoostersServices& services,
                                                             IPreGameBoostersView& view)
    : services_(services), fiber_(Fiber::Create()) {
  // The interface is cast across to the component behind it, so that view_ can tell when the view
  // is gone. A view that is no component would give null.
  view_.point(dynamic_cast<engine::Component*>(&view));
}

// Starts from an empty choice, so nothing selected for an earlier level is carried over. Locked
// boosters get a button as well; UpdateButtons shows them as locked.
void PreGameBoostersViewController::Initialize() {
  services_.selection.DeselectAll();
  BoosterDefinitionList offered;
  for (const auto& definition : services_.definitions.GetAll())
    if (definition->MetaData().preGame) offered.push_back(definition);
  view_->CreateButtonsForDefinitions(offered);
  buttonClicked_ = view_->ButtonClicked.add(
      [this](const std::shared_ptr<IBoosterDefinition>& definition) { OnButtonClicked(definition); });
  UpdateButtons();
}

// Draws each button anew from the services rather than from what was clicked.
void PreGameBoostersViewController::UpdateButtons() {
  if (!view_) return;
  for (PreGameBoosterButton* button : view_->Buttons()) {
    const auto& definition = button->BoosterDefinition();
    if (services_.selection.IsSelected(definition))
      button->SetAsSelected(false, false);
    else if (definition->IsUnlocked())
      button->SetAsActive(services_.inventory.GetAmount(definition->MetaData().id));
    else
      button->SetAsLocked();
  }
}

// With none owned and no free token a click asks for a refill. Otherwise it toggles: with 2 owned
// the first click selects, the next deselects, and the amount stays 2.
void PreGameBoostersViewController::OnButtonClicked(const std::shared_ptr<IBoosterDefinition>& definition) {
  const InventoryItem& id = definition->MetaData().id;
  if (services_.inventory.GetAmount(id) < 1 && !services_.freeTokens.HasToken(id)) {
    // The running refill has to end before refiller_ is replaced, since its fiber may still be
    // using the old one.
    fiber_->Terminate();
    refiller_ = services_.refillers.Create();
    fiber_->Start(refiller_->TryAndRefill(
        definition, [this](const BoosterRefill::RefillData& data) { OnRefillDone(data); }));
  } else if (services_.selection.IsSelected(definition)) {
    services_.selection.Deselect(definition);
  } else {
    services_.selection.Select(definition);
  }
  UpdateButtons();
}

// A successful refill selects the booster without another click. The row is redrawn after a
// failure as well.
void PreGameBoostersViewController::OnRefillDone(const BoosterRefill::RefillData& refillData) {
  if (refillData.Succeeded) services_.selection.Select(refillData.BoosterDefinition);
  UpdateButtons();
}

class PreGameBoostersViewControllerFactory final : public IPreGameBoostersViewControllerFactory {
 public:
  PreGameBoostersViewControllerFactory(ISelectedPreGameBoosters* selection, IBoosterDefinitions* definitions,
                                       IInventoryService* inventory, IBoosterRefillerFactory* refillers,
                                       IBoosterFreeTokens* freeTokens)
      : services_{*selection, *definitions, *inventory, *refillers, *freeTokens} {}
  std::shared_ptr<IPreGameBoostersViewController> Create(IPreGameBoostersView* view) override {
    return std::make_shared<PreGameBoostersViewController>(services_, *view);
  }

 private:
  PreGameBoostersServices services_;
};
SERVICE(PreGameBoostersViewControllerFactory, ISelectedPreGameBoosters, IBoosterDefinitions,
        IInventoryService, IBoosterRefillerFactory, IBoosterFreeTokens)

// --- at the start of the level ----------------------------------------------------------------------------

// Pays for one booster once it lies on the board.
class PreGameBoosterApplierResultHandler final : public IBoosterResultHandler {
 public:
  PreGameBoosterApplierResultHandler(IInventoryService& inventory, IBoosterFreeTokens& freeTokens,
                                     std::shared_ptr<IBoosterDefinition> definition)
      : inventory_(inventory), freeTokens_(freeTokens), definition_(std::move(definition)) {}
  void BoosterTriggered() override {
    const InventoryItem& id = definition_->MetaData().id;
    // A free token goes first and the inventory is charged when none could be spent, so one
    // booster costs one or the other: with a token and 2 owned, 2 remain.
    if (!freeTokens_.TrySpendToken(id, BoosterAnalyticsTags::PreGameBooster))
      inventory_.Consume(id, 1, BoosterAnalyticsTags::PreGameBooster);
  }
  // A booster that is cancelled costs nothing.
  void BoosterCancelled() override {}

 private:
  IInventoryService& inventory_;
  IBoosterFreeTokens& freeTokens_;
  std::shared_ptr<IBoosterDefinition> definition_;
};
class PreGameBoosterApplierResultHandlerFactory final : public IPreGameBoosterApplierResultHandlerFactory {
 public:
  PreGameBoosterApplierResultHandlerFactory(IInventoryService* inventory, IBoosterFreeTokens* freeTokens)
      : inventory_(*inventory), freeTokens_(*freeTokens) {}
  std::unique_ptr<IBoosterResultHandler> Create(IBoosterUtility*,
                                                std::shared_ptr<IBoosterDefinition> definition) override {
    return std::make_unique<PreGameBoosterApplierResultHandler>(inventory_, freeTokens_,
                                                                std::move(definition));
  }

 private:
  IInventoryService& inventory_;
  IBoosterFreeTokens& freeTokens_;
};
SERVICE(PreGameBoosterApplierResultHandlerFactory, IInventoryService, IBoosterFreeTokens)
SERVICE(PreGameBoostersApplier, IReadOnlySelectedPreGameBoosters, IPreGameBoosterApplierResultHandlerFactory)

Step PreGameBoostersApplier::Run(IBoosterUtility* boosterUtility) {
  // Walks a copy, because the selection may change while this step is suspended.
  for (const auto& definition : BoosterDefinitionList(selection_.SelectedDefinitions())) {
    // Lives to the end of the pass, as the utility gets a bare pointer to it while the booster
    // runs.
    auto payment = resultHandlers_.Create(boosterUtility, definition);
    co_yield boosterUtility->TryPlaceAndRunBooster(definition->MetaData().id, payment.get());
    // Also waits after the last one: three boosters add 1.5 seconds in all.
    co_yield FiberHelper::Wait(WAIT_TIME_BETWEEN_RUNNING_BOOSTERS);
  }
}

}  // namespace PlayFlow
