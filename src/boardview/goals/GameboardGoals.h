/*
 * Answers questions about the board's goals: the remaining ones come from the tracker on each
 * call, the count is kept here.
 */
#pragma once

#include "boardview/goals/VisualGoalPiece.h"

namespace DunmereGameBoard {

class GameboardGoals final : public IGameboardGoals {
 public:
  explicit GameboardGoals(IGoalsTracker& goalsTracker);
  VisualGoalPiece* CreateVisualGoalPiece(const IGoalData& goalData) override;
  std::vector<IGoalData*> GetRemainingGoals() const override { return goalsTracker_.CollectGoals(); }
  std::int32_t GoalPiecesCollected() const override { return collected_; }

 private:
  // Held by reference, so the tracker must outlive this object.
  IGoalsTracker& goalsTracker_;
  std::int32_t collected_ = 0;
  engine::ScopedToken counting_;
};

}  // namespace DunmereGameBoard
