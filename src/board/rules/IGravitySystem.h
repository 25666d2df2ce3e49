#pragma once

#include "board/kernel/GameBoardBase.h"

namespace DunmereGameBoard {

using namespace BoardEngine;

class GravityFallLogic;

class IGravityCellsFilter {
 public:
  virtual bool CanCellBeUsedForGravity(const Cell* cell) const = 0;

 protected:
  ~IGravityCellsFilter() = default;
};

// Sends falling pieces elsewhere than down: portals.
class IGravityModifier {
 public:
  virtual bool TryFindDestination(Piece* piece, Coord& destination) = 0;
  // False when it has nothing to say about the cell.
  virtual bool TryFindNextCells(const Cell* from, std::vector<Cell*>& next) = 0;

 protected:
  ~IGravityModifier() = default;
};

class IGravityDirection {
 public:
  virtual Coord Direction() const = 0;

 protected:
  ~IGravityDirection() = default;
};

class IGravitySystem {
 public:
  virtual bool AnyFalling() const = 0;
  virtual const IGravityCellsFilter& GravityCellsFilter() const = 0;
  virtual void RegisterGravityCellsFilter(const IGravityCellsFilter* filter) = 0;
  virtual DunmereGameBoard::GravityFallLogic* FallLogic() const = 0;
  // Keeps pieces from falling into the cell for that long.
  virtual void BlockCellForSeconds(Coord at, float seconds) = 0;
  virtual bool IsCellOccupiedByFall(const Cell* cell) const = 0;
  virtual bool IsCellGravityBlocked(const Cell* cell) const = 0;
  virtual bool AnyCellGravityBlocked() const = 0;
  virtual void AddGravityModifier(IGravityModifier* modifier) = 0;
  engine::Event<Piece*> PieceLanded;  // not for a fall that was stopped by force

 protected:
  ~IGravitySystem() = default;
};

}  // namespace DunmereGameBoard
