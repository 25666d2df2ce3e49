/*
 * Holds the templates of goal pieces, still and flying in separate lists, so an id may be in one,
 * both or neither. The pool copies what it finds here.
 */
#pragma once

#include "boardview/goals/VisualGoalPiece.h"

namespace DunmereGameBoard {

class VisualGoalsPrefabDatabase {
 public:
  void fields(engine::Fields& f) { f("staticGoals", staticGoals), f("animatingGoals", animatingGoals); }
  const VisualGoalPiece* GetStaticGoal(std::string_view id) const;
  const VisualAnimatingGoalPiece* GetAnimatedGoal(std::string_view id) const;
  std::vector<Asset<VisualGoalPiece>> staticGoals;
  std::vector<Asset<VisualAnimatingGoalPiece>> animatingGoals;
};

}  // namespace DunmereGameBoard
