/*
 * Declares a boss ability that swaps pieces of the board for others. The component holds what all
 * bosses of one definition share, the state what belongs to a single boss, and the system reads
 * both when it strikes.
 */
#pragma once

#include "board/battles/BossAbility.h"

namespace DunmereGameBoard {

class CreatePieceAbilityState final : public State<CreatePieceAbilityState>, public BossTurns {
 public:
  bool SameValues(const CreatePieceAbilityState& o) const {
    return InitialTurn == o.InitialTurn && AttackInterval == o.AttackInterval && CurrentTurn == o.CurrentTurn;
  }
  void fields(engine::Fields& f) override {
    f("it", InitialTurn), f("at", AttackInterval), f("ac", AttackCount), f("vc", ValidCells);
  }
  void Initialized() override;
  // An upper bound: fewer are replaced when too few pieces qualify, and none at 0.
  std::int32_t AttackCount = 1;                             // pieces replaced at a time
  std::vector<Coord> ValidCells;                            // only there; anywhere when empty
  // Sent before the pieces are chosen, so it may come without a PiecesCreated after it.
  engine::Event<> Started;                                  // it winds up
  // The vector belongs to the running strike; a listener that needs it for longer must copy it.
  engine::Event<const std::vector<Piece*>&> PiecesCreated;  // those about to be replaced
};

// Giant crab: a boss that turns pieces of the board into others.
class CreatePieceAbility final : public PieceComponentWith<CreatePieceAbilityState> {
 public:
  // The weight only sets the order: a piece listed with 0 can still be replaced.
  struct TargetWeight {
    std::string pieceId;
    std::int32_t weight = 0;
    void fields(engine::Fields& f) { f("pieceId", pieceId), f("weight", weight); }
  };
  bool CanIdBeAttacked(std::string_view id) const { return WeightOf(id) != nullptr; }
  // Null for an id that is not listed. The result points into targetWeights and is void once that
  // vector changes.
  const TargetWeight* WeightOf(std::string_view id) const;
  void fields(engine::Fields& f) override {
    f("attackInterval", attackInterval), f("delayBeforeCreating", delayBeforeCreating);
    f("createDuration", createDuration), f("createPieceId", createPieceId), f("targetWeights", targetWeights);
  }
  // Used only where the state brings no interval of its own.
  std::int32_t attackInterval = 3;
  // The first runs before the choice, the second between choice and replacement, so with 1 and 1
  // the pieces change two seconds after Started.
  float delayBeforeCreating = 1, createDuration = 1;  // seconds
  std::string createPieceId;
  std::vector<TargetWeight> targetWeights;  // all that may be replaced, the largest weight first
};

class CreatePieceAbilitySystem final : public BossAbilitySystem, public ILevelDataLoadingSystem {
 public:
  CreatePieceAbilitySystem(BattleTargetSystem& battleTargetSystem, GameBoard& gameBoard)
      : BossAbilitySystem(battleTargetSystem, gameBoard) {}
  void LoadLevelData(const LevelData& levelData) override;

 private:
  BossTurns* TurnsOf(const Piece* target) const override {
    return target->States.GetState<CreatePieceAbilityState>();
  }
  Step Strike(Piece* boss) override;
  std::vector<Piece*> ChoosePieces(const CreatePieceAbility& ability, const CreatePieceAbilityState& state);
};

}  // namespace DunmereGameBoard
