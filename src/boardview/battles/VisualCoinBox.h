#pragma once

#include <array>

#include "boardview/effects/BoardParticleEffect.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// Coin box: looks worse in three steps as it loses health, and flashes at every hit.
class VisualCoinBox final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override;
  void OnInitialized() override;
  static std::size_t GetDamageLevel(std::int32_t hitPoints) {
    return hitPoints > 10 ? 0 : hitPoints >= 6 ? 1 : 2;
  }

  Ref<engine::SkeletalRenderer> spine, hitSpine;
  Asset<BoardParticleEffect> onDeathEffectPrefab;
  Ref<Place> effectPivot;
  float scaleAnimationDuration = 1;  // seconds until it pops up

 private:
  struct Animations {
    std::string hit, spawn, idle;
  };
  std::int32_t HitPoints() const;
  Step Spawn();
  void PieceOnWasHit();
  void Flash();
  void SpawnDeathEffect();

  std::array<Animations, 3> animations_;  // by damage level
  std::string hitSpineHit_;
  std::int32_t currentHitPoints_ = 0;
};

}  // namespace DunmereGameBoard
