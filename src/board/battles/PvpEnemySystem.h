#pragma once

#include "board/battles/Bullets.h"
#include "board/battles/PvpSides.h"
#include "foundation/random/Lottery.h"

namespace DunmereGameBoard {

// Makes the enemy's seekers, which start outside the board.
class PvpEnemyPowerPieceCreator {
 public:
  // Throws for a board without what seekers need.
  explicit PvpEnemyPowerPieceCreator(GameBoard& gameBoard);
  Piece* CreatePowerPiece(Coord coord);  // on its way

 private:
  Cell* CreateCell(Coord coord);
  GameBoard& gameBoard_;
  IAttackOrders& attackOrders_;
  const PieceDefinition* seeker_;
  Cells cells_;  // none of the board's
};

// The other ship. It has no board: it answers every move of the player with shots from its tables.
class PvpEnemySystem final : public ISystem, public ITickableSystem, public ILevelDataLoadingSystem {
 public:
  static constexpr std::int32_t MostShots = 100;  // that one entry of a table may fire

  PvpEnemySystem(IBulletCreator& bulletCreator, GameBoard& gameBoard, IRandom& random,
                 const IPvpBattlePiecesAliveCounter& pvpBattlePiecesAliveCounter,
                 const BattleTargetSystem& battleTargetSystem);
  void LoadLevelData(const LevelData& levelData) override;
  void Start() override;
  void Tick() override;
  bool IsAboutToFire() const { return !queuedAttacks_.empty() && AreAttacksEnabled(); }

  engine::Event<Piece*> PowerPieceCreated;  // a seeker of the enemy, already flying

 private:
  using Attacks = SeededLottery<const PvpEnemyAttack*>;  // none from an empty table
  using Shot = void (PvpEnemySystem::*)(engine::Vec2 at);
  struct QueuedAttack {
    std::int32_t Tick;
    Shot Action;
    engine::Vec2 At;
  };
  void HandleAttack(Attacks& lottery, Shot action);
  engine::Vec2 GetCoord();
  void SpawnBullet(engine::Vec2 at);
  void SpawnSeeker(engine::Vec2 at);
  bool AreAttacksEnabled() const;

  IBulletCreator& bulletCreator_;
  GameBoard& gameBoard_;
  IRandom& random_;
  const IPvpBattlePiecesAliveCounter& pvpBattlePiecesAliveCounter_;
  const BattleTargetSystem& battleTargetSystem_;
  std::vector<QueuedAttack> queuedAttacks_;
  Attacks normalAttacksLottery_{random_}, powerAttacksLottery_{random_};
  PvpEnemyPowerPieceCreator powerPieceCreator_;
};

}  // namespace DunmereGameBoard
