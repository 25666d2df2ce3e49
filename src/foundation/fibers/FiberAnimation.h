#pragma once

#include <functional>

#include "engine/math/Curve.h"
#include "engine/scene/Object.h"
#include "foundation/fibers/Step.h"

// Tweens as steps. A curve is walked over its whole length, however long the tween lasts.
namespace FiberAnimation {

using Apply = std::function<void(float)>;

// Calls `apply` with the curve's value (0 to 1 without one) in every frame, the first at once. Without a
// duration the curve's length counts, and without a curve a quarter of a second.
Step Animate(float duration, engine::Curve curve, Apply apply, bool shouldClampDeltaTime = false);
Step Animate(float duration, Apply apply);
// The next tween to start runs its whole course at once.
inline bool FastForwardNextAnimation = false;

float Interpolate(float value, const engine::Curve& curve);

// A place that is destroyed meanwhile is left alone.
Step ScaleTransform(Ref<Place> transform, engine::Vec3 source, engine::Vec3 destination, engine::Curve curve,
                    float duration);
Step MoveTransform(Ref<Place> transform, engine::Vec3 source, engine::Vec3 destination, engine::Curve curve,
                   float duration);
Step MoveLocalTransform(Ref<Place> transform, engine::Vec3 source, engine::Vec3 destination,
                        engine::Curve curve, float duration);
// Angles in degrees.
Step RotateTransform(Ref<Place> transform, engine::Vec3 source, engine::Vec3 destination, engine::Curve curve,
                     float duration);
Step RotateTransform(Ref<Place> transform, engine::Quat source, engine::Quat destination, engine::Curve curve,
                     float duration);
// Around a rest position, to which it returns however the shake ends.
Step ShakeLocalPosition(Ref<Place> transform, engine::Vec3 rest, engine::Curve curve, float duration,
                        float amount = 10, float tremor = 30, float phase = 0);
// Around the present position, ever weaker.
Step ShakeDecreasingLocalPosition(Ref<Place> transform, float duration = 0.3f, float amount = 10,
                                  float tremor = 30, float phase = 0);

}  // namespace FiberAnimation

namespace AnimationCurveExtension {

inline float Duration(const engine::Curve& curve) {
  return curve.duration();
}
inline float EvaluateNormalized(const engine::Curve& curve, float t) {
  return curve.evaluate(curve.duration() * t);
}

}  // namespace AnimationCurveExtension
