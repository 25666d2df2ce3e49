#pragma once

#include "board/kernel/GameBoard.h"
#include "board/rules/IGravitySystem.h"

namespace DunmereGameBoard {

// Clears a square around its cell, from the middle outwards.
class Bomb final : public PieceComponent {
 public:
  void PieceInitialized(Piece& piece) const override;
  void fields(engine::Fields& f) override { f("blastUnitPerSecond", blastUnitPerSecond); }
  float blastUnitPerSecond = 1;  // cells that the blast advances

 private:
  Step DeathSequence(Piece* piece) const;
};

namespace BombUtility {
// One blast around `at`: waits, tells `buildupDone`, then hits the square ring by ring.
Step Run(Piece* piece, Coord at, float buildupTime, float blastUnitPerSecond,
         std::function<void(Piece*)> buildupDone, std::int32_t size);
void BlockGravityAtCellsForSeconds(Coord origin, std::int32_t size, float buildupTime,
                                   float blastUnitPerSecond, IGravitySystem& gravity);
}  // namespace BombUtility

}  // namespace DunmereGameBoard
