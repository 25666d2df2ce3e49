/*
 * Fires two heads from a rocket in opposite directions and hits the cells they enter. The death
 * sequence builds a busy state holding both heads, takes the rocket out of its cell and runs them
 * along the movement curve. Pieces ahead are locked first and unlocked one by one as a head
 * arrives, so the locking pass must come before the movement. Both heads share one attack scope
 * and the distance in the state, but stop separately.
 */
#include "board/powers/Rocket.h"

#include <mutex>

#include "board/kernel/BoardTime.h"
#include "board/powers/Seeker.h"
#include "board/rules/Carpets.h"
#include "board/rules/IGravitySystem.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(Rocket)
TYPE(RocketBlocker)
TYPE(CustomBattleAttackDamage)

namespace {

// Heads have a type of their own, which carries the battle damage of their rocket. One serves all heads of
// it.
const PieceDefinition& HeadDefinition(const CustomBattleAttackDamage* damage) {
  static std::mutex guard;
  static std::map<std::pair<std::int32_t, std::int32_t>, std::unique_ptr<PieceDefinition>> known;
  std::lock_guard lock(guard);
  // The key (-1, -1) stands for a rocket without battle damage. Definitions stay for the life of
  // the program, so the returned reference remains valid after the lock is released.
  auto& definition =
      known[damage ? std::pair(damage->battleDamage, damage->battleDamageCap) : std::pair(-1, -1)];
  if (!definition) {
    definition = std::make_unique<PieceDefinition>();
    definition->id = "RocketHead";
    definition->boardLayer = 0;
    if (damage) {
      auto copy = std::make_shared<CustomBattleAttackDamage>();
      copy->battleDamage = damage->battleDamage;
      copy->battleDamageCap = damage->battleDamageCap;
      definition->components.push_back(copy);
    }
  }
  return *definition;
}

}  // namespace

RocketHead::RocketHead(Coord dir, Coord origin, GameBoardBase& board, BoardEngine::AttackScope* scope,
                       const CustomBattleAttackDamage* damage)
    : Piece(HeadDefinition(damage), board), Origin(origin), Dir(dir), Scope(scope), carried_(board) {
  // The head is its own occupancy and reports At as its single coordinate, without being entered
  // in a cell.
  occupancy_ = this;
  Enter(origin);
}

void RocketHead::Enter(Coord at) {
  At = at;
  // Set directly because SetPrimaryCell does nothing for a head.
  primaryCell_ = Board().Cells.Get(at, OnlyEnabledCells);
}

void Rocket::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence([this](Piece* p) { return DeathSequence(p); });
}

Step Rocket::DeathSequence(Piece* piece) const {
  GameBoardBase& board = piece->Board();
  auto* payload = piece->States.GetState<SeekerPayload>();
  Cell* cell = piece->GetCell();
  if (piece->IsBusy()) {
    engine::logError("Rocket hit when already busy with " + piece->Busyness.GetBusyReason());
    co_return;
  }
  if (!payload && !cell) co_return;
  // A carried rocket fires from the payload's target and needs no cell of its own.
  Coord origin = payload ? payload->Target : cell->coord;
  AttackScope* scope = board.GetSystem<AttackSystem>()->CreateAttackScope(MatchColors::None);
  auto* damage = piece->GetComponent<CustomBattleAttackDamage>();
  auto* state = board.Make<ActiveRocketState>(this);
  for (Coord d : {dir, -dir}) state->heads.push_back(board.Make<RocketHead>(d, origin, board, scope, damage));
  // The head going against dir stops once it has entered distance 15; the other keeps MaxLength 0
  // and has no such limit.
  state->heads[1]->MaxLength = 15;
  piece->Busyness.Set(state);
  if (auto* carpets = board.GetSystem<CarpetAttackSystem>()) carpets->TryHitCell(cell);
  piece->SetCell(nullptr);
  co_yield RocketHeadUtility::RunRocketHeads(state, movementCurve, &board);
}

namespace RocketHeadUtility {
namespace {

// Locks everything ahead of the heads, up to and with the first blocker, so that nothing moves out of their
// way.
void VisitAllTargets(ActiveRocketState& state, PieceLocks& locks, Pieces& pieces) {
  // IsStopped serves here as a scratch mark for the end of the locked path. RunRocketHeads clears
  // it again before anything moves.
  for (RocketHead* head : state.heads) head->IsStopped = false;
  for (std::int32_t distance = 0; distance < state.maxDistance; ++distance)
    for (RocketHead* head : state.heads) {
      if (head->IsStopped) continue;
      Coord at = head->CellAfter(distance);
      locks.LockPiece(pieces.GetMainPieceAt(at, OnlyEnabledCells));
      head->IsStopped = HasRocketBlocker(pieces, at);
    }
}

void EnterCell(RocketHead& head, std::int32_t distance, PieceLocks& locks, IGravitySystem& gravity,
               Pieces& pieces) {
  constexpr float gravityBlock = 0.3f;
  head.Enter(head.CellAfter(distance));
  gravity.BlockCellForSeconds(head.At, gravityBlock);
  // Read before the hit, which may destroy the blocker; the head must stop even then.
  bool blocked = HasRocketBlocker(pieces, head.At);
  locks.UnlockPiece(pieces.GetMainPieceAt(head.At, OnlyEnabledCells));
  head.Scope->DirectHitCell(head.At, HitType::Power, &head);
  // A target above the board may have stopped it just now.
  head.IsStopped |= (blocked && distance > 0) || (head.MaxLength >= 1 && distance >= head.MaxLength);
}

}  // namespace

bool HasRocketBlocker(const Pieces& pieces, Coord target) {
  const Piece* piece = pieces.GetMainPieceAt(target, OnlyEnabledCells);
  return piece && piece->GetComponent<RocketBlocker>();
}

Step RunRocketHeads(ActiveRocketState* state, engine::Curve movementCurve, GameBoardBase* board) {
  Pieces& pieces = board->Pieces;
  IGravitySystem& gravity = *board->GetSystem<IGravitySystem>();
  auto* locks = board->Make<PieceLocks>();
  VisitAllTargets(*state, *locks, pieces);
  for (RocketHead* head : state->heads) head->IsStopped = false;
  std::int32_t next = 0;
  for (float time = 0; time < movementCurve.duration(); time += BoardTime::DeltaTime()) {
    // Catches up on cells skipped in a long frame: if the distance jumps from 0.5 to 2.4, next
    // goes from 1 to 3 and cells 1 and 2 are both entered. The origin is entered once the distance
    // exceeds 0.
    for (; state->traveledDistance > static_cast<float>(next); ++next)
      for (RocketHead* head : state->heads)
        if (!head->IsStopped) EnterCell(*head, next, *locks, gravity, pieces);
    state->traveledDistance = movementCurve.evaluate(time);
    co_yield nullptr;
  }
  for (RocketHead* head : state->heads) head->IsStopped = true;
  // Frees what no head reached, such as pieces locked beyond the end of the curve.
  locks->ReleaseAllLockedPieces();
}

}  // namespace RocketHeadUtility
}  // namespace DunmereGameBoard
