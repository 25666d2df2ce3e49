/*
 * Runs a level's lesson: a manual fiber plays the steps in order, asking the registry for the
 * logic of each one's class. SetTutorial builds a runner and starts it, and later calls to Step
 * move the schedule on. The board is left to settle with input off before the first step and after
 * each one that completes. Exit actions give hints and input back whether the lesson finishes,
 * fails or is cut off.
 */
#include "board/tutorials/Tutorials.h"

#include <algorithm>

#include "board/kernel/BoardTime.h"
#include "board/rules/HintSystem.h"
#include "engine/core/Environment.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(TutorialStepData, JsonId{"TutorialStepData"})
TYPE(TutorialStepWithOverlay, JsonId{"TutorialStepWithOverlay"})
TYPE(TutorialStepDialog, JsonId{"TutorialStepDialog"})
TYPE(TutorialStepGoals, JsonId{"TutorialStepGoals"})
TYPE(TutorialStepSwap, JsonId{"TutorialStepSwap"})
TYPE(TutorialStepTapPiece, JsonId{"TutorialStepTapPiece"})
TYPE(TutorialStepBooster, JsonId{"TutorialStepBooster"})
TYPE(TutorialStepBattleAttacker, JsonId{"TutorialStepBattleAttacker"})
TYPE(TutorialStepIntroducePiece, JsonId{"TutorialStepIntroducePiece"})
TYPE(TutorialDefinition, JsonId{"TutorialDefinition"})

bool TutorialDefinition::UsesBoosters() const {
  // The marker interface is not a base of TutorialStepData, so the cast goes across the object. A
  // null step gives null and counts as no.
  return std::ranges::any_of(
      Steps, [](const auto& step) { return dynamic_cast<const ITutorialStepUsesBoosters*>(step.get()); });
}

TutorialStepLogicRegistry::TutorialStepLogicRegistry() {
  for (const engine::TypeEntry* type : engine::types::derivedFrom<ITutorialStepLogic>())
    if (auto logic = engine::types::create<ITutorialStepLogic>(*type)) logics_[logic->StepType()] = logic;
}
ITutorialStepLogic* TutorialStepLogicRegistry::GetLogic(const TutorialStepData& step) const {
  // typeid gives the step's exact class, so a logic for a base class is not found for a derived
  // step.
  auto found = logics_.find(typeid(step));
  return found == logics_.end() ? nullptr : found->second.get();
}

void TutorialRunnerListener::EnableHints(bool on) {
  if (auto* hints = gameBoard_.GetSystem<IHintSystem>()) hints->Enabled = on;
}

void TutorialRunner::Start(Steps wanted) {
  steps_ = std::move(wanted);
  logicRegistry_ = std::make_unique<TutorialStepLogicRegistry>();
  schedulerFiber_.Start(Schedule());
}
// isRunning_ falls one call after the fiber has ended: the call that finishes the schedule still
// leaves it true.
void TutorialRunner::Step() {
  if (schedulerFiber_.IsTerminated())
    isRunning_ = false;
  else
    schedulerFiber_.Step();
}

Fibers::Step TutorialRunner::WaitForStableBoard() {
  gameBoard_.Input.DisableInput();
  co_yield Fiber::OnExit{[board = &gameBoard_] { board->Input.EnableInput(); }};
  // Waits at least once, even on a stable board, so a move just made has two board ticks to start
  // before stability is asked.
  do co_yield Fiber::Wait(2 * BoardTime::DeltaTime());
  while (!gameBoard_.Stability()->IsBoardStable());
}

Fibers::Step TutorialRunner::Schedule() {
  listener_->TutorialStarted();
  // However the lesson ends, the board's hints come back.
  co_yield Fiber::OnExit{[listener = listener_] { listener->TutorialEnded(); }};
  co_yield WaitForStableBoard();
  for (const auto& step : steps_) {
    if (!step) continue;
    listener_->TutorialStepStarted(*step);
    if (ITutorialStepLogic* logic = logicRegistry_->GetLogic(*step)) {
      EnumeratorResult<std::exception_ptr> error;  // a lesson that fails leaves the level to the player
      co_yield FiberHelper::RunAndCatch(logic->Run(*step, gameBoard_, tutorialVisuals_), error);
      if (error.value()) {
        engine::logError(SourceOf(gameBoard_.LevelData()) +
                         ": the lesson ends early: " + engine::describe(error.value()));
        break;
      }
    }
    listener_->TutorialLogicEnded();
    co_yield WaitForStableBoard();
    co_yield nullptr;
  }
}

void SwapTutorialSystem::SetTutorial(const TutorialDefinition* definition, ITutorialVisuals& visuals) {
  if (!definition) return;
  runner_ = std::make_unique<TutorialRunner>(gameBoard_, visuals,
                                             std::make_shared<TutorialRunnerListener>(gameBoard_));
  // The list is copied but the steps are shared, so the definition need not outlive the runner.
  runner_->Start(definition->Steps);
}

}  // namespace DunmereGameBoard
