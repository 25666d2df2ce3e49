#pragma once

#include "board/blockers/DefaultGoalLogicBase.h"
#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

// A state that knows how many goal items its piece still holds.
class IPieceComponentWithClearAllLogicState {
 public:
  virtual std::int32_t CollectablesAmount() const = 0;

 protected:
  ~IPieceComponentWithClearAllLogicState() = default;
};

class MegaBlockerState final : public State<MegaBlockerState>, public IPieceComponentWithClearAllLogicState {
 public:
  std::int32_t CollectablesAmount() const override;
};

// Big crate: gives up its goal items one by one with its last hit points.
class MegaBlocker final : public PieceComponentWith<MegaBlockerState>,
                          public IPieceComponentWithClearAllLogic {
 public:
  IGoalData* CreateLogic(GameBoard& gameBoard, const LevelGoal& assetGoal) const override;
  void fields(engine::Fields& f) override {
    // Older definitions know it by one of the first two names.
    f("itemAmount", maxItemAmount), f("hitPointsThresholdForCollection", maxItemAmount);
    f("maxItemAmount", maxItemAmount);
  }
  std::int32_t maxItemAmount = 5;
};

class MegaBlockerSystem final : public ISystem {
 public:
  explicit MegaBlockerSystem(Pieces& pieces) : pieces_(pieces) {}
  void Start() override;
  static std::int32_t GetTimesToCollectPiece(const MegaBlocker& component, std::int32_t previousHitPoints,
                                             std::int32_t currentHitPoints);
  void CollectPiece(Piece* piece, std::int32_t timesToCollectPiece);

  // The piece, its previous and current hit points, the items collected.
  engine::Event<Piece*, std::int32_t, std::int32_t, std::int32_t> ItemsCollectedOnPiece;

 private:
  void HandlePiece(Piece* piece);
  Pieces& pieces_;
};

}  // namespace DunmereGameBoard
