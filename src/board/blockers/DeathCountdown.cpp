/*
 * Lowers the counter of each countdown piece when the number of moves changes, and removes those
 * that run out.
 */
#include "board/blockers/DeathCountdown.h"

namespace DunmereGameBoard {

TYPE(DeathCountdownState)
TYPE(DeathCountdown)

void DeathCountdownSystem::Start() {
  // The amount is ignored: each change counts as one turn.
  movesChanged_ = movesTracker_.MovesAmountChanged.add([this](std::int32_t) { UpdatePieces(); });
}

std::vector<DeathCountdownState*> DeathCountdownSystem::GetRelevantStates() const {
  std::vector<DeathCountdownState*> states;
  for (const Piece* piece : gameBoard_.Pieces.IteratePieces(OnlyEnabledCells))
    if (auto* state = piece->States.GetState<DeathCountdownState>()) states.push_back(state);
  return states;
}

void DeathCountdownSystem::UpdatePieces() {
  // The states are gathered beforehand, since RemovePiece alters the board that GetRelevantStates
  // walks through.
  for (DeathCountdownState* state : GetRelevantStates()) {
    state->DecreaseRemainingTurns();
    if (state->RemainingTurns < 1) RemovePiece(state->piece);
  }
}

void DeathCountdownSystem::RemovePiece(Piece* piece) {
  gameBoard_.Pieces.CollectForGoal(piece);
  gameBoard_.Pieces.Remove(piece);
}

}  // namespace DunmereGameBoard
