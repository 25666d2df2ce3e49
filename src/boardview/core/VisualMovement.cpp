/*
 * Animates pieces that merge, match, drop in or are born from a merge. The first three read the
 * progress of the busy state on each step and end when it reaches 1, so the board sets their pace;
 * the last one counts board time itself.
 */
#include "boardview/core/VisualMovement.h"

#include "board/kernel/BoardTime.h"
#include "boardview/core/VisualLanding.h"

namespace DunmereGameBoard {

using AnimationCurveExtension::EvaluateNormalized;

TYPE(VisualMerge)
TYPE(VisualSimpleMatchAnim)
TYPE(VisualSpawnDrop)
TYPE(VisualMergeSpawnBusyState)

Step VisualMerge::VisualizeBusyState(MergeBusyState* state) {
  VisualBoard().SoundPlayer().Play(mergeSound.get());
  auto* settings = VisualBoard().object()->get<VisualMovementSettings>();
  while (state->progress < 1) {
    const Vec2 from = state->from.ToVector2(), to = state->to.ToVector2();
    float a = settings ? engine::clamp01(EvaluateNormalized(settings->mergePiecesCurve, state->progress))
                       : state->progress;
    // The depth grows with the length of the way, 0.02 for two cells, so pieces from further off
    // pass behind nearer ones.
    place()->setPosition(VisualBoard().PieceOffset() +
                         Vec3{from + (to - from) * a, 0.01f * engine::distance(from, to)});
    co_yield nullptr;
  }
}

Step VisualSimpleMatchAnim::VisualizeBusyState(SimpleMatchBusyState* state) {
  while (state->progress < 1) {
    place()->setScale(scaleCurve.evaluate(state->progress));
    co_yield nullptr;
  }
}

Step VisualSpawnDrop::VisualizeBusyState(SpawnDropAnimationBusyState* state) {
  if (!animationTransform) animationTransform = place();
  auto* settings = VisualBoard().object()->get<VisualMovementSettings>();
  // Kept to be put back at the end, since the loop changes the scale and the next line the depth.
  Vec3 position = animationTransform->position(), scale = animationTransform->scale();
  // Three units nearer is more than the two of a layer's band, so the piece drops in front of the
  // layer above its own.
  animationTransform->setPosition(position - Vec3{0, 0, 3});
  while (state->Progress < 1) {
    animationTransform->setScale(
        scale * (settings ? EvaluateNormalized(settings->spawnDropCurve, state->Progress) : 1));
    co_yield nullptr;
  }
  animationTransform->setPosition(position);
  animationTransform->setScale(scale);
}

Step VisualMergeSpawnBusyState::VisualizeBusyState(MergeSpawnBusyState*) {
  // The spawn may return null. Below the piece, the effect moves along with it, and keeping the
  // world position avoids a jump.
  if (BoardEffect* effect =
          VisualBoard().Pool().SpawnEffectInstance(spawnEffect.get(), place()->position(), object()->layer()))
    effect->place()->setParent(place(), Place::Keep::World);
  // It is born in front of the pieces that leave from its cell for the goal panel.
  for (float t = 0; t < 0.4f; t += BoardTime::DeltaTime()) {
    // Written again on each step, so that a depth set by other code in between does not last.
    place()->setPosition({place()->position().xy(), -15});
    co_yield nullptr;
  }
}

}  // namespace DunmereGameBoard
