/*
 * Declares the view of a crate that holds items between a front and a back skeleton. OnInitialized
 * creates the items from the fields that fields() exposes. Later changes arrive through
 * AnimateChangeOfHitPoints, which chooses a HitAnimationData by the hit points that remain and
 * uses up the items kept in instantiatedItems_.
 */
#pragma once

#include "boardview/blockers/IntRange.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// Big crate: loses its lid, then one item after the other.
class VisualMegaBlocker final : public VisualComponent {
 public:
  struct HitAnimationData {
    std::string frontHitAnimation, backHitAnimation;  // a blank one hides that side
    // Tested against the hit points left after the hit; a value outside all ranges leaves both
    // sides as they are.
    IntRange hitPointRange;
    void fields(engine::Fields& f) {
      f("frontHitAnimation", frontHitAnimation), f("backHitAnimation", backHitAnimation),
          f("hitPointRange", hitPointRange);
    }
  };
  void fields(engine::Fields& f) override {
    f("frontSkeletonAnimation", frontSkeletonAnimation), f("backSkeletonAnimation", backSkeletonAnimation),
        f("hitAnimationDatas", hitAnimationDatas);
    f("crateDestructionEffect", crateDestructionEffect), f("lidDestructionEffect", lidDestructionEffect),
        f("crateEffectsSpawnPosition", crateEffectsSpawnPosition);
    f("itemDestructionEffect", itemDestructionEffect), f("effectOffset", effectOffset);
    f("itemPositions", itemPositions), f("itemAnimations", itemAnimations),
        f("scaleMultiplier", scaleMultiplier);
  }
  void OnInitialized() override;
  // Both hit point values are needed to see the moment the lid goes. The items removed follow
  // itemsCollected, not the difference between the two.
  void AnimateChangeOfHitPoints(std::int32_t previousHitPoints, std::int32_t currentHitPoints,
                                std::int32_t itemsCollected);

  Ref<engine::SkeletalRenderer> frontSkeletonAnimation;  // the items are made from it too
  Ref<engine::SkeletalRenderer> backSkeletonAnimation;
  std::vector<HitAnimationData> hitAnimationDatas;  // the first that fits counts
  Asset<BoardEffect> crateDestructionEffect, lidDestructionEffect, itemDestructionEffect;
  Ref<Place> crateEffectsSpawnPosition;
  Vec3 effectOffset;  // of an item's effect
  // Their number caps how many items are created.
  std::vector<Ref<Place>> itemPositions;
  // One is picked at random each time an item plays, so the list must not be empty once there are
  // items.
  std::vector<std::string> itemAnimations;
  float scaleMultiplier = 1;  // of the items

 private:
  void CreateItems(std::int32_t itemsToCreate);
  void SetVisibilityOfAllItems(bool visible);
  void DestroyItems(std::int32_t amount);
  void AnimateCrateShake(std::int32_t currentHitPoints, bool& isInsideOfCrateVisible);
  void AnimateItemsShaking();
  void PlayItemAnimation(engine::SkeletalRenderer& item);
  void SpawnEffect(const Asset<BoardEffect>& effect, Vec3 worldPosition);
  const HitAnimationData* FindRelevantHitAnimationData(std::int32_t currentHitPoints) const;

  std::vector<Ref<engine::SkeletalRenderer>> instantiatedItems_;
  // Also the number of hit points at which the lid comes off.
  std::int32_t maxItemAmount_ = 0;
};

}  // namespace DunmereGameBoard
