/*
 * Keeps rectangles of the board closed until each has met its own goal. Loading makes an area from
 * each record and registers the system as gravity filter and as disabled-cell predicate; Start
 * gives every area its goal. Tick runs the delay and the opening animation, and removing an area
 * from areas_ is what opens its cells. The goal queries read the same list, so an opened area
 * takes no part in them any more.
 */
#include "board/areas/UnlockableAreas.h"

#include <algorithm>

#include "board/kernel/BoardTime.h"
#include "board/kernel/Health.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(UnlockableAreaData, JsonId{"UnlockableArea"})
TYPE(UnlockableAreasData, JsonId{"UnlockableAreas"})

// --- one area ---------------------------------------------------------------------------------------------

void UnlockableArea::Initialize(IGoalsTracker& goalsTracker) {
  goal_ = goalsTracker.CreateGoalDataFromDefinition(areaData_.UnlockGoal);
  // The |= keeps the flag set even if the goal later falls back. The state is also read once
  // below, for a goal that is met from the start.
  goal_->GoalStateChanged.add([this] { goalComplete_ |= goal_->IsGoalComplete(); });
  goalComplete_ = goal_->IsGoalComplete();
  goal_->PieceCollected.add([](Piece* piece) {
    if (!piece->States.HasState<PieceCollectedForGoalState>() && piece->GetComponent<Health>())
      piece->States.AddState<PieceCollectedForGoalState>();
  });
}

void UnlockableArea::Tick() {
  if (!goalComplete_ || UnlockAnimation >= 1) return;
  if (unlockDelay_ > 0)
    unlockDelay_ -= BoardTime::DeltaTime();
  else
    UnlockAnimation = std::min(UnlockAnimation + BoardTime::DeltaTime(), 1.0f);
}

engine::Vec2 UnlockableArea::GetSize() const {
  return {static_cast<float>(Right() - Left()), static_cast<float>(Top() - Bottom())};
}
engine::Vec3 UnlockableArea::Size() const {
  // With Left 2 and Right 4, GetSize gives a width of 2 and this gives 3, counting both end
  // columns.
  return {GetSize().x + 1, GetSize().y + 1, 1};
}
engine::Vec2 UnlockableArea::GetCentre() const {
  // Measured down from Top: with Top 6 and Bottom 2 the centre is at -2 + 6 = 4.
  return {GetSize().x * 0.5f + static_cast<float>(Left()), -GetSize().y * 0.5f + static_cast<float>(Top())};
}
engine::Vec3 UnlockableArea::TopCenter() const {
  return {GetCentre().x, static_cast<float>(Top()), 0};
}

// --- all of them ------------------------------------------------------------------------------------------

UnlockableAreasSystem::UnlockableAreasSystem(GameBoard& gameBoard, IGravitySystem& gravitySystem,
                                             IGoalsTracker& goalsTracker)
    : gameBoard_(gameBoard), gravitySystem_(gravitySystem), goalsTracker_(goalsTracker) {
  goalsTracker.RegisterExternalGoalConsumer(this);
}

void UnlockableAreasSystem::LoadLevelData(const LevelData& levelData) {
  SetAreas(levelData.GetData<UnlockableAreasData>());
}

void UnlockableAreasSystem::SetAreas(const UnlockableAreasData* data) {
  if (!data) return;
  for (const UnlockableAreaData& areaData : data->Areas) {
    auto* area = gameBoard_.Make<UnlockableArea>(areaData);
    auto cells = gameBoard_.Cells.List(AllCells);
    if (std::any_of(cells.begin(), cells.end(), [&](Cell* c) { return area->Contains(c->coord); }))
      areas_.push_back(area);
    else
      engine::logError("A locked area of the level holds no cell of the board");
  }
  if (areas_.empty()) return;
  gravitySystem_.RegisterGravityCellsFilter(this);
  gameBoard_.Cells.RegisterDisabledCellPredicate(this);
}

void UnlockableAreasSystem::Start() {
  for (UnlockableArea* area : areas_) area->Initialize(goalsTracker_);
}

// While nothing falls every area is stepped twice, so it opens in half the time.
void UnlockableAreasSystem::Tick() {
  if (areas_.empty()) return;
  for (UnlockableArea* area : areas_) area->Tick();
  // No area is removed while something falls, even if its animation is done.
  if (gravitySystem_.AnyFalling()) return;
  std::size_t before = areas_.size();
  // Backwards, so that erasing an entry does not shift those still to be visited.
  for (std::size_t i = areas_.size(); i-- > 0;) {
    areas_[i]->Tick();
    if (areas_[i]->IsUnlocked()) areas_.erase(areas_.begin() + static_cast<std::ptrdiff_t>(i));
  }
  if (areas_.size() != before) gameBoard_.Cells.InvokeEnabledCellsChanged();
}

bool UnlockableAreasSystem::IsLocationDisabled(Coord c) const {
  return std::any_of(areas_.begin(), areas_.end(), [c](auto* area) { return area->Contains(c); });
}

bool UnlockableAreasSystem::IsGoalPiece(const Piece* piece) const {
  return std::any_of(areas_.begin(), areas_.end(), [piece](auto* area) {
    // A finished goal asks for no more pieces, though its area may still be opening.
    return !area->GoalComplete() &&
           area->Goal()->IsMatch(piece->Definition().id, ColorableState::TryGetColour(piece));
  });
}

bool UnlockableAreasSystem::PieceHitForGoal(Piece* piece) {
  // Stops at the first goal that takes the hit, so one hit counts for one area, the earliest in
  // the list.
  for (UnlockableArea* area : areas_)
    if (auto* consumer = dynamic_cast<IGoalConsumer*>(area->Goal());
        consumer && consumer->PieceHitForGoal(piece))
      return true;
  return false;
}

}  // namespace DunmereGameBoard
