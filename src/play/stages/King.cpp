/*
 * Creates the king's simulation for an attempt and moves its parts each frame: the rotation by a
 * curve, the shadow camera behind or ahead of the point it follows.
 */
#include "play/stages/King.h"

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(KingSimulationInstantiator)
TYPE(KingRotation)
TYPE(KingLevelCompleteSimulation)

void KingSimulationInstantiator::VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) {
  // An existing instance is kept; enabledChanged clears it on disabling, which allows a new one.
  if (instance_ || !kingSimulationPrefab) return;
  instance_ = engine::instantiate(kingSimulationPrefab.get());
  for (auto* listener : instance_->getAllBelow<IVisualLevelAttemptListener>())
    listener->VisualAttemptCreated(visualLevelAttempt);
}
void KingSimulationInstantiator::enabledChanged(bool on) {
  if (on || !instance_) return;
  engine::destroy(&*instance_);
  instance_.clear();
}

void KingRotation::frame() {
  // Unclamped, so a curve value of 1.1 turns a tenth past the end.
  place()->setEuler(
      engine::lerpUnclamped(start, end, curve.evaluate(static_cast<float>(engine::environment().now))));
}

void KingLevelCompleteSimulation::frame() {
  shadowCameraTransform->setWorldPosition(shadowCameraFollowTransform->worldPosition() +
                                          shadowCameraTransform->forward() * followOffset);
}

}  // namespace DunmereGameBoard
