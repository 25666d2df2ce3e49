/*
 * Plays one animation to its end as a board effect. Three variants choose a skeletal animation by
 * fixed name, by the hit points left or by weighted chance, and hand it to PlayOnce; the fourth
 * drives an Animator instead.
 */
#include "boardview/effects/BoardSkeletalEffect.h"

#include <algorithm>

#include "board/kernel/Health.h"

namespace DunmereGameBoard {

TYPE(BoardAnimatorEffect)
TYPE(BoardSkeletalEffect)
TYPE(BoardSkeletalHitEffect)
TYPE(BoardSkeletalRandomEffect)

namespace {
// Takes its arguments by value because the coroutine outlives the call. An empty name ends it at
// once, which is how callers say there is nothing to play.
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
  // If several parameters carry a health state, the last one counts.
  for (const std::any& p : parameters)
    if (auto* state = std::any_cast<IHealthState*>(&p)) health = *state;
  auto found = std::find_if(hitPointAnims.begin(), hitPointAnims.end(), [&](const AnimNameAtHitPoint& a) {
    return health && a.hitPoints == health->GetHitPoints();
  });
  return PlayOnce(skeletal, found == hitPointAnims.end() ? std::string() : found->animName);
}

Step BoardSkeletalRandomEffect::AnimationLogic(EffectParameters) {
  float sum = 0;
  for (const auto& a : randomAnims) sum += a.weight;
  // With weights 1 and 3, a draw of 2.5 leaves 1.5 after the first and -1.5 after the second, so
  // the second plays.
  float draw = engine::environment().random.range(0.0f, sum);
  for (const auto& a : randomAnims)
    if ((draw -= a.weight) <= 0) return PlayOnce(skeletal, a.animName);
  return PlayOnce(skeletal, "");
}

Step BoardAnimatorEffect::AnimationLogic(EffectParameters) {
  animator->play(animationToPlay, 0);
  while (animator && animator->normalizedTime() < 0.99f) co_yield nullptr;
}

}  // namespace DunmereGameBoard
