/*
 * When its piece is removed, spawns an effect at the sum of the piece's and the pivot's positions,
 * passed through InFront().
 */
#include "boardview/pieces/VisualRemovalEffect.h"

#include "boardview/pieces/InFront.h"

namespace DunmereGameBoard {

TYPE(VisualRemovalEffect)

void VisualRemovalEffect::OnInitialized() {
  Piece().Removed.add(engine::UntilGone<Component>(this), [this] {
    VisualBoard().Pool().SpawnEffectInstance(effect.get(), InFront(place()->position() + pivot->position()),
                                             object()->layer());
  });
}

}  // namespace DunmereGameBoard
