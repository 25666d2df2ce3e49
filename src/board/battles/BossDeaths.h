#pragma once

#include "board/kernel/GameBoardBase.h"

namespace DunmereGameBoard {

using namespace BoardEngine;

class DelayedCollectState final : public State<DelayedCollectState> {
 public:
  engine::Event<> DeathStarted;
};

// Its piece counts for the goals only a while after it has begun to die, and stays for another while.
class DelayedCollect final : public PieceComponentWith<DelayedCollectState>, public ICustomGoalCollectable {
 public:
  void PieceInitialized(Piece& piece) const override;
  bool CanCollect(const Piece*) const override { return false; }  // it does so itself
  void fields(engine::Fields& f) override {
    f("delayBeforeCollect", delayBeforeCollect), f("delayBeforeDeath", delayBeforeDeath);
  }
  float delayBeforeCollect = 1, delayBeforeDeath = 1;  // seconds

 private:
  Step Die(Piece* piece) const;
};

class KrakenState final : public State<KrakenState> {
 public:
  engine::Event<> DeathStarted;
};

// The kraken takes its time to die.
class Kraken final : public PieceComponentWith<KrakenState> {
 public:
  void PieceInitialized(Piece& piece) const override;
  void fields(engine::Fields& f) override { f("DeathDuration", DeathDuration); }
  float DeathDuration = 1;  // seconds

 private:
  Step Die(Piece* piece) const;
};

}  // namespace DunmereGameBoard
