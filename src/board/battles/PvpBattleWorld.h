#pragma once

#include "board/battles/BattleTargets.h"
#include "board/battles/PvpLevelData.h"

// A duel: two ships over the board, the player's below, the enemy's far above it. The player's bullets rise
// and hit only what belongs to the enemy, the enemy's come down and hit only what belongs to the player.
namespace DunmereGameBoard {

namespace PvpHeights {
// In rows above the board. From `enemyHalf` on all belongs to the enemy.
inline constexpr std::int32_t enemyHalf = 15, enemyShip = 30;
}  // namespace PvpHeights

struct PvpBattleWorld final : IBattleWorld {};

class PvpBattleWorldFactory final : public IBattleWorldFactory {
 public:
  // Throws for a level that describes no duel.
  const IBattleWorld* Create(const LevelData& levelData) override;

 private:
  static PieceData CreatePiece(std::string id, std::int32_t x, std::int32_t y, std::int32_t hitPoints);
  static PieceData ClonePieceData(const PieceData& record);
  static std::int32_t ConvertY(
      std::int32_t y);  // as duels list them, from the lowest row of the enemy's half
  PvpBattleWorld world_;
};

namespace PvpDefinitionHelper {
// Tells the ships from other targets, which never decide a duel.
inline bool IsDefinitionMain(const PieceDefinition& definition) {
  return definition.id == "pvpfriendlyship" || definition.id == "pvpenemyship";
}
}  // namespace PvpDefinitionHelper

// On everything that the enemy has fired.
class EnemyPieceTag final : public State<EnemyPieceTag> {
 public:
  bool SameValues(const EnemyPieceTag& o) const { return this == &o; }
};

// Own ship: the player's own attacks can't harm it.
class HitByEnemyOnly final : public PieceComponent, public IAttackHitFilter {
 public:
  bool IsAttackAllowed(const Piece*, const CellAttackInfo& attack) const override {
    return attack.attacker && attack.attacker->States.HasState<EnemyPieceTag>();
  }
};

class PvpCollisionProvider final : public IBulletCollisionProvider {
 public:
  static bool IsColliderFriendly(const IBulletCollider& collider) {
    return collider.Bounds().center().y < static_cast<float>(PvpHeights::enemyHalf);
  }
  bool DoesBulletCollide(const Piece* bullet, const BulletState& bulletState,
                         const IBulletCollider& collider) const override {
    return collider.CollidesWith(bulletState.Position) &&
           IsColliderFriendly(collider) == bullet->States.HasState<EnemyPieceTag>();
  }
};

}  // namespace DunmereGameBoard
