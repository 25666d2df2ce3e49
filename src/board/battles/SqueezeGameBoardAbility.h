#pragma once

#include "board/battles/BattleTargets.h"

namespace DunmereGameBoard {

class ShuffleSystem;

class SqueezeGameBoardAbilityState final : public State<SqueezeGameBoardAbilityState> {
 public:
  bool SameValues(const SqueezeGameBoardAbilityState& o) const {
    return AttackInterval == o.AttackInterval && CurrentTurn == o.CurrentTurn;
  }
  void fields(engine::Fields& f) override { f("at", AttackInterval); }
  void Initialized() override;
  std::optional<std::int32_t> AttackInterval;  // moves; a level may leave it to the boss's definition
  std::int32_t CurrentTurn = 0;                // moves since the last squeeze
  engine::Event<> AttackStarted;
};

// Kraken: a boss that squeezes the board, which shuffles its pieces.
class SqueezeGameBoardAbility final : public PieceComponentWith<SqueezeGameBoardAbilityState> {
 public:
  void fields(engine::Fields& f) override { f("attackInterval", attackInterval); }
  std::int32_t attackInterval = 3;
};

// The player waits from the move that brings a squeeze until the pieces are shuffled.
class SqueezeGameBoardAbilitySystem final : public ISystem,
                                            public ITickableSystem,
                                            public IInputBlockingSystem {
 public:
  SqueezeGameBoardAbilitySystem(BattleTargetSystem& battleTargetSystem, GameBoard& gameBoard,
                                ShuffleSystem& shuffleSystem, IBoardStability& boardStability);
  void Start() override;
  void Tick() override;
  bool IsBlockingInput() const override { return !fiber_.IsTerminated() || !abilitiesAboutToAttack_.empty(); }

 private:
  void HandlePiece(const Piece* target);
  Step RunLogic(SqueezeGameBoardAbilityState* ability);

  BattleTargetSystem& battleTargetSystem_;
  GameBoard& gameBoard_;
  ShuffleSystem& shuffleSystem_;
  IBoardStability& boardStability_;
  std::vector<SqueezeGameBoardAbilityState*> abilitiesAboutToAttack_;  // those first that were due first
  Fiber fiber_{FiberBucket::Manual};
};

}  // namespace DunmereGameBoard
