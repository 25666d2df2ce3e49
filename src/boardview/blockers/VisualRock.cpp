/*
 * Shows the hit points that are left by switching objects on and off, and answers hits with
 * effects and a shake. OnInitialized finds the health state, subscribes to hits and sets the first
 * picture; after that each hit goes through PieceOnWasHit.
 */
#include "boardview/blockers/VisualRock.h"

#include <algorithm>

#include "boardview/pieces/InFront.h"
namespace DunmereGameBoard {

TYPE(VisualRock)

void VisualRock::OnInitialized() {
  pieceHealth_ = Piece().States.GetStateImplementing<IHealthState>();
  if (!pieceHealth_)
    return engine::logError("'" + Piece().Definition().id + "' shows hit points but has none");
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { PieceOnWasHit(); });
  // Nothing was hit yet, so objects that are switched off here leave no effect.
  ReflectState(false);
}

void VisualRock::ReflectState(bool fromHit) {
  const std::int32_t left = pieceHealth_->GetHitPoints();
  for (std::size_t i = 0; i < hitStates.size(); ++i) {
    const auto number = static_cast<std::int32_t>(i) + 1;
    // Object i stands for i + 1 hit points. With 2 left, Single shows only the object at index 1,
    // while Layered shows those at 0 and 1.
    const bool was = hitStates[i]->active(), is = mode == Mode::Single ? left == number : left >= number;
    hitStates[i]->setActive(is);
    // Only an object that this hit has hidden leaves an effect, and the list of effects may be
    // shorter than the list of objects.
    if (!fromHit || !was || is || i >= hitStateRemovalEffects.size()) continue;
    Vec3 at = VisualPiece->place()->parent()->pointFromWorld(hitStates[i]->place()->worldPosition());
    VisualBoard().Pool().SpawnEffectInstance(hitStateRemovalEffects[i].get(), at - Vec3{0, 0, 1},
                                             object()->layer());
  }
}

void VisualRock::PieceOnWasHit() {
  // With such a handler on the object a hit changes nothing here, not even the objects for the hit
  // points.
  if (object()->get<IVisualPieceDestructionHandler>()) return;
  ReflectState(true);
  const auto& effect = pieceHealth_->GetHitPoints() > 0 ? hitEffect : destroyEffect;
  VisualBoard().Pool().SpawnEffectInstance(effect.get(), InFront(place()->position()), object()->layer());
  if (shakePivot)
    animFiber_.Start(FiberAnimation::ShakeDecreasingLocalPosition(shakePivot, 0.5f, shakeAmount, 50, 0));
}

}  // namespace DunmereGameBoard
