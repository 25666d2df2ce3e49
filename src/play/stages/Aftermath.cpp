/*
 * Plays the bonus that follows a won level as a chain of coroutines. Run waits for the board to
 * settle, turns the moves left into power pieces and then detonates them, telling the responder of
 * the hits. Both phases share skipRequested_, which cuts their delays short and ends the
 * detonation loop early.
 */
#include "play/stages/Aftermath.h"

#include "board/powers/PowerPieces.h"
#include "engine/core/Environment.h"
#include "foundation/fibers/FiberHelper.h"

namespace play {

Step Aftermath::Run() {
  if (!responder_) co_return;  // nobody counts what it would earn
  responder_->AftermathStarted(*this, stage_);
  while (!stage_.IsBoardStable() && !skipRequested_) co_yield nullptr;
  co_yield TransformMovesToPowerPieces();
  co_yield DetonatePowerPieces();
}

Step Aftermath::WaitOrSkip(float delay) {
  while (delay > 0 && !skipRequested_) {
    delay -= engine::environment().delta;
    co_yield nullptr;
  }
}

Step Aftermath::PlaceOne(std::int32_t index, std::int32_t movesLeft) {
  static constexpr const char* powerPieceTypesToUse[] = {"b", "v"};
  co_yield WaitOrSkip(0.1f * static_cast<float>(index));
  MoveTransformedIntoPowerPiece(movesLeft);
  std::string id = powerPieceTypesToUse[random_.Range(0, 2)];
  co_yield stage_.PowerPieceUtility().PlacePowerPieceOfType(id, [this](Coord at) { return FlyTo(at); });
}

// What matches or falls there meanwhile finishes first.
Step Aftermath::FlyTo(Coord at) {
  co_yield (animation_ ? animation_ : this)->Animate(at);
  const Cell* cell = stage_.GameBoard().Cells.GetAll(at);
  while (cell->GetPiece() && cell->GetPiece()->IsBusy()) co_yield nullptr;
}

Step Aftermath::TransformMovesToPowerPieces() {
  const std::int32_t moves = stage_.GameBoard().MovesTracker.CurrentMoves();
  std::vector<Step> placements;
  // With 3 moves the calls are (0, 3), (1, 2) and (2, 1), so the placements start after delays of
  // 0, 0.1 and 0.2.
  for (std::int32_t i = 0; i < moves; ++i) placements.push_back(PlaceOne(i, moves - i));
  co_yield FiberHelper::RunParallel(std::move(placements));
}

void Aftermath::Report(Piece* piece) {
  if (responder_) responder_->PowerPieceDetonated(piece);
  PowerPieceDetonated(piece);
}

Step Aftermath::DetonatePowerPieces() {
  auto& powers = stage_.PowerPieceUtility();
  engine::ScopedToken hit = powers.PowerPieceHit.add([this](Piece* piece) { Report(piece); });
  // Starts as true so that at least one attempt is made; without a skip, the loop ends once an
  // attempt finds nothing and the board is stable.
  for (bool detonated = true; !skipRequested_ && (detonated || !stage_.IsBoardStable());) {
    co_yield WaitOrSkip(0.1f);
    detonated = powers.TryDetonateAPowerPiece() != nullptr;
  }
  // After a skip, the power pieces still on the board are reported without being detonated, so the
  // responder still hears of them.
  if (skipRequested_)
    for (Piece* piece : powers.IteratePowerPiecesOnBoard()) Report(piece);
}

}  // namespace play
