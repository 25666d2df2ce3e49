/*
 * Plays a lesson on the board: text, an arrow, darkness around chosen cells, and a hand that taps
 * or swaps while the pieces move along. Initialize must come first, as it finds the board and
 * hides what is not needed yet. ShowInputAnimation starts a fiber that frame() steps; it moves the
 * hand and passes a progress between 0 and 1 to TutorialPieceAnimator. That class moves the real
 * pieces and puts them back in Reset, so a lesson that ends must reach Reset. The fades are
 * separate steps for the caller to run.
 */
#include "play/tutorials/TutorialView.h"

#include <algorithm>

#include "boardview/pieces/IVisualOutline.h"
#include "engine/core/Environment.h"
#include "engine/input/Input.h"
#include "engine/render/Drawing.h"
#include "play/stages/KingPicture.h"
#include "ui/localization/L.h"

namespace DunmereGameBoard::Tutorials {

using engine::MaskPass;
using engine::Vec3;

TYPE(TutorialHighlightsView)
TYPE(TutorialPieceAnimator)
TYPE(TutorialArrowBounce)
TYPE(TutorialView)

static float frameTime() {
  return engine::environment().delta;
}

// --- the board's pieces ----------------------------------------------------------------------------------

void TutorialPieceAnimator::Initialize(IVisualLevelAttempt& attempt) {
  // Comes before the new board is set, so pieces still held from an earlier lesson go back to
  // their places.
  Reset();
  visualBoard_ = &attempt.VisualBoard();
}

std::optional<TutorialPieceAnimator::VisualPieceInfo> TutorialPieceAnimator::InfoOf(Coord at,
                                                                                    float addedDepth) const {
  VisualPiece* shown = visualBoard_ ? visualBoard_->TryGetVisualPiece(at) : nullptr;
  if (!shown) return {};
  VisualPieceInfo info;
  info.Transform = shown->object()->place();
  // The place to return to leaves out the added depth: a piece at depth 3 with -20 added animates
  // at -17 but goes back to 3.
  info.resetPosition = info.Transform->worldPosition();
  info.StartPosition = info.resetPosition + Vec3{0, 0, addedDepth};
  info.StartLocalScale = info.Transform->scale();
  Piece& piece = shown->Piece();
  // Id and colour number together form the key by which like pieces are found: id "x" with colour
  // number 4 gives "x4". A piece without a colour state has its id alone.
  info.IdAndColor = piece.Definition().id;
  if (auto* colour = piece.States.GetState<ColorableState>()) {
    info.IdAndColor += std::to_string(int(colour->GetColors()));
    for (const ColorHighlightMultiplier& one : highlightMultiplerOverrides)
      if (one.color == colour->GetColors()) info.highlightMultiplier = one.multiplier;
  }
  return info;
}
void TutorialPieceAnimator::SetupInputPieces(Coord from, Coord to) {
  // The moved piece gets a depth of its own, so that the two do not share one while they cross.
  // Equal cells mean a tap: there is no second piece, and the swap animation then does nothing.
  inputPieceFrom_ = InfoOf(from, -20);
  if (inputPieceFrom_) inputPieceTo_ = from == to ? std::nullopt : InfoOf(to, 0);
}
void TutorialPieceAnimator::SetupHightlightPieces(const std::vector<Coord>& cells) {
  // Adds to what is already there, and skips cells without a piece; Reset empties the list.
  for (Coord cell : cells)
    if (auto info = InfoOf(cell, 0)) highlightPieces_.push_back(*info);
}
void TutorialPieceAnimator::ProgressTapPieceAnimation(float progress) {
  // The curve multiplies the scale found at setup: a value of 1.2 on a scale of 0.5 gives 0.6. The
  // piece may have been destroyed since then, hence the check of its transform.
  if (inputPieceFrom_ && inputPieceFrom_->Transform)
    inputPieceFrom_->Transform->setScale(inputPieceFrom_->StartLocalScale *
                                         tapPieceScaleCurve.evaluate(progress));
}
void TutorialPieceAnimator::ProgressSwapPieceAnimation(float progress) {
  if (!inputPieceFrom_ || !inputPieceTo_ || !inputPieceFrom_->Transform || !inputPieceTo_->Transform) return;
  // highlighted_ makes this start once, when progress first passes the threshold, and not again in
  // the frames after it.
  if (!highlighted_ && progress > triggerHighlightAtProgressValue) {
    highlighted_ = true;
    // Of the highlighted cells, those with the same id and colour as the moved piece light up, as
    // if they were matched.
    for (const VisualPieceInfo& piece : highlightPieces_)
      if (piece.IdAndColor == inputPieceFrom_->IdAndColor && piece.Transform)
        if (auto* lit = piece.Transform->object()->getBelow<IVisualTutorialHighlight>())
          lit->StartHighlight(highlightCurve, swapPieceHightlightDuration, piece.highlightMultiplier);
  }
  const float way = swapPieceToTargetCurve.evaluate(progress);
  const Vec3 a = inputPieceFrom_->StartPosition, b = inputPieceTo_->StartPosition;
  // The pieces trade places in x and y, while each keeps its own depth. With x at 2 and 6 and a
  // way of 0.25, the first stands at 3 and the second at 5.
  inputPieceFrom_->Transform->setWorldPosition(Vec3{a.x + (b.x - a.x) * way, a.y + (b.y - a.y) * way, a.z});
  inputPieceTo_->Transform->setWorldPosition(Vec3{b.x + (a.x - b.x) * way, b.y + (a.y - b.y) * way, b.z});
  inputPieceFrom_->Transform->setScale(inputPieceFrom_->StartLocalScale *
                                       swapPieceScaleCurve.evaluate(progress));
}
void TutorialPieceAnimator::ResetPiece(const std::optional<VisualPieceInfo>& piece) {
  if (!piece || !piece->Transform) return;
  piece->Transform->setWorldPosition(piece->resetPosition);
  piece->Transform->setScale(1);
}
void TutorialPieceAnimator::Reset() {
  // The highlights are stopped before the list is cleared, since the list is what leads to them.
  for (const VisualPieceInfo& piece : highlightPieces_)
    if (piece.Transform)
      if (auto* lit = piece.Transform->object()->getBelow<IVisualTutorialHighlight>()) lit->StopHighlight();
  ResetPiece(inputPieceFrom_);
  ResetPiece(inputPieceTo_);
  highlightPieces_.clear();
  inputPieceFrom_.reset();
  inputPieceTo_.reset();
  highlighted_ = false;
}

void TutorialArrowBounce::frame() {
  time_ += frameTime();
  const float length = bounceCurve.duration();
  // The remainder repeats the curve: with a length of 0.8 and a time of 2 it is read at 0.4. An
  // empty length would divide by zero, so the arrow rests then.
  const float at = length > 0 ? bounceCurve.evaluate(std::fmod(time_, length)) : 0;
  // Measured from the resting place and not from the current one, so the offsets do not add up
  // over the frames.
  object()->place()->setPosition(rest_ + Vec3{0, bounceDistance * at, 0});
}

// --- the view --------------------------------------------------------------------------------------------

void TutorialView::fields(engine::Fields& f) {
  f("tutorialTextBox", tutorialTextBox), f("tutorialText", tutorialText), f("canvasRect", canvasRect);
  f("overlayFadeInDuration", overlayFadeInDuration), f("overlayFadeOutDuration", overlayFadeOutDuration);
  f("tutorialArrow", tutorialArrow), f("helperVisuals", helperVisuals), f("dismissButton", dismissButton);
  f("skeletalAspectToScaleCurve", skeletalAspectToScaleCurve), f("swapHorizontalCurve", swapHorizontalCurve);
  f("swapVerticalCurve", swapVerticalCurve), f("alphaCurve", alphaCurve);
  f("swapAndTapGraphics", swapAndTapGraphics), f("swapAndTapAnimation", swapAndTapAnimation);
  f("swapAnimationSpeed", swapAnimationSpeed), f("pauseBetweenAnimations", pauseBetweenAnimations);
  f("tapAnimationDuration", tapAnimationDuration), f("cooldownAfterInput", cooldownAfterInput);
  f("tapAnimationName", tapAnimationName), f("swapAnimationLeftName", swapAnimationLeftName);
  f("swapAnimationRightName", swapAnimationRightName), f("swapAnimationUpName", swapAnimationUpName);
  f("swapAnimationDownName", swapAnimationDownName), f("pieceAnimator", pieceAnimator);
}

void TutorialView::Setup() {
  const engine::Vec2 size = canvasRect->size();
  // The curve is read at height over width, so a canvas 1000 wide and 2000 high gives 2. A width
  // of zero keeps the scale as it is.
  if (!skeletalAspectToScaleCurve.empty() && size.x > 0)
    swapAndTapGraphics->setScale(skeletalAspectToScaleCurve.evaluate(size.y / size.x));
}
void TutorialView::Initialize(IVisualLevelAttempt& attempt) {
  visualLevelAttempt_ = &attempt;
  visualBoard_ = &attempt.VisualBoard();
  // Held as a component and cast back to the interface at each use; it is null if the board has no
  // highlights, and the users check for that.
  boardHighlights_ =
      dynamic_cast<engine::Component*>(attempt.VisualBoard().object()->get<IBoardHighlights>());
  dismissButton.button->setActive(false);
  tutorialArrow->setActive(false);
  tutorialTextBox->object()->setActive(false);
  if (auto* king = attempt.VisualBoard().place()->root()->object()->getBelow<KingRenderTextureImage>())
    kingBesideBoard_ = king->rawImage;
  // Follows the search for the king, because it also sets his picture to full alpha.
  ShowSpeaker(false);
  swapAndTapGraphics->object()->setActive(false);
  pieceAnimator->Initialize(attempt);
}

Step TutorialView::SetDialog(std::string text, float normalizedVerticalPosition) {
  // Keeps frame() from bringing back an earlier swap during this text; a hand that is already
  // moving is not stopped here.
  hasAlreadyStartedSwapAnimation_ = false;
  tutorialTextBox->object()->setActive(true);
  ShowSpeaker(true);
  const float height = static_cast<RectPlace*>(tutorialTextBox->parent())->size().y;
  // Turns a share of the parent's height into an offset from its middle: with a height of 1000,
  // 0.15 gives -350 and 0.5 gives 0.
  tutorialTextBox->setAnchoredPosition({0, height * normalizedVerticalPosition - 0.5f * height});
  tutorialText->setText(L::Get(text));
  co_return;
}
Step TutorialView::HideDialog() {
  tutorialTextBox->object()->setActive(false);
  ShowSpeaker(false);
  co_return;
}
void TutorialView::ShowSpeaker(bool speaks) {
  if (helperVisuals) helperVisuals->setActive(speaks);
  // The picture beside the board is made transparent while the helper speaks, so that the two are
  // not seen together.
  if (kingBesideBoard_) kingBesideBoard_->setAlpha(speaks ? 0 : 1);
}

Vec3 TutorialView::PositionOf(Coord cell) const {
  const engine::Vec2 seen = visualLevelAttempt_->CoordToViewportPoint(cell), size = canvasRect->size();
  // Viewport shares start at a corner and canvas positions at the centre, so half is taken off
  // first: 0.75 of a width of 1000 becomes 250.
  return {(seen.x - 0.5f) * size.x, (seen.y - 0.5f) * size.y, -5};
}
void TutorialView::Rotate(ArrowDirection direction) {
  // Indexed by the value of the direction, so the order must follow the enum, and a new direction
  // needs an entry here.
  constexpr float degrees[] = {0, 180, 270, 90};
  tutorialArrow->place()->setEuler({0, 0, degrees[std::size_t(direction)]});
}
void TutorialView::ShowArrow(Vec3 worldPosition, ArrowDirection direction) {
  tutorialArrow->setActive(true);
  tutorialArrow->place()->setWorldPosition(worldPosition);
  // The depth is fixed in local space, so the world position has to be set first and then read
  // back as a local one.
  Vec3 at = tutorialArrow->place()->position();
  at.z = -1;
  tutorialArrow->place()->setPosition(at);
  // The bounce writes the position in each frame from its own resting place; without this call it
  // would pull the arrow back to the old one.
  if (auto* bounce = tutorialArrow->get<TutorialArrowBounce>()) bounce->PlaceAt(at);
  Rotate(direction);
}
void TutorialView::ShowArrow(Coord cell, ArrowDirection direction) {
  tutorialArrow->setActive(true);
  if (auto* bounce = tutorialArrow->get<TutorialArrowBounce>())
    bounce->PlaceAt(PositionOf(cell));
  else
    tutorialArrow->place()->setPosition(PositionOf(cell));
  Rotate(direction);
}

// --- darkness --------------------------------------------------------------------------------------------

void TutorialView::SetBoardHighlights(const std::vector<Coord>& highlight) {
  auto* cells = dynamic_cast<IBoardHighlights*>(boardHighlights_.get());
  if (!cells) return;
  // No cells means no highlight, and no pieces are collected for the swap either.
  if (highlight.empty()) return cells->Hide();
  std::vector<Point> points;
  for (Coord cell : highlight) points.push_back({cell.x, cell.y});
  cells->Show(points);
  // The same cells are given to the animator, which picks those to light up when the swap gets far
  // enough.
  pieceAnimator->SetupHightlightPieces(highlight);
}
void TutorialView::SetDarkness(float share) {
  // Remembered even without an overlay, as both fades use it to see how dark it is.
  highlightCurrentAlpha_ = share;
  if (HighlightOverlay) HighlightOverlay->ownMaterial().set("_multiplier", share);
}
Step TutorialView::ShowHighlight() {
  if (!HighlightOverlay || (HighlightOverlay->object()->active() && highlightCurrentAlpha_ >= 1)) co_return;
  HighlightOverlay->object()->setActive(true);
  // Shared by the whole program, and switched off again in RemoveHighlight; a fade in must
  // therefore be followed by a fade out or a removal.
  MaskPass::running = true;
  for (float t = 0; t < overlayFadeInDuration; t += frameTime()) {
    SetDarkness(t / overlayFadeInDuration);
    co_yield nullptr;
  }
  // The loop stops short of the end: a duration of 1 in frames of 0.25 gives 0, 0.25, 0.5 and
  // 0.75. A duration of zero comes here directly.
  SetDarkness(1);
}
Step TutorialView::HideHighlight() {
  // The hand stops before the fade starts, so it does not go on moving over a board that is
  // getting brighter.
  Fiber::TerminateIfAble(fiber_);
  DisableTapAndSwapAnimations();
  for (float t = 0; t < overlayFadeOutDuration && highlightCurrentAlpha_ > 0; t += frameTime()) {
    // The smaller value wins, so a darkness that was not complete does not jump up. From 0.4 with
    // a duration of 1, it stays at 0.4 until 0.6 has passed and then falls.
    SetDarkness(std::min(highlightCurrentAlpha_, 1 - t / overlayFadeOutDuration));
    co_yield nullptr;
  }
  RemoveHighlight();
}
void TutorialView::RemoveHighlight() {
  // Does nothing if the overlay is missing or already off, so a second call has no effect.
  if (!HighlightOverlay || !HighlightOverlay->object()->active()) return;
  SetDarkness(0);
  if (auto* cells = dynamic_cast<IBoardHighlights*>(boardHighlights_.get())) cells->Hide();
  HighlightOverlay->object()->setActive(false);
  MaskPass::running = false;
}

// --- the hand --------------------------------------------------------------------------------------------

void TutorialView::ShowInputAnimation(const std::vector<Coord>& mask, TutorialInputAnimation wanted) {
  // Forgets an earlier swap; AnimateSwap sets the flag again when its fiber runs.
  hasAlreadyStartedSwapAnimation_ = false;
  if (mask.empty()) {
    engine::logError("A valid input mask is required for a board tutorial input animation");
    swapAndTapGraphics->object()->setActive(false);
    return;
  }
  // Kept for frame(), which starts the swap again from its first two cells.
  cachedInputMask_ = mask;
  swapAndTapGraphics->object()->setActive(true);
  if (wanted == TutorialInputAnimation::Default)
    wanted = mask.size() == 1 ? TutorialInputAnimation::Tap : TutorialInputAnimation::Swap;
  // A swap asked for with one cell cannot be shown and goes on below as a tap. Cells after the
  // second play no part in a swap.
  if (wanted == TutorialInputAnimation::Swap && mask.size() > 1) return StartSwap(mask[0], mask[1]);
  Coord at = mask[0];
  if (mask.size() == 1) {
    pieceAnimator->SetupInputPieces(at, at);
  } else {
    // A tap on several cells points at their mean: (2, 3) and (4, 3) give (3, 3). No input piece
    // is set up for it, so the hand taps alone.
    at = {0, 0};
    for (Coord cell : mask) {
      at.x += cell.x;
      at.y += cell.y;
    }
    at.x /= int(mask.size());
    at.y /= int(mask.size());
  }
  fiber_->Start(AnimateTap(at));
}
void TutorialView::StartSwap(Coord from, Coord to) {
  pieceAnimator->SetupInputPieces(from, to);
  fiber_->Start(AnimateSwap(from, to));
}
void TutorialView::HideInputAnimation() {
  hasAlreadyStartedSwapAnimation_ = false;
  swapAndTapGraphics->object()->setActive(false);
  // The fiber ends before the pieces are reset; otherwise another step could move them again.
  Fiber::TerminateIfAble(fiber_);
  pieceAnimator->Reset();
}
void TutorialView::DisableTapAndSwapAnimations() {
  swapAndTapAnimation->clearTracks();
  swapAndTapGraphics->object()->setActive(false);
}

// Over and over, with a pause between; pieces move over the whole of both.
Step TutorialView::AnimateTap(Coord at) {
  swapAndTapGraphics->setPosition(PositionOf(at));
  const float whole = pauseBetweenAnimations + tapAnimationDuration;
  for (;;) {
    swapAndTapAnimation->set(0, tapAnimationName, false);
    // Time runs at the animation speed here, so a duration of 1 at speed 2 takes half a second. In
    // the pause below it runs at its normal rate.
    for (float t = 0; t < tapAnimationDuration; t += frameTime() * swapAnimationSpeed) {
      // The alpha curve is read between 0 and 1, so a tap longer than 1 stays at the curve's end
      // value.
      swapAndTapAnimation->setAlpha(alphaCurve.evaluate(std::clamp(t, 0.f, 1.f)));
      pieceAnimator->ProgressTapPieceAnimation(0);
      co_yield nullptr;
    }
    swapAndTapAnimation->setAlpha(alphaCurve.evaluate(1));
    for (float t = 0; t < pauseBetweenAnimations; t += frameTime()) {
      pieceAnimator->ProgressTapPieceAnimation(t / whole);
      co_yield nullptr;
    }
    // The pause ends below the full progress, so the last state is set by hand before the next
    // round.
    pieceAnimator->ProgressTapPieceAnimation(1);
    pieceAnimator->StartNextIteration();
  }
}
Step TutorialView::AnimateSwap(Coord from, Coord to) {
  hasAlreadyStartedSwapAnimation_ = true;
  // Registered before the loop, which has no end of its own: terminating the fiber runs this. The
  // pieces go back to their places, and the cooldown that frame() counts down begins.
  co_yield Fiber::OnExit{[this] {
    cooldownForSwapAnimation_ = cooldownAfterInput;
    if (pieceAnimator) pieceAnimator->Reset();
  }};
  const Vec3 start = PositionOf(from), end = PositionOf(to);
  // Sideways is tested first, so a diagonal pair counts as left or right. Up is what remains when
  // y does not get smaller.
  const std::string& name = to.x < from.x   ? swapAnimationLeftName
                            : to.x > from.x ? swapAnimationRightName
                            : to.y < from.y ? swapAnimationDownName
                                            : swapAnimationUpName;
  const Curve& way = from.x == to.x ? swapVerticalCurve : swapHorizontalCurve;
  const float whole = pauseBetweenAnimations + swapAnimationSpeed;
  for (;;) {
    swapAndTapAnimation->set(0, name, false);
    // Counts plain seconds for the pieces across both loops, while t is scaled by the speed for
    // the hand.
    float passed = 0;
    for (float t = 0; t <= 1; t += frameTime() * swapAnimationSpeed, passed += frameTime()) {
      swapAndTapAnimation->setAlpha(alphaCurve.evaluate(t));
      // The clamp keeps the hand between the two cells when the curve goes past its ends.
      swapAndTapGraphics->setPosition(start + (end - start) * std::clamp(way.evaluate(t), 0.f, 1.f));
      pieceAnimator->ProgressSwapPieceAnimation(passed / whole);
      co_yield nullptr;
    }
    swapAndTapAnimation->setAlpha(alphaCurve.evaluate(1));
    for (float t = 0; t < pauseBetweenAnimations; t += frameTime(), passed += frameTime()) {
      pieceAnimator->ProgressSwapPieceAnimation(passed / whole);
      co_yield nullptr;
    }
    pieceAnimator->ProgressSwapPieceAnimation(1);
    pieceAnimator->StartNextIteration();
  }
}

// A press stops the hand at once; a swap comes back after a while.
void TutorialView::frame() {
  if (!visualBoard_) return;
  // Comes before the check below, so the cooldown starts to count in the very frame of the press.
  if (engine::input::primaryWentDown()) Fiber::TerminateIfAble(fiber_);
  if (!fiber_->IsTerminated()) {
    fiber_->Step();
  } else if (hasAlreadyStartedSwapAnimation_ && cooldownForSwapAnimation_ > 0) {
    // Reached for a swap alone, since a tap does not set the flag. With a cooldown of 1 and frames
    // of 0.25, the swap returns in the fourth frame.
    cooldownForSwapAnimation_ -= frameTime();
    if (cooldownForSwapAnimation_ <= 0 && cachedInputMask_.size() > 1)
      StartSwap(cachedInputMask_[0], cachedInputMask_[1]);
  }
}

}  // namespace DunmereGameBoard::Tutorials
