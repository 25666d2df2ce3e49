/*
 * Moves a UI element between two pivots and guards when such a move may begin. A request passes
 * through Start into a fiber whose steps come from the animation, and frame advances that fiber.
 * The instant calls set the place directly but record the same state, so a later request for that
 * side does nothing.
 */
#include "ui/animations/ElementsAnimator.h"

#include "engine/core/Environment.h"

namespace ViewElements {

TYPE(SimplePositionAnimation)
TYPE(ElementsAnimator)

// --- moving between two pivots --------------------------------------------------------------------------

Step SimplePositionAnimation::AnimateIn() {
  return Animate(toAnimate, curveIn, pivotOut, pivotIn,
                 overrideDurationIn > 0 ? overrideDurationIn : duration);
}
Step SimplePositionAnimation::AnimateOut() {
  return Animate(toAnimate, curveOut, pivotIn, pivotOut,
                 overrideDurationOut > 0 ? overrideDurationOut : duration);
}

// Pivots are read anew in each step, so the element follows them if they move. With a duration of
// 0.5 and a delta of 0.2 the curve is read at 0, 0.4 and 0.8.
Step SimplePositionAnimation::Animate(Ref<Place> moved, engine::Curve curve, Ref<Place> start,
                                      Ref<Place> pivot, float duration) {
  for (float time = 0; time < duration && moved && start && pivot; time += engine::environment().delta) {
    const engine::Vec3 from = start->worldPosition(), to = pivot->worldPosition();
    moved->setWorldPosition(from + (to - from) * engine::clamp01(curve.evaluate(time / duration)));
    co_yield nullptr;
  }
  // The loop stops short of the full time, so this puts the element exactly on the pivot; a
  // duration of 0 comes straight here.
  if (moved && pivot) moved->setWorldPosition(pivot->worldPosition());
}

void SimplePositionAnimation::PutTo(const Ref<Place>& pivot) const {
  if (toAnimate && pivot) toAnimate->setWorldPosition(pivot->worldPosition());
}

// --- the animator ---------------------------------------------------------------------------------------

void ElementsAnimator::Start(State to) {
  if (state_ != to && fiber_.IsTerminated()) fiber_.Start(Animate(to));
}

Step ElementsAnimator::Animate(State to) {
  state_ = to;
  if (elementAnimation)
    co_yield to == State::In ? elementAnimation->AnimateIn() : elementAnimation->AnimateOut();
}

void ElementsAnimator::InstantIn() {
  state_ = State::In;
  if (elementAnimation) elementAnimation->SetInstantIn();
}
void ElementsAnimator::InstantOut() {
  state_ = State::Out;
  if (elementAnimation) elementAnimation->SetInstantOut();
}

void ElementsAnimator::frame() {
  if (!fiber_.IsTerminated()) fiber_.Step();
}

}  // namespace ViewElements
