/*
 * Moves, turns, scales and shakes places over time. Animate is the core: once a frame it maps the
 * elapsed time onto the curve and hands the value to a callback. The transform functions supply
 * callbacks that blend two values, and the shakes supply one that swings around a rest position.
 * They share the fast-forward flag, which the next Animate body to run takes and clears.
 */
#include "foundation/fibers/FiberAnimation.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/Environment.h"
#include "foundation/fibers/Fiber.h"

using engine::Curve;
using engine::lerpUnclamped;
using engine::Quat;
using engine::Vec3;

namespace FiberAnimation {

Step Animate(float duration, Curve curve, Apply apply, bool shouldClampDeltaTime) {
  bool fastForward = std::exchange(FastForwardNextAnimation, false);
  float length = curve.empty() ? 1 : curve.duration();
  // In place of a missing duration, a curve of length 2 gives 2 seconds, and no curve gives 0.25.
  if (duration <= 0) duration = curve.empty() ? 0.25f : length;
  for (float elapsed = 0;;) {
    // A curve that is a single key at 0 has no length: it is at its end from the start.
    apply(Interpolate(length * (duration > 0 ? engine::clamp01(elapsed / duration) : 1), curve));
    // Tested after apply, so the end value is set before the tween ends: 0.25 seconds at 0.1 a
    // frame applies 0, 0.4, 0.8 and 1.
    if (elapsed > duration) co_return;
    float delta = engine::environment().delta;
    // A frame of 0.5 seconds then counts as 0.0333, so a hitch does not skip the tween.
    if (shouldClampDeltaTime) delta = engine::clamp(delta, 0, 0.0333f);
    elapsed += delta;
    // Without a yield the loop repeats with the same delta, and apply still gets the values in
    // between.
    if (!fastForward)
      co_yield nullptr;
    else if (delta <= 0)
      elapsed = duration + 1;  // time stands still: straight to the end
  }
}

Step Animate(float duration, Apply apply) {
  return Animate(duration, {}, std::move(apply));
}

float Interpolate(float value, const Curve& curve) {
  return curve.empty() ? value : curve.evaluate(value);
}

namespace {

Step tween(Ref<Place> place, Vec3 source, Vec3 destination, Curve curve, float duration,
           void (Place::*set)(Vec3)) {
  return Animate(duration, std::move(curve), [=](float f) {
    // Unclamped, so a curve may overshoot: 1.2 between 0 and 10 gives 12.
    if (place) ((*place).*set)(lerpUnclamped(source, destination, f));
  });
}

}  // namespace

Step ScaleTransform(Ref<Place> transform, Vec3 source, Vec3 destination, Curve curve, float duration) {
  return tween(transform, source, destination, std::move(curve), duration, &Place::setScale);
}
Step MoveTransform(Ref<Place> transform, Vec3 source, Vec3 destination, Curve curve, float duration) {
  return tween(transform, source, destination, std::move(curve), duration, &Place::setWorldPosition);
}
Step MoveLocalTransform(Ref<Place> transform, Vec3 source, Vec3 destination, Curve curve, float duration) {
  return tween(transform, source, destination, std::move(curve), duration, &Place::setPosition);
}
Step RotateTransform(Ref<Place> transform, Vec3 source, Vec3 destination, Curve curve, float duration) {
  return tween(transform, source, destination, std::move(curve), duration, &Place::setEuler);
}
Step RotateTransform(Ref<Place> transform, Quat source, Quat destination, Curve curve, float duration) {
  return Animate(duration, std::move(curve), [=](float f) {
    if (transform) transform->setRotation(slerp(source, destination, f));
  });
}

Step ShakeLocalPosition(Ref<Place> transform, Vec3 rest, Curve curve, float duration, float amount,
                        float tremor, float phase) {
  // Set before the tween starts, so the rest position returns even if the fiber is terminated
  // midway.
  co_yield Fiber::OnExit{[transform, rest] {
    if (transform) transform->setPosition(rest);
  }};
  co_yield Animate(duration, std::move(curve), [=](float t) {
    // The curve's value drives both the swing and its strength: at 0 there is no offset. The 0.6
    // makes the two axes swing at different rates.
    Vec3 offset{amount * std::sin(tremor * t + phase) * t, amount * std::cos(phase + tremor * t * 0.6f) * t};
    if (transform) transform->setPosition(rest + offset);
  });
}

Step ShakeDecreasingLocalPosition(Ref<Place> transform, float duration, float amount, float tremor,
                                  float phase) {
  if (transform)
    co_yield ShakeLocalPosition(transform, transform->position(), Curve::linear(0, 1, 1, 0), duration, amount,
                                tremor, phase);
}

}  // namespace FiberAnimation
