/*
 * Declares the component for one trunk of a row, with its animation sets, effects and links to the
 * trunks beside it. OnInitialized looks up the battle target state and joins the row, which
 * selects one of three sets by position. Later changes of hit points play from that set and travel
 * through the neighbour links.
 */
#pragma once

#include "board/battles/BattleTargets.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/shapes/SkeletalExtensions.h"
#include "boardview/stage/VisualMarinescapeSystem.h"

namespace DunmereGameBoard {

// Trunk: one of a row that stands in the sea scene. A hit runs along the whole row.
class TreeTrunkVisuals final : public VisualComponent {
 public:
  struct TreeTrunkHitAnimationData {
    std::vector<std::string> hitAnimations, idleAnimations;  // in pairs, the most damaged first
    // Added to the figure's local position while this set is in use.
    Vec3 offset;
    void fields(engine::Fields& f) {
      f("hitAnimations", hitAnimations), f("idleAnimations", idleAnimations), f("offset", offset);
    }
  };
  void fields(engine::Fields& f) override {
    f("skeletonAnimation", skeletonAnimation), f("leftHitAnimationData", leftHitAnimationData),
        f("middleHitAnimationData", middleHitAnimationData),
        f("rightHitAnimationData", rightHitAnimationData);
    f("hitEffect", hitEffect), f("deathEffect", deathEffect), f("bubblesEffect", bubblesEffect);
    f("hitEffectOffset", hitEffectOffset), f("deathEffectOffset", deathEffectOffset),
        f("bubblesEffectOffset", bubblesEffectOffset),
        f("bubblesSpawnEffectProbability", bubblesSpawnEffectProbability);
  }
  void OnInitialized() override;
  // `currentHitPoints` is above 0 and at most the maximum.
  std::int32_t GetIndexOfAnimationToUse(std::int32_t currentHitPoints, std::int32_t maxHitPoints) const;

  Ref<engine::SkeletalRenderer> skeletonAnimation;
  TreeTrunkHitAnimationData leftHitAnimationData, middleHitAnimationData, rightHitAnimationData;
  Asset<BoardEffect> hitEffect, deathEffect, bubblesEffect;
  Vec3 hitEffectOffset, deathEffectOffset, bubblesEffectOffset;
  // Compared with a random value at each change that leaves hit points; a higher number means more
  // bubbles.
  float bubblesSpawnEffectProbability = 0;

 private:
  void JoinRow();
  // Null if no battle target stands at that grid offset, or if this piece has no battle target
  // state.
  const BoardEngine::Piece* FindNeighbor(Coord offset) const;
  const TreeTrunkHitAnimationData& GetRelevantHitAnimationData() const;
  void UpdateHitAnimation();
  void OnHitPointsChanged(std::int32_t currentHitPoints);
  void SpawnEffect(const Asset<BoardEffect>& effect, Vec3 offset);
  bool ShouldSpawnBubblesEffect() const;
  // `sourcePiece` is the neighbour that passed the hit on, null for the trunk that was struck.
  void PlayAndPropagate(const BoardEngine::Piece* sourcePiece);
  void PropagateHitToNeighbor(const BoardEngine::Piece* targetPiece, const BoardEngine::Piece* sourcePiece);

  const BattleTargetState* battleTargetState_ = nullptr;
  BattleTargetSystem* battleTargetSystem_ = nullptr;
  const BoardEngine::Piece *leftNeighbor_ = nullptr, *rightNeighbor_ = nullptr;
  // Points at one of the three sets above, and is null until the first JoinRow.
  const TreeTrunkHitAnimationData* hitAnimationData_ = nullptr;
  Ref<engine::Camera> environmentCamera_;  // may go before the trunk
};

}  // namespace DunmereGameBoard
