#pragma once

#include "boardview/core/VisualComponent.h"
#include "boardview/shapes/SkeletalExtensions.h"
#include "boardview/stage/VisualBoardRevealSystem.h"

namespace DunmereGameBoard::Visuals {

// Net: moves when it is hit and when something strikes beside it, all its parts together.
class VisualCage final : public VisualComponent, public IVisualPieceRevealAnimator {
 public:
  void fields(engine::Fields& f) override {
    f("skeletals", skeletals), f("spawnAnimationName", spawnAnimationName),
        f("hitAnimationName", hitAnimationName), f("nearbyPowerAnimation", nearbyPowerAnimation),
        f("cooldown", cooldown);
  }
  void OnInitialized() override;
  void HidePiece() override {}
  void RevealPiece() override { PlayAnimation(spawnAnimationName); }
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }

  std::vector<Ref<engine::SkeletalRenderer>> skeletals;
  std::string spawnAnimationName, hitAnimationName, nearbyPowerAnimation;
  float cooldown = 0.2f;  // seconds in which nothing else is shown

 private:
  void PlayAnimation(const std::string& animationName);
  static Step PlayAnimation(Ref<engine::SkeletalRenderer> skeletal, std::string animationName,
                            float startTime);
  Fiber fiber_;
  float lastAnimationTime_ = std::numeric_limits<float>::lowest();
};

}  // namespace DunmereGameBoard::Visuals
