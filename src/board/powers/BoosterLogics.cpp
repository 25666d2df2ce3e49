/*
 * Carries out the boosters: one-shot effects that strike cells, put in a power piece, shuffle,
 * change the move count or switch on double seekers. A RunAt either acts on the board at once or
 * hands back a coroutine in `logic`, which works over the board's steps. The cross also fills a
 * state object that its coroutine and its presentation share. A coroutine that waits before it
 * strikes measures how far the board has been carried meanwhile and shifts its target by that.
 */
#include "board/powers/BoosterLogics.h"

#include <algorithm>
#include <limits>

#include "board/kernel/BoardTime.h"
#include "board/kernel/CarriedWay.h"
#include "board/kernel/Health.h"
#include "board/powers/Seeker.h"
#include "board/rules/Goals.h"
#include "board/rules/IGravitySystem.h"
#include "board/rules/MatchingSystem.h"
#include "board/rules/ShuffleSystem.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

// Waits count the board's steps, whatever the frame in which the player let the booster go: a replay must
// end on the same board.
namespace BoosterHitPointUtility {

Step ClearPoints(GameBoard* gameBoard, std::shared_ptr<const BoosterHitPointsState> state,
                 std::function<void(Piece*)> pieceHit) {
  // The bounds start inside out, so the first enabled cell sets `low`; with no enabled cell `low`
  // stays above `high` and no point gets through.
  Coord low{std::numeric_limits<std::int32_t>::max(), std::numeric_limits<std::int32_t>::max()}, high{0, 0};
  gameBoard->Cells.IterateLocations(OnlyEnabledCells, [&](Coord at) {
    low = {std::min(low.x, at.x), std::min(low.y, at.y)};
    high = {std::max(high.x, at.x), std::max(high.y, at.y)};
  });
  const CarriedWay carried(*gameBoard);
  co_yield BoardTime::Wait(state->delay);
  AttackScope* scope = gameBoard->Attacking()->CreateAttackScope(MatchColors::None);
  auto* gravity = gameBoard->GetSystem<IGravitySystem>();
  std::vector<Step> hits;
  for (const auto& point : state->points) {
    const Coord at = point.first + carried();
    // The box drops points that lie beyond the enabled cells; a hole within it gets through and is
    // caught by HitPoint's own look at the cell.
    if (at.x >= low.x && at.y >= low.y && at.x <= high.x && at.y <= high.y)
      hits.push_back(HitPoint(gameBoard, {at, point.second}, pieceHit, scope, gravity));
  }
  // Run side by side, each hit counts its own wait from this moment, so points with equal times
  // strike in the same step.
  co_yield FiberHelper::RunParallel(std::move(hits));
}

Step HitPoint(GameBoard* gameBoard, std::pair<Coord, float> point, std::function<void(Piece*)> pieceHit,
              AttackScope* attackScope, IGravitySystem* gravitySystem) {
  // Measured afresh here: the point already holds the way carried before this hit began, and this
  // one adds the way during its own wait.
  const CarriedWay carried(*gameBoard);
  co_yield BoardTime::Wait(point.second);
  const Coord at = point.first + carried();
  const Cell* cell = gameBoard->Cells.Get(at, OnlyEnabledCells);
  if (!cell) co_return;
  gravitySystem->BlockCellForSeconds(at, 0.3f);
  Piece* top = cell->GetTopPiece();
  // The callback must come before the attack, while the piece is still there; one hit point left
  // means that this hit will break it.
  if (const HealthState* health = top ? top->States.GetState<HealthState>() : nullptr;
      health && health->hitPoints == 1)
    pieceHit(top);
  attackScope->AttackCell(at, HitType::Power, nullptr);
}

}  // namespace BoosterHitPointUtility

namespace BoosterReplacePieceUtility {

Cell* GetLocationToSwap(GameBoard& gameBoard) {
  const auto& goals = *gameBoard.GetSystem<IGoalsTracker>();
  std::vector<Cell*> candidates;
  Cell* lastResort = nullptr;
  gameBoard.Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    const Piece* piece = cell->GetPiece();
    // Power pieces and pieces without Health are never chosen, not even as the last resort.
    if (!piece || piece->GetComponent<Power>() || !piece->GetComponent<Health>()) return;
    if (!lastResort) lastResort = cell;
    // The better choice is a matchable piece with nothing above it that no active goal asks for.
    // When no cell qualifies, the first cell that passed the looser test above is returned, or
    // null.
    if (piece->GetCell() && !cell->HasPieceAboveMainLayer() && piece->GetComponent<Matchable>() &&
        !goals.HasActiveGoal(piece))
      candidates.push_back(cell);
  });
  if (candidates.empty()) return lastResort;
  // The upper bound is left out: three candidates give the index 0, 1 or 2.
  return candidates[std::size_t(gameBoard.CreateRandom()->Range(0, std::int32_t(candidates.size())))];
}

Step ReplaceRandomPiece(GameBoard* gameBoard, std::string newPieceId,
                        std::function<void(Piece*)> onPieceCreated) {
  Cell* cell = GetLocationToSwap(*gameBoard);
  if (!cell) co_return;
  while (Piece* old = cell->GetPiece()) {  // and what a chest leaves
    gameBoard->Pieces.CollectForGoal(old);
    gameBoard->Pieces.Remove(old);
  }
  Piece* piece = gameBoard->Pieces.CreatePieceAt(newPieceId, cell->coord);
  onPieceCreated(piece);
  // The busy state keeps the new piece occupied until its drop is done. From 0, with a LogicSpeed
  // of 4 and steps of 0.125 s, Progress goes 0.5, 1 and the loop ends after two steps.
  auto* drop = piece->Busyness.Set(gameBoard->Make<SpawnDropAnimationBusyState>());
  for (; drop->Progress < 1; co_yield nullptr)
    drop->Progress = std::min(1.0f, drop->Progress + drop->LogicSpeed * BoardTime::DeltaTime());
  piece->Busyness.Clear<SpawnDropAnimationBusyState>();
}

}  // namespace BoosterReplacePieceUtility

namespace BoosterTypes {
namespace {

using StateData = std::shared_ptr<IBoosterStateData>;

// The lowest of its pieces that a power can break.
Piece* PieceToHit(const Cell& cell) {
  Piece* lowest = nullptr;
  cell.IteratePieces([&](Piece* piece) {
    // Either a health state or the Power flag will do. CanRunAt and Hammer both ask here, so they
    // agree on whether a cell holds something to strike.
    bool breakable = piece->States.GetState<HealthState>() ||
                     (std::int32_t(piece->Definition().HitFlags()) & std::int32_t(HitType::Power));
    if (!lowest && breakable) lowest = piece;
  });
  return lowest;
}

Step EnableDoubleSeekers(GameBoard* board) {
  board->GetSystem<SeekerSystem>()->DoubleSeekersEnabled = true;
  co_return;
}

// The piece stays still while the hammer swings.
Step Hammer(GameBoard* board, Coord at, LockOwner* hammer) {
  const Cell* cell = board->Cells.Get(at, OnlyEnabledCells);
  if (!cell) co_return;
  AttackScope* scope = board->Attacking()->CreateAttackScope(MatchColors::None);
  Piece* piece = PieceToHit(*cell);
  if (!piece) co_return;
  const CarriedWay carried(*board);
  piece->Busyness.TryAcquireLock(hammer);
  co_yield BoardTime::Wait(BoosterHitSingle::ImpactDelay);
  piece->Busyness.TryReleaseLock(hammer);
  scope->DirectHitCell(at + carried(), HitType::Power, nullptr);  // what lay below may be gone by now
}

Step Shuffle(GameBoard* board) {
  constexpr float shuffleDelay = 0.5f;
  co_yield BoardTime::Wait(shuffleDelay);
  board->GetSystem<ShuffleSystem>()->DoShuffle();
}

class BoosterMoves final : public Booster {
 public:
  BoosterMoves(std::string_view id, std::string_view name, std::int32_t moves)
      : Booster(id, name, 0), moves_(moves) {}
  void RunAt(GameBoard& board, Coord, Step&, StateData&) const override {
    board.MovesTracker.AddMoves(moves_);
  }

 private:
  std::int32_t moves_;
};

class BoosterSpawn final : public Booster {
 public:
  BoosterSpawn(std::string_view id, std::string_view name, std::string_view piece)
      : Booster(id, name, 0.1f), piece_(piece) {}
  void RunAt(GameBoard& board, Coord, Step& logic, StateData&) const override {
    std::string_view id = piece_;
    // Only "v" is rolled: 51 and above keeps it, 0 to 50 turns it into "h". The other ids pass
    // unchanged.
    if (id == "v") id = board.CreateRandom()->Range(0, 100) > 50 ? "v" : "h";
    logic = BoosterReplacePieceUtility::ReplaceRandomPiece(&board, std::string(id), [](Piece*) {});
  }

 private:
  std::string_view piece_;
};

}  // namespace

void BoosterDoubleSeeker::RunAt(GameBoard& board, Coord, Step& logic, StateData&) const {
  logic = EnableDoubleSeekers(&board);
}

bool BoosterHitCross::CanRunAt(const GameBoard& board, Coord at) const {
  return board.Cells.HasCell(at, OnlyEnabledCells);
}

void BoosterHitCross::RunAt(GameBoard& board, Coord at, Step& logic, StateData& stateData) const {
  const auto& settings = SettingsOf<BoosterSettings>(board);
  auto state = std::make_shared<BoosterHitPointsState>();
  state->delay = settings.CrossDelayBeforeHittingTiles;
  state->points.emplace_back(at, 0.0f);
  // The arms reach 19 cells each way. With 0.2 s between tiles, the third cell of all four arms is
  // hit 0.6 s after the centre.
  for (std::int32_t k = 1; k < 20; k++)
    for (Coord direction : {Coord::Right, Coord::Left, Coord::Up, Coord::Down})
      state->points.emplace_back(at + direction * k, float(k) * settings.CrossDelayBetweenHittingTiles);
  // The presentation gets the very object that ClearPoints reads, so both work from the same
  // points and times.
  stateData = state;
  logic = BoosterHitPointUtility::ClearPoints(&board, state, [](Piece*) {});
}

bool BoosterHitSingle::CanRunAt(const GameBoard& board, Coord at) const {
  const Cell* cell = board.Cells.Get(at, OnlyEnabledCells);
  return cell && PieceToHit(*cell);
}

void BoosterHitSingle::RunAt(GameBoard& board, Coord at, Step& logic, StateData&) const {
  logic = Hammer(&board, at, const_cast<BoosterHitSingle*>(this));
}

void BoosterShuffle::RunAt(GameBoard& board, Coord, Step& logic, StateData&) const {
  logic = Shuffle(&board);
}

std::vector<const IBoosterLogic*> InOrder() {
  // Function statics live until the program ends, so the pointers handed out stay valid. The order
  // of the returned list is the order of the registry's lists.
  static const BoosterDoubleSeeker doubleSeeker;
  static const BoosterHitCross cross;
  static const BoosterHitSingle single;
  static const BoosterMoves add("Addmove", "Moves -", -1), minus("RemoveMove", "Moves +", 1);
  static const BoosterShuffle shuffle;
  static const BoosterSpawn bomb("BoosterBomb", "Place Bomb", "b"), magic("BoosterMagic", "Place Magic", "m"),
      rocket("BoosterRocket", "Place Rocket", "v"), seeker("BoosterSeeker", "Place Seeker", "s");
  return {&doubleSeeker, &cross, &single, &add, &minus, &shuffle, &bomb, &magic, &rocket, &seeker};
}

}  // namespace BoosterTypes
}  // namespace DunmereGameBoard
