/*
 * Moves targets sideways in step with the player's moves, and brings back those that respawn. Each
 * change of stage rebuilds the list of moving targets, and each move of the player advances their
 * counters. Respawning is split in two: the removal only notes place and id, and the next Tick
 * adds the new target.
 */
#include "board/battles/MovableTargets.h"

namespace DunmereGameBoard {

TYPE(MovableBattleTargetState, JsonId{"MovableBattleTargetState"})
TYPE(MovableBattleTarget)
TYPE(Respawner)

void MovableBattleTargetState::Initialized() {
  auto* own = piece->GetComponent<MovableBattleTarget>();
  if (own && !MoveInterval) MoveInterval = own->moveInterval;
}

std::int32_t HorizontalPingPongMovement::CalculateDelta(std::int32_t turn) const {
  const std::int32_t period = 2 * absoluteDistance_;
  // A distance of 0 gives a period of 0, by which one must not divide.
  const std::int32_t t = period ? turn % period : turn;
  // For a distance of 3 the period is 6, and turns 0 to 7 give 0, 1, 2, 3, 2, 1, 0, 1; for -3 the
  // same with a minus sign.
  const std::int32_t offset = t <= absoluteDistance_ ? t : period - t;
  return distance_ < 0 ? -offset : offset;
}

MovableBattleTargetSystem::MovableBattleTargetSystem(BattleTargetSystem& battleTargetSystem,
                                                     GameBoard& gameBoard)
    : battleTargetSystem_(battleTargetSystem), gameBoard_(gameBoard) {
  battleTargetSystem.StageChanged.add([this] { FindMovablePieces(); });
  gameBoard.Pieces.PieceRemoved.add([this](Piece* removed) {
    // The entries hold bare pointers to the piece and its states, so they must not outlive it.
    std::erase_if(movablePieces_, [removed](const MovablePiece& m) { return m.piece == removed; });
  });
}

void MovableBattleTargetSystem::Start() {
  gameBoard_.Input.MadeMove.add([this](const SwapInputInfo&) {
    for (MovablePiece& movable : movablePieces_) IncrementMove(movable);
  });
}

void MovableBattleTargetSystem::FindMovablePieces() {
  movablePieces_.clear();
  for (Piece* piece : battleTargetSystem_.BattleTargetPieces()) {
    auto* movable = piece->States.GetState<MovableBattleTargetState>();
    if (!movable || !movable->Enabled()) continue;
    // Has to come before the movement is built, which copies the distance and doubles it for its
    // period.
    movable->Distance = WithinReason(movable->Distance, "reach of a moving target");
    auto* target = piece->States.GetState<BattleTargetState>();
    movable->InitialPosition = {target->X, target->Y};
    movablePieces_.push_back({piece, target, movable, HorizontalPingPongMovement(movable->Distance)});
  }
}

void MovableBattleTargetSystem::IncrementMove(MovablePiece& m) {
  // Has a value above 0, as only targets that are Enabled get into the list.
  const std::int32_t interval = *m.Movable->MoveInterval;
  if (++m.Movable->MoveCounter % interval != 0) return;
  // With an interval of 2, the player's moves 2 and 4 bring turns 1 and 2, while 1 and 3 change
  // nothing.
  const std::int32_t turn = m.Movable->MoveCounter / interval;
  // Counted from the initial position and not from the last one, so errors can't add up.
  m.BattleTarget->SetPosition(m.Movable->InitialPosition + m.Movement.CalculateDeltaPosition(turn));
  // The collider has its own bounds, and bullets would go on hitting the old place without this.
  battleTargetSystem_.UpdateColliderBounds(m.piece);
}

void RespawnSystem::Start() {
  battleTargetSystem_.PieceAdded.add([this](Piece* target) { HandleTarget(target); });
  for (Piece* target : battleTargetSystem_.BattleTargetPieces()) HandleTarget(target);
}

void RespawnSystem::HandleTarget(Piece* target) {
  if (!target->GetComponent<Respawner>()) return;
  target->Removed.add([this, target] {
    const auto& state = *target->States.GetState<BattleTargetState>();
    // Copies what is needed while the target is still there; one that moves comes back where it
    // was last.
    piecesToRespawn_.push_back({state.X, state.Y, target->Definition().id, {}});
  });
}

void RespawnSystem::Tick() {
  if (piecesToRespawn_.empty()) return;
  // The list is emptied before the first AddPiece, so a target removed meanwhile is noted afresh
  // and waits for the next Tick.
  for (const PieceData& piece : std::exchange(piecesToRespawn_, {})) battleTargetSystem_.AddPiece(piece);
}

}  // namespace DunmereGameBoard
