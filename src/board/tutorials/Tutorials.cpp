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
  return std::ranges::any_of(
      Steps, [](const auto& step) { return dynamic_cast<const ITutorialStepUsesBoosters*>(step.get()); });
}

TutorialStepLogicRegistry::TutorialStepLogicRegistry() {
  for (const engine::TypeEntry* type : engine::types::derivedFrom<ITutorialStepLogic>())
    if (auto logic = engine::types::create<ITutorialStepLogic>(*type)) logics[logic->StepType()] = logic;
}
ITutorialStepLogic* TutorialStepLogicRegistry::GetLogic(const TutorialStepData& step) const {
  auto found = logics.find(typeid(step));
  return found == logics.end() ? nullptr : found->second.get();
}

void TutorialRunnerListener::EnableHints(bool on) {
  if (auto* hints = gameBoard.GetSystem<IHintSystem>()) hints->Enabled = on;
}

void TutorialRunner::Start(Steps wanted) {
  steps = std::move(wanted);
  logicRegistry = std::make_unique<TutorialStepLogicRegistry>();
  schedulerFiber.Start(Schedule());
}
void TutorialRunner::Step() {
  if (schedulerFiber.IsTerminated())
    isRunning = false;
  else
    schedulerFiber.Step();
}

Fibers::Step TutorialRunner::WaitForStableBoard() {
  gameBoard.Input.DisableInput();
  co_yield Fiber::OnExit{[board = &gameBoard] { board->Input.EnableInput(); }};
  do co_yield Fiber::Wait(2 * BoardTime::DeltaTime());
  while (!gameBoard.Stability()->IsBoardStable());
}

Fibers::Step TutorialRunner::Schedule() {
  listener->TutorialStarted();
  // However the lesson ends, the board's hints come back.
  co_yield Fiber::OnExit{[listener = listener] { listener->TutorialEnded(); }};
  co_yield WaitForStableBoard();
  for (const auto& step : steps) {
    if (!step) continue;
    listener->TutorialStepStarted(*step);
    if (ITutorialStepLogic* logic = logicRegistry->GetLogic(*step)) {
      EnumeratorResult<std::exception_ptr> error;  // a lesson that fails leaves the level to the player
      co_yield FiberHelper::RunAndCatch(logic->Run(*step, gameBoard, tutorialVisuals), error);
      if (error.value()) {
        engine::logError(SourceOf(gameBoard.LevelData()) +
                         ": the lesson ends early: " + engine::describe(error.value()));
        break;
      }
    }
    listener->TutorialLogicEnded();
    co_yield WaitForStableBoard();
    co_yield nullptr;
  }
}

void SwapTutorialSystem::SetTutorial(const TutorialDefinition* definition, ITutorialVisuals& visuals) {
  if (!definition) return;
  runner_ = std::make_unique<TutorialRunner>(gameBoard, visuals,
                                             std::make_shared<TutorialRunnerListener>(gameBoard));
  runner_->Start(definition->Steps);
}

}  // namespace DunmereGameBoard
