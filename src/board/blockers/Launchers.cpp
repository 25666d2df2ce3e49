/*
 * Counts hits on launchers and, when enough have come in, swaps random pieces of one kind for
 * copies in the launcher's colour. New pieces and goal changes only set a dirty flag; the next
 * Tick then disables launchers whose goal is complete or can be completed with what lies on the
 * board. A disabled launcher ignores further hits.
 */
#include "board/blockers/Launchers.h"

namespace DunmereGameBoard {

TYPE(LauncherState, JsonId{"LauncherState"})
TYPE(Launcher)

bool LauncherGoalTracking::HasReachedGoal(const LauncherState& state, const Launcher& launcher) const {
  // The goal is matched against what the launcher makes, the replaced kind in its spawn colour,
  // and one matching goal that is reached is enough.
  for (const IGoalData* goal : goalsTracker_.CollectGoals())
    if (goal->IsMatch(launcher.PieceToReplace(), state.ColorToSpawn) &&
        (goal->IsGoalComplete() || HasEnoughPiecesOnBoardToCompleteGoal(*goal)))
      return true;
  return false;
}

bool LauncherGoalTracking::HasEnoughPiecesOnBoardToCompleteGoal(const IGoalData& goal) const {
  const std::int32_t needed = goal.GoalAmountLeft();
  std::int32_t found = 0;
  cells_.Iterate(OnlyEnabledCells, [&](const Cell* cell) {
    return goal.CellContributesTowardsActiveGoal(cell) && ++found == needed;
  });
  // With an amount of zero this is false, so the caller asks IsGoalComplete first.
  return found > 0 && found == needed;
}

LauncherSystem::LauncherSystem(GameBoard& gameBoard, IGoalsTracker& goalsTracker, AttackSystem& attackSystem)
    : LauncherGoalTracking(goalsTracker, gameBoard.Cells),
      pieces_(gameBoard.Pieces),
      random_(*gameBoard.CreateRandom()),
      launchers_(pieces_, [](const Piece* piece) { return piece->GetComponent<Launcher>() != nullptr; }) {
  attackSystem.PieceHit.add([this](const HitInfo& hit) { OnPieceHit(hit); });
  pieces_.PieceAdded.add([this](Piece*) { isDirty_ = true; });
  // Only goals that the tracker already has at this point are listened to, so they must be set up
  // before this system.
  for (IGoalData* goal : goalsTracker.CollectGoals()) goal->GoalStateChanged.add([this] { isDirty_ = true; });
}

void LauncherSystem::Tick() {
  if (!isDirty_) return;
  DisableAllLaunchersWithCompletedGoal();
  isDirty_ = false;
}

void LauncherSystem::OnPieceHit(const HitInfo& hitInfo) {
  const Launcher* launcher = hitInfo.piece->GetComponent<Launcher>();
  if (!launcher) return;
  auto* state = hitInfo.piece->States.GetState<LauncherState>();
  if (state->IsDisabled) return;
  state->Hit(hitInfo.damage);
  if (state->Hits < state->HitsNeededToSpawn) return;
  SpawnPieces(*hitInfo.piece, *state, *launcher);
  // Surplus hits are dropped: with 3 needed, two hits of 2 damage reach 4, fire once and start
  // again from 0.
  state->ResetHits();
}

void LauncherSystem::SpawnPieces(const Piece& from, const LauncherState& state, const Launcher& launcher) {
  std::vector<Piece*> replaceable;
  for (Piece* piece : pieces_.IteratePieces(OnlyEnabledCells))
    if (!piece->IsBusy() && piece->Definition().id == launcher.PieceToReplace()) replaceable.push_back(piece);
  const auto count = static_cast<std::int32_t>(replaceable.size());
  // Shuffles by swapping each place with a random one from i onwards, so cutting the list
  // afterwards leaves a random choice without repeats.
  for (std::int32_t i = 0; i + 1 < count; ++i)
    std::swap(replaceable[static_cast<std::size_t>(i)],
              replaceable[static_cast<std::size_t>(random_.Range(i, count))]);
  // With fewer candidates than SpawnAmount all of them are taken: 3 wanted and 2 found gives 2.
  replaceable.resize(static_cast<std::size_t>(std::clamp(state.SpawnAmount, 0, count)));
  for (Piece* piece : replaceable) {
    // Read before the removal, since the copy goes to the same place.
    const Coord at = piece->GetCell()->coord;
    // The old piece counts for its goal while it is still on the board; only then does the copy
    // take its place.
    pieces_.CollectForGoal(piece);
    pieces_.Remove(piece);
    // Whoever counts colours reads them when a piece comes and when it goes.
    pieces_.ClonePieceAt(piece, at, [&state](Piece* made) {
      made->States.RemoveState<PieceCollectedForGoalState>();  // that was the old one
      if (auto* colour = made->States.GetState<ColorableState>()) colour->SetColors(state.ColorToSpawn);
    });
    PieceSpawned(from, at);
  }
}

void LauncherSystem::DisableAllLaunchersWithCompletedGoal() {
  // Launchers without a cell or in a disabled one are passed over, and those with
  // DisableAfterGoalIsReached off keep firing.
  for (Piece* piece : launchers_)
    if (const Cell* cell = piece->GetCell(); cell && !cell->IsDisabled())
      if (auto* state = piece->States.GetState<LauncherState>();
          !state->IsDisabled && state->DisableAfterGoalIsReached &&
          LauncherGoalTracking.HasReachedGoal(*state, *piece->GetComponent<Launcher>()))
        state->Disable();
}

}  // namespace DunmereGameBoard
