/*
 * Connects the targets of a battle with the scoring of homing attacks. A provider supplies the
 * setup, the evaluation reads it once when it is constructed, and its evaluators are started with
 * it later, when the board starts. From then on a single piece is scored through those evaluators,
 * and the list of all targets is built from the same scores.
 */
#pragma once

#include "board/battles/BattleTargets.h"
#include "board/powers/TargetEvaluation.h"

namespace DunmereGameBoard {

// Brings the rules by which homing attacks score the targets of a battle.
class ITargetEvaluationSetupProvider {
 public:
  // The result is kept by reference, so it must live as long as the evaluation that asked for it.
  virtual const TargetEvaluationSetup& GetSetup() const = 0;

 protected:
  ~ITargetEvaluationSetupProvider() = default;
};
class BattleTargetEvaluatorSetupProvider final : public ITargetEvaluationSetupProvider {
 public:
  const TargetEvaluationSetup& GetSetup() const override;
};

class TargetEvaluatorForBattleTargets final : public Evaluator<TargetEvaluatorForBattleTargets> {
 public:
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier& goals, const Piece* attacker,
                              const Piece* payload) const override;
  void fields(engine::Fields& f) override {
    TargetEvaluator::fields(f);
    f("weight", weight);
  }
  // The score of a battle target unless the setup gives another under the same name.
  std::int32_t weight = 300;
};

// Lets homing attacks find the targets over the board, which stand in no cell.
class BattleTargetEvaluation final : public ISystem, public ITargetEvaluation {
 public:
  BattleTargetEvaluation(const BattleTargetSystem& battleTargetSystem,
                         const ITargetEvaluationSetupProvider& provider, GameBoard& gameBoard)
      : battleTargetSystem_(battleTargetSystem), gameBoard_(gameBoard), setup_(provider.GetSetup()) {}
  // The evaluators get the setup and the board only here, so scores asked for earlier would not
  // follow the setup.
  void Start() override { evaluators_.Start(setup_, gameBoard_); }
  std::vector<TargetValue> CalculateTargetValues(const IGoalClassifier& goals,
                                                 const std::vector<Coord>& formation, const Piece* attacker,
                                                 const Piece* payload) override;
  std::int32_t CalculateTargetValue(const Piece* piece, const IGoalClassifier& goals, const Piece* attacker,
                                    const Piece* payload) const override {
    return evaluators_.Evaluate(piece, goals, attacker, payload);
  }
  bool CanPieceBeTargetedWithoutCell(const Piece* piece) const override;
  bool TryGetPosition(const Piece* piece, Coord& position) const override;

 private:
  const BattleTargetSystem& battleTargetSystem_;
  GameBoard& gameBoard_;
  const TargetEvaluationSetup& setup_;
  TargetEvaluators evaluators_;
};

}  // namespace DunmereGameBoard
