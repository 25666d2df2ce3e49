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
  cells_.Iterate(filter_, [this](Cell* cell) {
    std::size_t next = 0;
    auto& list = neighbours_[static_cast<std::size_t>(cell->coord.x + cell->coord.y * columns_)];
    cells_.GetNeighbors(cell->coord, filter_, [&](Cell* neighbour) { list[next++] = neighbour; });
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

namespace {

bool BlocksClusters(const Piece* piece) {
  return piece->Busyness.Get() && piece->Busyness.Get<IMatchClusterBlockingBusyState>();
}

}  // namespace

void ClusterUtility::UpdateClusterInformation(const Cells& cells, const NeighborCache& neighbours,
                                              const std::vector<const IgnoreClusterPieceCondition*>& ignore) {
  columns_ = cells.Columns();
  candidates_.assign(static_cast<std::size_t>(columns_) * static_cast<std::size_t>(cells.Rows()), {});
  cells.Iterate(OnlyEnabledCells, [this](Cell* cell) {
    Piece* piece = GetPiece(cell);
    if (!piece) return;
    auto* state = piece->States.GetState<MatchableState>();
    state->clusterId = 0;
    if (BlocksClusters(piece)) return;
    auto* colour = piece->States.GetState<ColorableState>();
    candidates_[IndexOf(cell)] = {state, colour ? static_cast<std::int32_t>(colour->colors) : -1};
  });
  for (Cluster& c : clusters_) c.coords.clear();
  std::int32_t id = 1;
  cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    if (!candidates_[IndexOf(cell)].state) return;
    if (std::any_of(ignore.begin(), ignore.end(),
                    [cell](auto* c) { return c->IsTrueForPiece(cell->GetPiece()); }))
      return;
    Recurse(id++, cell, neighbours);
  });
}

void ClusterUtility::Recurse(std::int32_t id, const Cell* cell, const NeighborCache& neighbours) {
  const Candidate& candidate = candidates_[IndexOf(cell)];
  if (candidate.state->clusterId != 0) return;
  candidate.state->clusterId = id;
  CoordsOf(id).push_back(cell->coord);
  if (candidate.colour < 0) return;
  for (const Cell* const* n = neighbours.GetNeighbors(cell); *n; ++n)
    if (const Candidate& next = candidates_[IndexOf(*n)]; next.state && next.colour == candidate.colour)
      Recurse(id, *n, neighbours);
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
