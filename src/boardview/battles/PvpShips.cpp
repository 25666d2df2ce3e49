/*
 * Turns the hit points of a ship into its look, and rocks objects on a sine wave. One component
 * picks skeletal animations by the share of hit points left, another shifts a transform by the
 * share lost. Both take the hit points found at initialization as the full amount and refresh when
 * the hit points change. The rocking knows nothing of health and runs from the clock in each
 * frame.
 */
#include "boardview/battles/PvpShips.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Environment.h"

namespace DunmereGameBoard::Pvp {

TYPE(PvpEnemyShip)
TYPE(HealthPivotOffsetter)
TYPE(PvpWaveAnimator)

namespace {
// Of a ship that began without any: 0.
float ShareOf(std::int32_t hitPoints, std::int32_t maxHealth) {
  return maxHealth > 0 ? static_cast<float>(hitPoints) / static_cast<float>(maxHealth) : 0;
}
}  // namespace

void PvpEnemyShip::OnInitialized() {
  healthState_ = Piece().States.GetState<HealthState>();
  maxHealth_ = healthState_->hitPoints;
  const Ref<Component> self(this);
  Piece().WasHit.add(self, [this](const HitInfo&) {
    if (!isDead_ && currentState_ && transition_->complete()) PlayThenIdle(currentState_->HitAnimation);
  });
  healthState_->HitPointsChanged.add(self, [this](std::int32_t, std::int32_t) { RefreshState(); });
  Piece().DeathSequenceStarted.add(self, [this] {
    // Set before the sinking starts: hits and health changes check it, so they can't replace that
    // animation on track 0.
    isDead_ = true;
    SkeletalAnimationExtensions::PlayAnimation(*skeletalAnimation, 0, sinkAnimation, false);
  });
  RefreshState();
}

const PvpEnemyShip::ShipState* PvpEnemyShip::GetState(float health) const {
  if (shipStates.empty()) return nullptr;
  const auto count = static_cast<std::int32_t>(shipStates.size());
  // With 3 states, a share of 0.5 gives 1.5 and so index 1. Full health gives 3, which the clamp
  // brings back to 2.
  const auto index = static_cast<std::int32_t>(std::floor(static_cast<float>(count) * health));
  return &shipStates[static_cast<std::size_t>(std::clamp(index, 0, count - 1))];
}

void PvpEnemyShip::RefreshState() {
  if (isDead_) return;
  const ShipState* state = GetState(ShareOf(healthState_->hitPoints, maxHealth_));
  // Stores the new state before PlayThenIdle reads its idle animation. A change within the same
  // band ends here, so the running animation isn't restarted.
  if (!state || std::exchange(currentState_, state) == state) return;
  if (state->TransitionToThis.empty())
    SkeletalAnimationExtensions::PlayAnimation(*skeletalAnimation, 0, state->IdleAnimation, true);
  else
    transition_ = PlayThenIdle(state->TransitionToThis);
}

engine::TrackEntryRef PvpEnemyShip::PlayThenIdle(const std::string& animation) {
  using namespace SkeletalAnimationExtensions;
  engine::TrackEntryRef played = PlayAnimation(*skeletalAnimation, 0, animation, false);
  AddAnimationInQueue(*skeletalAnimation, 0, currentState_->IdleAnimation, true);
  return played;
}

void HealthPivotOffsetter::OnInitialized() {
  healthState_ = Piece().States.GetStateImplementing<IHealthState>();
  healthState_->HitPointsChanged.add(Ref<Component>(this), [this](std::int32_t, std::int32_t) { Refresh(); });
  maxHealth_ = healthState_->GetHitPoints();
  Refresh();
}
void HealthPivotOffsetter::Refresh() {
  // With 30 of 40 hit points left, the part sits at a quarter of the offset. X and z are set to 0.
  targetTransform->setPosition({0, offset * (1 - ShareOf(healthState_->GetHitPoints(), maxHealth_)), 0});
}

void PvpWaveAnimator::frame() {
  const auto& environment = engine::environment();
  const float phase =
      waveSpeed * static_cast<float>(environment.now) + place()->worldPosition().z * waveZOffsetScale;
  pivot->setPosition({0, waveAmplitude * std::sin(phase), 0});
  const float slope = std::atan2(waveAmplitude * std::cos(phase), 1.0f);  // its number is taken as degrees
  // Covers only a part of the remaining angle in each frame, so the tilt trails the wave smoothly.
  pivot->setRotation(engine::slerp(pivot->rotation(), engine::Quat::euler({0, 0, slope * rotation}),
                                   rotationDamping * environment.delta));
}

}  // namespace DunmereGameBoard::Pvp
