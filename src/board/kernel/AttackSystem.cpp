/*
 * Turns attacks on cells into hits on pieces. An AttackScope packs position, colours, damage
 * source and itself into an attack and passes it to the attack orders. AttackSystem queues it or
 * resolves it at once; a resolver picks the piece and notes the scope on it, and DirectHit makes
 * the last checks before listeners and the piece are told.
 */
#include "board/kernel/AttackSystem.h"

#include <algorithm>

namespace BoardEngine {
namespace {

// An attacker's own damage component wins; no attacker, or one without it, does 1 damage. The
// fallback is static because queued attacks keep the pointer after this call.
const ICustomAttackDamage* DamageOf(const Piece* attacker) {
  static const SingleDamage single;
  const ICustomAttackDamage* own =
      attacker ? attacker->FindComponentImplementing<ICustomAttackDamage>() : nullptr;
  return own ? own : &single;
}

}  // namespace

CellAttackInfo AttackScope::Attack(Coord at, HitType hitType, Piece* attacker) {
  return {hitType, at, matchColors, this, attacker, DamageOf(attacker)};
}
void AttackScope::AttackCell(Coord at, HitType hitType, Piece* attacker) {
  // Tested when ordered, and again by the cell resolver, since the cell may be disabled while the
  // attack waits.
  if (!cells_.IsLocationDisabled(at)) attackOrders_.AttackCell(Attack(at, hitType, attacker));
}
void AttackScope::DirectHitCell(Coord at, HitType hitType, Piece* attacker) {
  if (!cells_.IsLocationDisabled(at)) attackOrders_.DirectHitCell(Attack(at, hitType, attacker));
}
void AttackScope::DirectHit(Piece* piece, Coord at, HitType hitType, Piece* attacker) {
  if (cells_.IsLocationDisabled(at)) return;
  CellAttackInfo attack = Attack(at, hitType, attacker);
  // The piece is already chosen, so no resolver runs: hit flags, filters and the once-per-scope
  // rule are not consulted, and the scope is not noted.
  attackOrders_.DirectHit({piece, attack.attackDamage->GetDamage(piece), attack});
}
void AttackScope::DirectHit(Piece* piece) {
  if (Cell* cell = piece ? piece->GetCell() : nullptr) DirectHit(piece, cell->coord, HitType::None, nullptr);
}

bool CellAttackResolver::CanBeAttacked(const Piece* piece, const CellAttackInfo& attack) {
  // Every bit of the hit must be accepted. With flags Click and Neighbor (5), Neighbor (4) passes,
  // but Power (2) leaves a bit over and is refused.
  if (!piece || !Accepts(piece->Definition().hitFlags, attack.hitType)) return false;
  const auto& hitBy = piece->hitBy_;
  if (!piece->Definition().multipleHitsPerScope &&
      std::find(hitBy.begin(), hitBy.end(), attack.attackScope) != hitBy.end())
    return false;
  auto* filter = piece->FindComponentImplementing<IAttackHitFilter>();
  return !filter || filter->IsAttackAllowed(piece, attack);
}

bool CellAttackResolver::TryResolveAttack(const CellAttackInfo& attack, HitInfo& result) {
  result = {};
  Cell* cell = board_.Cells.Get(attack.at, OnlyEnabledCells);
  if (!cell) return false;
  // Goes from the top layer down; a piece that refuses lets the attack through to the one below.
  for (std::int32_t layer = BoardLayers::Count; layer-- > 0;) {
    Piece* piece = cell->GetPiece(layer);
    if (!CanBeAttacked(piece, attack)) continue;
    result = {piece, attack.attackDamage->GetDamage(piece), attack};
    // Noted before DirectHit decides whether the hit counts. A second attack of this scope then
    // passes over the piece, unless its definition allows several hits.
    piece->hitBy_.push_back(attack.attackScope);
    return true;
  }
  return false;
}

bool CompositeAttackResolver::TryResolveAttack(const CellAttackInfo& attack, HitInfo& result) {
  for (IAttackResolver* resolver : resolvers_)
    if (resolver->TryResolveAttack(attack, result)) return true;
  result = {};
  return false;
}

void AttackSystem::Tick() {
  if (enqueued_.empty()) return;
  // The queue is emptied before the loop, so attacks ordered by reactions wait for the next tick
  // and do not disturb the iteration.
  for (const CellAttackInfo& attack : std::exchange(enqueued_, {})) DirectHitCell(attack);
}

void AttackSystem::DirectHitCell(const CellAttackInfo& attack) {
  CellAttacked(attack);
  HitInfo hit;
  if (resolver_.TryResolveAttack(attack, hit)) DirectHit(hit);
}

void AttackSystem::DirectHit(const HitInfo& order) {
  HitInfo hit = order;
  if (!hit.piece) return;
  if (hit.piece->IsBusy()) {
    auto* permission = hit.piece->FindComponentImplementing<IAllowDamageWhileBusy>();
    std::int32_t allowed = 0;
    if (!permission || !permission->IsBusyDamageAllowed(hit, allowed)) return;
    // The component's amount replaces the attack's damage, and CanBeHit below judges the reduced
    // or raised hit.
    hit.damage = allowed;
  }
  if (!hit.piece->CanBeHit(hit)) return;
  PieceHit(hit);
  hit.piece->WasHit(hit);
}

}  // namespace BoardEngine
