/*
 * Multiplies a light's set dimensions by its object's world scale along x, divided by the
 * reference scale.
 */
#include "boardview/stage/Light2dScaleValues.h"

namespace DunmereGameBoard::Lights {

TYPE(Light2dScaleValues)

void Light2dScaleValues::RefreshValues() {
  if (!light2D_) light2D_ = object()->get<engine::Light2D>();
  // A zero reference is left out, as it would divide by zero.
  if (!light2D_ || referenceScale == 0) return;
  const float scale = place()->worldScale().x / referenceScale;
  light2D_->innerRadius = innerRadius * scale;
  light2D_->outerRadius = outerRadius * scale;
  light2D_->normalDistance = normalMapDistance * scale;
}

}  // namespace DunmereGameBoard::Lights
