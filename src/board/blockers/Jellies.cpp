/*
 * Installs a hit filter on jellies that tells clicks from other hits, and a timed death on
 * jellyfish, whose DeathDuration is read when the sequence starts.
 */
#include "board/blockers/Jellies.h"

#include "board/kernel/BoardTime.h"

namespace DunmereGameBoard {

TYPE(Jelly)
TYPE(JellyFishState)
TYPE(JellyFish)
TYPE(Honey)

void Jelly::PieceInitialized(Piece& piece) const {
  piece.InstallCustomHitFilter([](const HitInfo& hit) { return hit.attackInfo.hitType != HitType::Click; });
}

void JellyFish::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence([this](Piece*) { return BoardTime::Wait(DeathDuration); });
}

}  // namespace DunmereGameBoard
