/*
 * Makes bullets and lets the pieces of the board fire them. Each watched piece fires when it
 * becomes busy with a merge, or else when its death sequence starts. Fire asks the creator for a
 * bullet and hands it the cluster id of the piece, by which hits of the same match are later
 * counted as one attack.
 */
#include "board/battles/Bullets.h"

#include <algorithm>

#include "board/kernel/Health.h"
#include "board/rules/MatchingSystem.h"

namespace DunmereGameBoard {
namespace {

const PieceDefinition& BulletDefinition(const PieceDefinitions& definitions, std::string_view id) {
  for (const auto& definition : definitions.IterateDefinitions())
    if (definition->id == id && definition->HasComponent<Bullet>()) return *definition;
  // Thrown from the creator's constructor, so a wrong id shows up before the first shot.
  throw engine::Error("No bullet piece with id " + std::string(id) + " found!");
}

}  // namespace

BulletCreator::BulletCreator(GameBoard& gameBoard, const BattleTargetSystem& battleTargetSystem,
                             std::string_view bulletId, MatchColors forcedColor)
    : gameBoard_(gameBoard),
      battleTargetSystem_(battleTargetSystem),
      bulletPieceDefinition_(BulletDefinition(gameBoard.PieceDefinitionDatabase, bulletId)),
      forcedColor_(forcedColor) {}

bool BulletCreator::AreBulletsAllowed() const {
  return std::ranges::any_of(battleTargetSystem_.BattleTargetPieces(), [](const Piece* target) {
    // A target without a health state does not count, so a stage with only such targets gets no
    // bullets.
    auto* health = target->States.GetStateImplementing<IHealthState>();
    return health && health->GetHitPoints() > 0;
  });
}

Piece* BulletCreator::CreateForPiece(const Piece* piece, Coord coord) {
  if (!AreBulletsAllowed()) return nullptr;
  // The forced colour wins, then the piece's own, and blue is for pieces without a colour.
  MatchColors color = forcedColor_;
  if (color == MatchColors::None) {
    auto* own = piece->States.GetState<ColorableState>();
    color = own ? own->colors : MatchColors::Blue;
  }
  return Create(coord.ToVector2(), color);
}

Piece* BulletCreator::Create(engine::Vec2 position, MatchColors color) {
  Piece* bullet = gameBoard_.Make<Piece>(bulletPieceDefinition_, gameBoard_);
  bullet->States.AddState<ColorableState>()->SetColors(color);
  // Must be set before AddBullet, whose listeners get the bullet at once.
  bullet->States.GetState<BulletState>()->Position = position;
  bullet->InitializeCellOccupancy();
  battleTargetSystem_.BulletSimulation().AddBullet(bullet);
  return bullet;
}

void BulletSpawnLogicSystem::Start() {
  pieces_.PieceAdded.add([this](Piece* piece) { Watch(piece); });
  // Without this, a later piece at the same address would pass for one that has fired.
  pieces_.PieceRemoved.add([this](Piece* piece) { piecesWithBullets_.erase(piece); });
  for (Piece* piece : pieces_.IteratePieces(OnlyEnabledCells)) Watch(piece);
}

void BulletSpawnLogicSystem::Watch(Piece* piece) {
  piece->Busyness.BusyStateChanged.add([this, piece] {
    if (auto* merge = piece->Busyness.Get<MergeBusyState>()) Fire(piece, merge->to);
  });
  piece->DeathSequenceStarted.add([this, piece] {
    const Cell* cell = piece->GetCell();
    // A piece that merged has fired already and must not do so again when it dies.
    if (cell && piece->States.HasState<ColorableState>() && !piecesWithBullets_.contains(piece))
      Fire(piece, cell->coord);
  });
}

void BulletSpawnLogicSystem::Fire(const Piece* piece, Coord from) {
  // Noted even if no bullet comes of it, so a piece that merged while nothing could be shot at
  // stays silent at its death.
  piecesWithBullets_.insert(piece);
  Piece* bullet = bulletCreator_.CreateForPiece(piece, from);
  auto* cluster = piece->States.GetState<ClusterInfoState>();
  if (bullet && cluster)
    bullet->States.AddState<ClusterInfoState>()->clearedClusterId = cluster->clearedClusterId;
}

}  // namespace DunmereGameBoard
