#pragma once

#include "board/kernel/Health.h"
#include "boardview/core/VisualComponent.h"
#include "boardview/effects/BoardSkeletalEffect.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// Sandcastle: drawn by one figure, which idles in another way at some numbers of hit points.
class VisualSkeletalBlocker final : public VisualComponent {
 public:
  struct SkeletalBlockerHealthStageData {
    std::int32_t hitPoints = 0;
    std::string idleAnimation, transitionToThisStageAnimation;  // the transition may be missing
    void fields(engine::Fields& f) {
      f("hitPoints", hitPoints), f("idleAnimation", idleAnimation),
          f("transitionToThisStageAnimation", transitionToThisStageAnimation);
    }
  };
  void fields(engine::Fields& f) override {
    f("skeletonAnimation", skeletonAnimation), f("healthStageDatas", healthStageDatas);
  }
  void OnInitialized() override;
  Ref<engine::SkeletalRenderer> skeletonAnimation;
  std::vector<SkeletalBlockerHealthStageData> healthStageDatas;

 private:
  void SetVisualsForHitPoints(std::int32_t currentHitPoints);
  const SkeletalBlockerHealthStageData* GetHealthStageDataForHitPoints(std::int32_t hitPoints) const;
  void AddAnimationAtRandomStartPoint(std::string_view name);
  void PlayAnimationAtRandomStartPoint(std::string_view name);
};

// Shows from the start the pose of the hit points with which a piece begins.
class VisualSkeletalHealthInitializer final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("healthSkeletalStates", healthSkeletalStates), f("skeletal", skeletal);
  }
  void OnInitialized() override;
  std::vector<AnimNameAtHitPoint> healthSkeletalStates;
  Ref<engine::SkeletalRenderer> skeletal;
};

}  // namespace DunmereGameBoard
