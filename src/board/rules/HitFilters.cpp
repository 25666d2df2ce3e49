/*
 * Decides for single pieces whether an attack may hit them, by colour, by type of attacker or by
 * earlier hits, and holds a dying piece back for a time. The filters answer through
 * IsAttackAllowed, and what differs from piece to piece lies in the piece's states, not in the
 * component.
 */
#include "board/rules/HitFilters.h"

#include <algorithm>

#include "board/kernel/BoardTime.h"
#include "board/kernel/Health.h"
#include "board/rules/IGravitySystem.h"

namespace DunmereGameBoard {

TYPE(HitByColourState, JsonId{"HitByColourState"})
TYPE(HitByColour)
TYPE(ImmuneToPieceType)
TYPE(FirstHitNotMultiple::State)
TYPE(FirstHitNotMultiple)
TYPE(LayerBlocker)
TYPE(DelayedDeath)

bool HitByColour::IsAttackAllowed(const Piece* piece, const CellAttackInfo& attack) const {
  if (attack.hitType == HitType::Power) return true;
  // None is refused first, because a piece without a colour also has None and the comparison alone
  // would let the attack through.
  return attack.matchColours != MatchColors::None &&
         attack.matchColours == piece->States.GetState<HitByColourState>()->Colors;
}

bool ImmuneToPieceType::IsAttackAllowed(const Piece*, const CellAttackInfo& attack) const {
  return !attack.attacker || attack.attacker->Definition().id != ignoredPieceType;
}

// --- one hit while it is whole ----------------------------------------------------------------------------

void FirstHitNotMultiple::State::AddHit(const AttackScope* scope) {
  if (NotYetHitByScopeId(scope)) attackIds.push_back(scope);
}
bool FirstHitNotMultiple::State::NotYetHitByScopeId(const AttackScope* scope) const {
  return std::find(attackIds.begin(), attackIds.end(), scope) == attackIds.end();
}
// AddHit keeps each scope once, so equal sizes with no scope missing from the other mean the same
// set, in any order.
bool FirstHitNotMultiple::State::SameValues(const State& o) const {
  return attackIds.size() == o.attackIds.size() &&
         std::none_of(attackIds.begin(), attackIds.end(), [&](auto* s) { return o.NotYetHitByScopeId(s); });
}

// This also records, so asking has an effect. With 3 hit points, scope A passes at 3 and is noted;
// at 2, A is refused, while a new scope B passes as often as it comes.
bool FirstHitNotMultiple::IsAttackAllowed(const Piece* piece, const CellAttackInfo& attack) const {
  auto* state = piece->States.GetState<State>();
  auto* health = piece->States.GetStateImplementing<IHealthState>();
  auto* whole = piece->GetComponent<Health>();
  if (!health || !whole || health->GetHitPoints() != whole->hitPoints)
    return state->NotYetHitByScopeId(attack.attackScope);
  state->AddHit(attack.attackScope);
  return true;
}

// --- delayed death ----------------------------------------------------------------------------------------

void DelayedDeath::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence([this](Piece* dying) { return DeathSequence(dying); });
}

Step DelayedDeath::DeathSequence(Piece* piece) const {
  while (piece->IsBusy()) co_yield nullptr;
  // The block begins together with the delay below, not after it: with blockGravity 0.8 and
  // deathDelay 0.5 the cell stays blocked about 0.3 seconds beyond the delay.
  if (Cell* cell = piece->GetCell(); cell && blockGravity > 0)
    piece->Board().GetSystem<IGravitySystem>()->BlockCellForSeconds(cell->coord, blockGravity);
  // Set only after the loop above, which waits until the piece is no longer busy.
  auto* state = piece->Busyness.Set(piece->Board().Make<BusyState>());
  co_yield BoardTime::DoUntilSeconds(deathDelay, [state](float progress) { state->progress = progress; });
}

}  // namespace DunmereGameBoard
