/*
 * Plays particle effects and holds each one until its longest system has run out. The base effect
 * starts the particles and waits; one variant first recolours chosen systems from the effect's
 * parameters, and the bomb runs the same wait side by side with a light animation and a delayed
 * water ripple.
 */
#include "boardview/effects/BoardParticleEffect.h"

#include <algorithm>

#include "board/rules/HitFilters.h"
#include "boardview/effects/VisualRippleSystem.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(BombEffect)
TYPE(BoardParticleEffect)
TYPE(BoardColorableParticles)

float GetParticleDuration(const Ref<engine::ParticleSystem>& particles) {
  // Stays 0 without particles, so a caller that waits for the result waits for nothing.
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

// Not a coroutine itself: the colours are set during the call, before the base logic plays the
// particles.
Step BoardColorableParticles::AnimationLogic(EffectParameters parameters) {
  std::optional<MatchColors> wanted;
  if (!parameters.empty()) {
    // any_cast matches the exact stored type, so only one of these three casts can succeed. A null
    // state pointer leaves the colours untouched.
    if (auto* value = std::any_cast<MatchColors>(&parameters[0])) wanted = *value;
    if (auto* state = std::any_cast<ColorableState*>(&parameters[0]); state && *state)
      wanted = (*state)->colors;
    if (auto* state = std::any_cast<HitByColourState*>(&parameters[0]); state && *state)
      wanted = (*state)->Colors;
  }
  if (wanted) {
    auto found = std::find_if(colors.begin(), colors.end(),
                              [&](const ColorInfo& c) { return c.matchColors == *wanted; });
    // A colour missing from the table gives the default Color, not the one the system had before.
    for (const auto& p : coloredParticles)
      if (p) p->color = found == colors.end() ? engine::Color{} : found->color;
  }
  return BoardParticleEffect::AnimationLogic(std::move(parameters));
}

Step BombEffect::Ripple(Ref<VisualRippleSystem> ripples) {
  co_yield FiberHelper::Wait(rippleDelay);
  // Tested after the wait, since the ripple system may have gone in the meantime.
  if (ripples) ripples->AddDrop(place()->worldPosition(), rippleStrength, rippleSize);
}

Step BombEffect::AnimationLogic(EffectParameters parameters) {
  // Read before the parameters are moved into the base logic below, which would leave nothing to
  // find.
  auto* ripples = FindParameter<VisualRippleSystem*>(parameters);
  co_yield FiberHelper::RunParallel({BoardParticleEffect::AnimationLogic(std::move(parameters)),
                                     FiberAnimation::Animate(0, lightCurve,
                                                             [self = Ref<BombEffect>(this)](float v) {
                                                               // The curve may still be running when the effect or
                                                               // its light is gone, hence the check on every call.
                                                               if (self && self->light)
                                                                 self->light->intensity = v;
                                                             }),
                                     Ripple(ripples ? *ripples : nullptr)});
}

}  // namespace DunmereGameBoard
