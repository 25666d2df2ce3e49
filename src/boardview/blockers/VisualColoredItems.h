/*
 * Pairs data set up for each colour with a fixed row of skeleton slots. The public fields describe
 * what can be shown; the private list holds what this piece shows now, and is built once in
 * OnInitialized and then only shrinks.
 */
#pragma once

#include "board/blockers/ColoredItems.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// Cabin: shows coloured items, each in a slot of its own, and the curtain before them.
class VisualColoredItems final : public VisualComponent {
 public:
  // The look of one colour: the skeleton data put into a slot and the three animations played
  // there.
  struct ColorSkeletalInfo {
    MatchColors Color = MatchColors::None;
    Asset<engine::SkeletonData> DataAsset;
    std::string AppearAnimation, IdleAnimation, HitAnimation;
    void fields(engine::Fields& f) {
      f("Color", Color), f("DataAsset", DataAsset), f("AppearAnimation", AppearAnimation),
          f("IdleAnimation", IdleAnimation), f("HitAnimation", HitAnimation);
    }
  };
  void fields(engine::Fields& f) override {
    f("destroyEffect", destroyEffect), f("destroyEffectPivot", destroyEffectPivot),
        f("skeletonAnimations", skeletonAnimations), f("colorSkeletalInfos", colorSkeletalInfos);
    f("curtainSkeleton", curtainSkeleton), f("curtainIdleAnimation", curtainIdleAnimation),
        f("curtainOutAnimation", curtainOutAnimation);
  }
  void OnInitialized() override;
  // Moves the curtain alone; showing the items behind it is up to OnCurtainRemoved.
  void AnimateCurtainOut();

  Asset<BoardEffect> destroyEffect;
  Ref<Place> destroyEffectPivot;
  std::vector<Ref<engine::SkeletalRenderer>> skeletonAnimations;  // the slots, in the order of the items
  // Searched from the front, so the first entry for a colour wins.
  std::vector<ColorSkeletalInfo> colorSkeletalInfos;
  Ref<engine::SkeletalRenderer> curtainSkeleton;
  std::string curtainIdleAnimation, curtainOutAnimation;

 private:
  using State = RemovableWithColoredItems::State;
  struct ColorSkeletonAnimation {
    Ref<engine::SkeletalRenderer> SkeletonAnimation;
    // Points into colorSkeletalInfos, so that vector must not grow or be reordered once the items
    // are set up.
    const ColorSkeletalInfo* Info;
  };
  void SetupColorSkeletonAnimations(const State& state);
  void SetupInitialState(const State& state);
  void SetCurtainIdleAnimationAtRandomTime();
  void SetPresentColoredItemsActive(bool active);
  void HideUnnecessarySkeletonAnimations(const State& state);
  void OnCurtainRemoved(const State& state);
  void PlayAppearAnimationOnPresentColoredItems(const State& state);
  void OnColoredItemRemoved(MatchColors color);
  void SpawnDestroyEffect();
  // Null if the colour has no entry.
  const ColorSkeletalInfo* GetMatchingColorSkeletalInfo(MatchColors color) const;

  std::vector<ColorSkeletonAnimation> colorSkeletonAnimations_;  // of the items still there
};

}  // namespace DunmereGameBoard
