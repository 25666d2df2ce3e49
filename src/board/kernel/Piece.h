#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "board/kernel/Cells.h"
#include "board/kernel/PieceBusyness.h"
#include "board/kernel/PieceDefinition.h"
#include "foundation/fibers/Step.h"

namespace BoardEngine {

class GameBoardBase;
using IGameBoard = GameBoardBase;
class Pieces;

// Anything that lies on a board: a coloured piece, a power piece, a blocker, a tile. Made in the board's
// region and readable as long as the board, removed or not.
class Piece {
 public:
  using CustomHitFilter = std::function<bool(const HitInfo&)>;
  using PieceDeathSequence = std::function<Step(Piece*)>;

  Piece(const PieceDefinition& definition, IGameBoard& board);
  virtual ~Piece() = default;
  Piece(const Piece&) = delete;

  const PieceDefinition& Definition() const { return definition_; }
  IGameBoard& Board() const { return board_; }
  template <class T>
  const T* GetComponent() const {
    return definition_.GetComponent<T>();
  }
  template <class T>
  const T* FindComponentImplementing() const {
    return definition_.FindComponentImplementing<T>();
  }

  Cell* GetCell() const { return occupancy_ ? occupancy_->GetPrimaryCell() : nullptr; }
  void SetCell(Cell* cell) { occupancy_->SetPrimaryCell(cell); }
  ICellOccupancy* CellOccupancy() const { return occupancy_; }
  void InitializeCellOccupancy();

  bool IsBusy() const { return Busyness.IsBusy(); }
  void InstallDeathSequence(PieceDeathSequence sequence) { deathSequence_ = std::move(sequence); }
  void InstallCustomHitFilter(CustomHitFilter filter) { customHitFilter_ = std::move(filter); }
  bool CanBeHit(const HitInfo& info) const { return !customHitFilter_ || customHitFilter_(info); }
  // Its death sequence, then it leaves the board, counted for the goals where it should be.
  void Die();
  bool IsDying() const { return dying_; }
  bool IsRemoved() const { return removed_; }

  PieceStateCollection States;
  PieceBusyness Busyness;

  engine::Event<> DeathSequenceStarted;
  engine::Event<> Removed;
  engine::Event<const HitInfo&> WasHit;

 protected:
  ICellOccupancy* occupancy_ = nullptr;

 private:
  friend class Pieces;
  friend class CellAttackResolver;
  Step DeathFlow();

  const PieceDefinition& definition_;
  IGameBoard& board_;
  CustomHitFilter customHitFilter_;
  PieceDeathSequence deathSequence_;
  std::vector<const AttackScope*> hitBy_;  // actions that have hit it already
  bool dying_ = false, removed_ = false;
};

// The pieces of one board.
class Pieces {
 public:
  using InitialiseNewPieceHandler = std::function<void(Piece*)>;

  Pieces(const IPieceDefinitionDatabase& definitions, IGameBoard& board, BoardEngine::Cells& cells,
         BoardRegion& region)
      : Definitions(definitions), Cells(cells), board_(board), region_(region) {}

  // None for an empty id or where there is no cell; throws for an unknown id.
  Piece* CreatePieceAt(std::string_view id, Coord at,
                       const InitialiseNewPieceHandler& preCellOccupancy = nullptr,
                       const InitialiseNewPieceHandler& postCellOccupancy = nullptr);
  // The new piece takes over the very state objects of the old one: remove that first.
  Piece* ClonePieceAt(Piece* piece, Coord at, const InitialiseNewPieceHandler& initialise = nullptr);
  void Remove(Piece* piece);  // once; again does nothing
  void CollectForGoal(Piece* piece) { PieceCollectedForGoal(piece); }

  Piece* GetPieceAt(Coord at, std::int32_t layer, CellsFilter filter) const {
    Cell* cell = Cells.Get(at, filter);
    return cell ? cell->GetPiece(layer) : nullptr;
  }
  Piece* GetMainPieceAt(Coord at, CellsFilter filter) const {
    return GetPieceAt(at, BoardLayers::Main, filter);
  }
  bool HasPieceAt(Coord at, std::int32_t layer) const { return GetPieceAt(at, layer, AllCells) != nullptr; }

  const std::vector<Piece*>& PiecesList() const { return pieces_; }
  // The pieces at this moment; only those on enabled cells unless all are asked for.
  std::vector<Piece*> IteratePieces(CellsFilter filter) const;

  const IPieceDefinitionDatabase& Definitions;
  BoardEngine::Cells& Cells;
  engine::Event<Piece*> PieceRemoved, PieceAdded, PieceCollectedForGoal;

 private:
  IGameBoard& board_;
  BoardRegion& region_;
  std::vector<Piece*> pieces_;
};

// A component that gives every piece of its type a state and fills in its starting values.
template <class S>
class PieceComponentWith : public PieceComponent {
 public:
  void InitializeState(Piece& piece) const final { SetInitialState(*piece.States.template AddState<S>()); }
  int RuntimeDataType() const final { return S::Class(); }
  virtual void SetInitialState(S&) const {}
};

template <class T>
bool Cell::HasComponentInAnyLayer() const {
  for (Piece* p : pieces_)
    if (p && p->Definition().template HasComponent<T>()) return true;
  return false;
}
template <class T>
bool Cell::HasComponentInAnyLayerImplementing() const {
  for (Piece* p : pieces_)
    if (p && p->Definition().template FindComponentImplementing<T>()) return true;
  return false;
}

}  // namespace BoardEngine
