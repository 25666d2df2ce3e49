#pragma once

#include "board/kernel/Piece.h"

namespace BoardEngine {

class ICellLayout {
 public:
  virtual const std::vector<Coord>& IterateCoords() const = 0;

 protected:
  ~ICellLayout() = default;
};

// Covers a block of cells as one piece. A block that would leave the grid or cover a hole covers nothing.
class MultiCellOccupancy : public ICellOccupancy {
 public:
  void SetPrimaryCell(Cell* cell) override;
  bool IsOccupyingCell(const Cell* cell) const;

  std::vector<Cell*> occupiedCells;  // in the order of the offsets

 protected:
  ~MultiCellOccupancy() = default;
  virtual Piece* Owner() const = 0;
};

class StaticMultiCellState final : public State<StaticMultiCellState>, public MultiCellOccupancy {
 public:
  void SetCoords(std::vector<Coord> c) { coords = std::move(c); }
  std::vector<Coord> IterateCoords() const override { return coords; }
  Coord CalculateSize() const override;
  engine::Vec2 CalculateCentroid() const;
  bool SameValues(const StaticMultiCellState& o) const;
  std::vector<Coord> coords;

 private:
  Piece* Owner() const override { return piece; }
};

// An authored shape: the cell at the first offset becomes the piece's cell.
class StaticMultiCellLayout final : public PieceComponentWith<StaticMultiCellState>, public ICellLayout {
 public:
  const std::vector<Coord>& IterateCoords() const override { return coords; }
  void SetInitialState(StaticMultiCellState& state) const override { state.SetCoords(coords); }
  void fields(engine::Fields& f) override { f("coords", coords); }
  std::vector<Coord> coords;
};

struct MultiCellSizeData {
  std::string name;
  std::int32_t width = 1, height = 1;
  void fields(engine::Fields& f) { f("name", name), f("width", width), f("height", height); }
};

class DynamicMultiCellState final : public State<DynamicMultiCellState>, public MultiCellOccupancy {
 public:
  DynamicMultiCellState() = default;
  DynamicMultiCellState(const DynamicMultiCellState& o)
      : State(o), SizeDataIndex(o.SizeDataIndex) {}  // no cells
  const MultiCellSizeData& GetCurrentSizeData() const;
  std::vector<Coord> IterateCoords() const override;
  Coord CalculateSize() const override { return {GetCurrentSizeData().width, GetCurrentSizeData().height}; }
  bool SameValues(const DynamicMultiCellState& o) const;
  void fields(engine::Fields& f) override { f("i", SizeDataIndex); }
  std::int32_t SizeDataIndex = 0;  // a new value takes effect when the piece is placed again

 private:
  Piece* Owner() const override { return piece; }
};

// One of several authored sizes, chosen for each piece.
class DynamicMultiCellLayout final : public PieceComponentWith<DynamicMultiCellState> {
 public:
  void fields(engine::Fields& f) override { f("multiCellSizeDatas", multiCellSizeDatas); }
  std::vector<MultiCellSizeData> multiCellSizeDatas;
};

}  // namespace BoardEngine
