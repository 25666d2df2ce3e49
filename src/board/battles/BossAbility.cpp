/*
 * Counts the player's moves for each boss and carries out the attacks that fall due. Targets are
 * taken up as they join the battle, each move advances their counters, and a boss whose interval
 * is full enters a queue. The tick runs one attack at a time in a single fiber, and the strike
 * itself is left to the derived class.
 */
#include "board/battles/BossAbility.h"

#include "board/kernel/BoardTime.h"
#include "board/kernel/Health.h"

namespace DunmereGameBoard {
namespace {

bool IsDefeated(const Piece* boss) {
  auto* health = boss->States.GetStateImplementing<IHealthState>();
  return health && health->GetHitPoints() < 1;
}

}  // namespace

BossAbilitySystem::BossAbilitySystem(BattleTargetSystem& battleTargetSystem, GameBoard& gameBoard)
    : battleTargetSystem_(battleTargetSystem), gameBoard_(gameBoard), random_(*gameBoard.CreateRandom()) {
  battleTargetSystem.PieceAdded.add([this](Piece* target) { HandleTarget(target); });
}

void BossAbilitySystem::HandleTarget(const Piece* target) {
  BossTurns* turns = TurnsOf(target);
  if (!turns) return;
  turns->AttackInterval = WithinReason(*turns->AttackInterval, "time between two attacks of a boss");
  turns->CurrentTurn = turns->InitialTurn = WithinReason(turns->InitialTurn, "first turn of a boss");
  turns->SetAttackNextTurn(turns->WillAttackNextTurn());
  if (auto* health = target->States.GetStateImplementing<IHealthState>())
    health->HitPointsChanged.add([turns](std::int32_t, std::int32_t hitPoints) {
      // Withdraws the warning of a boss that has just been beaten.
      if (hitPoints <= 0) turns->SetAttackNextTurn(false);
    });
}

void BossAbilitySystem::Start() {
  gameBoard_.Input.MadeMove.add([this](const SwapInputInfo&) { CountMove(); });
}

void BossAbilitySystem::CountMove() {
  for (Piece* target : battleTargetSystem_.BattleTargetPieces()) {
    BossTurns* turns = TurnsOf(target);
    if (!turns) continue;
    // With an interval of 3 and a start at 0, the second move warns and the third queues the
    // attack and starts again from 0.
    if (++turns->CurrentTurn >= turns->AttackInterval) {
      turns->CurrentTurn = 0;
      pendingAttacks_.push_back(target);
    } else if (turns->WillAttackNextTurn()) {
      turns->SetAttackNextTurn(true);
    }
  }
}

void BossAbilitySystem::Tick() {
  if (fiber_.IsTerminated()) {
    if (pendingAttacks_.empty()) return;
    fiber_.Start(Attack(pendingAttacks_.front()));
    pendingAttacks_.erase(pendingAttacks_.begin());
  }
  fiber_.Step();
}

Step BossAbilitySystem::Attack(Piece* boss) {
  co_yield BoardTime::Wait(0.5f);
  // The boss may have been beaten while it waited, so this is asked only now.
  if (!IsDefeated(boss)) co_yield Strike(boss);
}

void BossAbilitySystem::WarnAgain(const Piece* boss) const {
  BossTurns* turns = TurnsOf(boss);
  // Needed for an interval of 1, where the counter is back at 0 and the very next move attacks
  // again.
  if (!IsDefeated(boss)) turns->SetAttackNextTurn(turns->WillAttackNextTurn());
}

}  // namespace DunmereGameBoard
