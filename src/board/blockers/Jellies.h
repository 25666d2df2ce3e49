#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

// Jelly: feels no taps.
class Jelly final : public PieceComponent {
 public:
  void PieceInitialized(Piece& piece) const override;
};

class JellyFishState final : public State<JellyFishState> {
 public:
  bool SameValues(const JellyFishState& o) const { return this == &o; }
};
// Jellyfish: lingers for a moment when it dies.
class JellyFish final : public PieceComponentWith<JellyFishState> {
 public:
  void PieceInitialized(Piece& piece) const override;
  void fields(engine::Fields& f) override { f("DeathDuration", DeathDuration); }
  float DeathDuration = 1;  // seconds
};

// Kelp: neighbours of its kind are drawn as one.
class Honey final : public PieceComponent {};

}  // namespace DunmereGameBoard
