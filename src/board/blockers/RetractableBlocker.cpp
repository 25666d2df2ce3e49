/*
 * Joins neighbouring pieces into chains and breaks each chain link by link from its head.
 * BuildChains sets the Parent and Child pointers when a level is loaded, and hits, locks, gravity
 * and the goal read them from the pieces' states. A hit climbs to the first link whose parent is
 * missing or already drawing back; that link's DeathSequence then cuts it off from its child,
 * which becomes the next head. Removals mark the system dirty, and its next Tick kills links left
 * with no neighbour, so two attacks are enough for a chain of three.
 */
#include "board/blockers/RetractableBlocker.h"

#include <algorithm>

#include "board/kernel/BoardTime.h"
#include "board/rules/Goals.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(RetractableBlockerState, JsonId{"RbState"})
TYPE(RetractableBlocker)

Coord DirectionCoord(RetractableBlockerDirection direction) {
  // Indexed by the enum's value, so the entries must keep the order of
  // RetractableBlockerDirection. y grows upwards: UpRight is 6 and gives (1, 1).
  static constexpr std::array<Coord, 9> offsets{Coord(0, 0),  Coord(0, 1),   Coord(0, -1),
                                                Coord(-1, 0), Coord(1, 0),   Coord(-1, 1),
                                                Coord(1, 1),  Coord(-1, -1), Coord(1, -1)};
  // A negative value becomes a huge index, so one test sends both it and values above 8 to the
  // zero offset.
  auto index = static_cast<std::size_t>(direction);
  return index < offsets.size() ? offsets[index] : offsets[0];
}

// Scopes are compared by address: hits that share one AttackScope object count as the same attack.
bool RetractableBlockerState::CanBeAttackedByScope(const AttackScope* scope) const {
  return std::find(consumedAttackScopes_.begin(), consumedAttackScopes_.end(), scope) ==
         consumedAttackScopes_.end();
}
void RetractableBlockerState::ConsumeScope(const AttackScope* scope) {
  if (CanBeAttackedByScope(scope)) consumedAttackScopes_.push_back(scope);
}

// --- one link ---------------------------------------------------------------------------------------------

void RetractableBlocker::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence([this](Piece* dying) { return DeathSequence(dying); });
  piece.WasHit.add([](const HitInfo& hit) { PieceWasHit(hit.piece, hit); });
  // A chain is locked and released as a whole: each link passes the lock on until one has it already.
  auto neighbours = [at = &piece] {
    // Read anew at each event, since BuildChains sets these pointers and deaths and removals clear
    // them; a pair captured once would go stale.
    auto* state = at->States.GetState<RetractableBlockerState>();
    return std::array{state->Parent, state->Child};
  };
  piece.Busyness.BusyLockReleased.add([neighbours](LockOwner* owner) {
    for (auto* next : neighbours())
      if (next) next->piece->Busyness.TryReleaseLock(owner);
  });
  piece.Busyness.BusyLockAcquired.add([neighbours](LockOwner* owner) {
    for (auto* next : neighbours())
      if (next) next->piece->Busyness.TryAcquireLock(owner);
  });
}

// One attack breaks at most one link, however many it strikes.
void RetractableBlocker::PieceWasHit(Piece* piece, const HitInfo& info) {
  const AttackScope* scope = info.attackInfo.attackScope;
  auto* state = piece->States.GetState<RetractableBlockerState>();
  if (!state->CanBeAttackedByScope(scope)) return;
  if (state->Parent) {
    Piece* parent = state->Parent->piece;
    // Climbs while the parent is not yet drawing back, which its busy state shows. In a chain
    // A-B-C a hit on C ends at A; a new attack on C while A retracts ends at B.
    if (!parent->Busyness.Get<RetractableBlockerBusyState>()) return PieceWasHit(parent, info);
    // The scope is used up for the links above and below, so another hit of the same attack on
    // them stops at the first test. The chosen link itself is not marked, as it dies here.
    for (auto* s = state->Parent; s; s = s->Parent) s->ConsumeScope(scope);
  }
  for (auto* s = state->Child; s; s = s->Child) s->ConsumeScope(scope);
  piece->Die();
}

Step RetractableBlocker::DeathSequence(Piece* piece) const {
  if (piece->IsBusy()) {
    engine::logError("Busy retractable blocker lethal hit?");
    co_return;
  }
  auto* state = piece->States.GetState<RetractableBlockerState>();
  // Set even while the link still waits for its parent: PieceWasHit tells dying links from
  // standing ones by this state.
  auto* busy = piece->Busyness.Set(piece->Board().Make<RetractableBlockerBusyState>());
  state->EmitDeathStarted();
  while (busy->RetractionPercent < 1) {
    // With a parent still linked the progress stays at 0, so links broken in quick succession draw
    // back one after another. A free link needs 0.25 seconds at a speed of 4: steps of 0.1 give
    // 0.4, 0.8 and then 1, where min holds it.
    if (!state->Parent)
      busy->RetractionPercent =
          std::min(1.0f, busy->RetractionPercent + BoardTime::DeltaTime() * RETRACTION_SPEED);
    if (busy->RetractionPercent < 1) co_yield nullptr;
  }
  // Frees the child: if it is already dying, its own loop starts to advance now, otherwise it
  // stands as the new head.
  if (state->Child) state->Child->Parent = nullptr;
  state->Child = nullptr;
  ++piece->Board().Cells.Changes;  // what the link has held back may slide
  co_yield nullptr;
  // BuildChains turns the direction of a link without a child into End, so the last link waits
  // here and the ones before it do not.
  if (state->Direction == RetractableBlockerDirection::End) co_yield BoardTime::Wait(deathDuration);
}

// No piece slides across a link.
bool RetractableBlocker::ShouldBlockDiagonalGravity(const Cell* target, const Piece* blockPiece,
                                                    const Cell* fallingFrom) const {
  auto* state = blockPiece->States.GetState<RetractableBlockerState>();
  const Cell* own = blockPiece->GetCell();
  if (!fallingFrom || !state || !own) return false;
  // Only a link in the target cell or straight beside it matters; an offset of (1, 1) adds up to 2
  // and is passed over.
  Coord away = target->coord - own->coord;
  if (std::abs(away.x) + std::abs(away.y) > 1) return false;
  // The way is crossed when a linked neighbour lies in the falling piece's column, below it. With
  // this link at (3, 4) and its child at (4, 3), a slide from (4, 4) to (3, 3) is blocked: x is 4
  // for both, and 3 is under 4.
  auto crosses = [fallingFrom](const RetractableBlockerState* linked) {
    const Cell* cell = linked ? linked->piece->GetCell() : nullptr;
    return cell && cell->coord.x == fallingFrom->coord.x && cell->coord.y < fallingFrom->coord.y;
  };
  return crosses(state->Parent) || crosses(state->Child);
}

// --- the chains of a board --------------------------------------------------------------------------------

RetractableBlockerSystem::RetractableBlockerSystem(GameBoard& gameBoard) : gameBoard_(gameBoard) {
  gameBoard.Pieces.PieceRemoved.add([this](Piece* piece) { PieceRemoved(piece); });
  gameBoard.Pieces.PieceAdded.add([this](Piece* piece) { PieceAdded(piece); });
}

void RetractableBlockerSystem::PieceAdded(Piece* piece) {
  if (piece->GetComponent<RetractableBlocker>()) activeBlockers_.push_back(piece);
}

void RetractableBlockerSystem::PieceRemoved(Piece* piece) {
  if (!piece->GetComponent<RetractableBlocker>()) return;
  auto* state = piece->States.GetState<RetractableBlockerState>();
  // Covers links that are removed while still joined on either side: one taken from the middle
  // leaves two separate chains and no pointer to its own state.
  if (state->Parent) state->Parent->Child = nullptr;
  if (state->Child) state->Child->Parent = nullptr;
  std::erase(activeBlockers_, piece);
  dirty_ = true;
}

void RetractableBlockerSystem::Tick() {
  // The flag is cleared before the work, so a removal that the deaths bring about sets it again
  // for the next Tick.
  if (std::exchange(dirty_, false)) DestroySoloBlockers();
}

void RetractableBlockerSystem::BuildChains() {
  std::vector<Piece*> blockers;  // one for each place
  for (Piece* piece : gameBoard_.Pieces.IteratePieces(AllCells)) {
    if (!piece->GetCell() || !piece->GetComponent<RetractableBlocker>()) continue;
    auto same = std::find_if(blockers.begin(), blockers.end(),
                             [piece](Piece* p) { return p->GetCell() == piece->GetCell(); });
    // A later piece in the same cell replaces the earlier one, so the search by coordinate has one
    // candidate. The cast to void gives both branches the same type.
    same == blockers.end() ? blockers.push_back(piece) : void(*same = piece);
  }
  auto leadsTo = [](const RetractableBlockerState* from, const RetractableBlockerState* target) {
    while (from && from != target) from = from->Parent;
    return from != nullptr;
  };
  auto stateOf = [](const Piece* p) { return p->States.GetState<RetractableBlockerState>(); };
  for (Piece* piece : blockers) {
    RetractableBlockerState* state = stateOf(piece);
    if (state->Direction == RetractableBlockerDirection::End) continue;
    Coord at = piece->GetCell()->coord + DirectionCoord(state->Direction);
    auto next =
        std::find_if(blockers.begin(), blockers.end(), [at](Piece* p) { return p->GetCell()->coord == at; });
    if (next == blockers.end()) continue;
    RetractableBlockerState* child = stateOf(*next);
    // A child keeps the first parent that claims it; a later claimant gets no child and becomes an
    // End below.
    if (child->Parent) {
      engine::logError("Multiple Retractable blockers are pointing to the same child");
    } else if (leadsTo(state, child)) {
      // Closing the ring would make the walks along Parent and Child endless. With A, B and C
      // linked in that order, C pointing at A is refused because A is found above C.
      engine::logError("Retractable blockers point in a ring at " + at.ToString());
    } else if (&piece->Definition() == &(*next)->Definition() &&
               (child->Direction == RetractableBlockerDirection::End ||
                child->Direction == state->Direction ||
                piece->GetComponent<RetractableBlocker>()->allowDirectionChange)) {
      state->Child = child;
      child->Parent = state;
    }
  }
  // Must follow the linking: a direction that led to no link, be it refused, mismatched or
  // pointing at nothing, becomes End.
  for (Piece* piece : blockers)
    if (!stateOf(piece)->Child) stateOf(piece)->Direction = RetractableBlockerDirection::End;
}

void RetractableBlockerSystem::DestroySoloBlockers() {
  // Collected first, because the second loop erases from the very list that is walked here.
  std::vector<Piece*> solo;
  for (Piece* piece : activeBlockers_) {
    auto* state = piece->States.GetState<RetractableBlockerState>();
    if (piece->GetCell() && !piece->IsBusy() && !state->Parent && !state->Child) solo.push_back(piece);
  }
  for (Piece* piece : solo) {
    // Taken off the list before it dies, so a later pass does not pick it again.
    std::erase(activeBlockers_, piece);
    piece->Die();
  }
}

// --- its goal: the chains ---------------------------------------------------------------------------------

namespace {

// Counts last links: a chain is gone when its last one is.
class RetractableBlockerGoalLogic final : public IGoalData {
 public:
  RetractableBlockerGoalLogic(GameBoard& board, const LevelGoal& goal)
      : assetGoal_(goal), chainEnds_(board.Pieces, [this](const Piece* p) { return IsChainEnd(p); }) {
    auto counts = [](Piece* p) { return !p->States.GetStateImplementing<IGoalTrackingIgnoreState>(); };
    chainEnds_.Added.add([this, counts](Piece* p) {
      if (counts(p)) {
        PieceAdded(p);
        GoalStateChanged();
      }
    });
    chainEnds_.Removed.add([this, counts](Piece* p) {
      if (counts(p)) {
        PieceCollected(p);
        GoalStateChanged();
      }
    });
  }
  const std::string& PieceId() const override { return assetGoal_.PieceId; }
  MatchColors Colors() const override { return assetGoal_.Colors; }
  // Comes from the live list, not from an amount in the goal: two chains of four links give 2.
  std::int32_t GoalAmountLeft() const override { return chainEnds_.Count(); }
  bool IsGoalComplete() const override { return chainEnds_.Count() < 1; }
  bool IsMatch(std::string_view id, MatchColors) const override { return id == assetGoal_.PieceId; }
  bool CellContributesTowardsActiveGoal(const Cell* cell) const override {
    return !IsGoalComplete() && IsChainEnd(cell->GetPiece());
  }

 private:
  bool IsChainEnd(const Piece* piece) const {
    if (!piece || piece->Definition().id != assetGoal_.PieceId) return false;
    auto* state = piece->States.GetState<RetractableBlockerState>();
    return state && !state->Child;
  }
  // A copy, declared before chainEnds_ so that it is filled in first: the list's test reads its
  // PieceId.
  const LevelGoal assetGoal_;
  PieceTrackingList chainEnds_;
};

class RetractableBlockerGoalLogicFactory final : public IGoalLogicFactory {
 public:
  std::string_view ID() const override { return "RetractableBlocker"; }
  IGoalData* CreateGoalDataFromDefinition(const LevelGoal& assetGoal, GameBoard& gameBoard) const override {
    return gameBoard.Make<RetractableBlockerGoalLogic>(gameBoard, assetGoal);
  }
};
TYPE(RetractableBlockerGoalLogicFactory)

}  // namespace
}  // namespace DunmereGameBoard
