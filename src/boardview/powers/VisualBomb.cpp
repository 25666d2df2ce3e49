/*
 * Shows bombs going off. When the death sequence of the piece starts, the bomb either explodes at
 * once or gets a LateExplosion, which counts down, calls Explode and then destroys the object.
 * Explode spawns the end effects and starts the haptic feedback. Apart from that, a board system
 * shakes the view when a bomb is hit, unless a combo has removed it.
 */
#include "boardview/powers/VisualBomb.h"

#include "board/powers/PowerComboSystem.h"
#include "board/powers/PowerPieces.h"
#include "board/powers/Seeker.h"
#include "boardview/effects/VisualRippleSystem.h"
#include "boardview/stage/VisualBoardShake.h"

namespace DunmereGameBoard {

TYPE(VisualBomb)
TYPE(LateExplosion)
TYPE(VisualBombShake)

void VisualBomb::OnInitialized() {
  PowerPieceBody::OnInitialized();
  Piece().DeathSequenceStarted.add(Ref<Component>(this), [this] {
    Vec3 at = place()->position();
    if (auto* payload = Piece().States.GetState<SeekerPayload>())
      at = {payload->Target.ToVector2() + VisualBoard().PieceOffset().xy(), at.z};
    // The board sets all bombs of a magic piece off at once; the eye gets them one row after the other.
    float delay = Piece().States.HasState<SpawnedByMagicState>()
                      ? secondsPerRow * (VisualBoard().GetBoardRect().max().y - at.y)
                      : 0;
    // The delay grows with the distance below the board's upper edge: with 0.1 seconds per row,
    // the edge at y 8 and the bomb at y 5, it is 0.3. Bombs that no magic piece spawned have none.
    if (delay > 0)
      object()->add<LateExplosion>()->delay = delay;
    else
      Explode(at);
  });
}

void VisualBomb::Explode(Vec3 at) {
  auto* ripples = VisualBoard().object()->get<VisualRippleSystem>();
  for (const auto& effect : endEffects)
    VisualBoard().Pool().SpawnEffectInstance(effect.get(), at - Vec3{0, 0, 2}, object()->layer(), {ripples});
  VisualBoard().HapticFeedback().StartHapticFeedback(hapticFeedbackType);
}

void LateExplosion::frame() {
  // The frame that uses up the rest of the delay goes on to explode. DoDestroy of this component
  // is empty, so the object has to be destroyed here.
  if ((delay -= engine::environment().delta) > 0) return;
  if (auto* bomb = object()->get<VisualBomb>()) bomb->Explode(place()->position());
  engine::destroy(object());
}

Step VisualBomb::RunComboAnimation() {
  skeletal->place()->setPosition(skeletal->place()->position() - Vec3{0, 0, 4});
  skeletal->set(0, comboAnimationName, false);
  // Holds the caller's sequence for the build-up time from the board's own combo settings,
  // whatever the length of the animation.
  co_yield Fiber::Wait(SettingsOf<BombComboSettings>(*VisualBoard().Board()).buildupTime);
}

void VisualBombShake::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  Ref<VisualBoardShake> shake = visualBoard.object()->get<VisualBoardShake>();
  gameBoard.Attacking()->PieceHit.add(Ref<Component>(this), [this, shake](const HitInfo& hit) {
    if (shake && hit.piece->GetComponent<Bomb>() && !hit.piece->States.HasState<RemovedByComboState>())
      shake->Shake(shakeAmount, shakeDuration);
  });
}

}  // namespace DunmereGameBoard
