#pragma once

#include "board/kernel/GameBoardBase.h"

namespace BoardEngine {

// A rule that carries all pieces on while others are at work.
class IPieceCarrier {
 public:
  virtual Coord CarriedSoFar() const = 0;  // in cells, since the start

 protected:
  ~IPieceCarrier() = default;
};

// By how many cells the pieces have been carried since this was made: what takes its time strikes the pieces
// that it was aimed at.
class CarriedWay {
 public:
  explicit CarriedWay(const GameBoardBase& board)
      : carrier_(board.GetSystem<IPieceCarrier>()),
        start_(carrier_ ? carrier_->CarriedSoFar() : Coord::Zero) {}
  Coord operator()() const { return carrier_ ? carrier_->CarriedSoFar() - start_ : Coord::Zero; }

 private:
  const IPieceCarrier* carrier_;
  Coord start_;
};

}  // namespace BoardEngine
