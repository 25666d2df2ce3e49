#pragma once

#include "board/kernel/CarriedWay.h"
#include "board/kernel/GameBoard.h"
#include "board/powers/BattleDamage.h"
#include "engine/math/Curve.h"

namespace DunmereGameBoard {

class Rocket;
class RocketHead;

// Shared by all heads of one detonation; the presentation draws them from it.
class ActiveRocketState final : public IBusyState {
 public:
  explicit ActiveRocketState(const Rocket* d) : definition(d) {}
  float traveledDistance = 0;     // cells
  std::int32_t maxDistance = 30;  // how far ahead cells are locked
  std::vector<RocketHead*> heads;
  const Rocket* definition;
};

// One end of a fired rocket: hits every cell it enters. Never stands in a cell itself.
class RocketHead final : public Piece, public ICellOccupancy {
 public:
  RocketHead(Coord dir, Coord origin, GameBoardBase& board, BoardEngine::AttackScope* scope,
             const CustomBattleAttackDamage* damage);

  void SetPrimaryCell(Cell*) override {}
  std::vector<Coord> IterateCoords() const override { return {At}; }
  Coord CalculateSize() const override { return {1, 1}; }
  void Enter(Coord at);
  // Its line goes along with the pieces where the board carries them on.
  Coord CellAfter(std::int32_t distance) const { return Origin + Dir * distance + carried_(); }

  const Coord Origin, Dir;
  Coord At;                    // the cell it last entered
  std::int32_t MaxLength = 0;  // 0: as far as it goes
  bool IsStopped = false;
  BoardEngine::AttackScope* const Scope;

 private:
  const BoardEngine::CarriedWay carried_;
};

// Clears a line: fires one head along its direction and one the opposite way.
class Rocket final : public PieceComponent {
 public:
  void PieceInitialized(Piece& piece) const override;
  void fields(engine::Fields& f) override { f("movementCurve", movementCurve), f("dir", dir); }
  engine::Curve movementCurve;  // seconds to cells
  Coord dir = Coord::Left;

 private:
  Step DeathSequence(Piece* piece) const;
};

// Boulder: stops a head that has hit it.
class RocketBlocker final : public PieceComponent {};

namespace RocketHeadUtility {
// Locks the path of all heads, then moves them along the curve.
Step RunRocketHeads(ActiveRocketState* state, engine::Curve movementCurve, GameBoardBase* board);
bool HasRocketBlocker(const Pieces& pieces, Coord target);
}  // namespace RocketHeadUtility

}  // namespace DunmereGameBoard
