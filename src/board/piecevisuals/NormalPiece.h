/*
 * Declares how a piece answers a tap that was no move and how it is outlined or highlighted. The
 * shake components each own a fiber: VisualizeInvalidTap starts it and frame steps it until it
 * ends. VisualNormalPiece runs its outline and overlay animations on one shared fiber, so the two
 * effects do not run side by side. It also refers to its shake component, which it resets before
 * the full effect begins.
 */
#pragma once

#include "board/view/effects/Effects.h"
#include "engine/render/SpriteRenderer.h"

namespace DunmereGameBoard {

// Ways to draw the eye to a piece.
class IVisualOutline {
 public:
  virtual void BeginToShowFullEffect(float delay, float duration) = 0;
  virtual void ShowOverlayOnly(Curve overlayAlphaCurve) = 0;
  virtual void RemoveOutline() = 0;

 protected:
  // Protected and not virtual, so nobody can delete a piece through this interface; its lifetime
  // stays with the component that implements it.
  ~IVisualOutline() = default;
};
class IVisualTutorialHighlight {
 public:
  virtual void StartHighlight(float duration, Curve overlayAlphaCurve, float highlightMultiplier) = 0;
  virtual void StopHighlight() = 0;

 protected:
  ~IVisualTutorialHighlight() = default;
};

// The board pointer is null until the caller fills it in.
struct InvalidTapVisualsInfo {
  BoardEngine::Coord Coord;
  // The type is written with its namespace because the member bears the same name.
  DunmereGameBoard::VisualBoard* VisualBoard = nullptr;
};
// How a piece shows that a tap on it was no move.
class ICustomInvalidTapVisuals {
 public:
  virtual void VisualizeInvalidTap() = 0;

 protected:
  ~ICustomInvalidTapVisuals() = default;
};
class ICustomInvalidTapVisualsWithInfo {
 public:
  virtual void VisualizeInvalidTap(const InvalidTapVisualsInfo& info) = 0;

 protected:
  ~ICustomInvalidTapVisualsWithInfo() = default;
};
class VisualInvalidInputs final : public VisualSystem {
 public:
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
};

// Turns a place along the curve, then puts it back.
Step ShakeAboutZ(Ref<Place> pivot, Vec3 rest, Curve zEuler, float duration);

class InvalidInputShake final : public Component, public ICustomInvalidTapVisuals {
 public:
  void fields(engine::Fields& f) override { f("zEulerCurve", zEulerCurve), f("duration", duration); }
  void frame() override {
    // One step for each frame, and none once the shake has ended.
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  void VisualizeInvalidTap() override {
    fiber_.Start(ShakeAboutZ(place(), place()->euler(), zEulerCurve, duration));
  }
  Curve zEulerCurve;
  float duration = 0;

 private:
  Fiber fiber_;
};
class MultiCellInvalidInputVisuals final : public Component, public ICustomInvalidTapVisuals {
 public:
  void fields(engine::Fields& f) override {
    f("shakePivot", shakePivot), f("eulerShakeZCurve", eulerShakeZCurve),
        f("eulerShakeZDuration", eulerShakeZDuration);
  }
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  void VisualizeInvalidTap() override {
    // The rest angle is taken once, at the first tap. A later tap may come in the middle of a
    // shake, and reading the angle then would make a tilted pose the new rest.
    if (!initialEuler_) initialEuler_ = shakePivot->euler();
    fiber_.Start(ShakeAboutZ(shakePivot, *initialEuler_, eulerShakeZCurve, eulerShakeZDuration));
  }
  Ref<Place> shakePivot;
  Curve eulerShakeZCurve;
  float eulerShakeZDuration = 0;

 private:
  std::optional<Vec3> initialEuler_;
  Fiber fiber_;
};

// Declared ahead because the two classes refer to each other: the shake holds a Ref to the piece's
// look, which holds one back.
class VisualNormalPiece;
class InvalidNormalPieceTapVisuals final : public Component, public ICustomInvalidTapVisuals {
 public:
  void fields(engine::Fields& f) override {
    f("eulerShakeZCurve", eulerShakeZCurve), f("eulerShakeZDuration", eulerShakeZDuration),
        f("overlayCurve", overlayCurve), f("visualOutline", visualOutline);
  }
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  // Has to run before Reset, which writes back the angle stored here, and while the piece stands
  // at rest.
  void Initialize() { initialEuler_ = place()->euler(); }
  void Reset() { place()->setEuler(initialEuler_); }
  void VisualizeInvalidTap() override;
  Curve eulerShakeZCurve, overlayCurve;
  // Lasts 0.3 unless the data says otherwise; the other two shakes start from 0.
  float eulerShakeZDuration = 0.3f;
  Ref<VisualNormalPiece> visualOutline;

 private:
  Vec3 initialEuler_;
  Fiber fiber_;
};

// The look of the coloured pieces.
class VisualNormalPiece final : public VisualComponent,
                                public IVisualOutline,
                                public IVisualTutorialHighlight {
 public:
  struct ColorPivot {
    Ref<Object> pivot;
    // An entry whose data names no color stays at None.
    MatchColors color = MatchColors::None;
    Ref<engine::SpriteRenderer> sprite;
    void fields(engine::Fields& f) { f("pivot", pivot), f("color", color), f("sprite", sprite); }
  };
  void fields(engine::Fields& f) override {
    f("invalidShake", invalidShake), f("colorPivots", colorPivots),
        f("particleEffectPrefab", particleEffectPrefab), f("outline", outline);
    f("outlinePercentageSize", outlinePercentageSize), f("outlineScaleCurve", outlineScaleCurve),
        f("outlineAlphaCurve", outlineAlphaCurve);
    f("outlineParticles", outlineParticles), f("travelParticles", travelParticles), f("overlay", overlay);
  }
  void OnInitialized() override;
  void frame() override {
    if (!outlineFiber_.IsTerminated()) outlineFiber_.Step();
  }
  void BeginToShowFullEffect(float delay, float duration) override {
    // Sets the piece to its stored angle before the outline starts. The reference is optional, so
    // a piece without a shake skips this.
    if (invalidShake) invalidShake->Reset();
    outlineFiber_.Start(FullAnimation(delay, duration));
  }
  void ShowOverlayOnly(Curve overlayAlphaCurve) override;
  void RemoveOutline() override {
    // Stops whatever the shared fiber is running, be it the full effect or an overlay; with
    // nothing running it does nothing.
    if (!outlineFiber_.IsTerminated()) outlineFiber_.Terminate();
  }
  // The duration has no name because it is not used here; the curve and the multiplier shape the
  // overlay, and the last argument asks for particles.
  void StartHighlight(float, Curve overlayAlphaCurve, float highlightMultiplier) override {
    outlineFiber_.Start(OverlayAnimation(std::move(overlayAlphaCurve), highlightMultiplier, true));
  }
  // Both effects share one fiber, so this ends a running outline too.
  void StopHighlight() override { RemoveOutline(); }

  Ref<InvalidNormalPieceTapVisuals> invalidShake;
  std::vector<ColorPivot> colorPivots;
  Asset<BoardEffect> particleEffectPrefab;
  Ref<engine::SpriteRenderer> outline, overlay;
  float outlinePercentageSize = 1;
  Curve outlineScaleCurve, outlineAlphaCurve;
  Ref<engine::ParticleSystem> outlineParticles, travelParticles;

 private:
  void ReflectState();
  void PieceWasHit();
  void SetUpFromActivePivot(bool withOutline, float alpha);
  void Hide();
  Step FullAnimation(float delay, float duration);
  Step OverlayAnimation(Curve overlayAlphaCurve, float multiplier, bool withParticles);
  // Starts as null and is not owned: the class has no destructor to free it.
  ColorableState* colorState_ = nullptr;
  Fiber outlineFiber_;
};

}  // namespace DunmereGameBoard
