#pragma once

#include "board/battles/ClearPowerPieceAbility.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/shapes/SkeletalExtensions.h"
#include "engine/animation/Animator.h"
#include "engine/particles/ParticleSystem.h"

namespace DunmereGameBoard {

// A boss that takes power pieces: it warns one move ahead, then strikes with a beam.
class VisualClearPowerPieceAbility final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("originTransform", originTransform), f("visualClearPowerPieceEffect", visualClearPowerPieceEffect);
    f("attackNextTurnEffect", attackNextTurnEffect), f("animator", animator);
    f("anticipationAnimation", anticipationAnimation), f("attackAnimation", attackAnimation);
    f("crossFadeNormalizedTime", crossFadeNormalizedTime);
  }
  void OnInitialized() override;
  void Exit() override {
    attackStarted_.remove();
    warning_.remove();
  }

  Ref<Place> originTransform;  // in the sea scene
  Asset<BoardEffect> visualClearPowerPieceEffect;
  Ref<engine::ParticleSystem> attackNextTurnEffect;
  Ref<engine::Animator> animator;
  std::string anticipationAnimation, attackAnimation;
  float crossFadeNormalizedTime = 0.2f;

 private:
  void OnAttackNextTurnChanged();
  void OnAttackStarted(const BoardEngine::Piece* targetPiece);
  Ref<engine::Camera> environmentCamera_;
  ClearPowerPieceAbilityState* clearPowerPieceAbilityState_ = nullptr;
  engine::ScopedToken attackStarted_, warning_;
};

// One beam from where it stands to the piece.
class ClearPowerPieceBoardEffect final : public BoardEffect {
 public:
  void fields(engine::Fields& f) override {
    f("chargeEffect", chargeEffect), f("hitEffect", hitEffect), f("delayBeforeBeam", delayBeforeBeam);
    f("skeletal", skeletal), f("targetBoneName", targetBoneName), f("rayBoneName", rayBoneName);
    f("playAnimation", playAnimation), f("durationBeforeHit", durationBeforeHit);
    f("rippleStrength", rippleStrength), f("rippleRadius", rippleRadius);
  }
  Ref<engine::ParticleSystem> chargeEffect, hitEffect;
  float delayBeforeBeam = 0;  // seconds
  Ref<engine::SkeletalRenderer> skeletal;
  std::string targetBoneName;  // lies on the target
  std::string rayBoneName;     // reaches from the start to the target: one unit of it points down
  std::string playAnimation;
  float durationBeforeHit = 0;  // seconds for which the beam is seen
  float rippleStrength = 2, rippleRadius = 6;

 protected:
  Step AnimationLogic(EffectParameters parameters) override;

 private:
  void AimAt(Vec2 targetPosition);
  engine::ScopedToken aim_;
};

}  // namespace DunmereGameBoard
