/*
 * Takes a choice of boosters from the buttons to the start of a level, by way of the selection,
 * the controller that changes it and the applier that plays it out. One object holds the selection
 * behind two interfaces, so the controller can change it while the applier can just read it.
 * Events carry clicks up to the controller, and its SetAs calls carry the state back down.
 * BoosterSelectionModel is a separate choice, kept by id, that shares nothing with this.
 */
#pragma once

#include <set>

#include "engine/canvas/Image.h"
#include "engine/canvas/Text.h"
#include "engine/math/Curve.h"
#include "foundation/fibers/Fiber.h"
#include "meta/economy/rewards/RewardTransactionTarget.h"
#include "play/boosters/BoosterModel.h"
#include "play/boosters/BoosterRefilling.h"

// Boosters that are chosen before a level and lie on its board when it starts.
namespace PlayFlow {

using QuellarModules::Inventory::IInventoryService;

// --- the choice -------------------------------------------------------------------------------------------

class ISelectedPreGameBoosters {
 public:
  virtual ~ISelectedPreGameBoosters() = default;
  virtual bool IsSelected(const std::shared_ptr<IBoosterDefinition>& definition) const = 0;
  virtual void Select(const std::shared_ptr<IBoosterDefinition>& definition) = 0;
  virtual void Deselect(const std::shared_ptr<IBoosterDefinition>& definition) = 0;
  virtual void DeselectAll() = 0;
};
class IReadOnlySelectedPreGameBoosters {
 public:
  virtual ~IReadOnlySelectedPreGameBoosters() = default;
  // Refers to the live list, which later choices change; whoever is suspended while walking it
  // needs a copy.
  virtual const BoosterDefinitionList& SelectedDefinitions() const = 0;  // in the order of choice
};
class SelectedPreGameBoosters final : public ISelectedPreGameBoosters,
                                      public IReadOnlySelectedPreGameBoosters {
 public:
  bool IsSelected(const std::shared_ptr<IBoosterDefinition>& definition) const override;
  // Does not look for an entry that is already there, so a definition selected twice is listed
  // twice and one Deselect takes out one.
  void Select(const std::shared_ptr<IBoosterDefinition>& definition) override {
    selectedDefinitions_.push_back(definition);
  }
  void Deselect(const std::shared_ptr<IBoosterDefinition>& definition) override;
  void DeselectAll() override { selectedDefinitions_.clear(); }
  const BoosterDefinitionList& SelectedDefinitions() const override { return selectedDefinitions_; }

 private:
  BoosterDefinitionList selectedDefinitions_;
};

// A choice by id that anybody can reach.
class BoosterSelectionModel final {
 public:
  static inline BoosterSelectionModel* StaticInstance = nullptr;  // the last one made
  BoosterSelectionModel() { StaticInstance = this; }
  ~BoosterSelectionModel() {
    // An older instance must not clear the pointer of a newer one: with A made before B,
    // destroying A leaves B in place. Destroying B leaves null, not A.
    if (StaticInstance == this) StaticInstance = nullptr;
  }
  void Select(const InventoryItem& booster) {
    // Stored before the event, so listeners already find it selected. The event is sent again for
    // an id that is in the set; Unselect and ClearAll send none.
    selected_.insert(booster.ToString());
    BoosterSelected(booster);
  }
  void Unselect(const InventoryItem& booster) { selected_.erase(booster.ToString()); }
  bool IsSelected(const InventoryItem& booster) const { return selected_.contains(booster.ToString()); }
  void ClearAll() { selected_.clear(); }
  // Sorted by the text of the id, not by the order of choice.
  const std::set<std::string>& Selected() const { return selected_; }
  engine::Event<const InventoryItem&> BoosterSelected;

 private:
  std::set<std::string> selected_;
};

// --- the row of buttons -----------------------------------------------------------------------------------

class PreGameBoosterButton final : public engine::Component, public IRewardTransactionTarget {
 public:
  enum class ButtonState : std::int32_t { Active = 0, Deactive = 1, Selected = 2 };
  void fields(engine::Fields& f) override;
  void Initialize(std::shared_ptr<IBoosterDefinition> booster);
  void SetPivots(ButtonState state);
  void SetAsActive(std::int32_t amountAvailable);
  void SetAsSelected(bool hasUnlimited, bool isFree);
  void SetAsLocked() { SetPivots(ButtonState::Deactive); }
  void InvokeClick();
  // hidePivot is apart from the pivots of the states, so hiding and showing leave the state as it
  // is.
  void Show() { hidePivot->setActive(true); }
  void Hide() { hidePivot->setActive(false); }
  void UpdateUnlimitedTimer(double secondsLeft);
  void SetToPreActiveStateAnimation();
  Step AnimateActiveStateIn(std::int32_t order);
  Step FadeInAmountStatus();

  // Just writes the number; ShowAmountStatus decides whether it can be seen.
  void SetAmount(std::int32_t amount) override { amountLabel->setText(std::to_string(amount)); }
  ::GameItemId GameItemId() const override { return {"Inventory", definition_->MetaData().id}; }
  engine::RectPlace* RectTransform() const override { return object()->rect(); }
  // Empty until Initialize has run.
  const std::shared_ptr<IBoosterDefinition>& BoosterDefinition() const { return definition_; }
  engine::Event<const InventoryItem&> Clicked;

  // active
  engine::Ref<engine::Image> activeIcon, activeBackground;
  engine::Ref<engine::Object> activePivot, plusSign, amountPivot;
  engine::Ref<engine::Text> amountLabel;
  // deactivated
  engine::Ref<engine::Image> deactiveIcon, lockImage, lockImageBackground;
  engine::Ref<engine::Object> deactivePivot;
  // selected
  engine::Ref<engine::Image> selectedIcon, unlimited;
  // freeBoosterPivot serves the active state too: it is on whenever SetPivots finds a free token,
  // until SetAsSelected overrides it.
  engine::Ref<engine::Object> selectedPivot, freeBoosterPivot, checkmark;
  engine::Ref<engine::Text> freeBoosterText, unlimitedTimer;
  // shared
  engine::Ref<engine::Object> hidePivot, selectedOrActiveBackground;
  engine::Curve fadeCurve, scaleCurve;
  float fadeInDuration = 0, fadeInAmountStatusDuration = 0, fadeInAmountStatusDelay = 0;  // seconds
  float delayPerOrder = 0, maxScaleMultiplier = 1;

 private:
  void ShowAmountStatus(bool isActive);
  std::shared_ptr<IBoosterDefinition> definition_;
};

class PreGameBoostersView final : public engine::Component, public IPreGameBoostersView {
 public:
  void fields(engine::Fields& f) override {
    f("preGameBoosterButtonTemplate", preGameBoosterButtonTemplate), f("buttonsParent", buttonsParent);
  }
  const std::vector<PreGameBoosterButton*>& Buttons() const override { return buttons_; }
  void CreateButtonsForDefinitions(const BoosterDefinitionList& definitions) override;

  engine::Asset<PreGameBoosterButton> preGameBoosterButtonTemplate;
  engine::Ref<engine::Place> buttonsParent;

 private:
  // Plain pointers that can't tell when a button is destroyed, so the buttons have to last as long
  // as something uses Buttons().
  std::vector<PreGameBoosterButton*> buttons_;
};

// --- what they do -----------------------------------------------------------------------------------------

struct PreGameBoostersServices {
  ISelectedPreGameBoosters& selection;
  const IBoosterDefinitions& definitions;
  // Constant, like freeTokens: the controller reads amounts and leaves the spending to the result
  // handler at the start of the level.
  const IInventoryService& inventory;
  IBoosterRefillerFactory& refillers;
  const IBoosterFreeTokens& freeTokens;
};
class PreGameBoostersViewController final : public IPreGameBoostersViewController {
 public:
  PreGameBoostersViewController(const PreGameBoostersServices& services, IPreGameBoostersView& view);
  // Ends a refill that is still running, since its callback would call a controller that is gone.
  ~PreGameBoostersViewController() override { Fiber::TerminateIfAble(fiber_); }
  void Initialize() override;

 private:
  void UpdateButtons();
  void OnButtonClicked(const std::shared_ptr<IBoosterDefinition>& definition);
  void OnRefillDone(const BoosterRefill::RefillData& refillData);

  PreGameBoostersServices services_;
  // Checked in UpdateButtons, since the view may be destroyed before the controller.
  engine::Ref<IPreGameBoostersView> view_;
  // Kept as a member because the step that fiber_ runs belongs to it.
  std::shared_ptr<BoosterRefill::IBoosterRefiller> refiller_;
  std::shared_ptr<Fiber> fiber_;
  engine::ScopedToken buttonClicked_;
};

class IPreGameBoosterApplierResultHandlerFactory {
 public:
  virtual ~IPreGameBoosterApplierResultHandlerFactory() = default;
  // The caller owns the handler and must keep it until the booster has run.
  virtual std::unique_ptr<IBoosterResultHandler> Create(IBoosterUtility* boosterUtility,
                                                        std::shared_ptr<IBoosterDefinition> definition) = 0;
};

class PreGameBoostersApplier final : public IPreGameBoostersApplier {
 public:
  // Seconds after each booster, the last one included.
  static constexpr float WAIT_TIME_BETWEEN_RUNNING_BOOSTERS = 0.5f;
  PreGameBoostersApplier(const IReadOnlySelectedPreGameBoosters* selection,
                         IPreGameBoosterApplierResultHandlerFactory* resultHandlers)
      : selection_(*selection), resultHandlers_(*resultHandlers) {}
  Step Run(IBoosterUtility* boosterUtility) override;

 private:
  const IReadOnlySelectedPreGameBoosters& selection_;
  IPreGameBoosterApplierResultHandlerFactory& resultHandlers_;
};

}  // namespace PlayFlow
