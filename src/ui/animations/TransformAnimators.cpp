/*
 * Computes a bounce, a turn, a pulse in scale and a stepped rotation, applied to the component's
 * own place frame by frame. Bounce and pulse work from a stored rest value rather than from the
 * last frame's result, so rounding errors do not add up in the place.
 */
#include "ui/animations/TransformAnimators.h"

#include <cmath>

#include "engine/core/Environment.h"

namespace QuellarModules::AnimationComponents {

using namespace engine;

TYPE(BounceAnimation)
TYPE(RotationAnimation)
TYPE(ScalePulsator)
TYPE(StepRotator)

namespace {
// Each component has its own: what is only seen takes no draw from the game's source.
float RandomShare(const Component& component) {
  // Seeded with the id, so the same id gives the same share again.
  return Random(static_cast<std::uint64_t>(component.id())).value();
}
}  // namespace

void BounceAnimation::started() {
  if (inheritLocalPos) orgPos = place()->position();
  if (randomPhase) bouncesLeft += RandomShare(*this);
}

void BounceAnimation::frame() {
  if (frequency <= 0) return;
  const float delta = environment().delta;
  if (delay > 0) {
    delay -= delta;
    return;
  }
  if (bouncesLeft <= 0 && !endless) return;
  const Vec3 at = phasePerPos ? place()->worldPosition() : Vec3{};
  // Without phasePerPos, whole values of bouncesLeft give height 0 and halves give 1; 1.75 gives
  // 0.5, which a bias of 2 lowers to 0.25.
  const float height = std::pow(0.5f - 0.5f * std::cos(at.x + at.y + 2 * pi * bouncesLeft), bias);
  place()->setPosition(orgPos + place()->rotation() * (axis * height));
  bouncesLeft -= delta * frequency;
  if (bouncesLeft > 0 || endless) return;
  place()->setPosition(orgPos);
  bouncesLeft = 0;
}

void RotationAnimation::frame() {
  const Quat turn =
      Quat::euler(Vec3{xDegreesPerSecond, yDegreesPerSecond, zDegreesPerSecond} * environment().delta);
  if (localSpace)
    place()->setRotation(place()->rotation() * turn);
  else
    place()->setWorldRotation(place()->worldRotation() * turn);
}

void ScalePulsator::enabledChanged(bool on) {
  // Puts back the scale read on enabling; otherwise the next enabling would take a pulsed scale as
  // the original.
  if (!on) return place()->setScale(originalScale_);
  originalScale_ = place()->scale();
  if (randomPhase) randomPhaseInSeconds_ = RandomShare(*this) * 2 * pi;
}

void ScalePulsator::frame() {
  float time = elapsed_;
  if (timeDomain == TimeDomain::TimeSinceLevelLoaded)
    time = static_cast<float>(environment().sinceScene);
  else
    elapsed_ += environment().delta;
  const float wave = std::sin((time + randomPhaseInSeconds_) * speed * 2 * pi);
  const float grown = std::pow(0.5f * wave + 0.5f, power);
  place()->setScale((Vec3{1, 1, 1} + scaleInfluence * grown) * originalScale_);
}

void StepRotator::frame() {
  // Kept unrounded, or small turns per frame would be lost. With 12 steps, 50 degrees is shown as
  // 60 and 44 as 30.
  zrotate_ += speed * environment().delta;
  const float step = steps > 0 ? 360 / static_cast<float>(steps) : 0;
  place()->setEuler({0, 0, steps > 0 ? std::nearbyint(zrotate_ / step) * step : zrotate_});
}

}  // namespace QuellarModules::AnimationComponents
