/*
 * Declares the system that throws rewards and the interface of the panel that receives them. The
 * panel is handed in through SetPanel, before or after the board's targets are known, and may be
 * absent.
 */
#pragma once

#include "boardview/core/VisualSystem.h"
#include "foundation/sound/SoundAsset.h"

namespace DunmereGameBoard {

// Counts the coins that arrive.
class IBonusRewardCollectorPanel {
 public:
  // Can be called repeatedly: for each target with a reward, and when the panel is set.
  virtual void Show() = 0;
  virtual void AddReward(std::int32_t rewardAmount) = 0;

 protected:
  // Protected and not virtual: the panel can't be deleted through this interface, and its owner
  // stays in charge of it.
  ~IBonusRewardCollectorPanel() = default;
};

// Throws coins from a target that carries some, when it dies, to the panel that counts them.
class VisualBonusRewardsSystem final : public VisualSystem {
 public:
  static constexpr std::int32_t visualsPerReward = 5;
  static constexpr float delayBetweenVisuals = 0.15f;
  void fields(engine::Fields& f) override {
    f("rewardPrefab", rewardPrefab), f("movementAnimationDuration", movementAnimationDuration),
        f("scaleAnimationDuration", scaleAnimationDuration), f("arrival", arrival);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void SetPanel(Ref<IBonusRewardCollectorPanel> panel, Ref<Place> targetForRewardVisuals);

  Asset<Object> rewardPrefab;
  Asset<SoundEffectAsset> arrival;
  float movementAnimationDuration = 0.2f, scaleAnimationDuration = 0.1f;

 private:
  void HandleTarget(Piece* target);
  void ThrowReward(const Piece& target, std::int32_t amount);
  Step Throw(std::vector<Ref<Object>> visuals, std::int32_t amountOfEach);
  Step Fly(Ref<Object> visual, std::int32_t amount);

  FiberRunner fiberRunner_{FiberBucket::Update};
  VisualBoard* visualBoard_ = nullptr;
  Ref<IBonusRewardCollectorPanel> bonusRewardCollectorPanel_;
  Ref<Place> targetForRewardVisuals_;
  // Remembers that a target with a reward was seen, for a panel that is set later.
  bool hasRewards_ = false;
  engine::ScopedToken added_;
};

}  // namespace DunmereGameBoard
