/*
 * Decides whether an attack may hit a battle target and what it deals. Bullet contacts and other
 * attacks take the same path: CanAttackPiece first, then Hit, which records the attack scope
 * against the target and works out the damage. A bullet's hit is sent on with DirectHit, while the
 * caller of the other entry point gets the result back. Scopes, hits and damage dealt are kept for
 * as long as the logic object lives.
 */
#include "board/battles/BulletHitLogic.h"

#include <algorithm>

#include "board/powers/BattleDamage.h"
#include "board/rules/MatchingSystem.h"

namespace DunmereGameBoard {

AttackScope* BulletAttackScopeGetter::GetAttackScope(const Piece* bullet) {
  auto* cluster = bullet->States.GetState<ClusterInfoState>();
  if (!cluster) return attackOrders_.CreateAttackScope(MatchColors::None);
  // The reference makes the next line fill the map entry, which is null for a new cluster id.
  AttackScope*& scope = attackScopesPerClusterId_[cluster->clearedClusterId];
  if (!scope) scope = attackOrders_.CreateAttackScope(MatchColors::None);
  return scope;
}

bool AttackScopeChecker::WasHitBy(const Piece* target, const AttackScope* scope) const {
  auto hits = scopedHitsPerPiece_.find(target);
  return hits != scopedHitsPerPiece_.end() && std::ranges::find(hits->second, scope) != hits->second.end();
}

std::int32_t BattleAttackDamageGetter::Get(const Piece* target, const CellAttackInfo& attack) {
  auto* own =
      attack.attacker ? attack.attacker->FindComponentImplementing<ICustomBattleAttackDamage>() : nullptr;
  if (!own) return 1;
  // With a cap of 5 and a damage of 3, hits in one scope deal 3, then 2, then 0.
  std::int32_t& soFar = dealt_[{target, attack.attackScope}];
  const std::int32_t remaining = std::max(own->BattleDamageCap() - soFar, 0);
  const std::int32_t damage = std::clamp(own->BattleDamage(), 0, remaining);
  soFar += damage;
  return damage;
}

bool BulletHitLogic::CanAttackPiece(const Piece* target, const CellAttackInfo& attack) const {
  auto* filter = target->FindComponentImplementing<IAttackHitFilter>();
  if (filter && !filter->IsAttackAllowed(target, attack)) return false;
  return target->Definition().multipleHitsPerScope || !scopeChecker_.WasHitBy(target, attack.attackScope);
}

HitInfo BulletHitLogic::Hit(Piece* target, const CellAttackInfo& attack) {
  scopeChecker_.AddHit(target, attack.attackScope);
  return {target, damageGetter_.Get(target, attack), attack};
}

void BulletHitLogic::TryResolveBulletAttack(Piece* bullet, const BulletCollider* collider,
                                            const TargetOfCollider& targetOf) {
  Piece* target = targetOf(collider);
  if (!target) return;
  const engine::Vec2 at = bullet->States.GetState<BulletState>()->Position;
  const CellAttackInfo attack{HitType::Power,
                              {static_cast<std::int32_t>(at.x), static_cast<std::int32_t>(at.y)},
                              MatchColors::None,
                              attackScopeGetter_.GetAttackScope(bullet),
                              bullet};
  if (CanAttackPiece(target, attack)) attackOrders_.DirectHit(Hit(target, attack));
}

bool BulletHitLogic::TryResolveNonBulletAttack(Piece* target, const CellAttackInfo& attack, HitInfo& result) {
  result = {};
  if (!CanAttackPiece(target, attack)) return false;
  // Changed on a copy, so the caller's attack keeps its damage.
  CellAttackInfo own = attack;
  own.attackDamage = nullptr;  // battles have their own
  result = Hit(target, own);
  return true;
}

}  // namespace DunmereGameBoard
