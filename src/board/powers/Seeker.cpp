/*
 * Sends a piece off the board to hover, search for a target, fly there and hit it. The death
 * sequence handles lift-off and damage to the neighbours, then starts one or two flights in
 * parallel, which report back through callbacks for searching, locking and hitting. Each flight
 * keeps its position, speed, phase and target in its own ActivatedSeekerState, while the piece
 * locks are shared. Movement is computed in coordinates that leave out the board's carrying, which
 * is added back whenever a position is written.
 */
#include "board/powers/Seeker.h"

#include <cmath>

#include "board/kernel/BoardTime.h"
#include "board/kernel/CarriedWay.h"
#include "board/powers/PowerPieces.h"
#include "engine/core/Environment.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

using engine::Vec2;

TYPE(SeekerSettings)
TYPE(SeekerPayload)
TYPE(Seeker)

void Seeker::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence([this](Piece* p) { return DeathSequence(p); });
}

Step Seeker::DeathSequence(Piece* piece) const {
  GameBoardBase& board = piece->Board();
  const SeekerSettings& settings = SettingsOf<SeekerSettings>(board);
  IGravitySystem& gravity = *board.GetSystem<IGravitySystem>();
  AttackSystem& attack = *board.GetSystem<AttackSystem>();
  auto* targets = board.GetSystem<PowerTargetEvaluation>();
  if (!piece->GetCell()) co_return;
  Coord start = piece->GetCell()->coord;
  if (piece->IsBusy()) {
    engine::logError("Seeker already busy with " + piece->Busyness.GetBusyReason());
    co_return;
  }
  // Set before the first wait, so that a second death sequence started meanwhile finds the piece
  // busy and ends.
  auto* state = piece->Busyness.Set(board.Make<ActivatedSeekerState>(start));
  // A seeker made by magic skips the wait and the neighbour damage, and goes straight to leaving
  // its cell.
  if (!piece->States.HasState<SpawnedByMagicState>()) {
    co_yield BoardTime::Wait(settings.liftOffTime);
    // A rising board may have carried it on, unless what stands above held it back.
    if (const Cell* cell = piece->GetCell()) start = cell->coord;
    gravity.BlockCellForSeconds(start, settings.liftOffTime);
    AttackScope* around = attack.CreateAttackScope(MatchColors::None);
    for (Coord neighbour : GetNeighbors(start)) {
      around->AttackCell(neighbour, HitType::Power, piece);
      gravity.BlockCellForSeconds(neighbour, settings.liftOffTime);
    }
  }
  // Out of its cell first, so that the direct hit on start meets what remains there and not the
  // seeker.
  piece->SetCell(nullptr);
  attack.CreateAttackScope(MatchColors::None)->DirectHitCell(start, HitType::Power, nullptr);

  auto* locks = board.Make<PieceLocks>();
  SeekerUtility::Callbacks callbacks{
      [targets](ActivatedSeekerState* s, Piece* p) { s->target = targets->FindBestTarget(p, nullptr); },
      [locks, &board](Coord at) { locks->LockPiece(board.Pieces.GetMainPieceAt(at, OnlyEnabledCells)); },
      [locks, &board](Coord at, Piece* p) {
        // The locks must go before the hit, which is meant to affect the piece they held.
        locks->UnlockPiecesAt(at, board.Cells);
        locks->UnlockPiece(p);
        SeekerUtility::HitTarget(at, p);
      }};
  Vec2 hover = SeekerUtility::HoverPointTowardsCentre(board.Cells, start, settings.hoverDistanceFromOrigin);
  std::vector<Step> flights{SeekerUtility::RunSeeker(state, piece, &settings, hover, callbacks)};
  if (auto* system = board.GetSystem<SeekerSystem>(); system && system->DoubleSeekersEnabled) {
    if (Piece* second = SeekerUtility::CreateFlyingSeeker(piece, start)) {
      auto leaves = callbacks;
      leaves.attackTarget = [hit = callbacks.attackTarget, &board](Coord at, Piece* p) {
        hit(at, p);
        // The second seeker runs no death sequence of its own here, so it is removed after its
        // hit.
        board.Pieces.Remove(p);
      };
      flights.push_back(SeekerUtility::RunSeeker(second->Busyness.Get<ActivatedSeekerState>(), second,
                                                 &settings, hover, leaves));
    }
  }
  // Both flights must end before the shared locks are released, or one would free the target of
  // the other.
  co_yield FiberHelper::RunParallel(std::move(flights));
  locks->ReleaseAllLockedPieces();
}

namespace SeekerUtility {
namespace {

// A random point beside the middle of the line. The board must not depend on it.
Vec2 CurveControlPoint(Vec2 start, Vec2 end, float mostDistance) {
  // A quarter turn from the line, so the offset is sideways. From (0, 0) to (2, 0) with
  // mostDistance 1, the point lies between (1, -1) and (1, 1).
  float angle = std::atan2(end.y - start.y, end.x - start.x) + engine::pi / 2;
  float offset = engine::environment().random.range(-mostDistance, mostDistance);
  return (start + end) / 2 + Vec2{std::cos(angle), std::sin(angle)} * offset;
}

Step HoverTowardsPosition(const SeekerSettings* settings, ActivatedSeekerState* state, Vec2 to,
                          CarriedWay carried) {
  Vec2 from = state->position, control = CurveControlPoint(from, to, 0.5f * engine::distance(from, to));
  for (float timer = 0; timer < settings->searchDuration; timer += BoardTime::DeltaTime()) {
    state->normalizedPhaseProgress = timer / settings->searchDuration;
    float a = engine::clamp01(
        settings->positionOverTimeDuringInitialHover.evaluate(state->normalizedPhaseProgress));
    // A quadratic Bézier curve: at a = 0.5 the start, control and end points weigh 0.25, 0.5 and
    // 0.25. Starting from the fixed from each frame, the carried way is added once and does not
    // pile up.
    state->position =
        from * ((1 - a) * (1 - a)) + control * (2 * a * (1 - a)) + to * (a * a) + carried().ToVector2();
    co_yield nullptr;
  }
}

Step SearchForTarget(const SeekerSettings* settings, std::function<void()> updateTarget) {
  // The first search is immediate, so there is a target even if the interval is longer than the
  // whole duration.
  updateTarget();
  float sinceSearch = 0;
  for (float timer = 0; timer < settings->searchDuration; timer += BoardTime::DeltaTime()) {
    if (sinceSearch >= settings->intervalBetweenSearches) {
      updateTarget();
      sinceSearch = 0;
    }
    sinceSearch += BoardTime::DeltaTime();
    co_yield nullptr;
  }
}

// Follows a target that moves on, and waits for one that still falls: that would feel nothing.
Step FlyTowardsTarget(const SeekerSettings* settings, ActivatedSeekerState* state, CarriedWay carried) {
  constexpr float longestFlight = 17;  // cells; farther targets take no longer
  PowerTarget& target = state->target;
  Vec2 from = state->position, to = target.At().ToVector2();
  // At speed 10 a target 20 cells away takes 17 / 10 = 1.7 seconds and not 2. A speed of 0 gives
  // no flight time, which avoids the division.
  float duration = state->speed > 0 ? std::min(engine::distance(from, to), longestFlight) / state->speed : 0;
  // A target still falling keeps the loop going past duration, with progress held at 1.
  for (float timer = 0; timer < duration || target.WaitForTargetToIdle(); timer += BoardTime::DeltaTime()) {
    // Stored each frame, so that At still has the last known place if the piece disappears.
    target.targetCoord = target.At();
    const Vec2 rest = (target.targetCoord - carried()).ToVector2() - to;
    // The end point moves by at most speed times frame time: at speed 10 and 0.02 seconds, 0.2
    // cells. If 1 cell remains it covers a fifth of it; if 0.1 remains the factor is capped at 1
    // and it arrives without overshooting. The 0.001 prevents division by zero.
    to = to + rest * std::min(1.0f, state->speed * BoardTime::DeltaTime() / std::max(length(rest), 0.001f));
    state->normalizedPhaseProgress = timer < duration ? timer / duration : 1;
    float c =
        engine::clamp01(settings->positionOverTimeDuringAttack.evaluate(state->normalizedPhaseProgress));
    state->position = from + (to - from) * c + carried().ToVector2();
    co_yield nullptr;
  }
}

}  // namespace

Step RunSeeker(ActivatedSeekerState* state, Piece* seeker, const SeekerSettings* settings, Vec2 hoverTarget,
               Callbacks callbacks) {
  const CarriedWay carried(seeker->Board());
  state->reachedTarget = false;
  state->speed = settings->startSpeed;
  seeker->SetCell(nullptr);
  state->phase = SeekerPhase::Hovering;
  // Both steps last searchDuration, so the target can still change until the hover ends.
  std::vector<Step> both{HoverTowardsPosition(settings, state, hoverTarget, carried),
                         SearchForTarget(settings, [=] { callbacks.updateTarget(state, seeker); })};
  co_yield FiberHelper::RunParallel(std::move(both));
  state->position = hoverTarget + carried().ToVector2();  // the bend on the way there is for the eye alone
  // Locked after the last search, so pieces considered on the way are not held.
  callbacks.lockTarget(state->target.At());
  state->phase = SeekerPhase::Attacking;
  // The position already contains the way carried during the hover, so the flight gets a
  // CarriedWay of its own instead of adding the old one again.
  co_yield FlyTowardsTarget(settings, state, CarriedWay(seeker->Board()));
  callbacks.attackTarget(state->target.At(), seeker);
  state->reachedTarget = true;
}

// The copy is created at origin, then taken out of the cell. It needs the busy state because the
// caller passes that state to RunSeeker; null means no piece could be made.
Piece* CreateFlyingSeeker(const Piece* like, Coord origin) {
  GameBoardBase& board = like->Board();
  Piece* piece = board.Pieces.CreatePieceAt(like->Definition().id, origin);
  if (!piece) return nullptr;
  piece->SetCell(nullptr);
  piece->Busyness.Set(board.Make<ActivatedSeekerState>(origin));
  return piece;
}

// The point lies distance cells from origin: from (0, 0) with the centre at (3, 4) and distance 2,
// it is (1.2, 1.6).
Vec2 HoverPointTowardsCentre(const Cells& cells, Coord origin, float distance) {
  Vec2 from = origin.ToVector2();
  return from + engine::normalized(cells.GetBoardCentre() - from) * distance;
}

void DoNeighbourDamage(Coord at, GameBoardBase& board, Piece* attacker) {
  AttackScope* scope = board.GetSystem<AttackSystem>()->CreateAttackScope(MatchColors::None);
  for (Coord neighbour : GetNeighbors(at)) scope->AttackCell(neighbour, HitType::Power, attacker);
}

void HitTarget(Coord at, Piece* seeker) {
  AttackScope* scope = seeker->Board().GetSystem<AttackSystem>()->CreateAttackScope(MatchColors::None);
  // The direct hit comes before the custom rules, which receive the same scope.
  scope->DirectHitCell(at, HitType::Power, seeker);
  HandleCustomAttackRules(seeker, at, scope);
}

void HandleCustomAttackRules(Piece* piece, Coord coord, AttackScope* attackScope) {
  // Rules are found among the definition's components and run in their order there; a component of
  // another kind is passed over.
  for (const auto& component : piece->Definition().components)
    if (auto* rule = dynamic_cast<const ICustomSeekerAttackRule*>(component.get()))
      rule->Handle(piece, coord, attackScope);
}

}  // namespace SeekerUtility
}  // namespace DunmereGameBoard
