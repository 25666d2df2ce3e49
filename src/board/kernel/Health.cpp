/*
 * Subtracts each hit's damage from the piece's own state and kills the piece once fewer than 1
 * point is left.
 */
#include "board/kernel/Health.h"

#include <algorithm>

#include "engine/types/Types.h"

namespace BoardEngine {

TYPE(HealthState, JsonId{"HealthState"})
TYPE(Health)

void HealthState::SetHitPoints(std::int32_t value) {
  if (value == hitPoints) return;
  // Stored before the event, so handlers already read the new value.
  std::int32_t previous = std::exchange(hitPoints, value);
  HitPointsChanged(previous, value);
}

void Health::PieceInitialized(Piece& piece) const {
  piece.WasHit.add([](const HitInfo& hit) {
    auto* state = hit.piece->States.GetState<HealthState>();
    if (hit.damage != 0) state->SetHitPoints(state->hitPoints - hit.damage);
    if (state->hitPoints < 1) hit.piece->Die();
  });
}

bool Health::IsBusyDamageAllowed(const HitInfo& info, std::int32_t& allowedDamage) const {
  std::int32_t left = info.piece->States.GetState<HealthState>()->hitPoints;
  if (!allowNonDeadlyDamageWhileBusy || left <= 1) return false;
  // Leaves at least one point: with 3 left, a hit of 5 is cut to 2.
  allowedDamage = std::min(info.damage, left - 1);
  return true;
}

}  // namespace BoardEngine
