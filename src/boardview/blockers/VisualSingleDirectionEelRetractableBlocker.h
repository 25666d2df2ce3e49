#pragma once

#include "board/blockers/RetractableBlocker.h"
#include "boardview/effects/BoardParticleEffect.h"
#include "boardview/pieces/VisualInvalidInputs.h"
#include "boardview/shapes/SkeletalExtensions.h"
#include "boardview/stage/VisualBoardRevealSystem.h"

namespace DunmereGameBoard::Visuals {

// Tells the material of an eel where its hole is: nothing is drawn behind it.
class EelMaskPositionSetter final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("skeletonAnimation", skeletonAnimation), f("meshRenderer", meshRenderer),
        f("xPropertyName", xPropertyName), f("yPropertyName", yPropertyName), f("cut", cut);
  }
  void created() override;
  void SetRotation(RetractableBlockerDirection rotation) { rotation_ = rotation; }

  Ref<engine::SkeletalRenderer> skeletonAnimation;
  Ref<engine::Renderer> meshRenderer;
  std::string xPropertyName, yPropertyName;
  float cut = 0;  // how far behind the middle of the hole, in cells

 private:
  void OnRebuilt();
  RetractableBlockerDirection rotation_ = RetractableBlockerDirection::End;
  bool toldWrong_ = false;
};

// Eel: reaches out of its hole along a chain of blockers, drawn by its tip; the other links are not seen.
class VisualSingleDirectionEelRetractableBlocker final : public VisualComponent,
                                                         public IVisualPieceDontReveal,
                                                         public ICustomInvalidTapVisualsWithInfo {
 public:
  void fields(engine::Fields& f) override {
    f("rotationPivot", rotationPivot), f("skeletonAnimation", skeletonAnimation),
        f("totalLengthOfSkeleton", totalLengthOfSkeleton), f("rootEelTransform", rootEelTransform),
        f("maskPositionSetter", maskPositionSetter), f("idleAnimation", idleAnimation),
        f("hitAnimation", hitAnimation), f("deathEffect", deathEffect);
  }
  void OnInitialized() override;
  void frame() override { ReflectState(true); }
  void VisualizeInvalidTap(const InvalidTapVisualsInfo&) override {}

  Ref<Place> rotationPivot;
  Ref<engine::SkeletalRenderer> skeletonAnimation;
  std::int32_t totalLengthOfSkeleton = 7;  // in cells
  Ref<Place> rootEelTransform;             // the figure's first bone follows it
  Ref<EelMaskPositionSetter> maskPositionSetter;
  std::string idleAnimation, hitAnimation;
  Asset<BoardParticleEffect> deathEffect;

 private:
  void ReflectState(bool playAnimations);
  RetractableBlockerState* retractableBlockerState_ = nullptr;
  float chainStepLength_ = 1, lastChainLength_ = 0;
};

}  // namespace DunmereGameBoard::Visuals
