#pragma once

#include "board/battles/BattleTargets.h"
#include "board/kernel/Health.h"
#include "boardview/battles/BattleTargetHealthBar.h"
#include "play/stages/VisualLevelAttempt.h"

namespace DunmereGameBoard {

// The health of the boss, in the level's interface. Shown while a stage of the battle has a single target.
class BossHealthbar final : public Component, public IVisualLevelAttemptListener {
 public:
  void fields(engine::Fields& f) override { f("healthBar", healthBar); }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  Ref<BattleTargetHealthBar> healthBar;

 private:
  void VisualLevelAttemptOnStageChanged(play::ILevelStage& stage);
  void BattleTargetSystemOnStageChanged();
  void Initialize(Piece& boss);
  void Refresh();

  IVisualLevelAttempt* visualLevelAttempt_ = nullptr;
  BattleTargetSystem* battleTargetSystem_ = nullptr;
  const IHealthState* healthState_ = nullptr;
  std::int32_t maxHealth_ = 0;
  engine::ScopedToken levelStageChanged_, battleStageChanged_, wasHit_;
};

}  // namespace DunmereGameBoard
