/*
 * Declares the look of a coloured piece and the shake it gives for an invalid tap. The two classes
 * point at each other: the shake asks the piece for its overlay, and the piece resets the shake's
 * angle before it starts an outline or overlay. Each owns one fiber and steps it in its own
 * frame().
 */
#pragma once

#include "boardview/core/BoardEffect.h"
#include "boardview/pieces/IVisualOutline.h"
#include "boardview/pieces/VisualInvalidInputs.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/render/SpriteRenderer.h"

namespace DunmereGameBoard {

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
  // Has to run before a shake or Reset(), as both go back to the angle stored here.
  // VisualNormalPiece::OnInitialized() calls it.
  void Initialize() { initialEuler_ = place()->euler(); }
  void Reset() { place()->setEuler(initialEuler_); }
  void VisualizeInvalidTap() override;
  Curve eulerShakeZCurve, overlayCurve;
  float eulerShakeZDuration = 0.3f;
  Ref<VisualNormalPiece> visualOutline;

 private:
  Vec3 initialEuler_;
  Fiber fiber_;
};

// Coloured pieces: how they look.
class VisualNormalPiece final : public VisualComponent,
                                public IVisualOutline,
                                public IVisualTutorialHighlight {
 public:
  // Ties one colour to the object that shows it; sprite is the picture that the outline and
  // overlay copy.
  struct ColorPivot {
    Ref<Object> pivot;
    MatchColors color = MatchColors::None;
    Ref<engine::SpriteRenderer> sprite;
    Asset<engine::Sprite> closedEyes;
    void fields(engine::Fields& f) {
      f("pivot", pivot), f("color", color), f("sprite", sprite), f("closedEyes", closedEyes);
    }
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
  // The shake's angle is reset first, so that the outline is not set up on a piece that is still
  // tilted by it.
  void BeginToShowFullEffect(float delay, float duration) override {
    if (invalidShake) invalidShake->Reset();
    outlineFiber_.Start(FullAnimation(delay, duration));
  }
  void ShowOverlayOnly(Curve overlayAlphaCurve) override;
  // Only ends the fiber; hiding the pictures is left to the OnExit handler which the animation
  // registered.
  void RemoveOutline() override {
    if (!outlineFiber_.IsTerminated()) outlineFiber_.Terminate();
  }
  // The unnamed float is ignored: the highlight's length comes from the curve alone.
  void StartHighlight(Curve overlayAlphaCurve, float, float highlightMultiplier) override {
    outlineFiber_.Start(OverlayAnimation(std::move(overlayAlphaCurve), highlightMultiplier, true));
  }
  void StopHighlight() override { RemoveOutline(); }
  const ColorPivot* ActivePivot() const;  // null while it shows no colour

  Ref<InvalidNormalPieceTapVisuals> invalidShake;
  std::vector<ColorPivot> colorPivots;
  Asset<BoardEffect> particleEffectPrefab;
  Ref<engine::SpriteRenderer> outline, overlay;
  // A factor on the active pivot's scale: 1 makes the outline as large as the piece.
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
  // Null until OnInitialized() finds it; ReflectState() reads it without a test.
  ColorableState* colorState_ = nullptr;
  // Shared by the full effect, the overlay and the highlight, so RemoveOutline() ends whichever of
  // them it holds.
  Fiber outlineFiber_;
};

}  // namespace DunmereGameBoard
