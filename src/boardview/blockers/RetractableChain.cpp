/*
 * Measures a chain of blockers by following its parent links from the tip, and orients a pivot by
 * the direction of the parent.
 */
#include "boardview/blockers/RetractableChain.h"

namespace DunmereGameBoard::Visuals {

float LengthOfChain(const RetractableBlockerState& tip) {
  float length = 0;
  for (const auto* link = &tip; link; link = link->Parent) {
    const auto* busy = link->piece->Busyness.Get<RetractableBlockerBusyState>();
    // Three links, one of them retracted by 0.25, give 2.75.
    length += 1 - (busy ? busy->RetractionPercent : 0);
  }
  return length;
}

void TurnToChain(engine::Place& pivot, RetractableBlockerDirection parentsDirection) {
  using enum RetractableBlockerDirection;
  switch (parentsDirection) {
    case Up:
      return pivot.setEuler({0, 0, -90});
    case Left:
      return pivot.setEuler({0, 0, 0});
    case Right:
      pivot.setEuler({0, 0, 0});
      // Mirroring reverses x but, unlike a half turn, keeps the shape upright.
      return pivot.setScale({-1, 1, 1});
    default:
      return pivot.setEuler({0, 0, 90});
  }
}

}  // namespace DunmereGameBoard::Visuals
