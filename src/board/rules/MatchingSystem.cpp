/*
 * Turns groups of matching pieces into plain clears or power pieces. The event handlers only raise
 * flags; Tick consumes them, so several changes between two ticks cost one search. A formation
 * with a busy or gravity-blocked piece is left alone until the cells' change counter moves. Either
 * outcome runs as a coroutine that marks its pieces busy, attacks their neighbours, may wait for
 * an animation, blocks gravity over the cells and then takes the pieces away. Start has to run
 * before the first Tick, which uses the systems fetched there.
 */
#include "board/rules/MatchingSystem.h"

#include <algorithm>
#include <cmath>

#include "board/kernel/BoardTime.h"
#include "board/rules/Goals.h"
#include "board/rules/Gravity.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(ClusterInfoState)

MatchingSystem::MatchingSystem(GameBoard& gameBoard, const MatchDestinationFinder& destinationFinder)
    : gameBoard_(gameBoard),
      destinationFinder_(destinationFinder),
      settings_(SettingsOf<FormationSettings>(gameBoard)) {
  gameBoard.Pieces.PieceAdded.add([this](Piece* piece) {
    isDirty_ = true;
    piece->CellOccupancy()->PrimaryCellChanged.add([this] { isDirty_ = true; });
    if (auto* colour = piece->States.GetState<ColorableState>())
      colour->ColorChanged.add([this] { isDirty_ = true; });
    anySwapped_ |= piece->States.HasState<SwappedState>();  // a copy of one
  });
  gameBoard.Input.OnSwap.add([this] { anySwapped_ = true; });
  gameBoard.Cells.EnabledCellsChanged.add([this] { isDirty_ = true; });  // a room may open with a match
}

void MatchingSystem::Start() {
  attack_ = gameBoard_.Attacking();
  goals_ = gameBoard_.GetSystem<IGoalsTracker>();
  gravity_ = gameBoard_.GetSystem<IGravitySystem>();
  neighbours_ = gameBoard_.Make<NeighborCache>(gameBoard_, OnlyEnabledCells);
}

// An unknown condition is ignored, and of equal entries only the first goes. A new search is asked
// for just when a cluster is waiting, since dropping a condition may change what it waits for.
void MatchingSystem::RemoveIgnoreClusterCondition(const IgnoreClusterPieceCondition* condition) {
  auto at = std::find(ignore_.begin(), ignore_.end(), condition);
  if (at != ignore_.end()) ignore_.erase(at);
  isDirty_ |= waiting_;
}

void MatchingSystem::Tick() {
  // A cluster that waits for one of its pieces can go on only after a change.
  if (waiting_ && gameBoard_.Cells.Changes != waitingSince_) isDirty_ = true;
  // The flag is lowered before the search, so a change made by the handlers and logic started
  // below raises it again for the next tick.
  if (std::exchange(isDirty_, false)) {
    waiting_ = false;
    // Taken before the loop: changes that the clears below make count as new, and a cluster found
    // waiting is looked at again.
    waitingSince_ = gameBoard_.Cells.Changes;
    clusters_.UpdateClusterInformation(gameBoard_.Cells, *neighbours_, ignore_);
    std::vector<Coord> toClear;
    for (ClusterUtility::Cluster* cluster : clusters_.ClustersPerGroup()) {
      if (cluster->hasNoFormation) continue;
      const MergeFormation* formation =
          FormationChecking::FindBestFormationInCluster(cluster->coords, settings_.formations, toClear);
      cluster->hasNoFormation = !formation;
      if (!formation) continue;
      // Only the cells of the chosen formation are tested; a busy piece elsewhere in the cluster
      // holds nothing up.
      if (IsClusterBusy(toClear)) {
        waiting_ = true;
        continue;
      }
      WillClearCluster(toClear);
      // The handlers may have taken out every cell. Nothing is cleared then, and the next tick
      // searches afresh.
      if (toClear.empty()) {
        isDirty_ = true;
        continue;
      }
      AddClusterIdToClearedPieces(toClear);
      if (formation->rewardedPieceId.empty()) {
        // Pieces that an open goal collects are taken at once, without shrinking.
        bool forGoal =
            goals_->HasActiveGoal(gameBoard_.Pieces.GetMainPieceAt(toClear.front(), OnlyEnabledCells));
        gameBoard_.RunLogic(ClearPlainly(toClear, !forGoal));
      } else {
        // The destination is worked out now, while the swapped states still stand; they are
        // removed at the end of Tick. The coroutine gets its own copy of the cells, as toClear is
        // reused for the next cluster.
        gameBoard_.RunLogic(
            MergeToPowerPiece(toClear, FindMergeDestination(toClear), formation->rewardedPieceId));
        MergingIntoPowerPiece(toClear);
        MergingIntoPowerPieceOfType(formation->rewardedPieceId);
      }
    }
  }
  if (!std::exchange(anySwapped_, false)) return;
  // Runs after the search, so a swapped piece could steer its merge in this tick. One state goes
  // per piece and tick; a piece that still has another keeps anySwapped_ raised for the next one.
  for (Piece* piece : gameBoard_.Pieces.PiecesList())
    if (piece->States.HasState<SwappedState>()) {
      piece->States.RemoveState<SwappedState>();
      anySwapped_ |= piece->States.HasState<SwappedState>();  // swapped twice since
      ++gameBoard_.Cells.Changes;
      isDirty_ = true;
    }
}

// A cell without a main piece does not count as busy.
bool MatchingSystem::IsClusterBusy(const std::vector<Coord>& coords) const {
  return std::any_of(coords.begin(), coords.end(), [this](Coord at) {
    const Piece* piece = gameBoard_.Pieces.GetMainPieceAt(at, OnlyEnabledCells);
    return piece && (piece->IsBusy() || gravity_->IsCellGravityBlocked(piece->GetCell()));
  });
}

void MatchingSystem::AddClusterIdToClearedPieces(const std::vector<Coord>& coords) {
  for (Coord at : coords)
    if (Piece* piece = gameBoard_.Pieces.GetMainPieceAt(at, OnlyEnabledCells))
      piece->States.AddState(gameBoard_.Make<ClusterInfoState>(clearedClusterId_));
  ++clearedClusterId_;
}

// Where a swapped piece stands now; else as the last landing says.
Coord MatchingSystem::FindMergeDestination(const std::vector<Coord>& cluster) const {
  // With two swapped pieces in the cluster, the first in cluster order wins.
  for (Coord at : cluster) {
    const Piece* piece = gameBoard_.Pieces.GetMainPieceAt(at, OnlyEnabledCells);
    if (piece && piece->States.HasState<SwappedState>()) return at;
  }
  if (cluster.empty()) throw engine::Error("Cluster is empty, cant FindMergeDestination");
  Coord found = destinationFinder_.FindBasedOnLastFallFrame(cluster);
  // The middle of an angled shape can lie outside it, on a piece that stays.
  auto distance = [found](Coord c) {
    Coord d = c - found;
    return d.x * d.x + d.y * d.y;
  };
  // Take an L with its corner at (0,0) and ends at (2,0) and (0,2), where only the ends landed
  // last. Their middle is (1,1), outside the shape. (1,0) and (0,1) are both at squared distance
  // 1, the corner at 2, so whichever of the two comes first in the cluster is returned.
  return *std::min_element(cluster.begin(), cluster.end(),
                           [&](Coord a, Coord b) { return distance(a) < distance(b); });
}

// --- merging and clearing -------------------------------------------------------------------------------

Step MatchingSystem::MergeToPowerPiece(std::vector<Coord> cluster, Coord destination,
                                       std::string rewardedPieceId) {
  Pieces& pieces = gameBoard_.Pieces;
  std::vector<Piece*> merging;
  for (Coord at : cluster)
    if (Piece* piece = pieces.GetMainPieceAt(at, OnlyEnabledCells)) {
      piece->Busyness.Set(gameBoard_.Make<MergeBusyState>(piece->GetCell()->coord, destination));
      merging.push_back(piece);
    }
  MatchColors colour = merging.empty() ? MatchColors::None : ColorableState::TryGetColour(merging.front());

  AttackScope* scope = attack_->CreateAttackScope(colour);
  // Collected without duplicates, so a cell that touches two pieces is attacked once. The
  // cluster's own cells can be among them: three in a row give 11 cells, three of which are the
  // row itself.
  std::vector<Coord> around;
  for (Coord c : cluster)
    for (Coord side : {Coord::Up, Coord::Down, Coord::Left, Coord::Right})
      if (std::find(around.begin(), around.end(), c + side) == around.end()) around.push_back(c + side);
  for (Coord at : around) scope->AttackCell(at, HitType::Neighbor, nullptr);

  co_yield BoardTime::DoUntilSeconds(settings_.mergeDuration, [merging](float progress) {
    for (Piece* piece : merging)
      if (auto* busy = piece->Busyness.Get<MergeBusyState>()) busy->progress = progress;
  });

  for (Piece* piece : merging) {
    if (piece->Busyness.Get<MergeBusyState>()) piece->Busyness.Clear<MergeBusyState>();
    if (Cell* cell = piece->GetCell()) gravity_->BlockCellForSeconds(cell->coord, settings_.gravityBlockTime);
  }
  // The cells are asked again after the wait, so what stands there now is removed, not what was
  // remembered. This has to come before the creation below, which needs the destination cleared.
  for (Coord at : cluster)
    if (Piece* piece = pieces.GetMainPieceAt(at, OnlyEnabledCells)) {
      pieces.CollectForGoal(piece);
      pieces.Remove(piece);
    }
  Piece* power = pieces.CreatePieceAt(rewardedPieceId, destination, [colour](Piece* piece) {
    if (auto* state = piece->States.GetState<ColorableState>()) state->SetColors(colour);
  });
  if (!power) co_return;
  // The new piece stays busy across one suspension, which keeps it out of matches until this logic
  // is resumed.
  power->Busyness.Set(gameBoard_.Make<MergeSpawnBusyState>());
  co_yield nullptr;
  if (power->Busyness.Get<MergeSpawnBusyState>()) power->Busyness.Clear<MergeSpawnBusyState>();
}

Step MatchingSystem::ClearPlainly(std::vector<Coord> cluster, bool shrink) {
  std::vector<Piece*> pieces;
  auto release = [&pieces] {
    for (Piece* piece : pieces)
      if (piece->Busyness.Get<SimpleMatchBusyState>()) piece->Busyness.Clear<SimpleMatchBusyState>();
  };
  // All pieces are marked before anything is attacked, so a missing one can still call the whole
  // clear off; release then takes back the marks already set.
  for (Coord at : cluster) {
    Piece* piece = gameBoard_.Pieces.GetMainPieceAt(at, OnlyEnabledCells);
    if (!piece) {
      engine::logError("MergingThreeLogic: Once of the target cells does not contain a piece");
      release();
      co_return;
    }
    piece->Busyness.Set(gameBoard_.Make<SimpleMatchBusyState>());
    pieces.push_back(piece);
  }
  if (pieces.empty()) {
    engine::logError("MergingThreeLogic: No pieces to merge");
    co_return;
  }
  if (!pieces.front()->States.HasState<ColorableState>()) {
    engine::logError("MergingThreeLogic: Missing ColorableState");
    release();
    co_return;
  }

  AttackScope* scope = attack_->CreateAttackScope(ColorableState::TryGetColour(pieces.front()));
  for (Piece* piece : pieces)
    for (Coord side : {Coord::Up, Coord::Down, Coord::Left, Coord::Right})
      scope->AttackCell(piece->GetCell()->coord + side, HitType::Neighbor, piece);

  // Without shrinking there is no suspension, and the clear is finished in the same run.
  if (shrink)
    co_yield BoardTime::DoUntilSeconds(settings_.simpleMatchDuration, [pieces](float progress) {
      for (Piece* piece : pieces)
        if (auto* busy = piece->Busyness.Get<SimpleMatchBusyState>()) busy->progress = progress;
    });

  for (Piece* piece : pieces) {
    if (piece->Busyness.Get<SimpleMatchBusyState>()) piece->Busyness.Clear<SimpleMatchBusyState>();
    if (Cell* cell = piece->GetCell())
      gravity_->BlockCellForSeconds(cell->coord, settings_.gravityBlockTime);
    else
      engine::logError("MergingThreeLogic: merged piece has no Cell");
  }
  // The hits come last, when each piece has lost its busy mark and its cell is already blocked for
  // gravity. Unlike a merge, this removes nothing itself but leaves the outcome to the direct hit.
  AttackScope* clear = attack_->CreateAttackScope(MatchColors::None);
  for (Piece* piece : pieces)
    if (Cell* cell = piece->GetCell()) clear->DirectHit(piece, cell->coord, HitType::None, piece);
}

// Keeps the pieces with the highest LandingFrame and returns a whole cell near their average. With
// frames 5, 7 and 7 the first is dropped. Pieces without a GravityState are passed over; if none
// has one, the first cell is the answer.
Coord MatchDestinationFinder::FindBasedOnLastFallFrame(const std::vector<Coord>& cluster) const {
  std::vector<const Cell*> last;
  std::int32_t frame = 0;
  for (Coord at : cluster) {
    const Cell* cell = cells_.Get(at, OnlyEnabledCells);
    auto* gravity = cell && cell->GetPiece() ? cell->GetPiece()->States.GetState<GravityState>() : nullptr;
    if (!gravity || (!last.empty() && gravity->LandingFrame < frame)) continue;
    if (!last.empty() && gravity->LandingFrame > frame) last.clear();
    frame = gravity->LandingFrame;
    last.push_back(cell);
  }
  if (last.empty()) return cluster.at(0);
  if (last.size() == 1) return last[0]->coord;
  float x = 0, y = 0;
  for (const Cell* cell : last) {
    x += static_cast<float>(cell->coord.x);
    y += static_cast<float>(cell->coord.y);
  }
  x /= static_cast<float>(last.size());
  y /= static_cast<float>(last.size());
  auto whole = [](float v, bool up) { return static_cast<std::int32_t>(up ? std::ceil(v) : std::floor(v)); };
  Coord best;
  float least = -1;
  for (bool right : {false, true})
    for (bool up : {false, true}) {
      // On a whole number, rounding up equals rounding down, so that candidate would be a
      // duplicate. An average of (1.5, 2) leaves (1,2) and (2,2); the one nearer to the first cell
      // of the cluster wins, and a tie keeps the earlier, lower one.
      if ((right && x == std::floor(x)) || (up && y == std::floor(y))) continue;
      Coord candidate{whole(x, right), whole(y, up)}, d = candidate - cluster[0];
      auto distance = static_cast<float>(d.x * d.x + d.y * d.y);
      if (least < 0 || distance < least) {
        least = distance;
        best = candidate;
      }
    }
  return best;
}

}  // namespace DunmereGameBoard
