/*
 * Declares the views that a tutorial step is drawn with: a layer holding the highlight image, an
 * animator for the board's pieces, a bouncing arrow, and the main view that joins dialog, arrow,
 * hand and darkening. TutorialVisuals creates the main view, gives it the image of the highlights
 * layer, shows it and calls Setup, and after that Initialize hands over the level attempt. Input
 * animations, arrows and highlights are then asked for by board cell. The dialog and highlight
 * fades return a Step, which the caller has to yield for them to run their course.
 */
#pragma once

#include "board/tutorials/Tutorials.h"
#include "engine/animation/SkeletalRenderer.h"
#include "engine/canvas/Image.h"
#include "engine/canvas/Text.h"
#include "engine/math/Curve.h"
#include "play/boosters/BoardHighlights.h"
#include "play/stages/VisualLevelAttempt.h"
#include "ui/screens/ViewButton.h"
#include "ui/views/ViewStack.h"

namespace DunmereGameBoard::Tutorials {

using engine::Curve;
using engine::Object;
using engine::RectPlace;
using engine::Ref;
using QuellarModules::ViewFramework::IView;

// The image sits in a view of its own so that it can be shown before, and so beneath, the tutorial
// view, which works on it through a second reference.
class TutorialHighlightsView final : public engine::Component, public IView {
 public:
  void fields(engine::Fields& f) override { f("highlightOverlay", highlightOverlay); }
  Object* gameObject() const override { return object(); }
  Ref<engine::Image> highlightOverlay;
};

// Moves the board's own pieces along with the hand.
class TutorialPieceAnimator final : public engine::Component {
 public:
  // An entry left at its defaults stands for MatchColors::None with a multiplier of 1, the same 1
  // that VisualPieceInfo starts from.
  struct ColorHighlightMultiplier {
    MatchColors color = MatchColors::None;
    float multiplier = 1;
    void fields(engine::Fields& f) { f("color", color), f("multiplier", multiplier); }
  };
  void fields(engine::Fields& f) override {
    // The strings are the keys the fields go by, odd spellings included. Renaming one cuts it off
    // from data saved under the old key, unless the old key stays bound as well, as
    // TutorialIntroducePieceView does.
    f("swapPieceHightlightDuration", swapPieceHightlightDuration),
        f("triggerHighlightAtProgressValue", triggerHighlightAtProgressValue),
        f("highlightCurve", highlightCurve), f("swapPieceToTargetCurve", swapPieceToTargetCurve),
        f("swapPieceScaleCurve", swapPieceScaleCurve), f("tapPieceScaleCurve", tapPieceScaleCurve),
        f("highlightMultiplerOverrides", highlightMultiplerOverrides);
  }
  void Initialize(IVisualLevelAttempt& visualLevelAttempt);
  void SetupInputPieces(Coord from, Coord to);
  void SetupHightlightPieces(const std::vector<Coord>& cells);
  void ProgressTapPieceAnimation(float progress);
  void ProgressSwapPieceAnimation(float progress);
  // Lowers the flag and nothing else, so the pieces chosen by the setup calls stay in place for
  // the next round.
  void StartNextIteration() { highlighted_ = false; }
  void Reset();

  float swapPieceHightlightDuration = 0, triggerHighlightAtProgressValue = 0;
  Curve highlightCurve, swapPieceToTargetCurve, swapPieceScaleCurve, tapPieceScaleCurve;
  std::vector<ColorHighlightMultiplier> highlightMultiplerOverrides;

 private:
  struct VisualPieceInfo {
    Ref<engine::Place> Transform;
    engine::Vec3 StartPosition, StartLocalScale, resetPosition;
    std::string IdAndColor;
    float highlightMultiplier = 1;
  };
  // The result is optional, so callers must be ready for a cell that gives no piece; ResetPiece
  // takes the optional as it is.
  std::optional<VisualPieceInfo> InfoOf(Coord at, float addedDepth) const;
  static void ResetPiece(const std::optional<VisualPieceInfo>& piece);

  Ref<VisualBoard> visualBoard_;
  std::optional<VisualPieceInfo> inputPieceFrom_, inputPieceTo_;
  bool highlighted_ = false;
  std::vector<VisualPieceInfo> highlightPieces_;
};

class TutorialArrowBounce final : public engine::Component {
 public:
  void fields(engine::Fields& f) override {
    f("bounceCurve", bounceCurve), f("bounceDistance", bounceDistance);
  }
  // Until PlaceAt gives another, the arrow's rest is the position it has on creation.
  void created() override { rest_ = place()->position(); }
  void frame() override;
  // Runs frame() at once, with the time back at zero, so that the arrow doesn't spend a frame at
  // its old place or in the middle of a bounce.
  void PlaceAt(engine::Vec3 rest) {
    rest_ = rest;
    time_ = 0;
    frame();
  }
  Curve bounceCurve;
  float bounceDistance = 20;

 private:
  engine::Vec3 rest_;
  float time_ = 0;
};

// The king's words, an arrow, and a hand that shows what to do.
class TutorialView final : public engine::Component, public IView {
 public:
  void fields(engine::Fields& f) override;
  Object* gameObject() const override { return object(); }
  void frame() override;
  // The fiber goes first, so that its steps no longer work on this view while the speaker is
  // switched off.
  void destroyed() override {
    Fiber::TerminateIfAble(fiber_);
    ShowSpeaker(false);
  }

  void Setup();
  void Initialize(IVisualLevelAttempt& visualLevelAttempt);
  void ShowInputAnimation(const std::vector<Coord>& inputMask, TutorialInputAnimation desiredAnimation);
  void HideInputAnimation();
  void DisableTapAndSwapAnimations();
  Step SetDialog(std::string text, float normalizedVerticalPosition);
  Step HideDialog();
  void ShowArrow(engine::Vec3 worldPosition, ArrowDirection direction);
  void ShowArrow(Coord cell, ArrowDirection direction);
  void HideArrow() { tutorialArrow->setActive(false); }
  void SetBoardHighlights(const std::vector<Coord>& highlight);
  Step ShowHighlight();
  Step HideHighlight();
  // This is no Step, so TutorialVisuals::Clear can call it from a destructor, where nothing can be
  // waited for.
  void RemoveHighlight();  // at once

  Ref<RectPlace> tutorialTextBox, canvasRect;
  Ref<engine::Text> tutorialText;
  float overlayFadeInDuration = 0.25f, overlayFadeOutDuration = 0.2f;
  Ref<Object> tutorialArrow, helperVisuals;
  ViewButton dismissButton;
  Curve skeletalAspectToScaleCurve, swapHorizontalCurve, swapVerticalCurve, alphaCurve;
  Ref<RectPlace> swapAndTapGraphics;
  Ref<engine::SkeletalGraphic> swapAndTapAnimation;
  float swapAnimationSpeed = 1, pauseBetweenAnimations = 0.5f, tapAnimationDuration = 1,
        cooldownAfterInput = 1.5f;
  std::string tapAnimationName, swapAnimationLeftName, swapAnimationRightName, swapAnimationUpName,
      swapAnimationDownName;
  Ref<TutorialPieceAnimator> pieceAnimator;
  // TutorialVisuals::EnsureViews sets this before the view is shown or set up.
  Ref<engine::Image> HighlightOverlay;  // of the view below

 private:
  engine::Vec3 PositionOf(Coord cell) const;
  void Rotate(ArrowDirection direction);
  void StartSwap(Coord from, Coord to);
  Step AnimateTap(Coord at);
  Step AnimateSwap(Coord from, Coord to);
  void SetDarkness(float share);
  void ShowSpeaker(bool speaks);

  // A plain pointer that starts null and keeps nothing alive, so the attempt has to outlast its
  // use here.
  IVisualLevelAttempt* visualLevelAttempt_ = nullptr;
  Ref<DunmereGameBoard::VisualBoard> visualBoard_;  // may go before this view
  Ref<engine::Component> boardHighlights_;
  Ref<engine::RawImage> kingBesideBoard_;  // is not seen twice
  float highlightCurrentAlpha_ = 0, cooldownForSwapAnimation_ = 0;
  std::shared_ptr<Fiber> fiber_ = std::make_shared<Fiber>();
  std::vector<Coord> cachedInputMask_;
  bool hasAlreadyStartedSwapAnimation_ = false;
};

}  // namespace DunmereGameBoard::Tutorials
