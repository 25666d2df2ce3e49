/*
 * Passes a target's health on to the displays below an object and switches looks by its share of
 * the maximum. The delegator sets up the displays once, then refreshes them at the start and after
 * each hit. The animator compares the old share with the new one, so a look plays only on entering
 * its range.
 */
#include "boardview/battles/BattleTargetHealthAnimator.h"

#include <algorithm>

namespace DunmereGameBoard {

TYPE(BattleTargetHealthAnimator)
TYPE(BattleTargetHealthDelegator)

void BattleTargetHealthAnimator::AnimatingState::Play(engine::Animator* animator) const {
  if (animator && !animation.empty()) animator->play(animation);
  for (const auto& particles : particleSystems) particles->play();
}

void BattleTargetHealthAnimator::InitializeHealth(VisualPiece&, const IHealthState& healthState) {
  maxHealth_ = healthState.GetHitPoints();
  // With 500 hit points and a limit of 200, the share stays at 1 until fewer than 200 are left.
  if (maxHealthAllowed >= 1) maxHealth_ = std::min(maxHealth_, maxHealthAllowed);
  for (const AnimatingState& state : states) state.SetEnabled(false);
}

void BattleTargetHealthAnimator::Refresh(const IHealthState& healthState) {
  const float health =
      maxHealth_ > 0
          ? std::min(static_cast<float>(healthState.GetHitPoints()) / static_cast<float>(maxHealth_), 1.0f)
          : 0;
  for (const AnimatingState& state : states) {
    // Ranges that meet at 0.5 don't overlap: exactly 0.5 belongs to the lower one.
    const bool was = state.IsInRange(prevHealth_), is = state.IsInRange(health);
    if (was == is) continue;
    if (is) state.Play(animator.get());
    state.SetEnabled(is);
  }
  prevHealth_ = health;
}

void BattleTargetHealthDelegator::OnInitialized() {
  healthState_ = Piece().States.GetStateImplementing<IHealthState>();
  if (!healthState_) return;
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { Refresh(); });
  battleTargetHealths_ = object()->getAllBelow<IBattleTargetHealth>();
  // Must precede Refresh, which divides by the maximum taken here.
  for (auto* health : battleTargetHealths_) health->InitializeHealth(*VisualPiece, *healthState_);
  Refresh();
}

void BattleTargetHealthDelegator::Refresh() {
  for (auto* health : battleTargetHealths_) health->Refresh(*healthState_);
}

}  // namespace DunmereGameBoard
