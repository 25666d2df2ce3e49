#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

// Pieces above the water fall, those in it float up.
class WaterLevelSystem final : public ISystem, public ITickableSystem, public ILevelDataLoadingSystem {
 public:
  explicit WaterLevelSystem(IGameBoard& gameBoard) : gameBoard_(gameBoard) {}
  void LoadLevelData(const LevelData& levelData) override;
  void Tick() override;

  std::int32_t AtRow() const { return atRow_; }  // the highest row under water
  void SetAtRow(std::int32_t row) {
    atRow_ = row;
    needUpdate_ = true;
  }

 private:
  void UpdateCells();

  IGameBoard& gameBoard_;
  std::int32_t atRow_ = 0;
  bool needUpdate_ = false;
};

}  // namespace DunmereGameBoard
