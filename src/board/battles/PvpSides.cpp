/*
 * Decides who is who in a duel, and when it is won. Only the two ships count; other targets are
 * passed over. A ship's side follows from its row, a shot's side from `EnemyPieceTag`. The goal
 * tracker asks the counter for living ships, and the evaluator scores targets for seekers.
 */
#include "board/battles/PvpSides.h"

#include "board/kernel/Health.h"

namespace DunmereGameBoard {

TYPE(TargetEvaluatorForPvp)

bool PvpBattlePiecesAliveCounter::IsPieceFriendly(const Piece* piece) const {
  return piece->States.GetState<BattleTargetState>()->Y < PvpHeights::enemyHalf;
}

void PvpBattlePiecesAliveCounter::CountAlive(std::int32_t& friendCount, std::int32_t& enemyCount) const {
  // Both are reset here, so callers may pass uninitialized variables.
  friendCount = enemyCount = 0;
  for (const Piece* piece : battleTargetSystem_.BattleTargetPieces()) {
    if (!PvpDefinitionHelper::IsDefinitionMain(piece->Definition())) continue;
    auto* health = piece->States.GetStateImplementing<IHealthState>();
    // A ship without a health state counts as not alive.
    if (health && health->GetHitPoints() > 0) ++(IsPieceFriendly(piece) ? friendCount : enemyCount);
  }
}

std::vector<Piece*> PvpBattlePiecesAliveCounter::IterateAllEnemies(
    const std::function<bool(const Piece*)>& predicate) const {
  std::vector<Piece*> ships;
  for (Piece* piece : battleTargetSystem_.BattleTargetPieces())
    if (PvpDefinitionHelper::IsDefinitionMain(piece->Definition()) && predicate(piece))
      ships.push_back(piece);
  return ships;
}

bool PvpExternalGoalTracker::IsGoalComplete() const {
  std::int32_t friendCount, enemyCount;
  counter_.CountAlive(friendCount, enemyCount);
  // The player's own ship plays no part here, not even when it has sunk.
  return enemyCount == 0;
}

std::int32_t TargetEvaluatorForPvp::EvaluateTarget(const Piece* piece, const IGoalClassifier&,
                                                   const Piece* attacker, const Piece*) const {
  auto* target = piece ? piece->States.GetState<BattleTargetState>() : nullptr;
  if (!target || !PvpDefinitionHelper::IsDefinitionMain(piece->Definition())) return 0;
  const bool isFriendly = target->Y < PvpHeights::enemyHalf;
  const bool isFiredByEnemy = attacker && attacker->States.HasState<EnemyPieceTag>();
  // Equal means opposite sides: a friendly ship and an enemy shot (true, true), or the enemy ship
  // and a player's shot (false, false). A missing attacker counts as the player's.
  return isFriendly == isFiredByEnemy ? weight : 0;
}

}  // namespace DunmereGameBoard
