/*
 * Connects the panel to the board's bonus rewards and shows the running total of the amounts
 * added.
 */
#include "play/stages/BonusRewardCollectorPanel.h"

namespace DunmereGameBoard {

TYPE(BonusRewardCollectorPanel)

void BonusRewardCollectorPanel::VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) {
  object()->setActive(false);
  // A board without this system leaves the panel inactive and unconnected.
  if (auto* rewards = visualLevelAttempt.VisualBoard().object()->get<VisualBonusRewardsSystem>())
    rewards->SetPanel(this, targetForRewardVisuals);
}

void BonusRewardCollectorPanel::AddReward(std::int32_t rewardAmount) {
  totalRewardAccumulated_ += rewardAmount;
  amountLabel->setText(std::to_string(totalRewardAccumulated_));
}

}  // namespace DunmereGameBoard
