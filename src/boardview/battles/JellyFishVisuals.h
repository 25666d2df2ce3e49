#pragma once

#include "boardview/battles/BattleTargetReactions.h"
#include "boardview/shapes/JellyFishSkin.h"

namespace DunmereGameBoard::Bosses {

// Small and great jellyfish: give way where they are hit, and swim off when they are beaten.
class JellyFishVisuals final : public VisualComponent, public IVisualBattleTargetIndex {
 public:
  void fields(engine::Fields& f) override {
    f("jellyFishSkin", jellyFishSkin), f("radius", radius), f("strength", strength),
        f("hitParentTransform", hitParentTransform), f("hitEffect", hitEffect),
        f("hitEffectScreenOffset", hitEffectScreenOffset), f("bulletEffect", bulletEffect),
        f("animation", animation), f("escapeAnimation", escapeAnimation), f("idleAnimation", idleAnimation),
        f("hitSphereTransform", hitSphereTransform), f("knockOutEffect", knockOutEffect),
        f("knockOutEffectPosition", knockOutEffectPosition);
  }
  void OnInitialized() override;
  void SetIndex(std::int32_t index) override;

  Ref<DunmereGameBoard::JellyFishVisuals::JellyFishSkinBase> jellyFishSkin;
  float radius = 0, strength = 0;  // of dents; a negative strength pushes in
  Ref<Place> hitParentTransform;   // hit effects lie in its plane z = 0
  Ref<Place> hitSphereTransform;   // dents have their centre on its x axis
  Asset<BoardEffect> hitEffect, bulletEffect, knockOutEffect;
  Vec3 hitEffectScreenOffset;  // of the bullet's splash
  Ref<engine::Animator> animation;
  std::string escapeAnimation, idleAnimation;
  Ref<Place> knockOutEffectPosition;

 private:
  void PieceOnWasHit(const HitInfo& hit);
  void PieceOnDeathSequenceStarted();
  Ref<engine::Camera> environmentCamera_;  // may go before the boss
  std::int32_t index_ = 0;
};

}  // namespace DunmereGameBoard::Bosses
