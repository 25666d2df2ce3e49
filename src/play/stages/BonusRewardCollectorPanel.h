#pragma once

#include "boardview/battles/VisualBonusRewardsSystem.h"
#include "engine/canvas/Text.h"
#include "play/stages/VisualLevelAttempt.h"

namespace DunmereGameBoard {

// In the level's view: counts the coins that defeated targets give. Hidden until there is such a target.
class BonusRewardCollectorPanel final : public Component,
                                        public IVisualLevelAttemptListener,
                                        public IBonusRewardCollectorPanel {
 public:
  void fields(engine::Fields& f) override {
    f("targetForRewardVisuals", targetForRewardVisuals), f("amountLabel", amountLabel);
  }
  void started() override { AddReward(0); }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  void Show() override { object()->setActive(true); }
  void AddReward(std::int32_t rewardAmount) override;

  Ref<Place> targetForRewardVisuals;
  Ref<engine::Text> amountLabel;

 private:
  std::int32_t totalRewardAccumulated_ = 0;
};

}  // namespace DunmereGameBoard
