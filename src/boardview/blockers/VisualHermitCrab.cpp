/*
 * Gives crabs their idles in rotation and links their falling and landing to animations. The
 * system takes in visuals already there and those created later through HandleNewPiece, which sets
 * the idle before it adds the listeners, as landing returns to that idle.
 */
#include "boardview/blockers/VisualHermitCrab.h"

namespace DunmereGameBoard {

using namespace SkeletalAnimationExtensions;

TYPE(VisualHermitCrab)
TYPE(VisualHermitCrabSystem)

void VisualHermitCrab::SetIdleAnimation(std::string idleAnimationName) {
  idleAnimationName_ = std::move(idleAnimationName);
  PlayAnimation(*skeletonAnimation, 0, idleAnimationName_, true);
}
void VisualHermitCrab::PlayFallingAnimation() {
  PlayAnimation(*skeletonAnimation, 0, fallingAnimationName, true);
}
void VisualHermitCrab::PlayLandedAnimation() {
  PlayAnimation(*skeletonAnimation, 0, landedAnimationName, false);
  AddAnimationInQueue(*skeletonAnimation, 0, idleAnimationName_, true);
}

void VisualHermitCrabSystem::OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) {
  created_ = visualBoard.VisualPieceCreated.add(
      Ref<Component>(this), [this](Piece&, VisualPiece& visual) { HandleNewPiece(visual); });
  for (VisualPiece* visual : visualBoard.IterateVisualPieces()) HandleNewPiece(*visual);
}

void VisualHermitCrabSystem::HandleNewPiece(VisualPiece& visual) {
  auto* crab = visual.object()->get<VisualHermitCrab>();
  // Without idles there is nothing to index, and the remainder below would divide by zero.
  if (!crab || idleAnimations.empty()) return;
  crab->SetIdleAnimation(idleAnimations[indexOfNextIdleAnimationToUse_]);
  // With 3 idles the crabs get 0, 1, 2, 0 and so on; the count runs on across boards.
  indexOfNextIdleAnimationToUse_ = (indexOfNextIdleAnimationToUse_ + 1) % idleAnimations.size();
  visual.StartedFalling.add(Ref<Component>(crab), [crab] { crab->PlayFallingAnimation(); });
  visual.Landed.add(Ref<Component>(crab), [crab] { crab->PlayLandedAnimation(); });
}

}  // namespace DunmereGameBoard
