/*
 * Animates collectors from two sides. Each component answers the hits on its own piece, while the
 * system watches the goal for the whole board and closes the collectors together. Both listen to
 * the goals tracker and act when completeness flips, each keeping its own wasGoalComplete_. The
 * closing runs as a fiber that first waits for hit animations to end.
 */
#include "boardview/blockers/VisualEndlessCollector.h"

#include "board/blockers/Collectors.h"

namespace DunmereGameBoard {

TYPE(VisualEndlessCollector)
TYPE(VisualEndlessCollectorSystem)

using namespace SkeletalAnimationExtensions;

void VisualEndlessCollector::OnInitialized() {
  goalsTracker_ = VisualBoard().Board()->GetSystem<IGoalsTracker>();
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo& hit) { PieceOnWasHit(hit); });
  auto changed = [this](IGoalData* goal, DunmereGameBoard::Piece* piece) {
    OnGoalPieceChanged(*goal, piece);
  };
  goalsTracker_->PieceAdded.add(Ref<Component>(this), changed);
  goalsTracker_->PieceCollected.add(Ref<Component>(this), changed);
  PlayIdleAnimationWithRandomStartTime();
}

void VisualEndlessCollector::PlayIdleAnimationWithRandomStartTime() {
  PlayAnimationWithRandomStartPoint(*skeletal, idle);
}

void VisualEndlessCollector::PlayHitAnimation() {
  PlayAnimation(*skeletal, 0, GetHitAnimationNameToPlay(), false);
  // Queued behind the hit, so the track leaves the hit's name and IsPlayingHitAnimation turns
  // false.
  AddAnimationInQueue(*skeletal, 0, idle, true);
}

const std::string& VisualEndlessCollector::GetHitAnimationNameToPlay() const {
  const float middle = static_cast<float>(VisualBoard().Board()->Cells.Columns()) / 2;
  // With 9 columns the middle is 4.5, so column 4 counts as left and 5 as right; with 8 it is 4,
  // and column 4 is already right. The piece must be on a cell.
  return middle > static_cast<float>(Piece().GetCell()->coord.x) ? hitOnLeftSide : hitOnRightSide;
}

bool VisualEndlessCollector::IsPlayingHitAnimation() const {
  auto current = skeletal->current(0);
  return current && (current->name() == hitOnLeftSide || current->name() == hitOnRightSide);
}

void VisualEndlessCollector::PlayCloseAnimation() {
  PlayAnimation(*skeletal, 0, closed, false, true);
}

void VisualEndlessCollector::OnGoalPieceChanged(const IGoalData& goal, const DunmereGameBoard::Piece* piece) {
  // Compares definitions, not pieces, so each collector of the kind follows the goal, whichever of
  // them was collected.
  if (!piece || &piece->Definition() != &Piece().Definition()) return;
  const bool complete = goal.IsGoalComplete();
  if (complete == wasGoalComplete_) return;
  if (piece == &Piece()) PlayHitAnimation();
  // A goal that is open again brings back the idle.
  if (!complete) PlayIdleAnimationWithRandomStartTime();
  wasGoalComplete_ = complete;
}

void VisualEndlessCollector::PieceOnWasHit(const HitInfo& hit) {
  // A hit that comes during a hit animation is dropped together with its effect, so quick hits
  // don't restart the movement.
  if (!goalsTracker_->HasActiveGoal(&Piece()) || IsPlayingHitAnimation()) return;
  PlayHitAnimation();
  SpawnHitEffect(hit);
}

void VisualEndlessCollector::SpawnHitEffect(const HitInfo& hit) {
  VisualBoard().Pool().SpawnEffectInstance(hitEffectPrefab.get(), place()->position() - Vec3{0, 0, 1},
                                           object()->layer(), {hit.attackInfo.matchColours});
}

void VisualEndlessCollectorSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  endlessCollectorDefinition_ = GetPieceDefinition(gameBoard);
  // The system serves one board after another, so the last board's result must not carry over.
  wasGoalComplete_ = false;
  auto& goals = *gameBoard.GetSystem<IGoalsTracker>();
  auto changed = [this](IGoalData* goal, Piece* piece) { OnGoalPieceChanged(*goal, piece); };
  added_ = goals.PieceAdded.add(changed);
  collected_ = goals.PieceCollected.add(changed);
}

void VisualEndlessCollectorSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  // The fiber may still be waiting on visuals of the board that leaves.
  fiberRunner_.Terminate();
  added_.remove();
  collected_.remove();
}

// The first collector found stands for the board. Without one the result is null, which no piece's
// definition equals, so OnGoalPieceChanged then ignores each event.
const PieceDefinition* VisualEndlessCollectorSystem::GetPieceDefinition(const GameBoard& gameBoard) {
  for (const Piece* piece : gameBoard.Pieces.IteratePieces(AllCells))
    if (piece->Definition().HasComponent<EndlessCollector>()) return &piece->Definition();
  return nullptr;
}

void VisualEndlessCollectorSystem::OnGoalPieceChanged(const IGoalData& goal, const Piece* piece) {
  if (!piece || &piece->Definition() != endlessCollectorDefinition_) return;
  const bool complete = goal.IsGoalComplete();
  // Runs on the change to complete only; further events while the goal stays complete don't start
  // the closing again.
  if (complete && !wasGoalComplete_) fiberRunner_.Run(CloseAllPieces());
  wasGoalComplete_ = complete;
}

Step VisualEndlessCollectorSystem::CloseAllPieces() {
  std::vector<Ref<VisualEndlessCollector>> collectors;
  for (VisualPiece* piece : visualBoard_->IterateVisualPieces())
    if (auto* collector = piece->object()->get<VisualEndlessCollector>()) collectors.emplace_back(collector);
  co_yield WaitForVisualsToBeDoneAnimating(collectors);
  // Checked again because a collector may have gone during the wait.
  for (const auto& collector : collectors)
    if (collector) collector->PlayCloseAnimation();
}

// Waits for one after another, which takes no longer than the longest: with 3 and 10 frames left,
// 10 in all, as long as no new hit starts.
Step VisualEndlessCollectorSystem::WaitForVisualsToBeDoneAnimating(
    std::vector<Ref<VisualEndlessCollector>> collectors) {
  for (const auto& collector : collectors)
    while (collector && collector->IsPlayingHitAnimation()) co_yield nullptr;
}

}  // namespace DunmereGameBoard
