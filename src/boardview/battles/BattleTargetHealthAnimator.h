#pragma once

#include "board/kernel/Health.h"
#include "boardview/core/VisualPiece.h"
#include "engine/animation/Animator.h"
#include "engine/particles/ParticleSystem.h"

namespace DunmereGameBoard {

// Shows the health of a target in some way.
class IBattleTargetHealth {
 public:
  virtual void InitializeHealth(VisualPiece& visualPiece, const IHealthState& healthState) = 0;
  virtual void Refresh(const IHealthState& healthState) = 0;

 protected:
  ~IBattleTargetHealth() = default;
};

// Looks that change as the health passes their shares of the maximum.
class BattleTargetHealthAnimator final : public Component, public IBattleTargetHealth {
 public:
  struct AnimatingState {
    float startHealth = 0, endHealth = 0;  // above the first, up to the second
    Ref<Object> pivot;
    std::string animation;
    std::vector<Ref<engine::ParticleSystem>> particleSystems;
    void fields(engine::Fields& f) {
      f("startHealth", startHealth), f("endHealth", endHealth), f("pivot", pivot);
      f("animation", animation), f("particleSystems", particleSystems);
    }
    bool IsInRange(float health) const { return startHealth < health && health <= endHealth; }
    void SetEnabled(bool enabled) const {
      if (pivot) pivot->setActive(enabled);
    }
    void Play(engine::Animator* animator) const;
  };
  void fields(engine::Fields& f) override {
    f("maxHealthAllowed", maxHealthAllowed), f("animator", animator), f("states", states);
  }
  void InitializeHealth(VisualPiece& visualPiece, const IHealthState& healthState) override;
  void Refresh(const IHealthState& healthState) override;

  std::int32_t maxHealthAllowed = 0;  // counts as full; below 1: no limit
  Ref<engine::Animator> animator;
  std::vector<AnimatingState> states;

 private:
  std::int32_t maxHealth_ = 0;
  float prevHealth_ = 0;
};

// Tells everything below its object of the target's health.
class BattleTargetHealthDelegator final : public VisualComponent {
 public:
  void OnInitialized() override;

 private:
  void Refresh();
  std::vector<IBattleTargetHealth*> battleTargetHealths_;
  const IHealthState* healthState_ = nullptr;
};

}  // namespace DunmereGameBoard
