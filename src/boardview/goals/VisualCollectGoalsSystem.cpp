/*
 * Flies copies of collected pieces into the goal panel, with their sounds and effects. The goals
 * tracker's event calls PieceCollected, which takes a piece from the pool, sets it where the
 * collected one is seen and runs Fly as a fiber; on arrival the goal is counted, and then the
 * piece goes back to the pool. If the piece has no visual or no flying template, the goal is
 * counted at once. OnGameBoardChange has to come before InjectCollectGoalPanel, which without a
 * board only stores the panel and subscribes to nothing.
 */
#include "boardview/goals/VisualCollectGoalsSystem.h"

#include <algorithm>

#include "board/kernel/MultiCell.h"
#include "board/rules/Clusters.h"
#include "boardview/core/Feedback.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/core/VisualPiece.h"

namespace DunmereGameBoard {

TYPE(VisualCollectGoalsSystem)

void VisualCollectGoalsSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  gameBoard_ = &gameBoard;
  visualBoard_ = &visualBoard;
  pool_ = std::make_unique<VisualCollectGoalPool>(*database);
}

void VisualCollectGoalsSystem::InjectCollectGoalPanel(ICollectGoalPanel* newCollectGoalPanel) {
  // The old handlers go first: the one for added pieces uses panel_ unchecked, so it must not be
  // subscribed while the panel is null.
  collected_.remove();
  added_.remove();
  panel_ = newCollectGoalPanel;
  if (!panel_ || !gameBoard_) return;
  auto& goals = *gameBoard_->GetSystem<IGoalsTracker>();
  collected_ =
      goals.PieceCollected.add([this](IGoalData* goal, Piece* piece) { PieceCollected(goal, piece); });
  added_ = goals.PieceAdded.add([this](IGoalData* goal, Piece*) { panel_->UpdateGoalNumber(goal, -1); });
}

void VisualCollectGoalsSystem::PieceCollected(IGoalData* goalData, Piece* piece) {
  if (!goalData->ShouldShowCollectionAnimation(piece)) return;
  // What is not to be seen has nothing to fly from.
  VisualPiece* visual = visualBoard_->GetVisualPiece(piece);
  VisualAnimatingGoalPiece* flying =
      visual ? pool_->AcquireAnimatingGoalPiece(piece->Definition().id) : nullptr;
  if (!flying) return panel_->UpdateGoalNumber(goalData, 1);

  float delay = 0;
  if (auto* matchable = piece->States.GetState<MatchableState>()) {
    // With a delay of 0.1 per piece, three pieces of one cluster leave after 0, 0.1 and 0.2.
    // late() clears the counts, so a cluster is only staggered within one frame.
    auto known = std::find_if(flightsOfCluster_.begin(), flightsOfCluster_.end(),
                              [&](const auto& f) { return f.first == matchable->clusterId; });
    if (known == flightsOfCluster_.end()) known = flightsOfCluster_.insert(known, {matchable->clusterId, 0});
    delay = delayPerClusterPiece * static_cast<float>(known->second++);
  } else {
    // Counted up before use, so even the first of these waits one step.
    delay = delayPerClusterPiece * static_cast<float>(++nonMatchableGoalsThisFrame_);
  }
  flying->InitializedFromVisualPiece(visual);
  AnimatingGoalPieceInitialized(*flying, *visual);
  flying->Initialize(ColorableState::TryGetColour(piece));
  // Runs after the listeners and the colouring, so the customizer has the last word on the look.
  if (auto* customizer = visual->object()->get<IVisualGoalCustomizer>()) customizer->Customize(flying);

  Place* at = flying->place();
  at->setParent(visual->place()->parent());
  Vec3 position = visual->place()->position();
  if (piece->Definition().HasComponent<StaticMultiCellLayout>()) position += Vec3{0.5f, 0.5f, 0};
  // Pieces that merged lie in one heap on the new power piece: they leave fanned out, each towards its cell.
  const Cell* cell = piece->GetCell();
  const Vec2 home =
      cell ? (visualBoard_->PieceOffset() + Vec3{cell->coord.ToVector2()} - position).xy() : Vec2{};
  auto* color = piece->States.GetState<ColorableState>();
  // A piece whose cell lies 2 to the right of where it is drawn starts 0.6 to the right, without a
  // leave effect. Up to half a cell away it starts where it is, and the effect shows if it has a
  // colour.
  if (engine::length(home) > 0.5f)
    position += Vec3{engine::normalized(home) * 0.6f};
  else if (color)
    visualBoard_->Pool().SpawnEffectInstance(leaveEffect.get(), position - Vec3{0, 0, 1},
                                             visual->object()->layer(), {color});
  at->setPosition(position);
  at->setScale(visual->place()->scale());
  panel_->TransferFlyingPieceToPanelLayer(at, goalData, flying->ScaleToCollectGoalArea());
  // Read after the transfer, once the panel has taken the piece over. The target gets the start's
  // depth, so the two ends differ only in x and y.
  Vec3 from = at->worldPosition(), to = panel_->GetFinalPosition(goalData);
  to.z = from.z;
  visualBoard_->SoundPlayer().Play(startCollect.get());
  flights_.Run(Fly(flying, from, to, panel_->GetGoalIconSize(goalData).xy(), delay, {goalData, flying}));
}

void VisualCollectGoalsSystem::ShowArrival(const VisualAnimatingGoalPiece& piece) {
  BoardEffect* effect =
      visualBoard_->Pool().SpawnEffectInstance(arrivalEffect.get(), {}, piece.object()->layer());
  if (effect) effect->place()->setWorldPosition(piece.place()->worldPosition());
}

void VisualCollectGoalsSystem::PlayArrival() {
  const double now = engine::environment().now;
  // Arrivals at 10.0, 10.3 and 10.6 give 0, 1 and 2: first endCollect, then the first and second
  // of endCollectNext. Later ones in the row stay on the last sound, and a gap of 0.5 or more
  // starts over.
  arrivals_ = now - std::exchange(lastArrival_, now) < 0.5 ? arrivals_ + 1 : 0;
  const bool climbs = arrivals_ > 0 && !endCollectNext.empty();
  visualBoard_->SoundPlayer().Play(
      (climbs ? endCollectNext[std::min(arrivals_, endCollectNext.size()) - 1] : endCollect).get());
}

Step VisualCollectGoalsSystem::Fly(VisualAnimatingGoalPiece* flying, Vec3 from, Vec3 to, Vec2 size,
                                   float delay, VisualGoalInfo info) {
  // The flight lasts many frames, so the piece is held by a Ref and checked again before it goes
  // back to the pool.
  Ref<VisualAnimatingGoalPiece> piece = flying;
  co_yield flying->Animate(from, to, size, delay, info, [this](const VisualGoalInfo& done) {
    PlayArrival();
    if (done.VisualPiece) ShowArrival(*done.VisualPiece);
    // Looks at the panel of this moment, which may have been replaced or removed since the start.
    if (panel_) panel_->UpdateGoalNumber(done.GoalData, 1);
  });
  if (piece) pool_->ReleaseGoalPiece(&*piece);
}

}  // namespace DunmereGameBoard
