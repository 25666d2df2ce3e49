#pragma once

#include <map>
#include <unordered_map>

#include "board/battles/BattleTargets.h"

namespace DunmereGameBoard {

// The bullets of one match are one attack; any other bullet is one of its own.
class BulletAttackScopeGetter {
 public:
  explicit BulletAttackScopeGetter(AttackSystem& attackOrders) : attackOrders_(attackOrders) {}
  AttackScope* GetAttackScope(const Piece* bullet);

 private:
  AttackSystem& attackOrders_;
  std::unordered_map<std::int32_t, AttackScope*> attackScopesPerClusterId_;
};

// Knows which attacks have hit a target before.
class AttackScopeChecker {
 public:
  bool WasHitBy(const Piece* target, const AttackScope* scope) const;
  void AddHit(const Piece* target, const AttackScope* scope) { scopedHitsPerPiece_[target].push_back(scope); }

 private:
  std::unordered_map<const Piece*, std::vector<const AttackScope*>> scopedHitsPerPiece_;
};

// What an attack deals to a target; one with a damage of its own is capped for all its hits together.
class BattleAttackDamageGetter {
 public:
  std::int32_t Get(const Piece* target, const CellAttackInfo& attack);

 private:
  std::map<std::pair<const Piece*, const AttackScope*>, std::int32_t> dealt_;
};

class BulletHitLogic final : public IBulletHitLogic {
 public:
  explicit BulletHitLogic(AttackSystem& attackOrders)
      : attackOrders_(attackOrders), attackScopeGetter_(attackOrders) {}
  void TryResolveBulletAttack(Piece* bullet, const BulletCollider* collider,
                              const TargetOfCollider& targetOf) override;
  bool TryResolveNonBulletAttack(Piece* target, const CellAttackInfo& attack, HitInfo& result) override;

 private:
  bool CanAttackPiece(const Piece* target, const CellAttackInfo& attack) const;
  HitInfo Hit(Piece* target, const CellAttackInfo& attack);

  AttackSystem& attackOrders_;
  BulletAttackScopeGetter attackScopeGetter_;
  BattleAttackDamageGetter damageGetter_;
  AttackScopeChecker scopeChecker_;
};

}  // namespace DunmereGameBoard
