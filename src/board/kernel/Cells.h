#pragma once

#include <array>
#include <vector>

#include "board/kernel/Coord.h"
#include "board/kernel/Region.h"
#include "engine/core/Event.h"

namespace BoardEngine {

class Cell;
class Cells;
class Piece;

enum class CellsFilter : std::int32_t { OnlyEnabledCells = 0, AllCells = 1 };
using enum CellsFilter;

// Layer 0 lies at the bottom; ordinary pieces live in the main one.
struct BoardLayers {
  static constexpr std::int32_t Count = 5, Main = 2;
};

// A marker on a cell that rules read. Those of a level document are shared by all boards made from it.
class CellTrait {
 public:
  virtual ~CellTrait() = default;
  virtual void fields(engine::Fields&) {}
  static constexpr std::uint32_t MostClasses = 32;
  const std::uint8_t traitClass;

 protected:
  explicit CellTrait(std::uint8_t c) : traitClass(c) {}
};
template <class D>
class Trait : public CellTrait {
 public:
  static std::uint8_t Class() { return static_cast<std::uint8_t>(kindOf<CellTrait, D>()); }
  Trait() : CellTrait(Class()) {}
};

class ICellTraitBlockSpawning {
 public:
  virtual ~ICellTraitBlockSpawning() = default;
};
// No piece is collected where it comes to rest in such a cell.
class ICellTraitCollectorBlocker {
 public:
  virtual ~ICellTraitCollectorBlocker() = default;
};
// Pieces do not fall straight out of such a cell.
class CellTraitBlockDownwardsGravity final : public Trait<CellTraitBlockDownwardsGravity> {};
class CellTraitBlockSpawning final : public Trait<CellTraitBlockSpawning>, public ICellTraitBlockSpawning {};
class CellTraitSpawningOverrides final : public Trait<CellTraitSpawningOverrides> {
 public:
  bool AllowSpawningToMakeMatches = false;
  void fields(engine::Fields& f) override;
};

// At most one trait of each class, in order of adding.
class CellTraitsCollection {
 public:
  explicit CellTraitsCollection(std::uint64_t& changes) : changes_(changes) {}
  void Add(const CellTrait* trait);
  void Remove(const CellTrait* trait) { Remove(trait->traitClass); }
  template <class T>
  void Remove() {
    Remove(T::Class());
  }
  void RemoveAll() {
    traits_.clear();
    has_ = 0;
    ++changes_;
  }
  template <class T>
  const T* Get() const {
    if (!(has_ >> T::Class() & 1)) return nullptr;
    for (const CellTrait* t : traits_)
      if (t->traitClass == T::Class()) return static_cast<const T*>(t);
    return nullptr;
  }
  template <class T>
  bool Has() const {
    return has_ >> T::Class() & 1;
  }
  template <class T>
  const T* GetImplementation() const {
    for (const CellTrait* t : traits_)
      if (auto* found = castKind<const T>(t, t->traitClass)) return found;
    return nullptr;
  }
  template <class T>
  bool HasImplementation() const {
    return GetImplementation<T>() != nullptr;
  }
  const std::vector<const CellTrait*>& Iterate() const { return traits_; }

 private:
  void Remove(std::uint8_t traitClass);
  std::uint64_t& changes_;  // the board's, see Cells::Changes
  std::vector<const CellTrait*> traits_;
  std::uint32_t has_ = 0;
};

// One location of the board: its traits and one piece slot for each layer.
class Cell {
 public:
  explicit Cell(Cells& cells);

  bool IsDisabled() const;
  void Attach(Piece* piece);  // refused with an error line when the slot holds another
  void Detach(Piece* piece);  // empties the piece's slot, whoever is in it

  Piece* GetPiece(std::int32_t layer = BoardLayers::Main) const {
    return pieces_[static_cast<std::size_t>(layer)];
  }
  Piece* GetTopPiece() const;
  bool HasPieceInLayer(std::int32_t layer) const { return GetPiece(layer) != nullptr; }
  bool HasPieceInMainLayer() const { return GetPiece() != nullptr; }
  bool HasPieceAboveLayer(std::int32_t layer) const;
  bool HasPieceAboveMainLayer() const { return HasPieceAboveLayer(BoardLayers::Main); }
  // From the bottom up; `visit` is a snapshot's walk, so pieces may come and go.
  template <class F>
  void IteratePieces(F visit) const {
    for (Piece* p : std::array(pieces_))
      if (p) visit(p);
  }
  template <class T>
  bool HasComponentInAnyLayer() const;
  template <class T>
  bool HasComponentInAnyLayerImplementing() const;

  Cell* GetNeighbor(Coord offset, CellsFilter filter) const;

  Coord coord;
  CellTraitsCollection Traits;
  std::uint64_t PiecesChanged = 0;  // the same for this cell alone as in Cells

 private:
  friend class SupposedSwap;
  Cells& cells_;
  std::array<Piece*, BoardLayers::Count> pieces_{};
};

// Answers must hold for no cell and for locations outside the grid too.
class IDisabledCellPredicate {
 public:
  virtual bool IsCellDisabled(const Cell* cell) const = 0;
  virtual bool IsLocationDisabled(Coord coord) const = 0;

 protected:
  ~IDisabledCellPredicate() = default;
};

// The grid: finds cells, walks them, and knows which are disabled at the moment.
class Cells {
 public:
  explicit Cells(BoardRegion& region) : region_(region) {}

  std::int32_t Columns() const { return columns_; }
  std::int32_t Rows() const { return rows_; }
  void Resize(std::int32_t columns, std::int32_t rows);
  Cell* CreateCell(Coord at);
  void Set(Cell* cell, Coord at);

  bool IsInBounds(Coord at) const { return at.x >= 0 && at.y >= 0 && at.x < columns_ && at.y < rows_; }
  Cell* GetAll(Coord at) const {
    return IsInBounds(at) ? lookup_[static_cast<std::size_t>(at.x + at.y * columns_)] : nullptr;
  }
  Cell* Get(Coord at, CellsFilter filter) const {
    Cell* cell = GetAll(at);
    return cell && filter == OnlyEnabledCells && IsCellDisabled(cell) ? nullptr : cell;
  }
  bool HasCell(Coord at, CellsFilter filter) const { return Get(at, filter) != nullptr; }

  bool IsCellDisabled(const Cell* cell) const {
    for (const IDisabledCellPredicate* p : predicates_)
      if (p->IsCellDisabled(cell)) return true;
    return false;
  }
  bool IsLocationDisabled(Coord at) const {
    for (const IDisabledCellPredicate* p : predicates_)
      if (p->IsLocationDisabled(at)) return true;
    return false;
  }
  void RegisterDisabledCellPredicate(const IDisabledCellPredicate* predicate) {
    predicates_.push_back(predicate);
  }
  void InvokeEnabledCellsChanged() {
    ++Changes;
    EnabledCellsChanged();
  }
  // Rises with everything that can let a piece fall: one moves, comes free, leaves; a cell opens or
  // changes its traits. Rules that found nothing to do need not look again before it does.
  std::uint64_t Changes = 0;
  std::uint64_t PiecesChanged = 0;  // Changes when a piece last came to a cell or left one

  // Row by row from the bottom left. `visit` may give true to stop.
  template <class F>
  void Iterate(CellsFilter filter, F visit) const {
    for (std::size_t i = 0; i < lookup_.size(); ++i) {
      Cell* cell = lookup_[i];
      if (!cell || (filter == OnlyEnabledCells && IsCellDisabled(cell))) continue;
      if constexpr (std::is_same_v<std::invoke_result_t<F, Cell*>, bool>) {
        if (visit(cell)) return;
      } else {
        visit(cell);
      }
    }
  }
  std::vector<Cell*> List(CellsFilter filter) const;
  // Every location, holes included, column by column.
  template <class F>
  void IterateLocations(CellsFilter filter, F visit) const {
    for (std::int32_t x = 0; x < columns_; ++x)
      for (std::int32_t y = 0; y < rows_; ++y)
        if (Coord at{x, y}; filter == AllCells || !IsLocationDisabled(at)) visit(at);
  }
  // Left, up, right, down.
  template <class F>
  void GetNeighbors(Coord at, CellsFilter filter, F visit) const {
    for (Coord offset : {Coord::Left, Coord::Up, Coord::Right, Coord::Down})
      if (Cell* cell = Get(at + offset, filter)) visit(cell);
  }
  // The first existing cell in a direction, over holes; a disabled one ends the walk with none.
  Cell* FindNextCell(const Cell* origin, Coord direction, CellsFilter filter) const;

  engine::Vec2 GetCellBounds() const;   // columns and rows that the cells span
  engine::Vec2 GetBoardCentre() const;  // of the cells' bounding box

  engine::Event<> EnabledCellsChanged;

 private:
  void Measure(Coord& min, Coord& max) const;

  BoardRegion& region_;
  std::vector<Cell*> lookup_;
  std::vector<const IDisabledCellPredicate*> predicates_;
  std::int32_t columns_ = 0, rows_ = 0;
};

// Which cells a piece stands on.
class ICellOccupancy {
 public:
  virtual void SetPrimaryCell(Cell* cell) = 0;
  Cell* GetPrimaryCell() const { return primaryCell_; }
  virtual std::vector<Coord> IterateCoords() const = 0;  // offsets from the primary cell
  virtual Coord CalculateSize() const = 0;
  engine::Event<> PrimaryCellChanged;

 protected:
  friend class SupposedSwap;
  ICellOccupancy() = default;
  ~ICellOccupancy() = default;
  Cell* primaryCell_ = nullptr;
};

class SingleCellOccupancy final : public ICellOccupancy {
 public:
  explicit SingleCellOccupancy(Piece* piece) : piece_(piece) {}
  void SetPrimaryCell(Cell* cell) override;
  std::vector<Coord> IterateCoords() const override { return {Coord::Zero}; }
  Coord CalculateSize() const override { return {1, 1}; }

 private:
  Piece* piece_;
};

// Shows the board as if two cells had exchanged their main pieces, for as long as it stands. Nobody is told:
// to ask what a swap would do changes nothing.
class SupposedSwap {
 public:
  SupposedSwap(Cell& a, Cell& b) : a_(a), b_(b) { Exchange(); }
  ~SupposedSwap() { Exchange(); }
  SupposedSwap(const SupposedSwap&) = delete;

 private:
  void Exchange();
  Cell &a_, &b_;
};

}  // namespace BoardEngine
