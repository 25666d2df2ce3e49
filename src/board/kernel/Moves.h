/*
 * Counts the moves left in an attempt. Adding, using and setting moves all end in SetMoves, so
 * each of them raises MovesAmountChanged.
 */
#pragma once

#include <cstdint>

#include "engine/core/Event.h"

namespace DunmereGameBoard {

struct SwapInputInfo;

// The moves of an attempt, over all its stages.
class IMovesTracker {
 public:
  virtual ~IMovesTracker() = default;
  virtual std::int32_t CurrentMoves() const = 0;
  virtual std::int32_t MaxMoves() const = 0;
  // Derived, not stored: with a maximum of 20 and 18 left, 2 are used.
  std::int32_t MovesUsed() const { return MaxMoves() - CurrentMoves(); }
  virtual void AddMoves(std::int32_t addedMoves) = 0;
  virtual void UseMove(const SwapInputInfo& swapInputInfo) = 0;
  virtual void SetMoves(std::int32_t currentMoves) = 0;
  engine::Event<std::int32_t> MovesAmountChanged;  // those left
};

class MovesTracker final : public IMovesTracker {
 public:
  explicit MovesTracker(std::int32_t maxMoves) : currentMoves_(maxMoves), maxMoves_(maxMoves) {}
  std::int32_t CurrentMoves() const override { return currentMoves_; }
  std::int32_t MaxMoves() const override { return maxMoves_; }
  void AddMoves(std::int32_t addedMoves) override { SetMoves(currentMoves_ + addedMoves); }
  // Sets no lower limit; BoardInput refuses unforced gestures when less than one move is left.
  void UseMove(const SwapInputInfo&) override { SetMoves(currentMoves_ - 1); }
  void SetMoves(std::int32_t currentMoves) override {
    // Stored before the event, so handlers that ask CurrentMoves get the new count.
    currentMoves_ = currentMoves;
    MovesAmountChanged(currentMoves);
  }

 private:
  std::int32_t currentMoves_, maxMoves_;
};

}  // namespace DunmereGameBoard
