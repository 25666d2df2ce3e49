#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

// Snail: is collected as soon as nothing covers it.
class Cherry final : public PieceComponent {};

class CherryCollectorSystem final : public ISystem, public ITickableSystem {
 public:
  CherryCollectorSystem(Pieces& pieces, AttackSystem& attackSystem);
  void Tick() override;

 private:
  void SearchForFreeCherries();

  std::vector<Piece*> cherries_;
  bool isDirty_ = false;
};

}  // namespace DunmereGameBoard
