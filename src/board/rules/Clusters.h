#pragma once

#include <functional>
#include <vector>

#include "board/kernel/Colors.h"

namespace DunmereGameBoard {

class MatchableState final : public State<MatchableState> {
 public:
  bool SameValues(const MatchableState& o) const { return clusterId == o.clusterId; }
  std::int32_t clusterId = 0;  // 0: in no cluster
};
// Coloured pieces: take part in matching.
class Matchable final : public PieceComponentWith<MatchableState> {};

// Pieces for which it holds never start a cluster.
class IgnoreClusterPieceCondition {
 public:
  explicit IgnoreClusterPieceCondition(std::function<bool(const Piece*)> c) : condition_(std::move(c)) {}
  bool IsTrueForPiece(const Piece* piece) const { return condition_(piece); }

 private:
  std::function<bool(const Piece*)> condition_;
};

// The neighbours of every cell, kept until the enabled cells change.
class NeighborCache {
 public:
  NeighborCache(GameBoardBase& gameBoard, CellsFilter filter);
  void Build();
  std::int32_t Builds() const { return builds_; }  // rises whenever the enabled cells have changed
  std::size_t IndexOf(const Cell* cell) const {
    return static_cast<std::size_t>(cell->coord.x + cell->coord.y * columns_);
  }
  // Left, up, right, down; ends with a null.
  const Cell* const* GetNeighbors(const Cell* cell) const { return neighbours_[IndexOf(cell)].data(); }
  // The same by the cells' indices; ends with -1.
  const std::int32_t* GetNeighbors(std::size_t cell) const { return indices_[cell].data(); }

 private:
  const Cells& cells_;
  CellsFilter filter_;
  std::int32_t columns_ = 0, builds_ = 0;
  std::vector<std::array<const Cell*, 5>> neighbours_;
  std::vector<std::array<std::int32_t, 5>> indices_;
  engine::ScopedToken rebuild_;
};

// Groups of pieces of one colour, connected through their sides.
class ClusterUtility {
 public:
  struct Cluster {
    std::int32_t place = 0;  // among all: that of its id when it was first used; 0 before
    std::vector<Coord> coords;
    bool hasNoFormation = false;  // for whoever has looked: it holds as long as the cells stay the same
  };
  void UpdateClusterInformation(const Cells& cells, const NeighborCache& neighbours,
                                const std::vector<const IgnoreClusterPieceCondition*>& ignore);
  // All that are large enough for a formation, by their place.
  const std::vector<Cluster*>& ClustersPerGroup() const { return large_; }

  // The piece of a cell that may match; none under a blocker.
  static Piece* GetPiece(const Cell* cell);
  // The pieces around `origin` that would match it, itself first. Busy ones count.
  static void FindCluster(const Piece* origin, const NeighborCache& neighbours,
                          std::vector<const Piece*>& found);
  static void FindColourableClusterAnyColour(const Piece* origin, const NeighborCache& neighbours,
                                             std::vector<const Piece*>& found);

 private:
  static constexpr std::int32_t colourless = -1, noPiece = -2;
  // What an enabled cell holds for matching. Looked up again when a piece has come to it or left it.
  struct Place {
    const Cell* cell = nullptr;  // none: a hole, or disabled
    std::uint64_t seen = 0;      // its PiecesChanged then
    const Piece* piece = nullptr;
    MatchableState* state = nullptr;
    const ColorableState* colour = nullptr;
    void Look();
    std::int32_t Colour() const;  // by which it matches now
  };
  void FindClusters(const NeighborCache& neighbours,
                    const std::vector<const IgnoreClusterPieceCondition*>& ignore);
  bool IsAlone(std::size_t cell, const NeighborCache& neighbours) const;
  void Recurse(std::int32_t id, std::size_t cell, const NeighborCache& neighbours);

  // By the index of the cell.
  std::vector<Place> places_;
  std::vector<std::int32_t> colours_;  // the clusters were found for these: the same give the same clusters
  std::vector<std::int32_t> ids_;      // 0: in no cluster
  std::vector<Coord> coords_;          // of the cluster that is being found
  bool ignored_ = false;               // were pieces ignored then?
  std::int32_t builds_ = 0;            // the neighbours' then
  std::vector<Cluster> clusters_;      // by id
  std::vector<Cluster*> large_;
  std::int32_t lastPlace_ = 0;
};

}  // namespace DunmereGameBoard
