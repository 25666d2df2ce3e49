/*
 * Runs board effects as coroutines: particle effects wait out a computed duration, while skeletal
 * and animator effects poll until their animation is done. Facts about a hit arrive as an untyped
 * parameter list, which effects search by type for colours or health. VisualPieceHitEffects fills
 * that list when a piece is hit and spawns a hit or death effect from the pool; PlayEffect spawns
 * one on request.
 */
#include "board/view/effects/Effects.h"

#include <algorithm>

#include "board/engine/Health.h"
#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(BombEffect)
TYPE(BoardAnimatorEffect)
TYPE(VisualPieceHitParticles)
TYPE(PlayEffect)
TYPE(CarpetBoardRevealEffect)
TYPE(BoardParticleEffect)
TYPE(BoardColorableParticles)
TYPE(BoardSkeletalEffect)
TYPE(BoardSkeletalHitEffect)
TYPE(BoardSkeletalRandomEffect)
TYPE(VisualPieceHitEffects)

float GetParticleDuration(const Ref<engine::ParticleSystem>& particles) {
  // The systems play side by side, so the longest counts, not the sum: 1, 2.5 and 2 give 2.5. A
  // null root gives 0.
  float longest = 0;
  if (particles)
    for (auto* p : particles->object()->getAllBelow<engine::ParticleSystem>(true))
      longest = std::max(longest, p->longest());
  return longest;
}

Step BoardParticleEffect::AnimationLogic(EffectParameters) {
  if (!particles)
    throw engine::NullReferenceError("Particle field not assigned in BoardParticleEffect '" +
                                     object()->name() + "'");
  particles->play();
  co_yield Fiber::Wait(GetParticleDuration(particles));
}

Step BoardColorableParticles::AnimationLogic(EffectParameters parameters) {
  std::optional<MatchColors> wanted;
  if (!parameters.empty()) {
    if (auto* value = std::any_cast<MatchColors>(&parameters[0])) wanted = *value;
    // any_cast needs the exact stored type, so a const pointer would not match. The state itself
    // may be null, which leaves the colour unset.
    if (auto* state = std::any_cast<ColorableState*>(&parameters[0]); state && *state)
      wanted = (*state)->colors;
  }
  if (wanted) {
    auto found = std::find_if(colors.begin(), colors.end(),
                              [&](const ColorInfo& c) { return c.matchColors == *wanted; });
    // A wanted colour missing from the list resets the particles to the default colour; with no
    // wanted colour they keep what they had.
    for (const auto& p : coloredParticles)
      if (p) p->color = found == colors.end() ? engine::Color{} : found->color;
  }
  // The base starts the particles, so the colours must be set before this call.
  return BoardParticleEffect::AnimationLogic(std::move(parameters));
}

namespace {
// Takes its arguments by value because the coroutine still needs them after the caller has
// returned. An empty name ends it at once, which callers use to play nothing.
Step PlayOnce(Ref<engine::SkeletalRenderer> skeletal, std::string name) {
  if (name.empty() || !skeletal) co_return;
  auto entry = skeletal->set(0, name, false);
  skeletal->update(0);
  while (skeletal && !entry->complete()) co_yield nullptr;
}
}  // namespace

Step BoardSkeletalEffect::AnimationLogic(EffectParameters) {
  return PlayOnce(skeletal, animName);
}

Step BoardSkeletalHitEffect::AnimationLogic(EffectParameters parameters) {
  const IHealthState* health = nullptr;
  for (const std::any& p : parameters)
    if (auto* state = std::any_cast<IHealthState*>(&p)) health = *state;
  // Only an exact match counts: with entries for 3 and 1, a piece at 2 plays nothing. The same
  // goes for a missing health state.
  auto found = std::find_if(hitPointAnims.begin(), hitPointAnims.end(), [&](const AnimNameAtHitPoint& a) {
    return health && a.hitPoints == health->GetHitPoints();
  });
  return PlayOnce(skeletal, found == hitPointAnims.end() ? std::string() : found->animName);
}

Step BoardSkeletalRandomEffect::AnimationLogic(EffectParameters) {
  float sum = 0;
  for (const auto& a : randomAnims) sum += a.weight;
  // With weights 1 and 3 the draw lies between 0 and 4. A draw of 0.5 drops to -0.5 at the first
  // entry and picks it; 2.5 drops to 1.5, then -1.5, and picks the second.
  float draw = engine::environment().random.range(0.0f, sum);
  for (const auto& a : randomAnims)
    if ((draw -= a.weight) <= 0) return PlayOnce(skeletal, a.animName);
  // Reached when the list is empty or rounding leaves a small remainder.
  return PlayOnce(skeletal, "");
}

void VisualPieceHitEffects::OnInitialized() {
  if (!hitEffect && !deathEffect) return;
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo& hit) {
    // A destruction handler on the same object suppresses both effects unless the force flag is
    // set.
    if (!forceAlwaysDoHitEffect && object()->get<IVisualPieceDestructionHandler>()) return;
    auto* health = Piece().States.GetStateImplementing<IHealthState>();
    Vec3 at = place()->position();
    // A piece without health gets the hit effect; death needs health of exactly 0.
    if (!health || health->GetHitPoints() != 0)
      VisualBoard().Pool().SpawnEffectInstance(hitEffect.get(), at - Vec3{0, 0, 1}, object()->layer(),
                                               TellsHealth()
                                                   ? EffectParameters{hit.attackInfo.matchColours, health}
                                                   : EffectParameters{hit.attackInfo.matchColours});
    else
      VisualBoard().Pool().SpawnEffectInstance(
          deathEffect.get(), {at.x, at.y, std::min(at.z - 1, -1.0f)}, object()->layer(),
          TellsHealth() ? EffectParameters{Piece().States.GetState<ColorableState>(), health}
                        : EffectParameters{Piece().States.GetState<ColorableState>()});
  });
}

Step BombEffect::AnimationLogic(EffectParameters parameters) {
  co_yield FiberHelper::RunParallel(
      {BoardParticleEffect::AnimationLogic(std::move(parameters)),
       FiberAnimation::Animate(0, lightCurve, [self = Ref<BombEffect>(this)](float v) {
         // The Ref is tested for each value because the effect or its light may go while the curve
         // still runs.
         if (self && self->light) self->light->intensity = v;
       })});
}

Step BoardAnimatorEffect::AnimationLogic(EffectParameters) {
  animator->play(animationToPlay, 0);
  while (animator && animator->normalizedTime() < 0.99f) co_yield nullptr;
}

VisualComponent* PlayEffect::Visual() {
  // A failed lookup is not kept, so the next call tries again.
  if (!visualComponent_) visualComponent_ = object()->getAbove<VisualComponent>();
  return visualComponent_;
}
Vec3 PlayEffect::GetVisualPieceLocalPosition(Vec3 localPosition) {
  // Goes through world space into the space of the visual's parent. Needs a visual above this
  // object, which Play checks first.
  return Visual()->place()->parent()->pointFromWorld(place()->pointToWorld(localPosition));
}
void PlayEffect::Play(const BoardEffect* effectTemplate) {
  if (!effectTemplate || !Visual()) return;
  Vec3 at = GetVisualPieceLocalPosition(place()->position());
  // A z of 0 gives -10, while 15 gives -1, as the result never rises above -1.
  Visual()->VisualBoard().Pool().SpawnEffectInstance(effectTemplate, {at.x, at.y, std::min(at.z - 10, -1.0f)},
                                                     object()->layer());
}

}  // namespace DunmereGameBoard
