#pragma once

#include "board/battles/BattleTargets.h"
#include "foundation/random/IRandom.h"

namespace DunmereGameBoard {

// A boss strikes every few moves of the player, and warns one move ahead.
class BossTurns {
 public:
  bool WillAttackNextTurn() const { return AttackInterval == CurrentTurn + 1; }
  bool AttackNextTurn() const { return attackNextTurn_; }
  void SetAttackNextTurn(bool value) {
    attackNextTurn_ = value;
    AttackNextTurnChanged();
  }
  std::int32_t InitialTurn = 0;                // moves
  std::optional<std::int32_t> AttackInterval;  // moves; a level may leave it to the boss's definition
  std::int32_t CurrentTurn = 0;                // moves since the last attack
  engine::Event<> AttackNextTurnChanged;       // told also when it stays as it was

 private:
  bool attackNextTurn_ = false;
};

// Counts the moves for every boss with one kind of ability. Their attacks come one after the other.
class BossAbilitySystem : public ISystem, public ITickableSystem {
 public:
  void Start() override;
  void Tick() override;

 protected:
  BossAbilitySystem(BattleTargetSystem& battleTargetSystem, GameBoard& gameBoard);
  virtual BossTurns* TurnsOf(const Piece* target) const = 0;  // none for a target without the ability
  virtual Step Strike(Piece* boss) = 0;
  // At the end of a strike.
  void WarnAgain(const Piece* boss) const;

  BattleTargetSystem& battleTargetSystem_;
  GameBoard& gameBoard_;
  QuellarModules::Random::IRandom& random_;

 private:
  void HandleTarget(const Piece* target);
  void CountMove();
  Step Attack(Piece* boss);

  std::vector<Piece*> pendingAttacks_;  // bosses, those first that were due first
  Fiber fiber_{FiberBucket::Manual};
};

}  // namespace DunmereGameBoard
