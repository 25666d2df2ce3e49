/*
 * Turns a level's duel record into a battle of one stage. The two ships come first, with hit
 * points from the record, then the record's further targets, moved up into the enemy's half. The
 * result lives in the factory, so the returned pointer is good only as long as the factory, and
 * another `Create` replaces its stages.
 */
#include "board/battles/PvpBattleWorld.h"

#include <algorithm>

#include "board/kernel/BoardSerializer.h"
#include "board/kernel/Health.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(EnemyPieceTag)
TYPE(HitByEnemyOnly)

const IBattleWorld* PvpBattleWorldFactory::Create(const LevelData& levelData) {
  auto* duel = levelData.GetData<PvpLevelData>();
  if (!duel) throw engine::Error("The level document has no duel record 'pvp'");
  // Only reports; the `std::max` calls below do the raising, so 0 or -5 becomes 1.
  if (duel->PlayerHealth < 1 || duel->EnemyHealth < 1)
    engine::logError(SourceOf(levelData) + ": sd.pvp: a ship without hit points gets one");
  BattleStage stage;
  stage.BattleTargetPieces = {
      CreatePiece("pvpfriendlyship", 0, 0, std::max(duel->PlayerHealth, 1)),
      CreatePiece("pvpenemyship", 0, PvpHeights::enemyShip, std::max(duel->EnemyHealth, 1))};
  for (const PieceData& record : duel->Pieces) stage.BattleTargetPieces.push_back(ClonePieceData(record));
  world_.Stages = {std::move(stage)};
  return &world_;
}

PieceData PvpBattleWorldFactory::CreatePiece(std::string id, std::int32_t x, std::int32_t y,
                                             std::int32_t hitPoints) {
  auto health = std::make_shared<HealthState>();
  health->hitPoints = hitPoints;
  return {x, y, std::move(id), {std::move(health)}};
}

// What lies beyond the largest board is refused later.
std::int32_t PvpBattleWorldFactory::ConvertY(std::int32_t y) {
  // Row 3 of the record becomes 3 + 15 = 18. Capping before the addition keeps a huge row from
  // overflowing.
  return std::min(y, BoardSerializer::LargestSide) + PvpHeights::enemyHalf;
}

PieceData PvpBattleWorldFactory::ClonePieceData(const PieceData& record) {
  return {record.X, ConvertY(record.Y), record.Id, record.States};
}

}  // namespace DunmereGameBoard
