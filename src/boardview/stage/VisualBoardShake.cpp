/*
 * Shakes the pivot about its resting position, then holds the fiber for the pause between shakes.
 */
#include "boardview/stage/VisualBoardShake.h"

#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

TYPE(VisualBoardShake)

Step VisualBoardShake::Run(float amount, float duration) {
  if (!pivot) co_return;
  Vec3 rest = pivot->position();
  co_yield FiberAnimation::ShakeLocalPosition(pivot, rest, curve, duration, amount, tremor, 0);
  // Puts back the exact position, so shakes leave no drift behind.
  if (pivot) pivot->setPosition(rest);
  co_yield Fiber::Wait(minDelayBetweenShakes);
}

}  // namespace DunmereGameBoard
