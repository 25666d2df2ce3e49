/*
 * Puts the skeleton of a power piece into its idle at a phase taken from its cell, and plays the
 * spawn animation first when the piece turns busy with spawning or is revealed.
 */
#include "boardview/powers/PowerPieceBody.h"

#include <cmath>

#include "board/powers/Magic.h"
#include "board/rules/MatchingSystem.h"

namespace DunmereGameBoard {

// Neighbours idle out of step: where a piece appears tells how far it is into its idle.
float PowerPieceBody::IdleOffset() const {
  const engine::SkeletonData* data = skeletal ? skeletal->data() : nullptr;
  const auto* idle = data ? data->find(idleAnimationName) : nullptr;
  const Cell* cell = Piece().GetCell();
  if (!idle || !cell) return 0;
  // Only the fraction is kept, so the result stays below the idle's length: cell (1, 2) gives
  // 0.755 + 1.14 = 1.895, which is 0.895 of the duration.
  float share = static_cast<float>(cell->coord.x) * 0.755f + static_cast<float>(cell->coord.y) * 0.57f;
  return (share - std::floor(share)) * idle->duration;
}

void PowerPieceBody::OnInitialized() {
  if (skeletal) skeletal->current(0)->setTime(IdleOffset());
  Piece().Busyness.BusyStateChanged.add(Ref<Component>(this), [this] {
    PieceBusyness& busy = Piece().Busyness;
    if (busy.Get<MergeSpawnBusyState>() || busy.Get<SpawnDropAnimationBusyState>() ||
        (SpawnsWhenMadeByMagic() && busy.Get<ControlledByMagicBusyState>()))
      PlaySpawnAnimation();
  });
}

void PowerPieceBody::PlaySpawnAnimation() {
  if (!skeletal) return;
  auto spawn = skeletal->set(0, spawnAnimationName, false);
  skeletal->queue(0, idleAnimationName, true, spawn->duration() + IdleOffset());
  // A step of zero time, so that the new animation takes hold now without moving on.
  skeletal->update(0);
}

}  // namespace DunmereGameBoard
