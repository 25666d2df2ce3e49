/*
 * Lets a piece sound when it is hit, lands, spawns, turns, dies or goes, subscribing only where an
 * asset is set and playing through the board's sound player.
 */
#include "boardview/sound/SoundReactions.h"

#include "board/powers/Magic.h"
#include "boardview/core/Feedback.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/core/VisualPiece.h"

namespace DunmereGameBoard {

TYPE(SoundReactions)

void SoundReactions::OnInitialized() {
  Ref<Component> self = this;
  auto play = [this](const Asset<SoundEffectAsset>& sound) { VisualBoard().SoundPlayer().Play(sound.get()); };
  const engine::UntilGone<Component> toTheEnd(this);
  if (hit)
    Piece().WasHit.add(toTheEnd, [=, this](const HitInfo&) {
      // A removed piece drops its hit sound if `end` or `dying` is set; one still dying drops it
      // only for `dying`, since `end` has yet to come.
      const bool isLast = Piece().IsRemoved() ? end || dying : Piece().IsDying() && dying;
      if (!isLast) play(hit);
    });
  if (end) Piece().Removed.add(toTheEnd, [=, this] { play(end); });
  if (dying) Piece().DeathSequenceStarted.add(toTheEnd, [=, this] { play(dying); });
  if (land) VisualPiece->Landed.add(self, [=, this] { play(land); });
  // The event doesn't tell which state changed, so the handler asks for the two that mean a spawn.
  if (spawn)
    Piece().Busyness.BusyStateChanged.add(self, [=, this] {
      if (Piece().Busyness.Get<MergeSpawnBusyState>() || Piece().Busyness.Get<SpawnDropAnimationBusyState>())
        play(spawn);
    });
  if (turn)
    Piece().Busyness.BusyStateChanged.add(self, [=, this] {
      if (Piece().Busyness.Get<ControlledByMagicBusyState>()) play(turn);
    });
}

}  // namespace DunmereGameBoard
