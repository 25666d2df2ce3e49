#pragma once

#include "board/battles/BossAbility.h"

namespace DunmereGameBoard {

class ClearPowerPieceAbilityState final : public State<ClearPowerPieceAbilityState>, public BossTurns {
 public:
  bool SameValues(const ClearPowerPieceAbilityState& o) const {
    return InitialTurn == o.InitialTurn && AttackInterval == o.AttackInterval && CurrentTurn == o.CurrentTurn;
  }
  void fields(engine::Fields& f) override { f("it", InitialTurn), f("at", AttackInterval); }
  void Initialized() override;
  engine::Event<Piece*> AttackStarted;  // the piece that it will take
};

// Small and great jellyfish: bosses that take power pieces off the board.
class ClearPowerPieceAbility final : public PieceComponentWith<ClearPowerPieceAbilityState> {
 public:
  struct TargetWeight {
    std::string pieceId;
    std::int32_t weight = 0;
    void fields(engine::Fields& f) { f("pieceId", pieceId), f("weight", weight); }
  };
  std::int32_t WeightOf(const Piece* powerPiece) const;  // one that is not listed comes before all others
  void fields(engine::Fields& f) override {
    f("attackInterval", attackInterval), f("durationBeforeClearing", durationBeforeClearing);
    f("targetWeights", targetWeights);
  }
  std::int32_t attackInterval = 3;
  float durationBeforeClearing = 1;  // seconds
  std::vector<TargetWeight> targetWeights;
};

class ClearPowerPieceAbilitySystem final : public BossAbilitySystem {
 public:
  ClearPowerPieceAbilitySystem(BattleTargetSystem& battleTargetSystem, GameBoard& gameBoard)
      : BossAbilitySystem(battleTargetSystem, gameBoard) {}

 private:
  BossTurns* TurnsOf(const Piece* target) const override {
    return target->States.GetState<ClearPowerPieceAbilityState>();
  }
  Step Strike(Piece* boss) override;
  Piece* ChoosePiece(const ClearPowerPieceAbility& ability);

  LockOwner hold_;  // nothing else may use the piece that is about to go
};

}  // namespace DunmereGameBoard
