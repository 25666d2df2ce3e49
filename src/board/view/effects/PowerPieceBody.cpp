/*
 * Replays a power piece's spawn animation, followed by its looping idle, when a busy-state change
 * finds the piece spawning by merge or drop, or held by magic if the subclass counts that as
 * spawning.
 */
#include "board/view/effects/PowerPieceBody.h"

#include "board/powers/Magic.h"
#include "board/rules/MatchingSystem.h"

namespace DunmereGameBoard {

void PowerPieceBody::OnInitialized() {
  Piece().Busyness.BusyStateChanged.add(Ref<Component>(this), [this] {
    PieceBusyness& busy = Piece().Busyness;
    if (busy.Get<MergeSpawnBusyState>() || busy.Get<SpawnDropAnimationBusyState>() ||
        (SpawnsWhenMadeByMagic() && busy.Get<ControlledByMagicBusyState>()))
      PlaySpawnAnimation();
  });
}

void PowerPieceBody::PlaySpawnAnimation() {
  if (!skeletal) return;
  skeletal->set(0, spawnAnimationName, false);
  skeletal->queue(0, idleAnimationName, true);
  skeletal->update(0);
}

}  // namespace DunmereGameBoard
