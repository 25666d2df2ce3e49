#pragma once

#include "board/kernel/GameBoard.h"
#include "board/rules/IGravitySystem.h"

namespace DunmereGameBoard {

// Tells whether the board has come to rest after a move.
class StabilityMonitoringSystem final : public ISystem, public ITickableSystem, public IBoardStability {
 public:
  explicit StabilityMonitoringSystem(GameBoard& gameBoard);
  void Start() override;
  void Tick() override;
  bool IsBoardStable() const override { return settleFrames_ <= 0; }

  engine::Event<> BoardBecameUnstable;

 private:
  void BecomeUnstable();
  GameBoard& gameBoard_;
  IGravitySystem* gravity_ = nullptr;
  std::int32_t settleFrames_ = 0;
};

}  // namespace DunmereGameBoard
