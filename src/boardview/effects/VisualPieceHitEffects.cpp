/*
 * Listens for hits on its piece and spawns either the hit or the death effect from the board's
 * pool, slightly in front of the piece. With neither effect assigned it doesn't subscribe at all.
 */
#include "boardview/effects/VisualPieceHitEffects.h"

#include <algorithm>

#include "board/kernel/Health.h"

namespace DunmereGameBoard {

TYPE(VisualPieceHitParticles)
TYPE(VisualPieceHitEffects)

void VisualPieceHitEffects::OnInitialized() {
  if (!hitEffect && !deathEffect) return;
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo& hit) {
    // A piece with its own destruction handler is left to it, unless the hit effect is forced.
    if (!forceAlwaysDoHitEffect && object()->get<IVisualPieceDestructionHandler>()) return;
    auto* health = Piece().States.GetStateImplementing<IHealthState>();
    Vec3 at = place()->position();
    // A piece without health counts as surviving. A hit passes the attack's colours and a death
    // the piece's own colour state, in both cases as the first parameter, where
    // BoardColorableParticles looks.
    if (!health || health->GetHitPoints() != 0)
      VisualBoard().Pool().SpawnEffectInstance(hitEffect.get(), at - Vec3{0, 0, 1}, object()->layer(),
                                               TellsHealth()
                                                   ? EffectParameters{hit.attackInfo.matchColours, health}
                                                   : EffectParameters{hit.attackInfo.matchColours});
    else
      VisualBoard().Pool().SpawnEffectInstance(
          deathEffect.get(), {at.x, at.y, std::min(at.z - 1, -1.0f)}, object()->layer(),
          TellsHealth() ? EffectParameters{Piece().States.GetState<ColorableState>(), health}
                        : EffectParameters{Piece().States.GetState<ColorableState>()});
  });
}

}  // namespace DunmereGameBoard
