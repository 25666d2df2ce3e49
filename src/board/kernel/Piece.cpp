/*
 * Builds pieces, ends them and keeps the list of those on the board. Creation runs in a fixed
 * order: states from the definition's components, then the occupancy, then the cell, and only then
 * the list and PieceAdded. Death is a flow handed to the board; it may wait for a death sequence
 * before it counts the piece and passes it to Pieces::Remove.
 */
#include "board/kernel/Piece.h"

#include <fmt/format.h>

#include <algorithm>

#include "board/kernel/GameBoardBase.h"
#include "engine/core/Environment.h"

namespace BoardEngine {

Piece::Piece(const PieceDefinition& definition, IGameBoard& board)
    : States(this, board.Region), Busyness(board.Cells.Changes), definition_(definition), board_(board) {
  // Two passes, so that PieceInitialized of one component can rely on states added by components
  // listed after it.
  for (const auto& c : definition.components) c->InitializeState(*this);
  for (const auto& c : definition.components) c->PieceInitialized(*this);
}

void Piece::InitializeCellOccupancy() {
  // A state that implements ICellOccupancy, such as a multi-cell one, is used itself. The pointer
  // is taken once, so such a state must not be replaced afterwards.
  occupancy_ = States.GetStateImplementing<ICellOccupancy>();
  if (!occupancy_) occupancy_ = board_.Make<SingleCellOccupancy>(this);
}

void Piece::Die() {
  if (dying_) {
    Cell* cell = GetCell();
    engine::logWarning(fmt::format("Piece::Die() Called on piece already dying {} at {}", definition_.id,
                                   cell ? cell->coord.ToString() : "nocell"));
    return;
  }
  board_.RunLogic(DeathFlow());
}

Step Piece::DeathFlow() {
  dying_ = true;
  DeathSequenceStarted();
  if (deathSequence_) co_yield deathSequence_(this);
  // Another rule may have taken it off the board in the meantime: then it was not for this one to count.
  if (removed_) co_return;
  auto* collectable = FindComponentImplementing<ICustomGoalCollectable>();
  if (!collectable || collectable->CanCollect(this)) board_.Pieces.CollectForGoal(this);
  board_.Pieces.Remove(this);
}

Piece* Pieces::CreatePieceAt(std::string_view id, Coord at, const InitialiseNewPieceHandler& preCellOccupancy,
                             const InitialiseNewPieceHandler& postCellOccupancy) {
  Cell* cell = id.empty() ? nullptr : Cells.GetAll(at);
  if (!cell) return nullptr;
  const PieceDefinition* definition = Definitions.Get(id);
  if (!definition) throw engine::Error(fmt::format("Cannot InstantiatePiece No piece definition for {}", id));
  Piece* piece = region_.make<Piece>(*definition, board_);
  if (preCellOccupancy) preCellOccupancy(piece);
  piece->InitializeCellOccupancy();
  piece->SetCell(cell);
  if (postCellOccupancy) postCellOccupancy(piece);
  pieces_.push_back(piece);
  PieceAdded(piece);
  return piece;
}

Piece* Pieces::ClonePieceAt(Piece* source, Coord at, const InitialiseNewPieceHandler& initialise) {
  if (!source) return nullptr;
  // The states are swapped before CreatePieceAt looks up the occupancy, so the clone's occupancy
  // is the state taken over and not the one it replaced.
  return CreatePieceAt(source->Definition().id, at, [&](Piece* clone) {
    for (RuntimeState* state : source->States.IterateStates()) clone->States.OverwriteState(state);
    if (initialise) initialise(clone);
  });
}

void Pieces::Remove(Piece* piece) {
  if (piece->removed_) return;
  // Set before the events, so a handler that removes the piece again returns at once.
  piece->removed_ = true;
  PieceRemoved(piece);
  piece->Removed();
  if (piece->occupancy_) piece->SetCell(nullptr);
  std::erase(pieces_, piece);
}

std::vector<Piece*> Pieces::IteratePieces(CellsFilter filter) const {
  if (filter == AllCells) return pieces_;
  std::vector<Piece*> found;
  for (Piece* piece : pieces_)
    if (Cell* cell = piece->GetCell(); cell && !cell->IsDisabled()) found.push_back(piece);
  return found;
}

}  // namespace BoardEngine
