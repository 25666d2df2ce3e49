/*
 * Shows the reward of a dying target as a handful of objects that fly to a panel. Targets with a
 * reward are hooked up when the board changes or when they join later, and the first of them makes
 * the panel appear. On death, one fiber launches the objects one after another, and each then
 * flies, shrinks and reports its amount in a fiber of its own.
 */
#include "boardview/battles/VisualBonusRewardsSystem.h"

#include "board/battles/Padlocks.h"
#include "boardview/core/Feedback.h"
#include "boardview/core/VisualBoard.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualBonusRewardsSystem)

void VisualBonusRewardsSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  auto* targets = gameBoard.GetSystem<BattleTargetSystem>();
  if (!targets) return;
  added_ = targets->PieceAdded.add([this](Piece* target) { HandleTarget(target); });
  // Goes through a copy, so that a change to the system's list meanwhile can't upset the loop.
  // Targets that come later arrive through the handler above.
  for (Piece* target : std::vector(targets->BattleTargetPieces())) HandleTarget(target);
}

void VisualBonusRewardsSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  added_.remove();
}

void VisualBonusRewardsSystem::SetPanel(Ref<IBonusRewardCollectorPanel> panel,
                                        Ref<Place> targetForRewardVisuals) {
  bonusRewardCollectorPanel_ = panel;
  targetForRewardVisuals_ = targetForRewardVisuals;
  // The panel may be set after the targets were found; HandleTarget covers the other order.
  if (hasRewards_ && panel) panel->Show();
}

void VisualBonusRewardsSystem::HandleTarget(Piece* target) {
  auto* provider = target->GetComponent<BonusRewardProvider>();
  if (!provider) return;
  target->DeathSequenceStarted.add(Ref<Component>(this),
                                   [=, this] { ThrowReward(*target, provider->amountOfMoneyToProvide); });
  hasRewards_ = true;
  if (bonusRewardCollectorPanel_) bonusRewardCollectorPanel_->Show();
}

void VisualBonusRewardsSystem::ThrowReward(const Piece& target, std::int32_t amount) {
  VisualPiece* from = visualBoard_->GetVisualPiece(&target);
  if (!from || !rewardPrefab) return;
  // Read now, as the dying piece may be gone while its coins are still in the air.
  const Vec3 at = from->place()->worldPosition();
  std::vector<Ref<Object>> visuals;
  for (std::int32_t i = 0; i < visualsPerReward; ++i)
    visuals.emplace_back(engine::instantiate(rewardPrefab.get(), visualBoard_->place(), &at));
  // A reward of 50 makes 10 for each of the 5 visuals.
  fiberRunner_.Run(Throw(std::move(visuals), amount / visualsPerReward));
}

Step VisualBonusRewardsSystem::Throw(std::vector<Ref<Object>> visuals, std::int32_t amountOfEach) {
  for (const auto& visual : visuals) {
    // Runs apart from this fiber, so the next visual starts after the short wait and not after the
    // whole flight.
    fiberRunner_.Run(Fly(visual, amountOfEach));
    co_yield FiberHelper::Wait(delayBetweenVisuals);
  }
}

Step VisualBonusRewardsSystem::Fly(Ref<Object> visual, std::int32_t amount) {
  const Vec3 from = visual->place()->worldPosition(), size = visual->place()->scale();
  // Read once, so a panel that moves during the flight isn't followed.
  const Vec3 to = targetForRewardVisuals_ ? targetForRewardVisuals_->worldPosition() : Vec3{};
  for (float timer = 0; timer < movementAnimationDuration && visual;) {
    timer += engine::environment().delta;
    // The clamp makes the last step land exactly on the goal, even if a long frame overshoots the
    // duration.
    visual->place()->setWorldPosition(
        engine::lerp(from, to, engine::clamp01(timer / movementAnimationDuration)));
    co_yield nullptr;
  }
  visualBoard_->SoundPlayer().Play(arrival.get());
  for (float timer = 0; timer < scaleAnimationDuration && visual;) {
    timer += engine::environment().delta;
    visual->place()->setScale(size * (1 - engine::clamp01(timer / scaleAnimationDuration)));
    co_yield nullptr;
  }
  if (visual) engine::destroy(visual.get());
  // Reached even if the visual vanished on the way, so its amount is still counted.
  if (bonusRewardCollectorPanel_) bonusRewardCollectorPanel_->AddReward(amount);
}

}  // namespace DunmereGameBoard
