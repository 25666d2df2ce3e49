/*
 * Shows an ability's warning and its strike with a beam. The ability's visual follows the state's
 * two events; on an attack it carries the beam's origin from the sea scene to the board and spawns
 * an effect there, with the target's place and the ripple system as parameters. The effect finds
 * these by type, fixes its aim once, then charges, shows the beam and waits for the hit particles
 * to end.
 */
#include "boardview/battles/ClearPowerPieceVisuals.h"

#include <cmath>

#include "boardview/battles/BattleTargetReactions.h"
#include "boardview/effects/VisualRippleSystem.h"

namespace DunmereGameBoard {

TYPE(VisualClearPowerPieceAbility)
TYPE(ClearPowerPieceBoardEffect)

void VisualClearPowerPieceAbility::OnInitialized() {
  environmentCamera_ = VisualMarinescapeSystem::EnvironmentCameraOf(VisualBoard());
  clearPowerPieceAbilityState_ = Piece().States.GetState<ClearPowerPieceAbilityState>();
  // Without the state nothing is subscribed, which is why the handlers can use it untested.
  if (!clearPowerPieceAbilityState_) return;
  attackStarted_ = clearPowerPieceAbilityState_->AttackStarted.add(
      Ref<Component>(this), [this](BoardEngine::Piece* target) { OnAttackStarted(target); });
  warning_ = clearPowerPieceAbilityState_->AttackNextTurnChanged.add(Ref<Component>(this),
                                                                     [this] { OnAttackNextTurnChanged(); });
  // Called once by hand, so that a warning already standing when the visual is made is shown as
  // well.
  OnAttackNextTurnChanged();
}

void VisualClearPowerPieceAbility::OnAttackNextTurnChanged() {
  if (clearPowerPieceAbilityState_->AttackNextTurn()) {
    attackNextTurnEffect->play();
    animator->crossFade(anticipationAnimation, crossFadeNormalizedTime);
  } else {
    attackNextTurnEffect->stop();
  }
}

void VisualClearPowerPieceAbility::OnAttackStarted(const BoardEngine::Piece* targetPiece) {
  animator->crossFade(attackAnimation, crossFadeNormalizedTime);
  const auto* target = VisualBoard().GetVisualPiece(targetPiece);
  // The attack animation plays regardless; without a visual to aim at there is just no beam.
  if (!target) return;
  const Vec3 seen =
      BattleTargetVisuals::OnBoard(VisualBoard(), environmentCamera_.get(), originTransform->worldPosition());
  // The origin goes from the scene to the board's world space and then to the space of the
  // effects' parent. Its x and y are used, while the depth comes from GetDepth.
  const Vec3 at = VisualBoard().Pool().EffectsParent()->pointFromWorld(seen);
  BoardEffect* effect = VisualBoard().Pool().SpawnEffectInstance(
      visualClearPowerPieceEffect.get(), {at.xy(), VisualBoard().GetDepth(at, 4)},
      VisualBoard().object()->layer(),
      {Ref<Place>(target->place()),
       Ref<VisualRippleSystem>(VisualBoard().object()->get<VisualRippleSystem>())});
  if (effect) effect->place()->setScale(1);
}

void ClearPowerPieceBoardEffect::AimAt(Vec2 targetPosition) {
  engine::Skeleton* skeleton = skeletal->skeleton();
  if (auto* target = skeleton->bone(targetBoneName)) target->position = targetPosition;
  if (auto* ray = skeleton->bone(rayBoneName)) {
    // Zero degrees points down, as the bone does. A target at (0, -3) gives turn 0 and length 3,
    // one at (3, 0) gives 90 degrees, and one at (3, -4) about 37 degrees and length 5.
    ray->turn = std::atan2(targetPosition.x, -targetPosition.y) * (180 / engine::pi);
    ray->scale.y = length(targetPosition);
  }
}

Step ClearPowerPieceBoardEffect::AnimationLogic(EffectParameters parameters) {
  const auto* target = FindParameter<Ref<Place>>(parameters);
  // If the target is already gone, the effect aims at its own place, and the beam has length 0.
  const Vec3 targetWorld = target && *target ? (*target)->worldPosition() : place()->worldPosition();
  // Worked out before the first wait and copied into the aiming callback, so a target that moves
  // or goes afterwards doesn't disturb the beam.
  const Vec2 targetPosition = place()->pointFromWorld(targetWorld).xy();
  Object* beam = skeletal->object();
  hitEffect->place()->setPosition({targetPosition, 0});
  chargeEffect->play();
  beam->setActive(false);
  co_yield Fiber::Wait(delayBeforeBeam);

  beam->setActive(true);
  // The animation moves bones, too: the beam is aimed after it, in every frame.
  aim_ = skeletal->localUpdate.add([this, targetPosition](SkeletalAnimation&) { AimAt(targetPosition); });
  SkeletalAnimationExtensions::PlayAnimation(*skeletal, 0, playAnimation, false, true);
  hitEffect->play();
  if (const auto* ripples = FindParameter<Ref<VisualRippleSystem>>(parameters); ripples && *ripples)
    (*ripples)->AddDrop(targetWorld, rippleStrength, rippleRadius);
  co_yield Fiber::Wait(durationBeforeHit);

  // The beam goes first, but the effect has to last until its hit particles have finished.
  beam->setActive(false);
  while (hitEffect->playing()) co_yield nullptr;
}

}  // namespace DunmereGameBoard
