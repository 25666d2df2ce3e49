/*
 * Keeps released goal pieces for the next request with the same id and kind, and makes a new copy
 * when none fits.
 */
#pragma once

#include "boardview/goals/VisualGoalsPrefabDatabase.h"

namespace DunmereGameBoard {

class VisualCollectGoalPool {
 public:
  explicit VisualCollectGoalPool(const VisualGoalsPrefabDatabase& database) : database_(database) {}
  VisualGoalPiece* AcquireGoalPiece(std::string_view id);
  VisualAnimatingGoalPiece* AcquireAnimatingGoalPiece(std::string_view id);
  void ReleaseGoalPiece(VisualGoalPiece* piece);
  bool HasAnimatingGoalPiece(std::string_view id) const { return database_.GetAnimatedGoal(id) != nullptr; }

 private:
  template <class T>
  T* Acquire(const T* goalTemplate);
  // Held by reference, so the database must outlive the pool.
  const VisualGoalsPrefabDatabase& database_;
  // Released pieces; entries that have gone null are dropped at the next Acquire.
  std::vector<Ref<VisualGoalPiece>> free_;
};

}  // namespace DunmereGameBoard
