#pragma once

#include "board/kernel/GameBoard.h"
#include "board/powers/Seeker.h"
#include "board/rules/Goals.h"

namespace DunmereGameBoard {

// Sandbag: lays carpets around itself when it dies.
class CarpetSpawner final : public PieceComponent, public ISpawnsGoalPieces {
 public:
  void PieceInitialized(Piece& piece) const override;
  const std::string& GoalPieceId() const override { return carpetPieceDefinition; }
  void fields(engine::Fields& f) override {
    f("pieceToSpawn", carpetPieceDefinition);  // its name in older definitions
    f("carpetPieceDefinition", carpetPieceDefinition), f("spawnAtCoords", spawnAtCoords);
    f("pieceToSpawnHitPoints", pieceToSpawnHitPoints), f("blockGravity", blockGravity);
  }
  std::string carpetPieceDefinition;
  std::vector<Coord> spawnAtCoords;         // offsets from its cell
  std::int32_t pieceToSpawnHitPoints = -1;  // the carpet's own when not above 0
  float blockGravity = 0;                   // seconds, into its cell

 private:
  engine::Vec2 CalculateSpawnOrigin(const Piece* piece) const;
  void SetupPiece(Piece* newPiece, engine::Vec2 spawningOrigin) const;
  Step DeathSequence(Piece* piece) const;
};

// A seeker that strikes a falling piece still hits the carpet beneath it.
class CarpetAttackRule final : public PieceComponent, public ICustomSeekerAttackRule {
 public:
  void Handle(Piece* seekerPiece, Coord coord, AttackScope* attackScope) const override;
};

}  // namespace DunmereGameBoard
