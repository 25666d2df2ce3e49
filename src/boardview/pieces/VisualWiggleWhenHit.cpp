/*
 * On each hit, swings rotationPivot about z like a damped spring, starting at hitAngle to a random
 * side.
 */
#include "boardview/pieces/VisualWiggleWhenHit.h"

#include <cmath>

namespace DunmereGameBoard {

TYPE(VisualWiggleWhenHit)

void VisualWiggleWhenHit::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { fiber_.Start(Wiggle()); });
}

Step VisualWiggleWhenHit::Wiggle() {
  float velocity = 0, angle = engine::environment().random.range(0, 2) ? hitAngle : -hitAngle;
  do {
    const float step = engine::environment().delta;
    // With the defaults, an angle of 10 and a step of 0.1, velocity becomes -1 and the angle 9.9.
    velocity += step * (-angle * TIGHTNESS - velocity * DAMP);
    angle += velocity * step;
    rotationPivot->setEuler({0, 0, angle});
    co_yield nullptr;
  } while (std::abs(angle) > 1 || std::abs(velocity) > 1);
  rotationPivot->setEuler({0, 0, 0});
}

}  // namespace DunmereGameBoard
