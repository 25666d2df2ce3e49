#pragma once

#include "board/rules/Gravity.h"

namespace DunmereGameBoard {

class GravityDestinationSearcher;

// One fall: a piece between two cells. Its logical cell is the one it is moving into.
class GravityBusyState final : public IBusyState, public IMovementBusyState {
 public:
  GravityBusyState(Piece* piece, Coord from, Coord to)
      : comingFrom(from), destination(to), piece_(piece), reserved_(from) {}
  Coord ComingFrom() const override { return comingFrom; }
  Coord Destination() const override { return destination; }
  float PositionNormalized() const override { return currentPositionNormalized; }

  Coord comingFrom, destination;
  float acceleration = 0, currentSpeed = 0, currentPositionNormalized = 0;
  bool forceStopAtNextCoord = false;  // set by others: the fall ends at its present destination
  engine::Event<GravityBusyState*> WasForceStopped;

 private:
  friend class GravityFallLogic;
  Piece* piece_;
  Coord reserved_;  // the one cell that nothing may spawn into yet
  bool holdsReservation_ = true;
};

// Moves falling pieces from cell to cell, in gravity order, so that columns fall like chains.
class GravityFallLogic final {
 public:
  GravityFallLogic(GameBoardBase& board, const std::vector<Cell*>& sortedCells,
                   TimedCellGravityBlocks& blocks, GravityDestinationSearcher& searcher,
                   const GravitySystemSettings& settings);

  // `behind`, if given, hands its speed on. Without a starting speed the settings' own holds.
  void StartFallLogic(Piece* piece, Coord from, Coord target, const GravityBusyState* behind,
                      float startingSpeed = -1);
  void Tick();
  bool AnyFalling() const { return !falls_.empty(); }
  bool IsCellOccupiedByFall(const Cell* cell) const;

  engine::Event<Piece*> PieceLanded;

 private:
  void StepFall(GravityBusyState& fall);
  Cell* CellFor(const Piece* piece, Coord at) const;
  void Land(GravityBusyState& fall, bool forced);
  void Drop(const GravityBusyState* fall);

  GameBoardBase& board_;
  std::vector<Cell*> sortedCells_;
  TimedCellGravityBlocks& blocks_;
  GravityDestinationSearcher& searcher_;
  const GravitySystemSettings& settings_;
  std::vector<GravityBusyState*> falls_;
  engine::ScopedToken removed_;
};

}  // namespace DunmereGameBoard
