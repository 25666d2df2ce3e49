#pragma once

#include "board/rules/GravityFallLogic.h"
#include "board/rules/ISpawnerSystem.h"

namespace DunmereGameBoard {

class IDiagonalGravityRules {
 public:
  virtual ~IDiagonalGravityRules() = default;
  virtual bool CanFallDiagonallyIntoCell(const Cell* target, const Cell* fallingFrom) const = 0;
};

// A slide may end only in an empty cell that no piece can reach straight from above.
class DiagonalGravityRules final : public IDiagonalGravityRules {
 public:
  DiagonalGravityRules(Cells& cells, const IGravityCellsFilter& filter, ISpawnerSystem& spawner,
                       const IGravityDirection& direction)
      : cells_(cells), filter_(filter), spawner_(spawner), direction_(direction) {}
  bool CanFallDiagonallyIntoCell(const Cell* target, const Cell* fallingFrom) const override;

 private:
  Cells& cells_;
  const IGravityCellsFilter& filter_;
  ISpawnerSystem& spawner_;
  const IGravityDirection& direction_;
};
class DisabledDiagonalGravityRules final : public IDiagonalGravityRules {
 public:
  bool CanFallDiagonallyIntoCell(const Cell*, const Cell*) const override { return false; }
};

// Finds where a piece falls next: through a modifier such as a portal, straight down, over a hole, or to a
// side.
class GravityDestinationSearcher {
 public:
  GravityDestinationSearcher(Cells& cells, TimedCellGravityBlocks& blocks,
                             const std::vector<IGravityModifier*>& modifiers,
                             const IGravityCellsFilter& filter, const IDiagonalGravityRules& diagonal,
                             const IGravityDirection& direction)
      : cells_(cells),
        blocks_(blocks),
        modifiers_(modifiers),
        filter_(filter),
        diagonal_(diagonal),
        direction_(direction) {}
  virtual ~GravityDestinationSearcher() = default;

  virtual bool TryFindDestination(Piece* piece, bool allowSideways, Coord& target);
  // The graph of falls, for the order of cells; false when nothing leads on.
  bool TryFindNextCells(const Cell* from, std::vector<Cell*>& next) const;
  // Can a modifier send the cell's piece somewhere else than to a neighbour?
  bool HasModifier() const { return !modifiers_.empty(); }
  // Was a slide refused by a held cell since the last call? Then the next search begins on the other side.
  bool TakeRefusedSlide() { return std::exchange(refusedSlide_, false); }

 protected:
  bool TryFindDestinationStepOne(Piece* piece, bool allowSideways, Coord& target);
  Cell* TryFallDown(const Cell* from, Coord down) const;

  Cells& cells_;
  TimedCellGravityBlocks& blocks_;
  const std::vector<IGravityModifier*>& modifiers_;
  const IGravityCellsFilter& filter_;
  const IDiagonalGravityRules& diagonal_;
  const IGravityDirection& direction_;

 private:
  bool refusedSlide_ = false;
  std::vector<const Cell*> leftNext_;  // the next slide out of these tries the left side first
};

// Cells in which a blocker stood when gravity started, until it is gone.
class GravityBlockerTracker final {
 public:
  explicit GravityBlockerTracker(Pieces& pieces);
  bool DoesCellHaveGravityBlocker(const Cell* cell) const;

 private:
  std::vector<const Cell*> cells_;
};

// Starts the falls of all pieces that can move one cell on.
class GravityFallDetector {
 public:
  GravityFallDetector(GameBoardBase& board, const std::vector<Cell*>& sortedCells,
                      GravityDestinationSearcher& searcher, GravityFallLogic& fallLogic,
                      const GravityBlockerTracker& blockers, const IGravityDirection& direction);
  virtual ~GravityFallDetector() = default;

  virtual void DetectFalls(GravityPriority priority);
  bool PieceCanFall(const Piece* piece) const;

 protected:
  void DetectFall(Piece* piece);
  const GravityBusyState* TryFindGravityBusyStateAtOrBelow(const Cell* target) const;

  GameBoardBase& board_;
  const std::vector<Cell*> SortedCells;
  GravityDestinationSearcher& searcher_;
  GravityFallLogic& fallLogic_;
  const GravityBlockerTracker& blockers_;
  const IGravityDirection& direction_;

 private:
  void FindRoom();
  bool HasRoom(std::size_t place) const;

  // What lets a piece leave its cell: empty ones around it, over holes. Who has just been spawned needs none.
  struct Room {
    std::uint8_t below = 0, above = 0, beside = 0;
    bool justSpawned = false;
  };
  // A cell, and what it is to the pieces around it while it is empty; they are told by their place in
  // SortedCells.
  struct Surroundings {
    const Cell* cell;
    const Piece* piece = nullptr;  // as room_ knows it
    Room* own = nullptr;           // none: no piece falls out of this cell
    std::array<std::uint8_t*, 8> room{};
    std::size_t count = 0;
  };
  std::vector<Surroundings> around_;
  std::vector<Room> room_;         // of each of the sorted cells
  std::uint64_t roomKnownAt_ = 0;  // the board's PiecesChanged then
  bool anyLow_ = false;            // most boards never see a piece of low priority
  engine::ScopedToken added_;
};

namespace GravityCellSorter {
// Deepest first, measured from the spawn points; then by column.
std::vector<Cell*> SortCells(Cells& cells, const GravityDestinationSearcher& searcher,
                             ISpawnerSystem& spawner, const IGravityCellsFilter& filter);
}  // namespace GravityCellSorter

}  // namespace DunmereGameBoard
