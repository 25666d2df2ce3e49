/*
 * Groups pieces of one colour that touch through their sides. NeighborCache lays out the
 * neighbours of the cells by index; ClusterUtility compares each cell's colour with that of the
 * last update, searches again only where that can change the result, and writes the ids into the
 * pieces' MatchableState. The searches from a single piece walk the same neighbour lists but leave
 * the stored ids alone.
 */
#include "board/rules/Clusters.h"

#include <algorithm>

#include "board/kernel/GameBoardBase.h"

namespace DunmereGameBoard {

TYPE(MatchableState)
TYPE(Matchable)

NeighborCache::NeighborCache(GameBoardBase& gameBoard, CellsFilter filter)
    : cells_(gameBoard.Cells), filter_(filter) {
  rebuild_ = gameBoard.Cells.EnabledCellsChanged.add([this] { Build(); });
  Build();
}

void NeighborCache::Build() {
  // The first build makes it 1, unlike the 0 that a ClusterUtility starts with, so that its first
  // update fills the places.
  ++builds_;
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

void ClusterUtility::Place::Look() {
  seen = cell->PiecesChanged;
  piece = GetPiece(cell);
  state = piece ? piece->States.GetState<MatchableState>() : nullptr;
  colour = piece ? piece->States.GetState<ColorableState>() : nullptr;
}

std::int32_t ClusterUtility::Place::Colour() const {
  // Busyness is asked at each update and not kept by Look, so a piece can drop out of matching and
  // return without leaving its cell.
  if (!piece || piece->Busyness.BlocksClusters()) return noPiece;
  return colour ? static_cast<std::int32_t>(colour->colors) : colourless;
}

void ClusterUtility::UpdateClusterInformation(const Cells& cells, const NeighborCache& neighbours,
                                              const std::vector<const IgnoreClusterPieceCondition*>& ignore) {
  // Conditions may answer differently each time, so an update with them always searches, and so
  // does the next one without, as the ids it finds may leave pieces out.
  bool moved = false, same = ignore.empty() && !ignored_;
  if (std::exchange(builds_, neighbours.Builds()) != neighbours.Builds()) {
    places_.assign(static_cast<std::size_t>(cells.Columns()) * static_cast<std::size_t>(cells.Rows()), {});
    colours_.assign(places_.size(), noPiece);
    // Ids begin at 1 and can reach the number of cells, hence one more. Growing may move the
    // clusters that large_ points to; the search forced below fills it again.
    clusters_.resize(std::max(clusters_.size(), places_.size() + 1));
    cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
      Place& place = places_[neighbours.IndexOf(cell)];
      place.cell = cell;
      place.Look();
    });
    same = false;
  }
  for (std::size_t i = 0; i < places_.size(); ++i) {
    Place& place = places_[i];
    if (!place.cell) continue;
    if (place.seen != place.cell->PiecesChanged) {
      place.Look();
      moved = true;
    }
    if (const std::int32_t colour = place.Colour(); colours_[i] != colour) {
      colours_[i] = colour;
      same = false;
    }
  }
  ignored_ = !ignore.empty();
  if (!same) FindClusters(neighbours, ignore);
  // A red piece replaced by another red leaves the colours the same: no search is needed, yet the
  // newcomer must still be given its id.
  if (same && !moved) return;
  for (std::size_t i = 0; i < places_.size(); ++i)
    if (places_[i].state) places_[i].state->clusterId = ids_[i];
}

void ClusterUtility::FindClusters(const NeighborCache& neighbours,
                                  const std::vector<const IgnoreClusterPieceCondition*>& ignore) {
  ids_.assign(colours_.size(), 0);
  large_.clear();
  std::int32_t id = 0;
  for (std::size_t i = 0; i < colours_.size(); ++i) {
    // The test for noPiece comes first, as the conditions need a piece. An ignored piece starts
    // nothing, but Recurse can still take it in from a neighbour of its colour.
    if (colours_[i] == noPiece || std::any_of(ignore.begin(), ignore.end(), [&](auto* condition) {
          return condition->IsTrueForPiece(places_[i].piece);
        }))
      continue;
    // Rises even for cells already in a cluster, so an id tells where its first cell lies: red,
    // red, blue in a row get 1, 1, 3.
    ++id;
    if (ids_[i]) continue;
    Cluster& cluster = clusters_[static_cast<std::size_t>(id)];
    if (!cluster.place) cluster.place = ++lastPlace_;
    if (IsAlone(i, neighbours)) {
      ids_[i] = id;
      continue;
    }
    coords_.clear();
    Recurse(id, i, neighbours);
    if (coords_.size() < 3) continue;
    large_.push_back(&cluster);
    // The same coordinates in the same order keep hasNoFormation, which spares another look;
    // changed ones clear it.
    if (coords_ == cluster.coords) continue;
    cluster.coords = coords_;
    cluster.hasNoFormation = false;
  }
  std::ranges::sort(large_, {}, &Cluster::place);
}

bool ClusterUtility::IsAlone(std::size_t cell, const NeighborCache& neighbours) const {
  for (const std::int32_t* n = neighbours.GetNeighbors(cell); *n >= 0; ++n)
    if (colours_[static_cast<std::size_t>(*n)] == colours_[cell]) return false;
  return true;
}

void ClusterUtility::Recurse(std::int32_t id, std::size_t cell, const NeighborCache& neighbours) {
  // Set before the neighbours are visited, which keeps the walk from turning back.
  ids_[cell] = id;
  coords_.push_back(places_[cell].cell->coord);
  const std::int32_t colour = colours_[cell];
  if (colour == colourless) return;
  for (const std::int32_t* n = neighbours.GetNeighbors(cell); *n >= 0; ++n)
    if (auto next = static_cast<std::size_t>(*n); colours_[next] == colour && !ids_[next])
      Recurse(id, next, neighbours);
}

namespace {

template <class Matches>
void Search(const Piece* piece, const NeighborCache& neighbours, std::vector<const Piece*>& found,
            const Matches& matches) {
  // `found` is also the list of pieces already visited. An origin without Colorable isn't added
  // either, and the result stays empty.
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
  // Only neighbours are put to this test, so an origin under a MatchBlocker is still found.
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
  // Compares no colours and asks for no blockers: a red piece also reaches a blue one beside it.
  Search(origin, neighbours, found, [power](const Piece* p) {
    return power ? p->GetComponent<Power>() != nullptr : p->States.HasState<ColorableState>();
  });
}

}  // namespace DunmereGameBoard
