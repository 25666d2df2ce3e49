/*
 * Drives the on-screen panels of a stage: goal slots, the moves left, the stage circles and an
 * interface picked by the stage's data. A widget receives the visual attempt, subscribes to its
 * StageChanged and refreshes itself from the stage it is given. Amounts reach a goal slot in two
 * ways: UpdateGoalNumber brings what has just arrived, while the goal's own change event only asks
 * for a redraw.
 */
#include "play/stages/Interface.h"

#include "engine/core/Environment.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"
#include "play/tutorials/Highlights.h"

namespace DunmereGameBoard {

TYPE(VisualGoalSlot)
TYPE(VisualCollectGoal)
TYPE(CollectGoalWidget)
TYPE(MovesWidget)
TYPE(StageWidget)
TYPE(InGameUIWidget)

namespace {
// Expects the rect to be under its parent already; the position and scale it brought along are
// reset before it stretches.
void FillParent(RectPlace* rect) {
  rect->setPosition({0, 0, 0});
  rect->setScale(1);
  rect->stretch();
}
}  // namespace

// --- a slot ---------------------------------------------------------------------------------------------

void VisualGoalSlot::Initialize(IGoalData* goalData, VisualGoalPiece* visuals) {
  goalData_ = goalData;
  pieceId_ = goalData->PieceId();
  colors_ = goalData->Colors();
  goalAmountLeft_ = goalData->VisibleGoalAmountLeft();
  visuals->place()->setParent(&*visualsPivot);
  visuals->object()->setLayer(object()->layer(), true);
  if (RectPlace* rect = visuals->object()->rect()) FillParent(rect);
  if (tutorialHighlight)
    if (auto* element = tutorialHighlight->get<Tutorials::ITutorialHighlightElement>())
      element->SetElementID("Goal" + pieceId_);
  // Passing 0 redraws label and tick without subtracting anything, jumping or playing the
  // completion animation.
  changed_ = goalData->GoalStateChanged.add(Ref<Component>(this), [this] { UpdateGoalAmount(0); });
  UpdateGoalAmount(0);
}

// With 3 left, an arrival of 2 shows "1"; one more brings the count to 0, hides the label and, if
// the goal agrees that it is complete, shows the tick and animates. A count of 0 on an incomplete
// goal shows neither label nor tick.
void VisualGoalSlot::UpdateGoalAmount(std::int32_t amountCollected) {
  auto show = [this](bool label, bool tick) {
    goalAmountLabel->object()->setActive(label);
    checkmark->setActive(tick);
  };
  if (amountCollected != 0) Jump();
  // These goals take their number from the goal itself, keep it visible and leave goalAmountLeft_
  // untouched, so they return before any tick.
  if (goalData_ && goalData_->IsCollectItemGoal()) {
    goalAmountLabel->setText(std::to_string(goalData_->GoalAmountLeft()));
    return show(true, false);
  }
  goalAmountLeft_ -= amountCollected;
  if (goalAmountLeft_ > 0) {
    goalAmountLabel->setText(std::to_string(goalAmountLeft_));
    return show(true, false);
  }
  bool complete = !goalData_ || goalData_->IsGoalComplete();
  show(false, complete);
  if (complete && amountCollected != 0) TriggerGoalCompleteAnimation();
}

void VisualGoalSlot::Jump() {
  if (arrivalScale.duration() <= 0) return;
  // A second arrival during a jump restarts it, so that two fibers don't write the same scales.
  Fiber::TerminateIfAble(jumping_);
  // The fiber holds references to the icon and number and tests them on each call, since either
  // may be gone before the curve ends.
  jumping_ = Fiber::Create(FiberAnimation::Animate(
      0, arrivalScale, [icon = visualsPivot, number = Ref<Place>(goalAmountLabel->place())](float size) {
        if (icon) icon->setScale(size);
        if (number) number->setScale(size);
      }));
}

void VisualGoalSlot::TriggerGoalCompleteAnimation() {
  checkmark->setActive(true);
  goalAmountLabel->object()->setActive(false);
  bouncePivot->object()->setActive(true);
  Fiber::TerminateIfAble(completing_);
  completing_ = Fiber::Create(Complete());
}

Step VisualGoalSlot::Complete() {
  if (goalCompleteParticles) goalCompleteParticles->play();
  // The bounce is measured from where the pivot stands now: a rest y of 10 with an offset of 20
  // gives 30 as the other end.
  Vec3 rest = bouncePivot->position();
  std::vector<Step> parts;
  parts.push_back(FiberAnimation::MoveLocalTransform(bouncePivot, rest, rest + bounceOffset, bounce, 0));
  if (scalePivot)
    parts.push_back(FiberAnimation::ScaleTransform(scalePivot, {}, scalePivot->scale(), scale, 0));
  co_yield FiberHelper::RunParallel(std::move(parts));
}

// --- the panel ------------------------------------------------------------------------------------------

void CollectGoalWidget::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  // Must be found before SetUp runs, which makes no slots without it.
  goals_ = attempt.VisualBoard().object()->get<VisualCollectGoalsSystem>();
  attempt.StageChanged.add(Ref<Component>(this), [this](play::ILevelStage& stage) { SetUp(stage); });
  if (attempt.LevelStage()) SetUp(*attempt.LevelStage());
}
void CollectGoalWidget::destroyed() {
  // The panel may have been shown again before this one ends.
  if (goals_ && goals_->CollectGoalPanel() == this) goals_->InjectCollectGoalPanel(nullptr);
}

void CollectGoalWidget::SetUp(play::ILevelStage& stage) {
  // slots_ is emptied before the old slots are destroyed, so it never holds pointers to dead ones
  // while the new set is built.
  for (VisualGoalSlot* slot : std::exchange(slots_, {}))
    engine::destroyNow(slot->object());  // its picture with it
  if (!goals_) return;
  for (IGoalData* goal : stage.GameBoard().GetSystem<IGoalsTracker>()->CollectGoals()) {
    VisualGoalPiece* picture = goals_->CreateGoalPiece(goal->PieceId());
    // A goal without a picture gets no slot but doesn't stop the rest; SlotOf later returns null
    // for it.
    if (!picture) {
      engine::logError("No goal piece was set up for piece id: " + std::string(goal->PieceId()));
      engine::logInfo("A goal's icon is listed in assets/resources/VisualGoalsDatabase.asset.json");
      continue;
    }
    picture->Initialize(goal->Colors());
    VisualGoalSlot* slot = engine::instantiate(slotPrefab.get(), verticalSlotGrid->place());
    // The layer comes before Initialize, because the slot passes its own layer on to the picture
    // there.
    slot->object()->setLayer(verticalSlotGrid->object()->layer(), true);
    slot->Initialize(goal, picture);
    slots_.push_back(slot);
  }
  // GetGoalIconSize falls back on this while slots_ is empty; a stage that yields no slot leaves
  // 50 by 50.
  lastSlotSize_ = slots_.empty() ? Vec3{50, 50, 0} : slots_[0]->GetVisualPivotSize();
  goals_->InjectCollectGoalPanel(this);
}

VisualGoalSlot* CollectGoalWidget::SlotOf(const IGoalData* goal) const {
  // Compares piece id and colors instead of the goal's address; the first match wins.
  for (VisualGoalSlot* slot : slots_)
    if (slot->IsMatch(goal->PieceId(), goal->Colors())) return slot;
  return nullptr;
}
Vec3 CollectGoalWidget::GetFinalPosition(IGoalData* goal) {
  VisualGoalSlot* slot = SlotOf(goal);
  return slot ? slot->GetPivotPosition() : Vec3{};
}
void CollectGoalWidget::UpdateGoalNumber(IGoalData* goal, std::int32_t amountCollected) {
  if (VisualGoalSlot* slot = SlotOf(goal)) slot->UpdateGoalAmount(amountCollected);
}

void CollectGoalWidget::TransferFlyingPieceToPanelLayer(Place* flying, IGoalData*, bool scaleToOne) {
  flying->object()->setLayer(animatingPivot->object()->layer(), true);
  // Keeping the world position lets the next line find the same spot in the pivot's own space.
  // Only the depth is then chosen anew: pieces moved one after another get 0, -0.25, -0.5 and so
  // on added to the pivot's z, until late() starts again from 0.
  flying->setParent(&*animatingPivot, Place::Keep::World);
  Vec2 at = animatingPivot->pointFromWorld(flying->worldPosition()).xy();
  flying->setPosition({at.x, at.y, animatingPivot->position().z + addedZValue_});
  if (scaleToOne) flying->setScale(1);
  addedZValue_ -= 0.25f;
}

// --- moves ----------------------------------------------------------------------------------------------

void MovesWidget::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  auto follow = [this](play::ILevelStage& stage) {
    IMovesTracker& moves = stage.GameBoard().MovesTracker;
    // Replacing the token ends the subscription to the previous stage's tracker, so the label
    // follows one tracker at a time.
    changed_ =
        moves.MovesAmountChanged.add(Ref<Component>(this), [this, &moves](std::int32_t) { Show(moves); });
    Show(moves);
  };
  attempt.StageChanged.add(Ref<Component>(this), follow);
  if (attempt.LevelStage()) follow(*attempt.LevelStage());
}
void MovesWidget::Show(const IMovesTracker& moves) {
  movesLabel->setText(std::to_string(moves.CurrentMoves()));
  // 200 moves leave the pivot visible, 201 hide it; nothing here shows it again.
  if (hidePivot && hidePivot->active() && moves.CurrentMoves() > 200) hidePivot->setActive(false);
}

// --- stages ---------------------------------------------------------------------------------------------

void StageWidget::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  secondCircleMask->object()->setActive(false);
  firstCircle->setActive(true);
  attempt.StageChanged.add(Ref<Component>(this), [this](play::ILevelStage& stage) { Show(stage); });
  if (attempt.LevelStage()) Show(*attempt.LevelStage());
}
void StageWidget::Show(play::ILevelStage& stage) {
  // A level of one stage needs no indicator. In a longer one, index 0 keeps the starting look and
  // later stages run the reveal.
  if (stage.StageInformation().TotalStageCountInLevel <= 1)
    object()->setActive(false);
  else if (stage.StageInformation().CurrentStageIndex != 0)
    fiberRunner_.Run(Unmask());
}
Step StageWidget::Unmask() {
  Ref<RectPlace> mask = secondCircleMask;
  // Measured before the first reveal, which changes the size. With a width of 80, a share of 0
  // puts the right offset at -80, a half at -40 and 1 at 0.
  float width = mask->size().x;
  auto reveal = [&](float share) { mask->setOffsetMax({-width * (1 - share), mask->offsetMax().y}); };
  reveal(0);
  mask->object()->setActive(true);
  // With a duration of 0.75 and steps of 0.25 this shows 0, a third and two thirds; the line after
  // the loop supplies the full 1. A duration of 0 skips the loop and its division.
  for (float t = 0; t < transitionDuration && mask; t += engine::environment().delta) {
    reveal(t / transitionDuration);
    co_yield nullptr;
  }
  if (mask) reveal(1);
}

// --- the interface of a stage -----------------------------------------------------------------------------

void InGameUIWidget::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  // Kept for prefabs shown later: their listeners don't exist yet when the attempt is announced.
  visualLevelAttempt_ = &attempt;
  attempt.StageChanged.add(Ref<Component>(this), [this](play::ILevelStage& stage) {
    // When switched off or without a registry, a change of stage leaves the present interface
    // standing; a stage without a provider clears it.
    if (!Enabled || !registry_) return;
    IInGameUIProvider* provider = registry_->TryGetObject(*stage.Data());
    provider ? ShowPrefabUI(provider->GetUIInfo()) : Clear();
  });
}
void InGameUIWidget::ShowUIFromId(std::string_view uiId) {
  IInGameUIProvider* provider = registry_ ? registry_->TryGetObject(uiId) : nullptr;
  provider ? ShowPrefabUI(provider->GetUIInfo()) : Clear();
}

void InGameUIWidget::ShowPrefabUI(const InGameUIInfo& info) {
  // Asking for the prefab already shown keeps its instance and state, and an info without a prefab
  // changes nothing.
  if (!info.Prefab || info.Prefab == currentPrefab_) return;
  // Clear also forgets the current prefab, so it has to come before the new one is noted.
  Clear();
  currentPrefab_ = info.Prefab;
  instance_ = engine::instantiate(info.Prefab->object(), place());
  if (RectPlace* rect = instance_->rect()) FillParent(rect);
  instance_->setLayer(object()->layer(), true);
  // Runs once the instance is placed, filled and on its layer, so its listeners start from the
  // finished layout.
  if (visualLevelAttempt_)
    for (auto* listener : instance_->getAllBelow<IVisualLevelAttemptListener>())
      listener->VisualAttemptCreated(*visualLevelAttempt_);
  if (layoutElement && layoutElement->ignoreLayout() != info.IgnoreLayout)
    layoutElement->setIgnoreLayout(info.IgnoreLayout);
}
void InGameUIWidget::Clear() {
  // Forgetting the prefab as well lets the same one be shown again afterwards.
  currentPrefab_ = nullptr;
  if (instance_) engine::destroy(&*instance_);
  instance_ = nullptr;
}

BUILDER(InGameUISystemBuilder)

InGameUISystemBuilder InGameUISystemBuilder::Build() {
  auto registry = std::make_unique<StageTypeRegistry<IInGameUIProvider>>();
  // The controller keeps a reference to the registry. Moving the unique_ptr below doesn't move the
  // object itself, so that reference stays valid.
  auto controller = std::make_unique<InGameUIWidgetController>(*registry);
  return {std::move(registry), std::move(controller)};
}

}  // namespace DunmereGameBoard
