#include "board/blockers/MegaBlocker.h"

#include <algorithm>

#include "board/engine/Health.h"

namespace DunmereGameBoard {

TYPE(MegaBlockerState, JsonId{"MegaBlockerState"})
TYPE(MegaBlocker)

std::int32_t MegaBlockerState::CollectablesAmount() const {
  return std::min(piece->States.GetState<HealthState>()->hitPoints,
                  piece->GetComponent<MegaBlocker>()->maxItemAmount);
}

IGoalData* MegaBlocker::CreateLogic(GameBoard&, const LevelGoal&) const {
  return nullptr;
}

}  // namespace DunmereGameBoard
