/*
 * Carries a placed booster from the player's tap to the board systems, and answers questions about
 * boosters from the registry, the board and the injected definitions. SetGameBoard has to come
 * first, since the board, booster system and goals tracker it stores are used without null checks.
 * TryPlaceAndRunBooster is a fiber step: it takes over input, finds a target, reports to the
 * handler, triggers the booster and then announces that availability may have changed.
 */
#include "play/boosters/BoosterUtility.h"

#include <limits>

#include "board/kernel/BoardTime.h"
#include "board/powers/BoosterSystem.h"
#include "board/rules/Goals.h"
#include "engine/input/Input.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

void BoosterUtility::SetGameBoard(GameBoard& newGameBoard) {
  gameBoard_ = &newGameBoard;
  goalsTracker_ = newGameBoard.GetSystem<IGoalsTracker>();
  boosterSystem_ = newGameBoard.GetSystem<BoosterSystem>();
  // Passes the board's event on as this object's own event of the same name. The assignment
  // replaces the token held for an earlier board.
  availabilityChanged_ =
      boosterSystem_->BoosterAvailabilityChanged.add([this] { BoosterAvailabilityChanged(); });
}

std::vector<std::string> BoosterUtility::AllBoosterTypes() const {
  return BoosterLogicRegistry::BoosterIds();
}
std::vector<std::string> BoosterUtility::AllBoosterNames() const {
  return BoosterLogicRegistry::BoosterNames();
}
const IBoosterLogic* BoosterUtility::TryGetBooster(std::string_view type) const {
  return BoosterLogicRegistry::TryGetBooster(type);
}
// Asks the booster about each cell the board iterates, so the result is empty when it can run
// nowhere.
std::vector<Coord> BoosterUtility::GetValidLocations(const IBoosterLogic& boosterLogic) const {
  std::vector<Coord> valid;
  gameBoard_->Cells.Iterate(AllCells, [&](const Cell* cell) {
    if (boosterLogic.CanRunAt(*gameBoard_, cell->coord)) valid.push_back(cell->coord);
  });
  return valid;
}

bool BoosterUtility::IsBoosterAllowed(std::string_view boosterId) const {
  return boosterSystem_->IsBoosterAllowed(boosterId);
}
bool BoosterUtility::IsBoosterFree(std::string_view boosterId) const {
  return boosterSystem_->IsBoosterFree(boosterId);
}
// A booster without a definition counts as locked, so before InjectBoosterDefinitions has filled
// the list each id is locked. An item with no value matches no id.
bool BoosterUtility::IsBoosterLocked(std::string_view boosterId) const {
  for (const auto& definition : boosterDefinitions_)
    if (definition->MetaData().id.value == boosterId) return !definition->IsUnlocked();
  return true;
}
void BoosterUtility::TriggerBoosterFlowStarted() {
  boosterSystem_->InvokeBoosterFlowStarted();
}

// The id is taken by value because the step is suspended across frames and the caller's string may
// be gone by then.
Step BoosterUtility::TryPlaceAndRunBooster(std::string boosterId, PlayFlow::IBoosterResultHandler* handler) {
  GameBoard& board = *gameBoard_;
  BoosterSystem& boosters = *boosterSystem_;
  board.Input.DisableInput();
  // Registered before the first early return, so each way out gives input back. It holds the board
  // itself, so a later SetGameBoard cannot make it enable another board's input.
  co_yield Fiber::OnExit{[&board] { board.Input.EnableInput(); }};
  const IBoosterLogic* logic = TryGetBooster(boosterId);
  if (!logic) co_return;
  boosters.InvokeBoosterPlacementFlowStarted(boosterId);
  if (logic->RequiresPosition()) {
    while (engine::input::primaryWentUp()) co_yield nullptr;  // the tap that chose the booster
    co_yield FiberHelper::Wait(0.1f);
  }
  // A booster that needs no position keeps this extreme pair, and CanRunAt, TriggerBooster and
  // OnBoosterUsed all receive it.
  Coord target{std::numeric_limits<std::int32_t>::max(), std::numeric_limits<std::int32_t>::min()};
  // With 0 moves left or all goals met the booster is cancelled before a place is asked for; with
  // 1 move left it goes on.
  if (goalsTracker_->CompletedAllGoals() || board.MovesTracker.CurrentMoves() <= 0) {
    handler->BoosterCancelled();
    co_return;
  }
  for (bool chosen = !logic->RequiresPosition(); !chosen;) {
    while (!engine::input::primaryWentUp()) co_yield nullptr;
    target = inputMapping_.ScreenPosToCoord(engine::input::pointer());
    chosen = board.Input.IsInputExcludedByWhitelist(target);
    // Lets a frame pass, as the same release would otherwise be read again at once and the loop
    // would never yield.
    if (!chosen) co_yield nullptr;
  }
  // A place where the booster cannot run ends the attempt; the player is not asked for another.
  if (!logic->CanRunAt(board, target)) {
    handler->BoosterCancelled();
    co_return;
  }
  // The handler hears of it before the board changes, so BoosterFlow has paid by the time the
  // booster runs.
  handler->BoosterTriggered();
  boosters.TriggerBooster(boosterId, target);
  OnBoosterUsed(boosterId, target);
  co_yield FiberHelper::Wait(BoardTime::DeltaTime());
  BoosterAvailabilityChanged();
}

}  // namespace DunmereGameBoard
