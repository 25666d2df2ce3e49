/*
 * Shows the aftermath: the goal panel switches to the reward, rewards fly there from detonated
 * pieces, and leftover moves fly to the cells of the new power pieces. The widgets get the attempt
 * first and hook onto its aftermath factory; when an aftermath is created they subscribe to its
 * events or register as its placement animation. Both kinds of flight use local positions under
 * the widget, converted from world space.
 */
#include "play/stages/AftermathVisuals.h"

#include "foundation/fibers/FiberAnimation.h"
#include "foundation/sound/SoundWhenShown.h"

namespace DunmereGameBoard {

TYPE(AftermathRewardWidget)
TYPE(AftermathFlyingAnimation)
TYPE(AftermathMovesCountdownWidget)
TYPE(AftermathTransformMovesToEffectsWidget)

void AftermathRewardWidget::VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) {
  visualLevelAttempt_ = &visualLevelAttempt;
  created_ = visualLevelAttempt.AftermathFactory().AftermathCreated.add(
      [this](play::IAftermath& aftermath) { Show(aftermath); });
}

void AftermathRewardWidget::Show(play::IAftermath& aftermath) {
  goalLabel->setActive(false);
  rewardLabel->setActive(true);
  visualResponder_ = aftermath.VisualResponder();
  // Without a visual responder the labels have already switched, but no reward is created and no
  // flights start.
  if (!visualResponder_) return;
  detonated_ = aftermath.PowerPieceDetonated.add([this](Piece* piece) {
    // The piece must still have its cell when the event is raised, since the flight starts from
    // there.
    Vec2 cell = visualLevelAttempt_->BoardPosToWorldPos(piece->GetCell()->coord.ToVector2());
    Vec3 start = object()->place()->pointFromWorld({cell.x, cell.y, 0});
    Vec3 end = object()->place()->pointFromWorld(rewardAnchor->worldPosition());
    if (auto* reward = visualResponder_->CreateAftermathFlyingReward())
      fiberRunner_.Run(Fly(reward, start, end));
  });
  RectPlace* reward = visualResponder_->CreateAftermathReward();
  reward->setParent(rewardAnchor.get());
  reward->setPosition({0, 0, 0});
  reward->object()->setLayer(object()->layer(), true);
  reward->setAnchors({0, 0}, {1, 1});
  reward->setScale(1);
  reward->setSizeDelta({0, 0});
  reward->setAnchoredPosition({0, 0});
}

Step AftermathRewardWidget::Fly(play::IAftermathFlyingAnimation* reward, Vec3 from, Vec3 to) {
  co_yield reward->Animate(object()->place(), from, to);
  co_yield reward->Impact();
}

Step AftermathFlyingAnimation::Animate(Place* parent, Vec3 start, Vec3 end) {
  Place* place = object()->place();
  place->setParent(parent);
  object()->setLayer(parent->object()->layer(), true);
  place->setScale(1);
  if (startEffect) startEffect->play();
  co_yield FiberAnimation::Animate(baseDuration, [=, this](float t) {
    const float moved = movementCurve.evaluate(t);
    // The Y curve is added on top of the straight path: from y 0 to 10, with moved at 0.5 and a
    // curve value of 2, y is 7.
    place->setPosition({start.x + (end.x - start.x) * moved,
                        start.y + (end.y - start.y) * moved + yPositionCurve.evaluate(t), 0});
    place->setScale(scaleCurve.evaluate(t));
  });
}

Step AftermathFlyingAnimation::Impact() {
  // Registered before the early return below, so the object is destroyed whether or not there is
  // an impact effect.
  co_yield Fiber::OnExit{[self = Ref<Object>(object())] { engine::destroy(self.get()); }};
  if (impactSound) SoundWhenShown::Appeared(*impactSound);
  if (!impactEffect) co_return;
  impactEffect->play();
  while (impactEffect->playing()) co_yield nullptr;
}

// --- moves left over --------------------------------------------------------------------------------------

void AftermathMovesCountdownWidget::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  attempt.AftermathFactory().AftermathCreated.add(Ref<Component>(this), [this](play::IAftermath& aftermath) {
    aftermath.MoveTransformedIntoPowerPiece.add(Ref<Component>(this), [this](std::int32_t movesLeft) {
      // The event's number includes the move being spent, so the label shows one less: 3 becomes
      // 2, and the last move shows 0.
      movesLabel->setText(std::to_string(movesLeft - 1));
    });
  });
}

void AftermathTransformMovesToEffectsWidget::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  visualLevelAttempt_ = &attempt;
  attempt.AftermathFactory().AftermathCreated.add(Ref<Component>(this), [this](play::IAftermath& aftermath) {
    aftermath.SetPlacePowerPieceAnimation(this);
  });
}

Step AftermathTransformMovesToEffectsWidget::Animate(Coord endPosition) {
  const Vec2 cell = visualLevelAttempt_->BoardPosToWorldPos(endPosition.ToVector2());
  const Vec3 start = place()->pointFromWorld(startPos->worldPosition()),
             end = place()->pointFromWorld({cell.x, cell.y, 0});
  Ref<AftermathFlyingAnimation> effect = engine::instantiate(effectPrefab.get());
  co_yield effect->Animate(place(), start, end);
  // The impact runs on the widget's own runner, so Animate ends on arrival and the piece needn't
  // wait for the effect to finish. The effect may have been destroyed during the flight, hence the
  // check.
  if (effect) impacts_.Run(effect->Impact());
}

}  // namespace DunmereGameBoard
