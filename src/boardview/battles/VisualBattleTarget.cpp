/*
 * Keeps a target's health bar in step with its hit points, measured against those it had at
 * initialization, and glides targets to new places. The bar is refreshed on hits and hidden at
 * zero.
 */
#include "boardview/battles/VisualBattleTarget.h"

namespace DunmereGameBoard {

TYPE(VisualBattleTarget)
TYPE(VisualBattleTargetMovement)
TYPE(SpriteRendererRect)

void VisualBattleTarget::OnInitialized() {
  health_ = Piece().States.GetStateImplementing<IHealthState>();
  if (!health_) return;
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { Refresh(); });
  maxHealth_ = health_->GetHitPoints();
  Refresh();
}

void VisualBattleTarget::Refresh() {
  const std::int32_t hitPoints = health_->GetHitPoints();
  if (hitPoints < 1)
    healthBar->object()->setActive(false);
  else
    healthBar->Reflect(hitPoints, maxHealth_);
}

void VisualBattleTargetMovement::BattleTargetMovementChanged(Vec3 newLocalPosition) {
  // Starts from the current position, so a move ordered during another goes on from there without
  // a jump.
  movementFiber_.Start(
      FiberAnimation::MoveLocalTransform(place(), place()->position(), newLocalPosition, movementCurve, 0));
}

}  // namespace DunmereGameBoard
