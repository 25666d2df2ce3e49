/*
 * Keeps an animator in step with a piece's hit points: at the start it plays the matching state's
 * idle, and after a hit that state's effect and transition. A hit is left alone if the object has
 * a destruction handler.
 */
#include "boardview/blockers/VisualBox.h"

#include <algorithm>

#include "boardview/pieces/InFront.h"
namespace DunmereGameBoard {

TYPE(VisualBox)

void VisualBox::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) {
    if (!object()->get<IVisualPieceDestructionHandler>()) ReflectState(true);
  });
  ReflectState(false);
}

void VisualBox::ReflectState(bool fromHit) {
  auto* health = Piece().States.GetState<HealthState>();
  auto state = std::ranges::find_if(
      states, [&](const State& s) { return health && s.hitPoints == health->hitPoints; });
  // Without health, or without a state for this count, the picture stays as it was.
  if (state == states.end()) return;
  if (!fromHit) return animator->play(state->idleAnimationName, 0, 1);
  VisualBoard().Pool().SpawnEffectInstance(state->hitEffect.get(), InFront(place()->position()),
                                           object()->layer());
  animator->play(state->transitionToAnimationName, 0);
}

}  // namespace DunmereGameBoard
