/*
 * Shows the boosters a player can pick during a level and reports which one was pressed. Each
 * button draws one booster from the state its panel hands it and keeps no selection of its own.
 * Code that drives booster use works through the interface: it listens for presses, writes the
 * selection, then asks for an update. The base panel redraws when told to, while the in-game one
 * also checks every frame, so changes on the board show without a call.
 */
#pragma once

#include "engine/canvas/Button.h"
#include "engine/canvas/Text.h"
#include "meta/economy/rewards/RewardTransactionTarget.h"
#include "play/boosters/BoosterOverlay.h"
#include "play/stages/VisualLevelAttempt.h"
#include "play/tutorials/Highlights.h"
#include "ui/animations/ElementAnimation.h"

// The strip of boosters below the board.
namespace PlayFlow {

// Besides being pressed, a button is a target for rewards: its item id names the booster that it
// stands for, and its rectangle gives the place on screen.
class BoosterButton final : public engine::Component, public IRewardTransactionTarget {
 public:
  void fields(engine::Fields& f) override {
    f("activeIcon", activeIcon), f("deactiveIcon", deactiveIcon), f("selectedIcon", selectedIcon);
    f("selectedPivot", selectedPivot), f("freePivot", freePivot), f("activePivot", activePivot),
        f("deactivePivot", deactivePivot), f("lockedPivot", lockedPivot), f("plusSign", plusSign),
        f("amountPivot", amountPivot);
    f("amountLabel", amountLabel), f("selectedNameLabel", selectedNameLabel),
        f("selectedDescriptionLabel", selectedDescriptionLabel), f("button", button);
    f("tutorialHighlightElement", tutorialHighlightElement);
  }
  void started() override;
  void SetData(std::shared_ptr<IBoosterDefinition> definition);
  void UpdateButton(DunmereGameBoard::IVisualLevelAttempt& visualLevelAttempt, bool deactive, bool isSelected,
                    bool isFree);
  // Writes the label alone. The plus sign and the amount pivot change at the next UpdateButton
  // that ends in the active state.
  void SetAmount(std::int32_t amount) override { amountLabel->setText(std::to_string(amount)); }
  // None until SetData has supplied a definition, so it can be asked at any time.
  const InventoryItem& BoosterId() const { return booster_ ? booster_->MetaData().id : InventoryItem::None; }
  ::GameItemId GameItemId() const override { return {"Inventory", BoosterId()}; }
  engine::RectPlace* RectTransform() const override { return object()->rect(); }
  engine::Event<const InventoryItem&> OnClick;

  engine::Ref<engine::Image> activeIcon, deactiveIcon, selectedIcon;
  // After an update one of selected, active, deactive and locked is on. The free mark is switched
  // separately, and the plus sign and amount are refreshed just in the active state.
  engine::Ref<engine::Object> selectedPivot, freePivot, activePivot, deactivePivot, lockedPivot, plusSign,
      amountPivot;
  engine::Ref<engine::Text> amountLabel, selectedNameLabel,
      selectedDescriptionLabel;  // the last two: or none
  engine::Ref<engine::Button> button;
  engine::Ref<DunmereGameBoard::Tutorials::TutorialHighlightElement> tutorialHighlightElement;  // or none
  // Handed over by the panel at run time, which is why fields() does not list it.
  engine::Ref<engine::Place> SelectedContentPivot;  // or none: the selected state is shown in the button

 private:
  void InvokeClick();
  void ShowOnly(const engine::Ref<engine::Object>& pivot);
  std::shared_ptr<IBoosterDefinition> booster_;
};

// What a driver of booster use needs from a panel. The protected destructor keeps it from being
// deleted through this type.
class IInGameBoosterPanelComponent {
 public:
  virtual BoosterConfirmationOverlayContainer* ConfirmationOverlayContainer() const = 0;
  virtual void SetHidden(bool hide) = 0;
  virtual void UpdateAfterBoosterUsage(const InventoryItem& boosterId) = 0;
  virtual void SetupBoosterButtons(BoosterDefinitionList boosters, IBoosterUtility& boosterUtility) = 0;
  engine::Event<const InventoryItem&> BoosterButtonClicked;
  InventoryItem SelectedBooster;  // shown by the next update
  // Like the selection, it takes effect at the next update, and it makes even the selected booster
  // count as deactive.
  bool DisableAllBoosters = false;

 protected:
  ~IInGameBoosterPanelComponent() = default;
};

class BoosterPanel : public engine::Component, public IInGameBoosterPanelComponent {
 public:
  void fields(engine::Fields& f) override {
    f("activationPivot", activationPivot), f("buttonTemplate", buttonTemplate), f("panel", panel),
        f("showHideAnimator", showHideAnimator),
        f("confirmationOverlayContainer", confirmationOverlayContainer),
        f("selectedBoosterButtonPivot", selectedBoosterButtonPivot);
  }
  // The animation must not run on after the panel it moves is gone.
  void destroyed() override { Fiber::TerminateIfAble(showHideFiber_); }

  void Initialize(DunmereGameBoard::IVisualLevelAttempt& visualLevelAttempt);
  BoosterConfirmationOverlayContainer* ConfirmationOverlayContainer() const override {
    return confirmationOverlayContainer.get();
  }
  void SetHidden(bool hide) override;
  void UpdateAfterBoosterUsage(const InventoryItem& boosterId) override;
  void SetupBoosterButtons(BoosterDefinitionList boosters, IBoosterUtility& boosterUtility) override;
  IBoosterUtility* BoosterUtility() const { return boosterUtility_; }
  bool HasActivePivot() const { return activationPivot->active(); }
  void SetActiveState(bool active) { activationPivot->setActive(active); }
  engine::Place* GetButton(const InventoryItem& boosterId) const;  // none for a booster without one

  engine::Ref<engine::Object> activationPivot;
  engine::Asset<BoosterButton> buttonTemplate;
  engine::Ref<engine::Place> panel, selectedBoosterButtonPivot;  // the latter may be none
  engine::Ref<ViewElements::BaseElementAnimation> showHideAnimator;
  engine::Ref<BoosterConfirmationOverlayContainer> confirmationOverlayContainer;

 protected:
  // Called at the end of SetupBoosterButtons, when boosterUtility_ is set and buttons_ is filled,
  // so an override may use both.
  virtual void OnButtonsSetup() {}
  // These three are borrowed, not owned. The stage stays null until StageChanged has fired.
  IBoosterUtility* boosterUtility_ = nullptr;
  play::ILevelStage* levelStage_ = nullptr;
  DunmereGameBoard::IVisualLevelAttempt* visualLevelAttempt_ = nullptr;
  // In order of unlock level, as SetupBoosterButtons sorted them.
  std::vector<engine::Ref<BoosterButton>> buttons_;

 private:
  std::shared_ptr<Fiber> showHideFiber_;
  engine::ScopedToken stageChanged_;
  // The state last asked for, not how far the animation has got. It starts as shown, so a first
  // SetHidden(false) does nothing.
  bool hidden_ = false;
};

// The panel of a level: its buttons follow what happens on the board.
class InGameBoosterPanel final : public BoosterPanel {
 public:
  void frame() override;

 protected:
  void OnButtonsSetup() override;

 private:
  engine::ScopedToken availabilityChanged_;
  // Starts true, so the first frame that has a stage runs the update without waiting for a move or
  // a change in availability.
  bool buttonStateDirty_ = true;
};

}  // namespace PlayFlow
