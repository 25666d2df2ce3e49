#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

class MatchingSystem;

// Net: locks the piece beneath it: a match hits the net in its place.
class Cage final : public PieceComponent {
 public:
  void PieceInitialized(Piece& piece) const override;
};

// Lets matches break cages and power pieces shake those beside them.
class CageSystem final : public ISystem {
 public:
  static constexpr std::int32_t CAGE_LAYER = 3;
  CageSystem(Pieces& pieces, MatchingSystem& matchingSystem, AttackSystem& attackSystem);

  engine::Event<Piece*> OnNeibourShake;  // a cage beside which a power piece has struck

 private:
  void AttackSystemOnCellAttacked(const CellAttackInfo& info);
  void OnWillClearCluster(std::vector<Coord>& coordsToClear);

  Cells& cells_;
  AttackSystem& attack_;
};

}  // namespace DunmereGameBoard
