/*
 * Shows the state of small pieces and their answer to hits. Rock and box draw themselves once
 * without effects, then again after each hit from the hit points left at that time. The wiggle
 * starts a swing on a hit, which its UpdateVisuals steps, and the matchable view copies a cluster
 * number into a label.
 */
#include "board/piecevisuals/SmallPieceVisuals.h"

#include <algorithm>
#include <cmath>

#include "board/rules/Clusters.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(VisualRock)
TYPE(VisualBox)
TYPE(VisualWiggleWhenHit)
TYPE(VisualMatchable)
TYPE(InvalidTapVisualsUsingAnimator)

namespace {
// Well in front of the piece, whatever its depth.
Vec3 InFront(Vec3 at) {
  // A depth of 0 gives -10, while 20 gives -1 because 10 would not be in front.
  return {at.x, at.y, std::min(at.z - 10, -1.0f)};
}
}  // namespace

void VisualRock::OnInitialized() {
  pieceHealth_ = Piece().States.GetStateImplementing<IHealthState>();
  // Returning before the subscription means that the hit handler can use pieceHealth_ without a
  // check.
  if (!pieceHealth_)
    return engine::logError("'" + Piece().Definition().id + "' shows hit points but has none");
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { PieceOnWasHit(); });
  ReflectState(false);
}

void VisualRock::ReflectState(bool fromHit) {
  const std::int32_t left = pieceHealth_->GetHitPoints();
  for (std::size_t i = 0; i < hitStates.size(); ++i) {
    const auto number = static_cast<std::int32_t>(i) + 1;
    // With 2 points left, Single shows only the second object; Layered shows the first and the
    // second.
    const bool was = hitStates[i]->active(), is = mode == Mode::Single ? left == number : left >= number;
    hitStates[i]->setActive(is);
    // An effect needs a hit, an object that was showing and now is not, and an entry at its index;
    // the effect list may be shorter.
    if (!fromHit || !was || is || i >= hitStateRemovalEffects.size()) continue;
    Vec3 at = VisualPiece->place()->parent()->pointFromWorld(hitStates[i]->place()->worldPosition());
    VisualBoard().Pool().SpawnEffectInstance(hitStateRemovalEffects[i].get(), at - Vec3{0, 0, 1},
                                             object()->layer());
  }
}

void VisualRock::PieceOnWasHit() {
  // A destruction handler on the same object takes the hit over, so nothing here is redrawn or
  // spawned.
  if (object()->get<IVisualPieceDestructionHandler>()) return;
  ReflectState(true);
  const auto& effect = pieceHealth_->GetHitPoints() > 0 ? hitEffect : destroyEffect;
  VisualBoard().Pool().SpawnEffectInstance(effect.get(), InFront(place()->position()), object()->layer());
  if (shakePivot)
    animFiber_.Start(FiberAnimation::ShakeDecreasingLocalPosition(shakePivot, 0.5f, shakeAmount, 50, 0));
}

void VisualBox::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) {
    if (!object()->get<IVisualPieceDestructionHandler>()) ReflectState(true);
  });
  ReflectState(false);
}
void VisualBox::ReflectState(bool fromHit) {
  auto* health = Piece().States.GetState<HealthState>();
  auto state = std::ranges::find_if(
      states, [&](const State& s) { return health && s.hitPoints == health->hitPoints; });
  // Without a health state, or with no entry for exactly this number, the animator stays as it is.
  if (state == states.end()) return;
  if (!fromHit) return animator->play(state->idleAnimationName, 0, 1);
  VisualBoard().Pool().SpawnEffectInstance(state->hitEffect.get(), InFront(place()->position()),
                                           object()->layer());
  animator->play(state->transitionToAnimationName, 0);
}

void VisualWiggleWhenHit::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { fiber_.Start(Wiggle()); });
}
Step VisualWiggleWhenHit::Wiggle() {
  float velocity = 0, angle = engine::environment().random.range(0, 2) ? hitAngle : -hitAngle;
  do {
    const float step = engine::environment().delta;
    // A damped spring: at angle 10, speed 0, a step of 0.1 and the default constants, speed
    // becomes -1 and the angle 9.9.
    velocity += step * (-angle * TIGHTNESS - velocity * DAMP);
    angle += velocity * step;
    rotationPivot->setEuler({0, 0, angle});
    co_yield nullptr;
  } while (std::abs(angle) > 1 || std::abs(velocity) > 1);
  // The loop ends only when both angle and speed are within 1, so a fast pass through the middle
  // goes on; this removes the small rest.
  rotationPivot->setEuler({0, 0, 0});
}

void VisualMatchable::UpdateVisuals() {
  auto* state = Piece().States.GetState<MatchableState>();
  if (label && state) label->setText(std::to_string(state->clusterId));
}

}  // namespace DunmereGameBoard
