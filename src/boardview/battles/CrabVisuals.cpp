/*
 * Plays a crab's attack and death, and the flight of the pieces it throws on the board. The attack
 * is a fiber: it starts with the ability, waits until the simulation names the created pieces,
 * then spawns one effect for each that has a cell. Each effect gets a duration, an origin and a
 * callback, and calls back when its piece lands, for sound and shake. Death ends the fiber, and
 * the hit animator is switched off for both. The light and the shadow each follow a bone in
 * late().
 */
#include "boardview/battles/CrabVisuals.h"

#include "board/battles/BossDeaths.h"
#include "boardview/core/Feedback.h"
#include "boardview/effects/BoardParticleEffect.h"
#include "boardview/stage/VisualBoardShake.h"

namespace DunmereGameBoard::Bosses {

TYPE(CrabVisuals)
TYPE(CrabThrowPieceOnBoardEffect)
TYPE(CrabLight)
TYPE(CrabShadow)

void CrabVisuals::fields(engine::Fields& f) {
  f("animator", animator), f("hitAnimator", hitAnimator), f("deathAnimation", deathAnimation);
  f("attackAnimation", attackAnimation), f("knockOutEffect", knockOutEffect);
  f("knockOutEffectPosition", knockOutEffectPosition), f("pieceSpawnEffect", pieceSpawnEffect);
  f("pieceSpawnPosition", pieceSpawnPosition), f("attackEffectWaitDuration", attackEffectWaitDuration);
  f("landing", landing);
  f("shakePower", shakePower), f("shakeDuration", shakeDuration), f("stoneAnimator", stoneAnimator);
  f("stoneFallAnimation", stoneFallAnimation);
}

void CrabVisuals::OnInitialized() {
  environmentCamera_ = VisualMarinescapeSystem::EnvironmentCameraOf(VisualBoard());
  createPieceAbility_ = Piece().GetComponent<CreatePieceAbility>();
  createPieceAbilityState_ = Piece().States.GetState<CreatePieceAbilityState>();
  const engine::UntilGone<Component> toTheEnd(this);
  // Attack uses this state untested, which holds because the fiber is started from here alone.
  if (createPieceAbilityState_)
    createPieceAbilityState_->Started.add(toTheEnd, [this] { attackFiber_.Start(Attack()); });
  if (auto* death = Piece().States.GetState<DelayedCollectState>())
    death->DeathStarted.add(toTheEnd, [this] { OnDeathStarted(); });
}

Step CrabVisuals::Attack() {
  hitAnimator->Disable();
  // Hits may interrupt the figure again once the fiber ends, whether it ran through or was
  // terminated.
  co_yield Fiber::OnExit{[this] { hitAnimator->Enable(); }};
  animator->crossFade(attackAnimation, 0.05f);
  stoneAnimator->play(stoneFallAnimation);
  // Targets left from an earlier attack would end the wait below at once, and the old pieces would
  // be thrown again.
  targets_.reset();
  piecesCreated_ = createPieceAbilityState_->PiecesCreated.add(
      Ref<Component>(this), [this](const std::vector<BoardEngine::Piece*>& targets) {
        targets_ = targets;
        // One announcement is enough for an attack. The removal comes last, so nothing captured is
        // used after it.
        piecesCreated_.remove();
      });
  while (!targets_) co_yield nullptr;
  // Read after the wait, so the pieces start from where the spawn position is by then, not from
  // where it was when the animation began.
  const Vec3 origin = BattleTargetVisuals::OnBoard(VisualBoard(), environmentCamera_.get(),
                                                   pieceSpawnPosition->worldPosition());
  for (const auto* target : *targets_) Throw(*target, origin);
  // Keeps the fiber alive, and with it the hit animator off, for the rest of the attack.
  co_yield Fiber::Wait(attackEffectWaitDuration);
}

void CrabVisuals::Throw(const BoardEngine::Piece& target, Vec3 origin) {
  if (!target.GetCell()) return;
  // The callback is held by a pooled effect that can outlast the crab, so it tests a Ref instead
  // of using a bare this.
  const Ref<CrabVisuals> self = this;
  // AnimationLogic looks the parameters up by type, so each of the three needs a type of its own.
  BoardEffect* effect = VisualBoard().Pool().SpawnEffectInstance(
      pieceSpawnEffect.get(), target.GetCell()->coord.ToVector2(), VisualBoard().object()->layer(),
      {createPieceAbility_->createDuration, origin, std::function<void()>([self] {
         if (self) self->Land();
       })});
  if (!effect) return;
  const Vec3 at = effect->place()->position();
  // The effect keeps the x and y of the cell; just its depth is replaced.
  effect->place()->setPosition({at.xy(), VisualBoard().GetDepth(at, 4)});
}

void CrabVisuals::Land() {
  VisualBoard().SoundPlayer().Play(landing.get());
  if (auto* shake = VisualBoard().object()->get<VisualBoardShake>()) shake->Shake(shakePower, shakeDuration);
}

void CrabVisuals::OnDeathStarted() {
  BattleTargetVisuals::SpawnKnockOutEffect(VisualBoard(), knockOutEffect.get(), knockOutEffectPosition.get(),
                                           object()->layer());
  // Ending the fiber runs its exit step, which enables the hit animator. Disabling it must
  // therefore follow, or a hit could interrupt the death animation.
  attackFiber_.Terminate();
  hitAnimator->Disable();
  animator->play(deathAnimation);
}

void CrabThrowPieceOnBoardEffect::fields(engine::Fields& f) {
  f("moveCurve", moveCurve), f("upWardsCurve", upWardsCurve), f("scaleCurve", scaleCurve);
  f("rotateCurve", rotateCurve), f("moveTransform", moveTransform), f("rotateTransform", rotateTransform);
  f("spawnParticles", spawnParticles), f("hitParticles", hitParticles);
}

Step CrabThrowPieceOnBoardEffect::AnimationLogic(EffectParameters parameters) {
  // Duration and origin are required and read without a test. The landing callback further down is
  // optional.
  const float duration = *FindParameter<float>(parameters);
  const Vec2 start = place()->pointFromWorld(*FindParameter<Vec3>(parameters)).xy();
  spawnParticles->place()->setPosition({start, -0.1f});
  spawnParticles->play();
  moveTransform->object()->setActive(true);
  Ref<CrabThrowPieceOnBoardEffect> self = this;
  co_yield FiberAnimation::Animate(duration, [self, start](float t) {
    if (!self) return;
    // The effect stands on the target cell, so the way shrinks to zero. From a start of (-4, 6), a
    // curve value of 0.25 gives (-3, 4.5) and 1 gives (0, 0). The upward curve is added to y, so
    // it has to end at 0 for the piece to land on its cell.
    const Vec2 way = start * (1 - self->moveCurve.evaluate(t));
    self->moveTransform->setPosition({way.x, way.y + self->upWardsCurve.evaluate(t), 0});
    self->moveTransform->setScale(self->scaleCurve.evaluate(t));
    self->rotateTransform->setEuler({0, 0, self->rotateCurve.evaluate(t)});
  });
  moveTransform->object()->setActive(false);
  // Called when the flight is over and before the hit particles play, so sound and shake fall
  // together with them.
  if (const auto* landed = FindParameter<std::function<void()>>(parameters)) (*landed)();
  hitParticles->play();
  co_yield Fiber::Wait(GetParticleDuration(hitParticles));
}

void CrabLight::late() {
  // Has to come before the values are sent, since the centre is read from this place. Without a
  // bone the light stays where it was put.
  if (boneToFollow) place()->setWorldPosition(boneToFollow->worldPosition());
  if (!renderer || !renderer->material()) return;
  auto tell = [this](std::string_view property, Vec3 v) {
    renderer->ownMaterial().set(property, engine::Vec4{v.x, v.y, v.z, 0});
  };
  tell("_Center", place()->worldPosition());
  tell("_LightDirection", place()->forward());
}

void CrabShadow::late() {
  const Vec3 at = shadow->position();
  // Follows the bone sideways and keeps the shadow's own height and depth. The x is measured in
  // this place's space, which matches the shadow's local position when it is a direct child.
  shadow->setPosition({place()->pointFromWorld(bone->worldPosition()).x, at.y, at.z});
}

}  // namespace DunmereGameBoard::Bosses
