/*
 * Scores the targets of a battle for homing attacks and tells where they are. The values come from
 * evaluators set up by a loaded resource, and the places come from the colliders, because the
 * targets have no cell to ask.
 */
#include "board/battles/BattleTargetEvaluation.h"

#include <algorithm>

#include "engine/resources/Resources.h"

namespace DunmereGameBoard {

TYPE(TargetEvaluatorForBattleTargets)

const TargetEvaluationSetup& BattleTargetEvaluatorSetupProvider::GetSetup() const {
  return LoadTargetEvaluationSetup("BattleTargetEvaluatorSetup");
}

std::int32_t TargetEvaluatorForBattleTargets::EvaluateTarget(const Piece* piece, const IGoalClassifier&,
                                                             const Piece*, const Piece*) const {
  // Other pieces, and none at all, score 0, so the weight favours battle targets alone.
  return piece && piece->GetComponent<BattleTarget>() ? weight : 0;
}

std::vector<TargetValue> BattleTargetEvaluation::CalculateTargetValues(const IGoalClassifier& goals,
                                                                       const std::vector<Coord>&,
                                                                       const Piece* attacker,
                                                                       const Piece* payload) {
  std::vector<TargetValue> values;
  for (Piece* target : battleTargetSystem_.BattleTargetPieces()) {
    const std::int32_t value = CalculateTargetValue(target, goals, attacker, payload);
    // The formation plays no part: a target makes one entry, with its value both as the total and
    // as its own share.
    values.push_back({target->GetCell(), value, {target}, {value}});
  }
  return values;
}

bool BattleTargetEvaluation::CanPieceBeTargetedWithoutCell(const Piece* piece) const {
  return std::ranges::count(battleTargetSystem_.BattleTargetPieces(), piece) > 0;
}

bool BattleTargetEvaluation::TryGetPosition(const Piece* piece, Coord& position) const {
  const BulletCollider* collider = battleTargetSystem_.PieceToCollider(piece);
  const engine::Vec2 at = collider ? collider->GetCenter() : engine::Vec2{};
  // The casts drop the fraction, so a centre at (3.5, 8.25) gives (3, 8).
  position = {static_cast<std::int32_t>(at.x), static_cast<std::int32_t>(at.y)};
  return collider != nullptr;
}

}  // namespace DunmereGameBoard
