/*
 * Chooses how each collected fish swims to the panel. When the goals system announces an
 * initialized piece, a fish gets either the standard logic or, if the king is free, the high five
 * logic. The choice must come before the piece's Animate, which picks up the logic at its start. A
 * high five also claims the king and starts a fiber that plays his animation and releases him.
 */
#include "boardview/goals/RabbitBushGoalAnimationSystem.h"

#include "boardview/core/VisualBoard.h"
#include "boardview/goals/VisualCollectGoalsSystem.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard::Visuals {

TYPE(RabbitBushGoalAnimationSystem)
SERVICE(RabbitBushGoalAnimationSystemController, IKingInGameLogicController)

void RabbitBushGoalAnimationSystem::OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) {
  auto* goals = visualBoard.object()->get<VisualCollectGoalsSystem>();
  if (!goals) return;
  // The event carries every kind of animating piece; those that are not rabbit bush fish pass
  // through untouched.
  initialized_ = goals->AnimatingGoalPieceInitialized.add(
      Ref<Component>(this), [this](VisualAnimatingGoalPiece& piece, VisualPiece&) {
        if (auto* fish = dynamic_cast<RabbitBushAnimatingGoalPiece*>(&piece))
          HandleRabbitBushGoalPiece(*fish);
      });
}

void RabbitBushGoalAnimationSystem::HandleRabbitBushGoalPiece(RabbitBushAnimatingGoalPiece& fish) {
  // With no king injected, all fish take the standard way.
  !king_ || king_->IsKingBusy() ? DoNormalGoalPieceAnimation(fish) : DoHighFiveGoalPieceAnimation(fish);
}

RabbitBushSwim RabbitBushGoalAnimationSystem::SwimOf(const RabbitBushAnimatingGoalPiece& fish,
                                                     const std::string& animation) const {
  // Filled by position, so the order must match the members of RabbitBushSwim. The start position
  // is copied now and must already be set on the fish.
  return {movementCurve, rotationCurve, scaleCurve,      rotationSpeed, normalizedTimeBeforeInFront,
          fishPivotName, animation,     fish.Skeleton(), fish.place(),  fish.StartPositionOfMovement()};
}

void RabbitBushGoalAnimationSystem::DoNormalGoalPieceAnimation(RabbitBushAnimatingGoalPiece& fish) const {
  fish.SetMovementLogic(std::make_shared<RabbitBushStandardCollectionMovementLogic>(
      SwimOf(fish, standardAnimationName), maxDistanceFromConnectingLineForBezierControlPoint));
}

// The king is claimed from now on: another fish of this moment goes straight.
void RabbitBushGoalAnimationSystem::DoHighFiveGoalPieceAnimation(RabbitBushAnimatingGoalPiece& fish) {
  fish.SetMovementLogic(std::make_shared<RabbitBushHighFiveCollectionMovementLogic>(
      SwimOf(fish, highFiveAnimationName), king_->GetAnimationPosition("clownFish") + highFiveOffset,
      normalizedDurationOfFirstMovementCurve));
  auto reason = std::make_shared<RabbitBushKingBusyState>();
  // Claimed before the fiber's delay begins; otherwise a second fish could choose the king during
  // the wait.
  king_->SetBusy(reason);
  Fiber::TerminateIfAble(kingAnimation_);
  kingAnimation_ = Fiber::Create(PlayKingHighFiveAnimation(reason));
}
Step RabbitBushGoalAnimationSystem::PlayKingHighFiveAnimation(KingBusyReason reason) {
  co_yield FiberHelper::Wait(delayBeforePlayingKingAnimation);
  co_yield king_->PlayAnimation(kingHighFiveAnimationClip, reason);
  // Released with the same reason object that claimed him.
  king_->ClearBusy(reason);
}

}  // namespace DunmereGameBoard::Visuals
