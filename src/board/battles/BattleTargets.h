#pragma once

#include "board/engine/GameBoardBase.h"

namespace DunmereGameBoard {

using namespace BoardEngine;

// Where a target of a battle stands, in cells above the board.
class BattleTargetState final : public State<BattleTargetState> {
 public:
  bool SameValues(const BattleTargetState& o) const {
    return X == o.X && Y == o.Y && Width == o.Width && Height == o.Height;
  }
  void SetPosition(Coord newPosition) {
    Coord old(X, Y);
    X = newPosition.x, Y = newPosition.y;
    PositionChanged(old);
  }
  std::int32_t X = 0, Y = 0, Width = 0, Height = 0;
  engine::Event<Coord> PositionChanged;  // the place before the move
};

// What rules and presentation ask of the targets of a battle.
class BattleTargetSystem : public ISystem {
 public:
  const std::vector<Piece*>& BattleTargetPieces() const { return battleTargetPieces; }  // those that live
  engine::Event<Piece*> PieceAdded, PieceRemoved;  // removed: it begins to die

 protected:
  std::vector<Piece*> battleTargetPieces;
};

}  // namespace DunmereGameBoard
