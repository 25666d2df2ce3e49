#include "board/rules/Clusters.h"

#include <algorithm>

#include "board/engine/GameBoardBase.h"

namespace DunmereGameBoard {

TYPE(MatchableState)
TYPE(Matchable)

NeighborCache::NeighborCache(GameBoardBase& gameBoard, CellsFilter filter)
    : cells_(gameBoard.Cells), filter_(filter) {
  rebuild_ = gameBoard.Cells.EnabledCellsChanged.add([this] { Build(); });
  Build();
}

void NeighborCache::Build() {
  columns_ = cells_.Columns();
  neighbours_.assign(static_cast<std::size_t>(columns_) * static_cast<std::size_t>(cells_.Rows()), {});
  indices_.assign(neighbours_.size(), {-1, -1, -1, -1, -1});
  cells_.Iterate(filter_, [this](Cell* cell) {
    std::size_t next = 0;
    std::size_t index = IndexOf(cell);
    cells_.GetNeighbors(cell->coord, filter_, [&](Cell* neighbour) {
      indices_[index][next] = static_cast<std::int32_t>(IndexOf(neighbour));
      neighbours_[index][next++] = neighbour;
    });
  });
}

Piece* ClusterUtility::GetPiece(const Cell* cell) {
  Piece* piece = cell ? cell->GetPiece() : nullptr;
  if (!piece || !piece->States.HasState<MatchableState>() || cell->HasComponentInAnyLayer<MatchBlocker>())
    return nullptr;
  return piece;
}

std::vector<Coord>& ClusterUtility::CoordsOf(std::int32_t id) {
  auto i = static_cast<std::size_t>(id);
  if (placeOf_.size() <= i) placeOf_.resize(i + 1, -1);
  if (placeOf_[i] < 0) {
    placeOf_[i] = static_cast<std::int32_t>(clusters_.size());
    clusters_.push_back({id, {}});
  }
  return clusters_[static_cast<std::size_t>(placeOf_[i])].coords;
}

void ClusterUtility::UpdateClusterInformation(const Cells& cells, const NeighborCache& neighbours,
                                              const std::vector<const IgnoreClusterPieceCondition*>& ignore) {
  if (columns_ != cells.Columns()) colours_.clear();
  columns_ = cells.Columns();
  auto size = static_cast<std::size_t>(columns_) * static_cast<std::size_t>(cells.Rows());
  candidates_.clear();
  std::swap(colours_, before_);
  colours_.assign(size, noPiece);
  cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    Piece* piece = GetPiece(cell);
    if (!piece) return;
    auto* state = piece->States.GetState<MatchableState>();
    state->clusterId = 0;
    if (piece->Busyness.BlocksClusters()) return;
    auto* colour = piece->States.GetState<ColorableState>();
    std::size_t index = neighbours.IndexOf(cell);
    candidates_.push_back({cell, state, index});
    colours_[index] = colour ? static_cast<std::int32_t>(colour->colors) : colourless;
  });
  const bool same = ignore.empty() && !ignored_ && colours_ == before_;
  ignored_ = !ignore.empty();
  if (!same) FindClusters(neighbours, ignore);
  for (const Candidate& c : candidates_) c.state->clusterId = ids_[c.index];
}

void ClusterUtility::FindClusters(const NeighborCache& neighbours,
                                  const std::vector<const IgnoreClusterPieceCondition*>& ignore) {
  ids_.assign(colours_.size(), 0);
  for (Cluster& c : clusters_) c.coords.clear();
  std::int32_t id = 0;
  for (const Candidate& c : candidates_) {
    if (std::any_of(ignore.begin(), ignore.end(),
                    [&c](auto* condition) { return condition->IsTrueForPiece(c.cell->GetPiece()); }))
      continue;
    ++id;
    if (!ids_[c.index]) Recurse(id, c.index, neighbours, CoordsOf(id));
  }
}

void ClusterUtility::Recurse(std::int32_t id, std::size_t cell, const NeighborCache& neighbours,
                             std::vector<Coord>& coords) {
  ids_[cell] = id;
  auto index = static_cast<std::int32_t>(cell);
  coords.emplace_back(index % columns_, index / columns_);
  const std::int32_t colour = colours_[cell];
  if (colour == colourless) return;
  for (const std::int32_t* n = neighbours.GetNeighbors(cell); *n >= 0; ++n)
    if (auto next = static_cast<std::size_t>(*n); colours_[next] == colour && !ids_[next])
      Recurse(id, next, neighbours, coords);
}

namespace {

template <class Matches>
void Search(const Piece* piece, const NeighborCache& neighbours, std::vector<const Piece*>& found,
            const Matches& matches) {
  if (!piece->GetComponent<Colorable>() || std::find(found.begin(), found.end(), piece) != found.end())
    return;
  found.push_back(piece);
  if (!piece->GetCell()) return;
  for (const Cell* const* n = neighbours.GetNeighbors(piece->GetCell()); *n; ++n)
    if (const Piece* next = (*n)->GetPiece(); next && matches(next)) Search(next, neighbours, found, matches);
}

}  // namespace

void ClusterUtility::FindCluster(const Piece* origin, const NeighborCache& neighbours,
                                 std::vector<const Piece*>& found) {
  found.clear();
  if (origin->GetComponent<Power>())
    return Search(origin, neighbours, found,
                  [](const Piece* p) { return p->GetComponent<Power>() != nullptr; });
  auto* colour = origin->States.GetState<ColorableState>();
  Search(origin, neighbours, found, [colour](const Piece* p) {
    const Cell* cell = p->GetCell();
    auto* other = p->States.GetState<ColorableState>();
    return colour && other && other->colors == colour->colors && cell &&
           cell->HasComponentInAnyLayer<Matchable>() && !cell->HasComponentInAnyLayer<MatchBlocker>();
  });
}

void ClusterUtility::FindColourableClusterAnyColour(const Piece* origin, const NeighborCache& neighbours,
                                                    std::vector<const Piece*>& found) {
  found.clear();
  bool power = origin->GetComponent<Power>() != nullptr;
  Search(origin, neighbours, found, [power](const Piece* p) {
    return power ? p->GetComponent<Power>() != nullptr : p->States.HasState<ColorableState>();
  });
}

}  // namespace DunmereGameBoard
