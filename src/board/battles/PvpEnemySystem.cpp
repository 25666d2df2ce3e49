/*
 * Fires the enemy's answer to the player's moves. Loading fills two lotteries from the level's
 * attack tables; a move then draws one entry from each and queues its shots with a start column
 * and a due frame. `Tick` launches what is due, as a bullet or a seeker, but only while both sides
 * have a ship alive. Both kinds of shot get `EnemyPieceTag`, by which hit filters, collisions and
 * target choice tell the sides apart.
 */
#include "board/battles/PvpEnemySystem.h"

#include <fmt/format.h>

#include <cmath>

#include "board/powers/PowerPieces.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

// --- seekers ----------------------------------------------------------------------------------------------

PvpEnemyPowerPieceCreator::PvpEnemyPowerPieceCreator(GameBoard& gameBoard)
    : gameBoard_(gameBoard),
      attackOrders_(*gameBoard.Attacking()),
      seeker_(gameBoard.PieceDefinitionDatabase.TryGet("s")),
      cells_(gameBoard.Region) {
  if (!seeker_) throw engine::Error("A duel needs the piece \"s\", the enemy's seeker");
}

// The cell is made in this class's own `cells_`, so a seeker can stand at a row far above the
// board without touching the board's cells.
Cell* PvpEnemyPowerPieceCreator::CreateCell(Coord coord) {
  Cell* cell = gameBoard_.Make<Cell>(cells_);
  cell->coord = coord;
  return cell;
}

Piece* PvpEnemyPowerPieceCreator::CreatePowerPiece(Coord coord) {
  // Static because the attack carries only a pointer to it, which thus stays valid however long
  // the attack lasts.
  static const SingleDamage single;
  Piece* piece = gameBoard_.Make<Piece>(*seeker_, gameBoard_);
  piece->InitializeCellOccupancy();
  piece->SetCell(CreateCell(coord));
  // Tagged before the hit below, so whatever that hit sets off already sees an enemy piece.
  piece->States.AddState<EnemyPieceTag>();
  piece->States.AddState<SpawnedByMagicState>();  // it takes off without harm to what is around: its own ship
  // The seeker is both the piece hit and the attacker: a click on itself launches it.
  attackOrders_.DirectHit(
      {.piece = piece,
       .damage = 1,
       .attackInfo = {.hitType = HitType::Click, .at = coord, .attacker = piece, .attackDamage = &single}});
  return piece;
}

// --- the enemy --------------------------------------------------------------------------------------------

PvpEnemySystem::PvpEnemySystem(IBulletCreator& bulletCreator, GameBoard& gameBoard, IRandom& random,
                               const IPvpBattlePiecesAliveCounter& pvpBattlePiecesAliveCounter,
                               const BattleTargetSystem& battleTargetSystem)
    : bulletCreator_(bulletCreator),
      gameBoard_(gameBoard),
      random_(random),
      pvpBattlePiecesAliveCounter_(pvpBattlePiecesAliveCounter),
      battleTargetSystem_(battleTargetSystem),
      powerPieceCreator_(gameBoard) {}

// The lotteries keep pointers into the duel record's vectors, so the level data has to outlive
// this system and its tables must not be resized.
void PvpEnemySystem::LoadLevelData(const LevelData& levelData) {
  auto* duel = levelData.GetData<PvpLevelData>();
  if (!duel) throw engine::Error("The level document has no duel record 'pvp'");
  auto fill = [&](Attacks& lottery, const std::vector<PvpEnemyAttack>& attacks, const char* key) {
    for (const PvpEnemyAttack& attack : attacks) {
      auto tell = [&](const std::string& what) {
        engine::logError(fmt::format("{}: sd.pvp.{}: {}", SourceOf(levelData), key, what));
      };
      // Only reports; `HandleAttack` applies the limit. An entry of 250 is logged here and fires
      // 100.
      if (attack.Count > MostShots)
        tell(fmt::format("{} shots at once are too many: {} are fired", attack.Count, MostShots));
      // A negative, infinite or NaN weight would spoil the draw, so such an entry goes in with
      // weight 0.
      const bool isChance = std::isfinite(attack.Weight) && attack.Weight >= 0;
      if (!isChance) tell(fmt::format("the weight {} is no chance", attack.Weight));
      lottery.Add(isChance ? attack.Weight : 0, &attack);
    }
  };
  fill(normalAttacksLottery_, duel->EnemyAttacks, "ea");
  fill(powerAttacksLottery_, duel->PowerAttacks, "pa");
}

void PvpEnemySystem::Start() {
  gameBoard_.Input.MadeMove.add([this](const SwapInputInfo&) {
    HandleAttack(normalAttacksLottery_, &PvpEnemySystem::SpawnBullet);
    HandleAttack(powerAttacksLottery_, &PvpEnemySystem::SpawnSeeker);
  });
}

// Each number is drawn by a statement of its own: the order of the draws belongs to the duel.
void PvpEnemySystem::HandleAttack(Attacks& lottery, Shot action) {
  // Null when the table is empty, which then means no shots.
  const PvpEnemyAttack* attack = lottery.PickRandomItem();
  // A count of 0 or less passes `std::min` unchanged and the loop doesn't run.
  const std::int32_t count = attack ? std::min(attack->Count, MostShots) : 0;
  for (std::int32_t i = 0; i < count; ++i) {
    // Column first, then delay: swapping the two draws would give the same seed a different duel.
    const engine::Vec2 origin = GetCoord();
    const std::int32_t delay = random_.Range(110, 140);  // steps of the board
    // Holds an absolute frame: a delay of 120 drawn at frame 1000 is due at 1120.
    queuedAttacks_.push_back({gameBoard_.FrameCount() + delay, action, origin});
  }
}

engine::Vec2 PvpEnemySystem::GetCoord() {
  const std::int32_t column = random_.Range(0, 9);
  return {static_cast<float>(column),
          battleTargetSystem_.GetColliderOffset() + static_cast<float>(PvpHeights::enemyShip)};
}

bool PvpEnemySystem::AreAttacksEnabled() const {
  std::int32_t friendCount, enemyCount;
  pvpBattlePiecesAliveCounter_.CountAlive(friendCount, enemyCount);
  return friendCount > 0 && enemyCount > 0;
}

void PvpEnemySystem::Tick() {
  // Once a side has no ship alive, queued shots are neither fired nor dropped.
  if (!IsAboutToFire()) return;
  for (std::size_t i = 0; i < queuedAttacks_.size();) {
    // A copy, because the entry is erased before its action runs.
    const QueuedAttack attack = queuedAttacks_[i];
    if (attack.Tick > gameBoard_.FrameCount()) {
      ++i;
      continue;
    }
    // Erasing moves the next entry into place `i`, so the index stays. Doing it before the call
    // also leaves the queue consistent if the action reaches back into this system.
    queuedAttacks_.erase(queuedAttacks_.begin() + static_cast<std::ptrdiff_t>(i));
    (this->*attack.Action)(attack.At);
  }
}

void PvpEnemySystem::SpawnBullet(engine::Vec2 at) {
  Piece* bullet = bulletCreator_.Create(at, MatchColors::Red);
  auto* flight = bullet->States.GetState<BulletState>();
  // The creator's bullets rise; flipping both acceleration and velocity makes this one come down.
  flight->Acceleration.y = -flight->Acceleration.y;
  flight->Velocity.y = -flight->Velocity.y;
  bullet->States.AddState<EnemyPieceTag>();
}

void PvpEnemySystem::SpawnSeeker(engine::Vec2 at) {
  // Listeners get the seeker after its launching hit has been ordered.
  PowerPieceCreated(powerPieceCreator_.CreatePowerPiece(
      {static_cast<std::int32_t>(at.x), static_cast<std::int32_t>(at.y)}));
}

}  // namespace DunmereGameBoard
