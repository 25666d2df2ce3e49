/*
 * Holds the turn counter of a piece, its starting value and the system that counts it down. The
 * component fills the state from the definition, and the system then works on the states alone.
 */
#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

class DeathCountdownState final : public State<DeathCountdownState> {
 public:
  bool SameValues(const DeathCountdownState& o) const { return RemainingTurns == o.RemainingTurns; }
  void SetRemainingTurns(std::int32_t turns) { RemainingTurns = turns; }
  void DecreaseRemainingTurns() {
    // Lowered before the event, so listeners read the new value.
    --RemainingTurns;
    RemainingTurnsDecreased();
  }
  std::int32_t RemainingTurns = 0;
  engine::Event<> RemainingTurnsDecreased;
};

// Crack: leaves the board after so many turns.
class DeathCountdown final : public PieceComponentWith<DeathCountdownState> {
 public:
  void SetInitialState(DeathCountdownState& state) const override {
    state.SetRemainingTurns(turnsBeforeDeath);
  }
  void fields(engine::Fields& f) override { f("turnsBeforeDeath", turnsBeforeDeath); }
  // With 3 the counter goes 2, 1, 0 and the piece leaves at the third change. Both 1 and 0 make it
  // leave at the first, as the test is for less than 1.
  std::int32_t turnsBeforeDeath = 0;
};

class DeathCountdownSystem final : public ISystem {
 public:
  DeathCountdownSystem(IGameBoard& gameBoard, IMovesTracker& movesTracker)
      : gameBoard_(gameBoard), movesTracker_(movesTracker) {}
  void Start() override;

 private:
  void UpdatePieces();
  std::vector<DeathCountdownState*> GetRelevantStates() const;
  void RemovePiece(Piece* piece);

  IGameBoard& gameBoard_;
  IMovesTracker& movesTracker_;
  engine::ScopedToken movesChanged_;  // the tracker serves all stages of an attempt
};

}  // namespace DunmereGameBoard
