#pragma once

#include "board/rules/Gravity.h"

namespace DunmereGameBoard {

class GravityDestinationSearcher;

// A piece between two cells. Its logical cell is the one it is moving into.
class GravityBusyState final : public IBusyState, public IMovementBusyState {
 public:
  Coord ComingFrom() const override { return comingFrom; }
  Coord Destination() const override { return destination; }
  float PositionNormalized() const override { return currentPositionNormalized; }

  Coord comingFrom, destination;
  float acceleration = 0, currentSpeed = 0, currentPositionNormalized = 0;
  bool forceStopAtNextCoord = false;  // set by others: the fall ends at its present destination
  engine::Event<GravityBusyState*> WasForceStopped;
};

// One fall: its piece, its state, and the one cell it keeps reserved behind it.
struct Fall {
  Piece* piece;
  GravityBusyState* state;
  Coord reserved;
  bool holdsReservation = true;
};

// Moves falling pieces from cell to cell, in gravity order, so that columns fall like chains.
class GravityFallLogic final {
 public:
  GravityFallLogic(GameBoardBase& board, const std::vector<Cell*>& sortedCells, TimedCellGravityBlocks& blocks,
                   GravityDestinationSearcher& searcher, const GravitySystemSettings& settings);

  // `behind`, if given, hands its speed on. Without a starting speed the settings' own holds.
  void StartFallLogic(Piece* piece, Coord from, Coord target, const GravityBusyState* behind, float startingSpeed = -1);
  void Tick();
  bool AnyFalling() const { return !falls_.empty(); }
  bool IsCellOccupiedByFall(const Cell* cell) const;

  engine::Event<Piece*> PieceLanded;

 private:
  void StepFall(Fall* fall);
  Cell* CellFor(const Piece* piece, Coord at) const;
  void Land(Fall* fall, bool stopped);
  void Drop(Piece* piece);

  GameBoardBase& board_;
  std::vector<Cell*> sortedCells_;
  TimedCellGravityBlocks& blocks_;
  GravityDestinationSearcher& searcher_;
  const GravitySystemSettings& settings_;
  std::vector<Fall*> falls_;
  engine::ScopedToken removed_;
};

}  // namespace DunmereGameBoard
