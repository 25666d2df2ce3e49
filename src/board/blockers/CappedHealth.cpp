/*
 * Subtracts a limited amount of health for each hit and lets the piece die below 1.
 */
#include "board/blockers/CappedHealth.h"

#include <algorithm>

namespace DunmereGameBoard {

TYPE(CappedHealthState, JsonId{"CappedHealthState"})
TYPE(CappedHealth)

void CappedHealthState::SetHitPoints(std::int32_t value) {
  if (value == HitPoints) return;
  std::int32_t previous = std::exchange(HitPoints, value);
  HitPointsChanged(previous, value);
}

void CappedHealth::PieceInitialized(Piece& piece) const {
  piece.WasHit.add([this](const HitInfo& hit) { OnPieceWasHit(hit); });
}

void CappedHealth::OnPieceWasHit(const HitInfo& hit) const {
  auto* state = hit.piece->States.GetState<CappedHealthState>();
  // With damageCap 1, a hit of 5 takes 3 points to 2. Negative damage counts as 0, and std::max
  // keeps the clamp bounds in order.
  state->SetHitPoints(state->HitPoints - std::clamp(hit.damage, 0, std::max(0, damageCap)));
  if (state->HitPoints < 1) hit.piece->Die();
}

}  // namespace DunmereGameBoard
