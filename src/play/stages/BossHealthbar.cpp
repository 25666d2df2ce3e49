/*
 * Follows the attempt down to a single target and mirrors its health in one bar. A new level stage
 * leads to its battle system, a new battle stage to its targets, and a lone target to a
 * subscription to its hits. Each hit then redraws the bar.
 */
#include "play/stages/BossHealthbar.h"

#include "boardview/battles/VisualBattleTarget.h"

namespace DunmereGameBoard {

TYPE(BossHealthbar)

void BossHealthbar::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  visualLevelAttempt_ = &attempt;
  levelStageChanged_ = attempt.StageChanged.add(
      Ref<Component>(this), [this](play::ILevelStage& stage) { VisualLevelAttemptOnStageChanged(stage); });
  // A stage that is already there will not be announced again, so it is taken up at once.
  if (attempt.LevelStage()) VisualLevelAttemptOnStageChanged(*attempt.LevelStage());
}

void BossHealthbar::VisualLevelAttemptOnStageChanged(play::ILevelStage& stage) {
  auto* battle = stage.GameBoard().GetSystem<BattleTargetSystem>();
  if (!battle) return;
  battleTargetSystem_ = battle;
  battleStageChanged_ =
      battle->StageChanged.add(Ref<Component>(this), [this] { BattleTargetSystemOnStageChanged(); });
  BattleTargetSystemOnStageChanged();
}

void BossHealthbar::BattleTargetSystemOnStageChanged() {
  const std::vector<Piece*>& targets = battleTargetSystem_->BattleTargetPieces();
  // No target, or two and more, hides the bar.
  if (targets.size() == 1)
    Initialize(*targets.front());
  else
    healthBar->object()->setActive(false);
}

void BossHealthbar::Initialize(Piece& boss) {
  wasHit_ = boss.WasHit.add(Ref<Component>(this), [this](const HitInfo&) { Refresh(); });
  healthState_ = boss.States.GetStateImplementing<IHealthState>();
  // The health at this moment counts as full: a boss met with 40 that loses 10 is shown as 30 of
  // 40.
  maxHealth_ = healthState_ ? healthState_->GetHitPoints() : 0;
  healthBar->object()->setActive(true);
  // The boss's own bar would say the same.
  VisualPiece* visual = visualLevelAttempt_->VisualBoard().GetVisualPiece(&boss);
  if (auto* target = visual ? visual->object()->get<VisualBattleTarget>() : nullptr)
    target->healthBar->object()->setActive(false);
  Refresh();
}

void BossHealthbar::Refresh() {
  const std::int32_t hitPoints = healthState_ ? healthState_->GetHitPoints() : 0;
  if (hitPoints < 1)
    healthBar->object()->setActive(false);
  else
    healthBar->Reflect(hitPoints, maxHealth_);
}

}  // namespace DunmereGameBoard
