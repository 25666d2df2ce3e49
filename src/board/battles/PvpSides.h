#pragma once

#include "board/battles/PvpBattleWorld.h"
#include "board/powers/TargetEvaluation.h"
#include "board/rules/Goals.h"

namespace DunmereGameBoard {

// Counts the ships that are afloat: all that a duel's outcome depends on.
class IPvpBattlePiecesAliveCounter {
 public:
  virtual ~IPvpBattlePiecesAliveCounter() = default;
  virtual bool IsPieceFriendly(const Piece* piece) const = 0;  // of a target
  virtual void CountAlive(std::int32_t& friendCount, std::int32_t& enemyCount) const = 0;
  // The ships of both sides that the predicate chooses, sinking or not.
  virtual std::vector<Piece*> IterateAllEnemies(const std::function<bool(const Piece*)>& predicate) const = 0;
};

class PvpBattlePiecesAliveCounter final : public IPvpBattlePiecesAliveCounter {
 public:
  explicit PvpBattlePiecesAliveCounter(const BattleTargetSystem& battleTargetSystem)
      : battleTargetSystem_(battleTargetSystem) {}
  bool IsPieceFriendly(const Piece* piece) const override;
  void CountAlive(std::int32_t& friendCount, std::int32_t& enemyCount) const override;
  std::vector<Piece*> IterateAllEnemies(const std::function<bool(const Piece*)>& predicate) const override;

 private:
  const BattleTargetSystem& battleTargetSystem_;
};

// The goal of a duel: no ship of the enemy is afloat.
class PvpExternalGoalTracker final : public IExternalGoalTracker {
 public:
  explicit PvpExternalGoalTracker(const IPvpBattlePiecesAliveCounter& counter) : counter_(counter) {}
  bool IsGoalComplete() const override;

 private:
  const IPvpBattlePiecesAliveCounter& counter_;
};

// Sends the seekers of each side to the ship of the other.
class TargetEvaluatorForPvp final : public Evaluator<TargetEvaluatorForPvp> {
 public:
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier& goals, const Piece* attacker,
                              const Piece* payload) const override;
  void fields(engine::Fields& f) override {
    TargetEvaluator::fields(f);
    f("weight", weight);
  }
  std::int32_t weight = 300;
};

}  // namespace DunmereGameBoard
