#pragma once

#include "board/rules/Goals.h"

namespace DunmereGameBoard {

// What the goals that a blocker counts in its own way have in common. The counting is theirs.
class DefaultGoalLogicBase : public IGoalData {
 public:
  const std::string& PieceId() const override { return assetGoal.PieceId; }
  MatchColors Colors() const override { return assetGoal.Colors; }
  bool IsGoalComplete() const override { return GoalAmountLeft() < 1; }
  // A goal without colours takes any.
  bool IsMatch(std::string_view pieceId, MatchColors colors) const override;
  bool CellContributesTowardsActiveGoal(const Cell* cell) const override;

 protected:
  DefaultGoalLogicBase(Pieces& pieces, const LevelGoal& goal) : assetGoal(goal), pieces_(pieces) {}
  bool IsMatch(const Piece* piece) const;
  void InvokeChanged() { GoalStateChanged(); }

  const LevelGoal assetGoal;
  Pieces& pieces_;
};

}  // namespace DunmereGameBoard
