/*
 * Shuffles the board every few moves on behalf of targets with the squeeze ability. A move
 * advances each such target's turn counter; those that are due join a queue. `Tick` runs one
 * squeeze at a time as a fiber: wait for a stable board, announce the attack, pause, shuffle.
 * Input stays blocked while the fiber runs or the queue holds anything.
 */
#include "board/battles/SqueezeGameBoardAbility.h"

#include "board/kernel/BoardTime.h"
#include "board/rules/ShuffleSystem.h"

namespace DunmereGameBoard {

TYPE(SqueezeGameBoardAbilityState, JsonId{"SqueezeGameBoardAbilityState"})
TYPE(SqueezeGameBoardAbility)

void SqueezeGameBoardAbilityState::Initialized() {
  auto* own = piece->GetComponent<SqueezeGameBoardAbility>();
  // Only an absent value is filled in; an interval set by the level wins, even 0.
  if (own && !AttackInterval) AttackInterval = own->attackInterval;
}

SqueezeGameBoardAbilitySystem::SqueezeGameBoardAbilitySystem(BattleTargetSystem& battleTargetSystem,
                                                             GameBoard& gameBoard,
                                                             ShuffleSystem& shuffleSystem,
                                                             IBoardStability& boardStability)
    : battleTargetSystem_(battleTargetSystem),
      gameBoard_(gameBoard),
      shuffleSystem_(shuffleSystem),
      boardStability_(boardStability) {
  gameBoard.Input.RegisterInputBlockingSystem(this);
}

void SqueezeGameBoardAbilitySystem::Start() {
  gameBoard_.Input.MadeMove.add([this](const SwapInputInfo&) {
    for (const Piece* target : battleTargetSystem_.BattleTargetPieces()) HandlePiece(target);
  });
}

void SqueezeGameBoardAbilitySystem::HandlePiece(const Piece* target) {
  auto* ability = target->States.GetState<SqueezeGameBoardAbilityState>();
  // Counts before comparing: with an interval of 3, moves one and two return here and the third
  // squeezes. The counter then restarts from 0.
  if (!ability || ++ability->CurrentTurn < ability->AttackInterval) return;
  ability->CurrentTurn = 0;
  abilitiesAboutToAttack_.push_back(ability);
}

void SqueezeGameBoardAbilitySystem::Tick() {
  // Several targets due on the same move take turns, each with a shuffle of its own.
  if (fiber_.IsTerminated()) {
    if (abilitiesAboutToAttack_.empty()) return;
    fiber_.Start(RunLogic(abilitiesAboutToAttack_.front()));
    abilitiesAboutToAttack_.erase(abilitiesAboutToAttack_.begin());
  }
  fiber_.Step();
}

Step SqueezeGameBoardAbilitySystem::RunLogic(SqueezeGameBoardAbilityState* ability) {
  while (!boardStability_.IsBoardStable()) co_yield nullptr;
  ability->AttackStarted();
  co_yield BoardTime::Wait(1.36f);  // the arm squeezes hardest
  shuffleSystem_.DoShuffle();
}

}  // namespace DunmereGameBoard
