/*
 * Keeps a countdown that says whether the board is at rest. Piece events, hits, moves and shuffles
 * restart it, as does each tick with running logic, falling pieces or blocked cells; only quiet
 * ticks lower it.
 */
#include "board/rules/StabilityMonitoringSystem.h"

#include "board/rules/ShuffleSystem.h"

namespace DunmereGameBoard {

StabilityMonitoringSystem::StabilityMonitoringSystem(GameBoard& gameBoard) : gameBoard_(gameBoard) {
  auto unstable = [this](Piece*) { BecomeUnstable(); };
  gameBoard.Pieces.PieceAdded.add(unstable);
  gameBoard.Pieces.PieceRemoved.add(unstable);
  gameBoard.Pieces.PieceCollectedForGoal.add(unstable);
  gameBoard.Input.MadeMove.add([this](const SwapInputInfo&) { BecomeUnstable(); });
}

void StabilityMonitoringSystem::Start() {
  gravity_ = gameBoard_.GetSystem<IGravitySystem>();
  gameBoard_.Attacking()->PieceHit.add([this](const HitInfo&) { BecomeUnstable(); });
  if (auto* shuffle = gameBoard_.GetSystem<ShuffleSystem>())
    shuffle->OnShuffleMadeChanges.add([this] { BecomeUnstable(); });
  settleFrames_ = 0;
}

void StabilityMonitoringSystem::BecomeUnstable() {
  // Two quiet ticks in a row are needed: the count goes 2, 1, 0, and anything happening in between
  // sets it back to 2.
  constexpr std::int32_t settleDurationFrames = 2;
  settleFrames_ = settleDurationFrames;
  BoardBecameUnstable();
}

// A cell that still keeps pieces from falling in is a hole about to be filled: nothing is decided before.
void StabilityMonitoringSystem::Tick() {
  if (gameBoard_.IsLogicRunning() || gravity_->AnyFalling() || gravity_->AnyCellGravityBlocked())
    BecomeUnstable();
  else if (settleFrames_ > 0)
    --settleFrames_;
}

}  // namespace DunmereGameBoard
