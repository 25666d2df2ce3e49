/*
 * Counts hits on collectors towards their goal without removing the piece. The endless kind does
 * so in its own hit handler; the limited kind goes through a system that checks the goal in Tick
 * and then lets all such pieces die.
 */
#include "board/blockers/Collectors.h"

#include "board/rules/Goals.h"

namespace DunmereGameBoard {

TYPE(EndlessCollector)
TYPE(LimitedCollector)

void EndlessCollector::PieceInitialized(Piece& piece) const {
  piece.WasHit.add([](const HitInfo& hit) { hit.piece->Board().Pieces.CollectForGoal(hit.piece); });
}

LimitedCollectorSystem::LimitedCollectorSystem(Pieces& pieces, IGoalsTracker& goalsTracker,
                                               AttackSystem& attackSystem,
                                               const IPieceDefinitionDatabase& pieceDefinitionDatabase)
    : pieces_(pieces), goalsTracker_(goalsTracker) {
  // The first definition with the component wins; its id is the one the goal is asked for.
  for (const auto& definition : pieceDefinitionDatabase.IterateDefinitions())
    if (!limitedCollectorDefinition_ && definition->HasComponent<LimitedCollector>())
      limitedCollectorDefinition_ = definition.get();
  attackSystem.PieceHit.add([this](const HitInfo& hit) { OnPieceHit(hit); });
}

void LimitedCollectorSystem::OnPieceHit(const HitInfo& hitInfo) {
  if (!hitInfo.piece->GetComponent<LimitedCollector>()) return;
  pieces_.CollectForGoal(hitInfo.piece);
  // Defers the goal check, so several hits before the next Tick lead to one check.
  isDirty_ = true;
}

void LimitedCollectorSystem::Tick() {
  if (!isDirty_) return;
  if (goalsTracker_.IsGoalReached(limitedCollectorDefinition_->id, MatchColors::None))
    DestroyAllLimitedCollectorPieces();
  // Cleared even if the goal is not reached yet, as the next hit sets it again.
  isDirty_ = false;
}

void LimitedCollectorSystem::DestroyAllLimitedCollectorPieces() {
  for (Piece* piece : pieces_.IteratePieces(OnlyEnabledCells))
    if (piece->GetComponent<LimitedCollector>()) piece->Die();
}

}  // namespace DunmereGameBoard
