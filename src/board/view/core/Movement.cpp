/*
 * Animates pieces as they land, get hit, merge, match and spawn, and moves flying things along
 * curves and lines. Landing and hit reactions subscribe to events of the piece. The busy-state
 * visuals read the progress of the board's state at each step and yield until it reaches 1, so the
 * board sets their pace. The move utilities count frame time themselves. Curves shared by all
 * pieces come from a settings component on the visual board's object, and the code copes with its
 * absence.
 */
#include "board/view/core/Movement.h"

#include "engine/core/Environment.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualMovementSettings)
TYPE(VisualLandingUsingTransform)
TYPE(VisualLandingUsingAnimator)
TYPE(VisualAnimator)
TYPE(VisualMerge)
TYPE(VisualSimpleMatchAnim)
TYPE(VisualSpawnDrop)
TYPE(VisualMergeSpawnBusyState)

using AnimationCurveExtension::EvaluateNormalized;

void VisualLandingUsingTransform::OnInitialized() {
  if (!bouncePivot) {  // everything the piece shows moves below a place of its own
    // The list is taken before the pivot is created, so the pivot is not among the children to
    // move, and reparenting cannot disturb the loop.
    std::vector<Place*> shown = place()->children();
    Object* pivot = Object::create("landAnimPivot", place());
    pivot->setLayer(object()->layer());
    // Keeping the world placement means that nothing shifts on screen when the extra level is put
    // in.
    for (Place* child : shown) child->setParent(pivot->place(), Place::Keep::World);
    bouncePivot = pivot->place();
  }
  // One place can serve as both pivots, since the squash writes only the scale and the bounce only
  // the position.
  if (!squashPivot) squashPivot = bouncePivot;
  // A new landing restarts the animation, even if the last one is still going.
  VisualPiece->Landed.add(Ref<Component>(this), [this] { fiber_.Start(Land()); });
}

Step VisualLandingUsingTransform::Land() {
  auto* settings = VisualBoard().object()->get<VisualMovementSettings>();
  if (!settings || !squashPivot || !bouncePivot) co_return;
  std::vector<Step> both{
      FiberAnimation::Animate(0, settings->landingSquashCurve,
                              [pivot = squashPivot](float v) {
                                // The piece gets wider as it gets flatter: a curve value of 1
                                // gives a scale of 1.15 by 0.8, and 0 the normal size.
                                if (pivot) pivot->setScale({1 + 0.15f * v, 1 - 0.2f * v, 1});
                              }),
      FiberAnimation::Animate(0, settings->landingBounceCurve, [pivot = bouncePivot](float v) {
        // This sets the whole local position, so the bounce pivot has to rest at its parent's
        // origin.
        if (pivot) pivot->setPosition({0, v, 0});
      })};
  co_yield FiberHelper::RunParallel(std::move(both));
}

void VisualLandingUsingAnimator::OnInitialized() {
  VisualPiece->Landed.add(Ref<Component>(this), [this] {
    if (animator) animator->trigger(triggerName);
  });
}

void VisualAnimator::OnInitialized() {
  auto play = [this](const AnimationInfo& info) {
    if (animator) animator->crossFadeSeconds(info.name, info.blendTime);
  };
  // An empty name means no subscription at all. The handler holds its own copy of play, because
  // the local one is gone by the time the event fires.
  if (!hit.name.empty()) Piece().WasHit.add(Ref<Component>(this), [=, this](auto&&...) { play(hit); });
  if (!death.name.empty())
    Piece().DeathSequenceStarted.add(Ref<Component>(this), [=, this](auto&&...) { play(death); });
}

Step VisualMerge::VisualizeBusyState(MergeBusyState* state) {
  VisualBoard().SoundPlayer().Play(mergeSound.get());
  auto* settings = VisualBoard().object()->get<VisualMovementSettings>();
  Vec2 from = state->from.ToVector2(), to = state->to.ToVector2();
  while (state->progress < 1) {
    // The clamp keeps a curve that overshoots from carrying the piece past its target.
    float a = settings ? engine::clamp01(EvaluateNormalized(settings->mergePiecesCurve, state->progress))
                       : state->progress;
    // The z offset grows with the way, so pieces from further off lie slightly behind nearer ones.
    // Going from (2,3) to (4,3), an eased progress of 0.5 gives (3,3) with a z of 0.02, before the
    // piece offset.
    place()->setPosition(VisualBoard().PieceOffset() +
                         Vec3{from + (to - from) * a, 0.01f * engine::distance(from, to)});
    co_yield nullptr;
  }
}

Step VisualSimpleMatchAnim::VisualizeBusyState(SimpleMatchBusyState* state) {
  while (state->progress < 1) {
    // Progress goes in unscaled, so the curve has to be laid out over 0 to 1.
    place()->setScale(scaleCurve.evaluate(state->progress));
    co_yield nullptr;
  }
}

Step VisualSpawnDrop::VisualizeBusyState(SpawnDropAnimationBusyState* state) {
  if (!animationTransform) animationTransform = place();
  auto* settings = VisualBoard().object()->get<VisualMovementSettings>();
  // Both are saved to be restored at the end, and the curve multiplies this scale instead of
  // replacing it: 0.8 at a curve value of 1.25 shows as 1.
  Vec3 position = animationTransform->position(), scale = animationTransform->scale();
  // Three units nearer is more than the two-unit depth band of a layer, so the dropping piece
  // shows in front of its neighbours.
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
  if (BoardEffect* effect =
          VisualBoard().Pool().SpawnEffectInstance(spawnEffect.get(), place()->position(), object()->layer()))
    effect->place()->setParent(place(), Place::Keep::World);
  // Nothing else here makes the function a coroutine, which it must be to return a Step.
  co_return;
}

void QuadraticMidPointBezier::SetIntermediateMidPoint(float distanceWeight) {
  Vec2 way = endPoint.xy() - startPoint.xy();
  // The way turned a quarter to its right. From (0,0) to (4,0) the direction is (0,-1), and a
  // weight of 0.5 puts the point at (2,-2).
  SetIntermediateMidPointWithDirection(distanceWeight, engine::normalized(Vec2{way.y, -way.x}));
}
// The direction is not normalized here, so its length scales the offset as well.
void QuadraticMidPointBezier::SetIntermediateMidPointWithDirection(float distanceWeight, Vec3 direction) {
  intermediatePoint = (startPoint + endPoint) * 0.5f +
                      direction * (engine::distance(startPoint.xy(), endPoint.xy()) * distanceWeight);
}

namespace TransformMoveUtility {

Vec3 QuadraticBezierInterpolation(const QuadraticBezier& d, float t) {
  // An empty curve means even progress. At t = 0.5 the three points weigh 0.25, 0.5 and 0.25, so
  // the path comes only halfway to the middle point.
  float s = d.animationCurve.empty() ? t : EvaluateNormalized(d.animationCurve, t), r = 1 - s;
  return d.startPoint * (r * r) + d.intermediatePoint * (2 * s * r) + d.endPoint * (s * s);
}
Vec3 CubicBezierInterpolation(const CubicBezier& d, float t) {
  // Eased like the quadratic form; at 0.5 the weights are 0.125, 0.375, 0.375 and 0.125.
  float s = d.animationCurve.empty() ? t : EvaluateNormalized(d.animationCurve, t), r = 1 - s;
  return d.startPoint * (r * r * r) + d.intermediatePoint * (3 * s * r * r) +
         d.secondIntermediatePoint * (3 * s * s * r) + d.endPoint * (s * s * s);
}

// The curve data is fetched anew each frame, so the end point may follow a moving target. The step
// ends early if the place goes, and a duration of 0 moves nothing.
Step MoveOnQuadraticBezierCurve(Ref<Place> place, std::function<QuadraticBezier()> data, float duration) {
  for (float t = 0; t < duration && place; t += engine::environment().delta) {
    place->setWorldPosition(QuadraticBezierInterpolation(data(), t / duration));
    co_yield nullptr;
  }
}
Step MoveOnCubicBezierCurve(Ref<Place> place, std::function<CubicBezier()> data, float duration) {
  for (float t = 0; t < duration && place; t += engine::environment().delta) {
    place->setWorldPosition(CubicBezierInterpolation(data(), t / duration));
    co_yield nullptr;
  }
}
Step MoveFromToWorld(Ref<Place> place, Vec3 from, Vec3 to, Curve curve, float duration) {
  for (float t = 0; t < duration && place; t += engine::environment().delta) {
    // Unlike the Bezier moves, this evaluates the curve as it stands, so it should run over 0 to
    // 1.
    place->setWorldPosition(from + (to - from) * curve.evaluate(engine::clamp01(t / duration)));
    co_yield nullptr;
  }
}
// Same as MoveFromToWorld, but from and to are relative to the parent and so follow its movement.
Step MoveFromToLocal(Ref<Place> place, Vec3 from, Vec3 to, Curve curve, float duration) {
  for (float t = 0; t < duration && place; t += engine::environment().delta) {
    place->setPosition(from + (to - from) * curve.evaluate(engine::clamp01(t / duration)));
    co_yield nullptr;
  }
}

}  // namespace TransformMoveUtility
}  // namespace DunmereGameBoard
