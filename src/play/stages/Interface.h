/*
 * Declares the widgets of the in-game interface and the wiring that gives a stage its own prefab.
 * Goals, moves and stage progress each have a widget that listens for the visual attempt. For the
 * stage's own interface, a registry maps stage data or an id to a provider, the provider names a
 * prefab, and InGameUIWidget instantiates it. That registry has to be injected before the widget
 * can find anything, which the controller does.
 */
#pragma once

#include "board/factory/StageTypes.h"
#include "board/rules/Goals.h"
#include "boardview/goals/VisualCollectGoalsSystem.h"
#include "boardview/goals/VisualGoalPiece.h"
#include "engine/canvas/Layout.h"
#include "engine/canvas/Text.h"
#include "engine/particles/ParticleSystem.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "play/stages/VisualLevelAttempt.h"

namespace DunmereGameBoard {

// One goal of the panel: its picture and how many are left, or a tick.
class VisualGoalSlot final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("goalAmountLabel", goalAmountLabel), f("visualsPivot", visualsPivot), f("checkmark", checkmark);
    f("goalCompleteAnimationBouncePivot", bouncePivot), f("goalCompleteAnimationScalePivot", scalePivot);
    f("goalCompleteAnimationBounceOffset", bounceOffset), f("goalCompleteAnimationBounce", bounce),
        f("goalCompleteAnimationScale", scale);
    f("goalCompleteParticles", goalCompleteParticles), f("tutorialHighlight", tutorialHighlight);
    f("arrivalScale", arrivalScale);
  }
  void Initialize(IGoalData* goalData, VisualGoalPiece* visuals);
  void UpdateGoalAmount(std::int32_t amountCollected);
  void TriggerGoalCompleteAnimation();
  // Both id and colors must agree, so goals for one piece in different colors have separate slots.
  bool IsMatch(std::string_view pieceId, MatchColors colors) const {
    return pieceId == pieceId_ && colors == colors_;
  }
  Vec3 GetPivotPosition() const { return visualsPivot->worldPosition(); }
  // Width and height come from the rect; the 1 only fills the third component.
  Vec3 GetVisualPivotSize() const { return {visualsPivot->size(), 1}; }
  // Complete() works on this slot's members, so neither fiber may run on after the slot is gone.
  void destroyed() override {
    Fiber::TerminateIfAble(completing_);
    Fiber::TerminateIfAble(jumping_);
  }

  Ref<engine::Text> goalAmountLabel;
  Ref<RectPlace> visualsPivot;
  Ref<Object> checkmark, tutorialHighlight;
  Ref<Place> bouncePivot, scalePivot;
  // Added to the pivot's resting position to get the far end of the bounce.
  Vec3 bounceOffset;
  Curve bounce, scale;
  Curve arrivalScale;  // of icon and number, whenever something arrives
  Ref<engine::ParticleSystem> goalCompleteParticles;

 private:
  Step Complete();
  void Jump();
  std::string pieceId_;
  MatchColors colors_ = MatchColors::None;
  // Not owned, and null until Initialize; UpdateGoalAmount copes with null and then treats a
  // used-up count as complete.
  IGoalData* goalData_ = nullptr;
  // Falls as pieces arrive at the slot, not when the goal itself changes, so it can lag behind the
  // goal's own count.
  std::int32_t goalAmountLeft_ = 0;
  std::shared_ptr<Fiber> completing_, jumping_;
  // Holds the subscription to the goal's change event; a new Initialize replaces it.
  engine::ScopedToken changed_;
};

// A goal in words.
class VisualCollectGoal final : public Component {
 public:
  void fields(engine::Fields& f) override { f("nameLabel", nameLabel), f("countLabel", countLabel); }
  void UpdateLabels(const std::string& nameText, std::int32_t goalAmount) {
    countLabel->setText(std::to_string(goalAmount));
    nameLabel->setText(nameText);
  }
  Ref<engine::Text> nameLabel, countLabel;
};

// The goals of the stage, in slots.
class CollectGoalWidget final : public Component,
                                public IVisualLevelAttemptListener,
                                public ICollectGoalPanel {
 public:
  void fields(engine::Fields& f) override {
    f("animatingPivot", animatingPivot), f("slotPrefab", slotPrefab), f("verticalSlotGrid", verticalSlotGrid);
  }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  // Ends the run of depth steps that TransferFlyingPieceToPanelLayer has built up.
  void late() override { addedZValue_ = 0; }
  void destroyed() override;
  void TransferFlyingPieceToPanelLayer(Place* flyingPiece, IGoalData* goalData, bool scaleToOne) override;
  Vec3 GetFinalPosition(IGoalData* goal) override;
  // The goal is ignored: the first slot's size stands for them all.
  Vec3 GetGoalIconSize(IGoalData*) override {
    return slots_.empty() ? lastSlotSize_ : slots_[0]->GetVisualPivotSize();
  }
  void UpdateGoalNumber(IGoalData* goal, std::int32_t amountCollected) override;

  Ref<Place> animatingPivot;
  Asset<VisualGoalSlot> slotPrefab;
  Ref<engine::LayoutGroup> verticalSlotGrid;

 private:
  void SetUp(play::ILevelStage& stage);
  VisualGoalSlot* SlotOf(const IGoalData* goal) const;
  // In the order of the stage's goals, less those without a picture. SetUp creates and destroys
  // the slots these point to.
  std::vector<VisualGoalSlot*> slots_;
  Vec3 lastSlotSize_{50, 50, 0};
  float addedZValue_ = 0;
  // The system this panel registers with; when destroyed, the panel withdraws only if it is still
  // the registered one.
  Ref<VisualCollectGoalsSystem> goals_;
};

// Shows the current number of moves and moves to the new stage's tracker whenever the stage
// changes.
class MovesWidget final : public Component, public IVisualLevelAttemptListener {
 public:
  void fields(engine::Fields& f) override { f("movesLabel", movesLabel), f("hidePivot", hidePivot); }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  Ref<engine::Text> movesLabel;
  Ref<Object> hidePivot;

 private:
  void Show(const IMovesTracker& moves);
  // Belongs to the tracker of the stage last shown.
  engine::ScopedToken changed_;
};

// Progress through a level of several stages.
class StageWidget final : public Component, public IVisualLevelAttemptListener {
 public:
  void fields(engine::Fields& f) override {
    f("firstCircle", firstCircle), f("secondCircleMask", secondCircleMask),
        f("transitionDuration", transitionDuration);
  }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  Ref<Object> firstCircle;
  Ref<RectPlace> secondCircleMask;
  // Compared with the sum of frame deltas; 0 reveals the second circle at once.
  float transitionDuration = 0.75f;

 private:
  void Show(play::ILevelStage& stage);
  Step Unmask();
  FiberRunner fiberRunner_{FiberBucket::Update};
};

// What a provider asks to have shown; left at its defaults, it makes ShowPrefabUI do nothing.
struct InGameUIInfo {
  const RectPlace* Prefab = nullptr;
  // Copied to the widget's layout element, if it has one, when a new prefab is shown.
  bool IgnoreLayout = false;
};
class IInGameUIProvider {
 public:
  virtual ~IInGameUIProvider() = default;
  // Asked again on each request, so a provider may answer differently from one stage to the next.
  virtual InGameUIInfo GetUIInfo() = 0;
};
class IInGameUIWidget {
 public:
  virtual void InjectProviderRegistry(const StageTypeRegistry<IInGameUIProvider>& registry) = 0;

 protected:
  // Protected and not virtual: a widget can't be deleted through this interface.
  ~IInGameUIWidget() = default;
};

// Shows the interface that belongs to the kind of stage being played.
class InGameUIWidget final : public Component, public IVisualLevelAttemptListener, public IInGameUIWidget {
 public:
  void fields(engine::Fields& f) override { f("layoutElement", layoutElement); }
  // Only the address is kept, so the registry must outlive the widget's use of it.
  void InjectProviderRegistry(const StageTypeRegistry<IInGameUIProvider>& registry) override {
    registry_ = &registry;
  }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  // Works even when Enabled is false; an unknown id, or a missing registry, clears the interface.
  void ShowUIFromId(std::string_view uiId);
  void Clear();

  Ref<engine::LayoutElement> layoutElement;
  bool Enabled = true;  // whether a change of stage changes it

 private:
  void ShowPrefabUI(const InGameUIInfo& info);
  // Null until injected; until then a change of stage is ignored.
  const StageTypeRegistry<IInGameUIProvider>* registry_ = nullptr;
  IVisualLevelAttempt* visualLevelAttempt_ = nullptr;
  Ref<Object> instance_;
  // Only compared with the next request, to avoid rebuilding the same interface.
  const RectPlace* currentPrefab_ = nullptr;
};

// Hands the registry to widgets at their creation, so that it is there before a stage asks for it.
class InGameUIWidgetController final : public ComponentLifecycleHandler<IInGameUIWidget> {
 public:
  explicit InGameUIWidgetController(const StageTypeRegistry<IInGameUIProvider>& registry)
      : ComponentLifecycleHandler(InitializationTiming::Creation), registry_(registry) {}
  void InitializeComponent(IInGameUIWidget* widget) override { widget->InjectProviderRegistry(registry_); }

 private:
  const StageTypeRegistry<IInGameUIProvider>& registry_;
};
// Members are destroyed in reverse order, so the controller goes before the registry it refers to;
// keep them in this order.
struct InGameUISystemBuilder {
  std::unique_ptr<StageTypeRegistry<IInGameUIProvider>> InGameUIProviderRegistry;
  std::unique_ptr<InGameUIWidgetController> controller;
  static InGameUISystemBuilder Build();
};

}  // namespace DunmereGameBoard
