#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

class CarpetState final : public State<CarpetState> {
 public:
  bool SameValues(const CarpetState& o) const {
    return DistanceFromSpawnSource == o.DistanceFromSpawnSource &&
           IsRuntimeSpawnedCarpet == o.IsRuntimeSpawnedCarpet;
  }
  float DistanceFromSpawnSource = 0;  // in cells; staggers its appearance
  bool IsRuntimeSpawnedCarpet = false;
};
// Sand: lies under the pieces and is worn off as they leave.
class Carpet final : public PieceComponentWith<CarpetState> {};

// Hits a carpet whenever a matchable piece on it leaves the board, and where power pieces pass.
class CarpetAttackSystem final : public ISystem {
 public:
  CarpetAttackSystem(Pieces& pieces, AttackSystem& attackSystem);
  void TryHitCell(const Cell* cell);
  void TryHitCoord(Coord at) { TryHitCell(cells_.Get(at, OnlyEnabledCells)); }

 private:
  Cells& cells_;
  AttackSystem& attack_;
};

}  // namespace DunmereGameBoard
