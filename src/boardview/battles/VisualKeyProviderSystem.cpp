/*
 * Carries the keys of one piece to the padlock of another when the board's key system announces
 * it. A board change stores the visual board, which the handler needs, and subscribes if that
 * system exists; leaving the board ends the subscription. The handler takes the keys from their
 * piece, and a fiber moves and finally destroys them.
 */
#include "boardview/battles/VisualKeyProviderSystem.h"

#include "board/battles/Padlocks.h"
#include "boardview/battles/VisualKeys.h"
#include "foundation/fibers/FiberCtrl.h"

namespace DunmereGameBoard {

TYPE(VisualKeyProviderSystem)

void VisualKeyProviderSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  if (auto* keys = gameBoard.GetSystem<KeyProviderSystem>())
    started_ = keys->StartedProvidingKeys.add(
        Ref<Component>(this),
        [this](Piece* from, Piece* to, float delay) { OnStartedProvidingKeys(from, to, delay); });
}

void VisualKeyProviderSystem::OnStartedProvidingKeys(const Piece* from, const Piece* to, float delay) {
  VisualPiece *source = visualBoard_->GetVisualPiece(from), *target = visualBoard_->GetVisualPiece(to);
  auto* keys = source ? source->object()->get<VisualKeyProviderOnDeath>() : nullptr;
  auto* padlock = target ? target->object()->get<VisualInvincibilityPadlock>() : nullptr;
  // Without both visuals there is nothing to fly or nowhere to go, and the keys stay where they
  // are.
  if (!keys || !padlock) return;
  Object* flying = keys->KeysRoot();
  // Both ends are read once, so the flight does not follow a padlock that moves later.
  const Vec3 start = flying->place()->worldPosition(),
             end = padlock->PadlockVisuals()->place()->worldPosition();
  // They outlive the piece, but not the board.
  flying->place()->setParent(visualBoard_->BoardRoot(), Place::Keep::World);
  FiberCtrl::Pool().Run(AnimateKeyToPadlock(flying, start, end, delay), true);
}

Step VisualKeyProviderSystem::AnimateKeyToPadlock(Ref<Object> keyVisuals, Vec3 from, Vec3 to,
                                                  float duration) {
  // With a duration of 1 and frames of 0.25 the keys are placed at 0, 0.25, 0.5 and 0.75 of the
  // way, then destroyed. A duration of 0 skips the loop, and so the division by it. The keys are
  // tested in each round because they may vanish between frames.
  for (float timer = 0; timer < duration && keyVisuals; timer += engine::environment().delta) {
    keyVisuals->place()->setWorldPosition(engine::lerp(from, to, engine::clamp01(timer / duration)));
    co_yield nullptr;
  }
  if (keyVisuals) engine::destroy(keyVisuals.get());
}

}  // namespace DunmereGameBoard
