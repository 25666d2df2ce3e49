/*
 * Counts collected pieces through the tracker's event and builds the visual piece for a goal from
 * a template in the prefab database.
 */
#include "boardview/goals/GameboardGoals.h"

#include "boardview/goals/VisualGoalsPrefabDatabase.h"

namespace DunmereGameBoard {

GameboardGoals::GameboardGoals(IGoalsTracker& goalsTracker) : goalsTracker_(goalsTracker) {
  counting_ = goalsTracker.PieceCollected.add([this](IGoalData*, Piece*) { ++collected_; });
}

VisualGoalPiece* GameboardGoals::CreateVisualGoalPiece(const IGoalData& goalData) {
  auto* database = engine::resources::load<VisualGoalsPrefabDatabase>("VisualGoalsDatabase");
  const VisualGoalPiece* goalTemplate = database ? database->GetStaticGoal(goalData.PieceId()) : nullptr;
  // No database or no template for this piece id gives null, which callers must expect.
  if (!goalTemplate) return nullptr;
  VisualGoalPiece* made = engine::instantiate(goalTemplate);
  made->Initialize(goalData.Colors());
  return made;
}

}  // namespace DunmereGameBoard
