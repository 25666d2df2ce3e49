/*
 * Implements a pulsating scale and two components that act once the sea scene is initialized, one
 * setting layers and one undoing the scene's scale.
 */
#include "board/view/core/SmallVisuals.h"

#include "board/view/core/GameObjectPool.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(SimpleScalePulsator)
TYPE(VisualMarinescapeSetLayer)
TYPE(VisualMarinescapeWorldScaleIdentity)

void SimpleScalePulsator::BeginPulsator(float pulsesPerSecond, float amplitude) {
  // A restart while pulsing keeps the first size; otherwise the swollen scale would become the new
  // base.
  if (!pulsate_) originalScale_ = place()->scale();
  // The random start keeps objects begun together from pulsing in step.
  elapsed_ = engine::environment().random.value();
  speed_ = pulsesPerSecond, scaleMultiplier_ = amplitude;
  pulsate_ = true;
}
void SimpleScalePulsator::StopPulsate() {
  if (std::exchange(pulsate_, false)) place()->setScale(originalScale_);
}
void SimpleScalePulsator::frame() {
  if (!pulsate_) return;
  place()->setScale(originalScale_ * (1 + std::sin(elapsed_ * speed_ * 2 * engine::pi) * scaleMultiplier_));
  elapsed_ += engine::environment().delta;
}

void VisualMarinescapeSetLayer::MarinescapeInitialized(VisualBoard&) {
  LayerHelper::SetLayerRecursively(object(), layerIndex);
}
void VisualMarinescapeWorldScaleIdentity::MarinescapeInitialized(VisualBoard&) {
  // An axis of scale 0 gets 1 to avoid dividing by zero.
  auto inverse = [](float scale) { return scale == 0 ? 1 : 1 / scale; };
  const Vec3 world = targetTransform->worldScale();
  // The scale is set while the parent still applies: under a parent of 0.5, a local 1 becomes 2, a
  // world scale of 1 that the detachment then keeps.
  targetTransform->setScale({inverse(world.x), inverse(world.y), inverse(world.z)});
  targetTransform->setWorldPosition(Vec3{});
  targetTransform->setParent(nullptr, Place::Keep::World);
}

}  // namespace DunmereGameBoard
