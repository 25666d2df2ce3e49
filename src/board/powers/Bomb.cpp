/*
 * Turns the death of a bomb into a blast that runs as board logic. DeathSequence finds the centre
 * and size, holds gravity over the square and hands Run to the board. Run waits for the buildup,
 * locks the pieces in the square and starts one delayed attack for each cell, all sharing one
 * attack scope and one set of locks.
 */
#include "board/powers/Bomb.h"

#include "board/kernel/BoardTime.h"
#include "board/kernel/CarriedWay.h"
#include "board/powers/PowerPieces.h"
#include "board/powers/Seeker.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(Bomb)

void Bomb::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence([this](Piece* p) { return DeathSequence(p); });
}

// The blast goes on after the bomb itself is gone.
Step Bomb::DeathSequence(Piece* piece) const {
  GameBoardBase& board = piece->Board();
  auto* payload = piece->States.GetState<SeekerPayload>();
  // A seeker's target takes precedence over the bomb's own cell; with neither there is no centre
  // and no blast.
  if (!payload && !piece->GetCell()) co_return;
  Coord centre = payload ? payload->Target : piece->GetCell()->coord;
  auto* square = piece->GetComponent<SquareAttackFormation>();
  std::int32_t size = square ? square->size : 1;
  BombUtility::BlockGravityAtCellsForSeconds(centre, size, 0, blastUnitPerSecond,
                                             *board.GetSystem<IGravitySystem>());
  board.RunLogic(BombUtility::Run(piece, centre, 0, blastUnitPerSecond, nullptr, size));
}

namespace BombUtility {
namespace {

float SecondsPerCell(float blastUnitPerSecond) {
  // A speed of zero or less means no delay between rings, and avoids the division.
  return blastUnitPerSecond > 0 ? 1 / blastUnitPerSecond : 0;
}

Step DelayedAttack(Piece* attacker, Coord aim, float delay, AttackScope* scope, PieceLocks* locks) {
  // Made before the wait and read after it, so that the aim is corrected by the way reported at
  // the time of the attack.
  const CarriedWay carried(attacker->Board());
  co_yield BoardTime::Wait(delay);
  const Coord target = aim + carried();
  // The cell is unlocked just before its own attack, not when the whole blast ends.
  locks->UnlockPiecesAt(target, attacker->Board().Cells);
  scope->AttackCell(target, HitType::Power, attacker);
}

}  // namespace

void BlockGravityAtCellsForSeconds(Coord origin, std::int32_t size, float buildupTime,
                                   float blastUnitPerSecond, IGravitySystem& gravity) {
  // Size 3 at 6 cells per second without buildup blocks each cell for 0.5 seconds.
  float seconds = SecondsPerCell(blastUnitPerSecond) * static_cast<float>(size) + buildupTime;
  for (Coord offset : SquareAttackFormation::OfSize(size))
    gravity.BlockCellForSeconds(origin + offset, seconds);
}

Step Run(Piece* piece, Coord at, float buildupTime, float blastUnitPerSecond,
         std::function<void(Piece*)> buildupDone, std::int32_t size) {
  GameBoardBase& board = piece->Board();
  const CarriedWay carried(board);
  co_yield BoardTime::Wait(buildupTime);
  at = at + carried();
  if (buildupDone) buildupDone(piece);
  auto* locks = board.Make<PieceLocks>();
  AttackScope* scope = board.GetSystem<AttackSystem>()->CreateAttackScope(MatchColors::None);
  std::vector<Step> attacks;
  for (Coord offset : SquareAttackFormation::OfSize(size)) {
    locks->LockPiece(board.Pieces.GetMainPieceAt(at + offset, OnlyEnabledCells));
    // At 2 cells per second, a cell at distance 1 has no delay and one at distance 3 waits 1
    // second.
    float delay = SecondsPerCell(blastUnitPerSecond) * (offset.Magnitude() - 1);
    attacks.push_back(DelayedAttack(piece, at + offset, delay, scope, locks));
  }
  co_yield FiberHelper::RunParallel(std::move(attacks));
  // Frees what is still locked once all attacks have finished.
  locks->ReleaseAllLockedPieces();
}

}  // namespace BombUtility
}  // namespace DunmereGameBoard
