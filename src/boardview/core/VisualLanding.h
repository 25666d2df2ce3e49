#pragma once

#include "boardview/core/BoardEffect.h"
#include "boardview/core/VisualComponent.h"
#include "engine/animation/Animator.h"

namespace DunmereGameBoard {

// How a piece shows that it has landed.
class VisualLandingHandler : public VisualComponent {
 public:
  virtual bool OverridesDefaultAnimations() const { return true; }
};

// Curves shared by all pieces of a board.
class VisualMovementSettings final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("mergePiecesCurve", mergePiecesCurve), f("spawnDropCurve", spawnDropCurve),
        f("landingSquashCurve", landingSquashCurve);
    f("landingBounceCurve", landingBounceCurve),
        f("defaultLandAnimatorTemplate", defaultLandAnimatorTemplate), f("landEffect", landEffect);
  }
  Curve mergePiecesCurve, spawnDropCurve, landingSquashCurve, landingBounceCurve;
  Ref<VisualLandingHandler> defaultLandAnimatorTemplate;
  Asset<BoardEffect> landEffect;  // below a piece that fell further than a cell
};

// Squashes the piece on the floor of its cell, then lets it hop.
class VisualLandingUsingTransform final : public VisualLandingHandler {
 public:
  void fields(engine::Fields& f) override { f("squashPivot", squashPivot), f("bouncePivot", bouncePivot); }
  void OnInitialized() override;
  void UpdateVisuals() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  Ref<Place> squashPivot, bouncePivot;

 private:
  Step Land();
  float fellFrom_ = 0;
  Fiber fiber_;
};

class VisualLandingUsingAnimator final : public VisualLandingHandler {
 public:
  void fields(engine::Fields& f) override { f("animator", animator), f("triggerName", triggerName); }
  void OnInitialized() override;
  Ref<engine::Animator> animator;
  std::string triggerName;
};

}  // namespace DunmereGameBoard
