/*
 * Finds goal templates by id with a linear search; empty entries are skipped, the first match
 * wins, and an unknown id gives null.
 */
#include "boardview/goals/VisualGoalsPrefabDatabase.h"

namespace DunmereGameBoard {

TYPE(VisualGoalsPrefabDatabase)

const VisualGoalPiece* VisualGoalsPrefabDatabase::GetStaticGoal(std::string_view id) const {
  for (const auto& goal : staticGoals)
    if (goal && goal->Id() == id) return goal.get();
  return nullptr;
}

const VisualAnimatingGoalPiece* VisualGoalsPrefabDatabase::GetAnimatedGoal(std::string_view id) const {
  for (const auto& goal : animatingGoals)
    if (goal && goal->Id() == id) return goal.get();
  return nullptr;
}

}  // namespace DunmereGameBoard
