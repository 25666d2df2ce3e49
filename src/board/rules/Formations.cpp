/*
 * Recognises formations in clusters of matching pieces and judges swaps by them. ClusterAround()
 * lists the cells of a piece's cluster, and CoordSet tests whether a formation's offsets, turned
 * as allowed, all fall inside it from some anchor. The formations are ordered best first, so the
 * first that fits decides the result of a clear. The swap tests set up a SupposedSwap first and
 * then look at the clusters of the moved pieces.
 */
#include "board/rules/Formations.h"

#include <algorithm>

#include "board/rules/Gravity.h"

namespace DunmereGameBoard {

TYPE(FormationSettings)

MergeFormation::MergeFormation(std::string d, std::string reward, std::vector<Coord> offsets,
                               std::vector<CoordAngle> angles, bool secondary)
    : description(std::move(d)),
      rewardedPieceId(std::move(reward)),
      coords(std::move(offsets)),
      canBeRemovedAsSecondaryFormation(secondary) {
  // The offsets turn about the anchor, which stays in place and so need not be listed.
  for (CoordAngle angle : angles) {
    auto& turned = rotations.emplace_back();
    for (Coord c : coords)
      turned.push_back(CoordTransformation::Rotate(c, CoordTransformation::GetFromAngle(angle)));
  }
}

FormationSettings::FormationSettings() {
  using enum CoordAngle;
  // Any cell of a cluster may be the anchor, so a straight row needs two directions: {1,0}, {2,0}
  // from x=0 covers the same cells as its half turn from x=2. A square looks the same in all four.
  const std::vector<CoordAngle> all{Angle0, Angle90, Angle180, Angle270}, lines{Angle0, Angle90}, one{Angle0};
  // The order is the ranking. As the anchor is not listed, a row of five has four offsets. The
  // rows of four are two entries because their rewards differ by direction.
  formations = {
      {"Row Of Five", "m", {{1, 0}, {2, 0}, {3, 0}, {4, 0}}, lines, true},
      {"Big L", "b", {{1, 0}, {2, 0}, {0, 1}, {0, 2}}, all, false},
      {"Big T", "b", {{1, 0}, {2, 0}, {0, 1}, {0, -1}}, all, false},
      {"+", "b", {{0, 1}, {0, -1}, {-1, 0}, {1, 0}}, all, false},
      {"Vertical Of Four", "h", {{0, 1}, {0, 2}, {0, 3}}, one, true},
      {"Horizontal Of Four", "v", {{1, 0}, {2, 0}, {3, 0}}, one, true},
      {"Square", "s", {{1, 0}, {1, 1}, {0, 1}}, one, false},
      {"Row of Three", "", {{1, 0}, {2, 0}}, lines, true},
  };
  // Runs once the list is complete, since each shape is compared with the others. A row of five
  // holds a row of three, so its flag is set; a square holds none and stays unflagged. Copies
  // taken before their own flag is set merely get tested in full.
  for (MergeFormation& formation : formations) {
    std::vector<MergeFormation> smaller;
    std::ranges::copy_if(formations, std::back_inserter(smaller), [&](const MergeFormation& other) {
      return other.coords.size() < formation.coords.size();
    });
    // The cells are a copy, so adding the anchor to them leaves the stored rotation as it was.
    formation.holdsSmallerOne = std::ranges::all_of(formation.rotations, [&](std::vector<Coord> cells) {
      cells.push_back(Coord::Zero);
      return FormationChecking::ClusterContainsFormation(cells, smaller);
    });
  }
}

namespace FormationChecking {
namespace {

// Answers "is this cell in the cluster" from a bit map of its surroundings.
class CoordSet {
 public:
  // The list is kept by reference and must outlive the set. An empty one leaves mapped_ false, and
  // has() then searches the empty list and finds nothing.
  explicit CoordSet(const std::vector<Coord>& coords) : coords_(coords) {
    if (coords.empty()) return;
    Coord max = min_ = coords[0];
    for (Coord c : coords) {
      min_ = {std::min(min_.x, c.x), std::min(min_.y, c.y)};
      max = {std::max(max.x, c.x), std::max(max.y, c.y)};
    }
    // The map spans 32 by 32 cells from the lowest corner. Columns 5 to 36 fit, 5 to 37 do not,
    // and has() then searches the list instead.
    mapped_ = max.x - min_.x < 32 && max.y - min_.y < 32;
    if (!mapped_) return;
    // With min_ at (3,2), the cell (5,4) sets bit 2 of rows_[2].
    for (Coord c : coords) rows_[c.y - min_.y] |= 1u << (c.x - min_.x);
  }
  bool has(Coord c) const {
    if (!mapped_) return std::find(coords_.begin(), coords_.end(), c) != coords_.end();
    // A cell below min_ wraps round to a huge unsigned number, so one comparison with 32 rules out
    // both sides before the index and the shift are used.
    std::uint32_t x = static_cast<std::uint32_t>(c.x - min_.x), y = static_cast<std::uint32_t>(c.y - min_.y);
    return x < 32 && y < 32 && rows_[y] >> x & 1;
  }
  // The anchor itself is not tested; callers take it from the cluster.
  bool hasAll(const std::vector<Coord>& offsets, Coord anchor) const {
    for (Coord o : offsets)
      if (!has(anchor + o)) return false;
    return true;
  }
  bool hasAny(const std::vector<MergeFormation>& formations) const {
    for (const MergeFormation& formation : formations) {
      // A shape that holds a smaller one can be skipped, because wherever it fits the smaller one
      // is found as well. The size test allows for the anchor: four offsets need five cells.
      if (formation.holdsSmallerOne || formation.coords.size() >= coords_.size()) continue;
      for (const std::vector<Coord>& offsets : formation.rotations)
        for (Coord anchor : coords_)
          if (hasAll(offsets, anchor)) return true;
    }
    return false;
  }

 private:
  const std::vector<Coord>& coords_;
  std::uint32_t rows_[32] = {};
  Coord min_;
  bool mapped_ = false;
};

// Where the pieces lie that would match this one. The hints ask for hundreds in a row, so the lists keep
// their memory; the result holds until the next call.
const std::vector<Coord>& ClusterAround(const Piece* piece, const NeighborCache& neighbours, bool idleOnly) {
  thread_local std::vector<const Piece*> cluster;
  thread_local std::vector<Coord> coords;
  ClusterUtility::FindCluster(piece, neighbours, cluster);
  // The list still holds the cells of the previous call on this thread.
  coords.clear();
  for (const Piece* p : cluster)
    if (p->GetCell() && !(idleOnly && p->IsBusy())) coords.push_back(p->GetCell()->coord);
  return coords;
}

}  // namespace

MoveType DetectMove(const SwapInputInfo& gesture, GameBoard& board, const NeighborCache& neighbours) {
  const auto [from, to] = gesture;
  // A gesture on a single cell is settled here and can't become a swap.
  if (gesture.SingleCellClick()) return board.Input.TakesTap(from) ? MoveType::Tap : MoveType::None;
  Cells& cells = board.Cells;
  const SwapType swap = DetectSwapType(cells.Get(from, OnlyEnabledCells), cells.Get(to, OnlyEnabledCells));
  // A combo counts without a match, unlike a normal swap.
  if (swap == SwapType::Combo) return MoveType::Combo;
  const bool matches =
      swap == SwapType::Normal &&
      WillSwapMakeMatch(from, to, cells, SettingsOf<FormationSettings>(board).formations, neighbours);
  return matches ? MoveType::Swap : MoveType::None;
}

const MergeFormation* FindBestFormationInCluster(const std::vector<Coord>& cluster,
                                                 const std::vector<MergeFormation>& formations,
                                                 std::vector<Coord>& selected) {
  selected.clear();
  if (cluster.size() < 3) return nullptr;
  CoordSet set(cluster);
  // A quick test with the few unflagged shapes, which saves the full search below for clusters
  // that hold nothing.
  if (!set.hasAny(formations)) return nullptr;
  const MergeFormation* best = nullptr;
  // Placements overlap, so a cell is added only if it isn't there yet; callers count the cells.
  auto add = [&](Coord c) {
    if (std::find(selected.begin(), selected.end(), c) == selected.end()) selected.push_back(c);
  };
  // The first shape that fits becomes the best one. Take (0,0), (1,0), (2,0), (3,0), (0,1), (0,2):
  // no row of five fits, "Big L" takes five cells, and "Horizontal Of Four" then adds (3,0), which
  // makes six.
  for (const MergeFormation& formation : formations) {
    // Every further placement is cleared too, of this shape and of those that may come second.
    if (cluster.size() <= formation.coords.size() || (best && !formation.canBeRemovedAsSecondaryFormation))
      continue;
    for (const std::vector<Coord>& offsets : formation.rotations)
      for (Coord anchor : cluster) {
        if (!set.hasAll(offsets, anchor)) continue;
        if (!best) best = &formation;
        add(anchor);
        for (Coord o : offsets) add(anchor + o);
      }
  }
  return best;
}

bool ClusterContainsFormation(const std::vector<Coord>& cluster,
                              const std::vector<MergeFormation>& formations) {
  if (cluster.size() < 3) return false;
  return CoordSet(cluster).hasAny(formations);
}

std::vector<Coord> TryFindAnyFormationInCluster(const std::vector<Coord>& cluster,
                                                const std::vector<MergeFormation>& formations,
                                                std::size_t maxSize) {
  if (cluster.size() < 3) return {};
  CoordSet set(cluster);
  for (const MergeFormation& formation : formations) {
    // maxSize counts offsets without the anchor, so 2 admits a row of three cells. The anchor's
    // cell isn't in the result either.
    if (formation.coords.size() > maxSize) continue;
    for (const std::vector<Coord>& offsets : formation.rotations)
      for (Coord anchor : cluster)
        if (set.hasAll(offsets, anchor)) return CoordTransformation::TranslateList(offsets, anchor);
  }
  return {};
}

bool IsSwappable(const Piece* piece) {
  // Null counts as not swappable, so callers need no check of their own.
  if (!piece || piece->IsBusy()) return false;
  const Cell* cell = piece->GetCell();
  return cell && piece->GetComponent<Gravity>() && !cell->HasComponentInAnyLayer<MatchBlocker>() &&
         !GravityUtility::HasGravityBlocker(cell);
}

SwapType DetectSwapType(const Cell* a, const Cell* b) {
  // The two sides differ: a must hold a swappable piece, while b may be empty, which makes it a
  // plain move.
  if (!a || !b || !IsSwappable(a->GetPiece())) return SwapType::Invalid;
  const Piece* other = b->GetPiece();
  if (!other) return SwapType::Normal;
  if (!IsSwappable(other)) return SwapType::Invalid;
  return a->GetPiece()->GetComponent<Power>() && other->GetComponent<Power>() ? SwapType::Combo
                                                                              : SwapType::Normal;
}

void SwapPieces(Cell* a, Cell* b) {
  Piece *first = a->GetPiece(), *second = b->GetPiece();
  // Both pieces are lifted before either is put down, so neither cell has to hold two at once.
  // Either cell may be empty.
  if (first) first->SetCell(nullptr);
  if (second) second->SetCell(nullptr);
  if (first) first->SetCell(b);
  if (second) second->SetCell(a);
}

bool WillSwapMakeMatch(Coord a, Coord b, Cells& cells, const std::vector<MergeFormation>& formations,
                       const NeighborCache& neighbours) {
  Cell *from = cells.Get(a, OnlyEnabledCells), *to = cells.Get(b, OnlyEnabledCells);
  if (!from || !to || from->HasComponentInAnyLayer<MatchBlocker>() ||
      to->HasComponentInAnyLayer<MatchBlocker>())
    return false;
  // Read before the supposed swap, so these are the pieces in their original order. One power
  // piece is enough to accept the swap without looking at clusters.
  const Piece* moved[] = {from->GetPiece(), to->GetPiece()};
  for (const Piece* p : moved)
    if (p && p->GetComponent<Power>()) return true;
  // Has to stay in scope until the clusters below have been searched. Both pieces are tried, as
  // either may complete a formation at its new place.
  SupposedSwap supposed(*from, *to);
  return std::ranges::any_of(moved, [&](const Piece* p) {
    return p && ClusterContainsFormation(ClusterAround(p, neighbours, true), formations);
  });
}

std::int32_t FindFormationValueOfSwap(Coord a, Coord b, Cells& cells,
                                      const std::vector<MergeFormation>& formations,
                                      const NeighborCache& neighbours, std::vector<Coord>& selected) {
  selected.clear();
  Cell *from = cells.Get(a, OnlyEnabledCells), *to = cells.Get(b, OnlyEnabledCells);
  if (!from || !to || !IsSwappable(from->GetPiece()) || (to->GetPiece() && !IsSwappable(to->GetPiece())))
    return 0;
  // Only this piece's cluster is valued; what the other piece would complete is not counted.
  // Completing a plain row of three gives 3, and no formation gives 0.
  const Piece* moved = from->GetPiece();
  SupposedSwap supposed(*from, *to);
  FindBestFormationInCluster(ClusterAround(moved, neighbours, true), formations, selected);
  return static_cast<std::int32_t>(selected.size());
}

bool IsPiecePartOfFormation(const Piece* piece, const std::vector<MergeFormation>& formations,
                            const NeighborCache& neighbours) {
  // Busy pieces count here, unlike in the swap tests.
  return ClusterContainsFormation(ClusterAround(piece, neighbours, false), formations);
}

}  // namespace FormationChecking
}  // namespace DunmereGameBoard
