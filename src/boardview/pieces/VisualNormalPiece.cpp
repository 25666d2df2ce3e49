/*
 * Shows a coloured piece by switching on the pivot of its colour, and lays an overlay and an
 * outline over that pivot for hints, highlights and invalid taps. The sprite, scale and position
 * of both are copied from the active pivot when an animation starts, so ReflectState() has to have
 * chosen one before. The animations are fibers that the frame() methods step.
 */
#include "boardview/pieces/VisualNormalPiece.h"

#include <algorithm>

#include "board/rules/Goals.h"
#include "board/rules/PortalSystem.h"
#include "engine/core/Environment.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(InvalidNormalPieceTapVisuals)
TYPE(VisualNormalPiece)

void InvalidNormalPieceTapVisuals::VisualizeInvalidTap() {
  fiber_.Start(ShakeAboutZ(place(), initialEuler_, eulerShakeZCurve, eulerShakeZDuration));
  // ShowOverlayOnly() calls Reset() on its own invalidShake, which puts the angle back but does
  // not end fiber_.
  if (visualOutline) visualOutline->ShowOverlayOnly(overlayCurve);
}

void VisualNormalPiece::OnInitialized() {
  Ref<Component> self = this;
  if (travelParticles) travelParticles->stop();
  colorState_ = Piece().States.GetState<ColorableState>();
  // Without a ColorableState none of the handlers below are added, so PieceWasHit() and
  // ReflectState() can count on colorState_.
  if (!colorState_)
    return engine::logError("A coloured piece '" + Piece().Definition().id + "' has no colour");
  colorState_->ColorChanged.add(self, [this] { ReflectState(); });
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { PieceWasHit(); });
  VisualPiece->Landed.add(self, [this] {
    if (travelParticles) travelParticles->stop();
  });
  VisualPiece->StartedFalling.add(self, [this] {
    if (travelParticles) travelParticles->play();
  });
  if (invalidShake) invalidShake->Initialize();
  ReflectState();
  Hide();
}

void VisualNormalPiece::ReflectState() {
  // The colours are compared as whole values, so a pivot is on only when its colour equals the
  // state's exactly.
  for (const ColorPivot& p : colorPivots)
    if (p.pivot) p.pivot->setActive(p.color == colorState_->colors);
}

void VisualNormalPiece::PieceWasHit() {
  // No hit particles if the object has its own destruction handler, or if the piece is being
  // collected for a goal or has a PortalEntryState.
  if (object()->get<IVisualPieceDestructionHandler>() ||
      Piece().States.HasState<PieceCollectedForGoalState>() || Piece().States.HasState<PortalEntryState>())
    return;
  VisualBoard().Pool().SpawnEffectInstance(particleEffectPrefab.get(), place()->position() - Vec3{0, 0, 1},
                                           object()->layer(), {colorState_});
}

const VisualNormalPiece::ColorPivot* VisualNormalPiece::ActivePivot() const {
  auto active = std::find_if(colorPivots.begin(), colorPivots.end(),
                             [](const ColorPivot& p) { return p.pivot && p.pivot->active(); });
  return active == colorPivots.end() ? nullptr : &*active;
}

void VisualNormalPiece::SetUpFromActivePivot(bool withOutline, float alpha) {
  const ColorPivot* active = ActivePivot();
  if (!active) return;
  Place* pivot = active->pivot->place();
  auto match = [&](const Ref<engine::SpriteRenderer>& r, float size) {
    // With a pivot scale of 2 and an outlinePercentageSize of 1.1, the outline gets 2.2 and the
    // overlay, with size 1, gets 2.
    r->sprite = active->sprite->sprite;
    r->place()->setScale(pivot->scale() * size);
    r->place()->setWorldPosition(pivot->worldPosition().xy());
  };
  overlay->object()->setActive(true);
  outline->object()->setActive(withOutline);
  if (withOutline) match(outline, outlinePercentageSize);
  match(overlay, 1);
  overlay->color = {1, 1, 1, alpha};
}

void VisualNormalPiece::Hide() {
  if (overlay) overlay->object()->setActive(false);
  if (outline) outline->object()->setActive(false);
  if (outlineParticles) outlineParticles->stop();
}

Step VisualNormalPiece::FullAnimation(float delay, float duration) {
  co_yield FiberHelper::Wait(delay);
  // Registered after the wait, so ending the fiber during the delay does not call Hide().
  co_yield Fiber::OnExit{[self = Ref<VisualNormalPiece>(this)] {
    if (self) self->Hide();
  }};
  SetUpFromActivePivot(true, outlineAlphaCurve.evaluate(0));
  if (outlineParticles) outlineParticles->play();
  // Read after the set-up, which has just written this scale. Each frame multiplies rest and not
  // the current scale, so the curve's factors do not pile up.
  Vec3 rest = outline->place()->scale();
  // With a duration of 0.5, a time of 0.25 gives t = 0.5. A duration of 0 skips the loop, so
  // nothing is divided by it.
  for (float time = 0; time < duration && outline; time += engine::environment().delta) {
    float t = time / duration, alpha = outlineAlphaCurve.evaluate(t);
    outline->color = {1, 1, 1, alpha};
    outline->place()->setScale(rest * outlineScaleCurve.evaluate(t));
    overlay->color = {1, 1, 1, alpha};
    co_yield nullptr;
  }
}

void VisualNormalPiece::ShowOverlayOnly(Curve overlayAlphaCurve) {
  if (invalidShake) invalidShake->Reset();
  outlineFiber_.Start(OverlayAnimation(std::move(overlayAlphaCurve), 1, false));
}

Step VisualNormalPiece::OverlayAnimation(Curve overlayAlphaCurve, float multiplier, bool withParticles) {
  co_yield Fiber::OnExit{[self = Ref<VisualNormalPiece>(this)] {
    if (self) self->Hide();
  }};
  SetUpFromActivePivot(false, overlayAlphaCurve.evaluate(0));
  if (withParticles && outlineParticles) outlineParticles->play();
  co_yield FiberAnimation::Animate(0, overlayAlphaCurve,
                                   [self = Ref<VisualNormalPiece>(this), multiplier](float v) {
                                     // Tested at each call, since the piece or its overlay may be
                                     // gone while the animation runs. A curve value of 0.8 with a
                                     // multiplier of 0.5 gives an alpha of 0.4.
                                     if (self && self->overlay)
                                       self->overlay->color = {1, 1, 1, v * multiplier};
                                   });
}

}  // namespace DunmereGameBoard
