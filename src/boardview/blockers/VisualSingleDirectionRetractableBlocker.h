#pragma once

#include "boardview/blockers/RetractableArm.h"
#include "boardview/pieces/VisualInvalidInputs.h"
#include "boardview/shapes/SquidArm.h"
#include "boardview/stage/VisualBoardRevealSystem.h"
#include "engine/animation/Animator.h"

namespace DunmereGameBoard::Visuals {

// Squid arm: reaches along a chain of blockers, drawn by its tip; the other links are not seen.
class VisualSingleDirectionRetractableBlocker final : public VisualComponent,
                                                      public IVisualPieceDontReveal,
                                                      public ICustomInvalidTapVisualsWithInfo {
 public:
  void fields(engine::Fields& f) override {
    f("pivot", pivot), f("arm", arm), f("animator", animator), f("hitOffsetAnimator", hitOffsetAnimator),
        f("lengthToOffsetCurve", lengthToOffsetCurve),
        f("lengthToOffsetCurveOnEdge", lengthToOffsetCurveOnEdge);
  }
  void OnInitialized() override;
  void frame() override { ReflectState(); }
  void VisualizeInvalidTap(const InvalidTapVisualsInfo& info) override;

  Ref<Place> pivot;
  Ref<Bosses::VisualSquidArm> arm;
  Ref<engine::Animator> animator;
  Ref<HitOffsetAnimator> hitOffsetAnimator;
  Curve lengthToOffsetCurve, lengthToOffsetCurveOnEdge;  // cells beyond the tip's own to the spline's offset

 private:
  void ReflectState();
  bool IsOnEdge() const;
  std::int32_t GetChainLength() const;
  static RetractableBlockerState* GetEnd(RetractableBlockerState* state);

  std::int32_t chainLength_ = 0;  // links above the tip, once there were any
  RetractableBlockerState* retractableBlockerState_ = nullptr;
  bool isOnEdge_ = false;
};

}  // namespace DunmereGameBoard::Visuals
