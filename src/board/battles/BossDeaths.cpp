/*
 * Gives pieces a death that takes time: the state is told first, so that listeners can react, and
 * then the sequence waits.
 */
#include "board/battles/BossDeaths.h"

#include "board/kernel/BoardTime.h"

namespace DunmereGameBoard {

TYPE(DelayedCollectState)
TYPE(DelayedCollect)
TYPE(KrakenState)
TYPE(Kraken)

void DelayedCollect::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence([this](Piece* dying) { return Die(dying); });
}
Step DelayedCollect::Die(Piece* piece) const {
  piece->States.GetState<DelayedCollectState>()->DeathStarted();
  co_yield BoardTime::Wait(delayBeforeCollect);
  // Collected between the two waits, so the goal counts the piece before its death is over.
  piece->Board().Pieces.CollectForGoal(piece);
  co_yield BoardTime::Wait(delayBeforeDeath);
}

void Kraken::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence([this](Piece* dying) { return Die(dying); });
}
Step Kraken::Die(Piece* piece) const {
  piece->States.GetState<KrakenState>()->DeathStarted();
  co_yield BoardTime::Wait(DeathDuration);
}

}  // namespace DunmereGameBoard
