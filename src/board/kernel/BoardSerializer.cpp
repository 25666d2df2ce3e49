/*
 * Turns a live board into plain records and back. Loading checks the size, lays the grid, adds
 * cells and traits, then creates the pieces, each getting its own copies of the recorded states.
 * Saving walks the same data the other way but copies nothing: the records point at the live
 * traits and states. The second namespace applies these functions to the piece list of a
 * collection, with a cell at each location of the grid.
 */
#include "board/kernel/BoardSerializer.h"

#include <fmt/format.h>

#include "engine/core/Environment.h"
#include "engine/types/TypeName.h"
#include "foundation/json/JsonSerializer.h"

namespace BoardEngine::BoardSerializer {
namespace {

// States that some component class owns: a piece takes them only when its type has such a component.
const std::string* OwnerOf(std::uint8_t stateClass) {
  // Built once, on the first call: one instance of each component class is created just to ask
  // which state class it owns.
  static const std::map<int, std::string> owners = [] {
    std::map<int, std::string> found;
    for (const engine::TypeEntry* t : engine::types::derivedFrom<PieceComponent>()) {
      int owned = engine::types::create<PieceComponent>(*t)->RuntimeDataType();
      // A negative answer means that the component owns no state.
      if (owned >= 0) found[owned] = engine::shortTypeName(*t->info);
    }
    return found;
  }();
  auto owner = owners.find(stateClass);
  return owner == owners.end() ? nullptr : &owner->second;
}

// A type without a JSON id could not be named in a document, so its states are left out.
bool IsSaved(const RuntimeState& state) {
  return !JsonTypeId(typeid(state)).empty();
}

}  // namespace

void DeserializeIntoBoard(Pieces& pieces, const BoardData& data,
                          const InitialiseNewPieceHandler& customInitialization) {
  // The sides are tested before the area, so the product is at most 1000 * 1000 and cannot
  // overflow. 1000 by 10 passes, 1000 by 11 is refused.
  if (data.Width < 0 || data.Height < 0 || data.Width > LargestSide || data.Height > LargestSide ||
      data.Width * data.Height > LargestArea)
    throw engine::Error("Cannot Deserialize Game Board. BoardData invalid");
  Cells& cells = pieces.Cells;
  // Must come before the cells, since CreateCell gives null outside the grid. Cells that still fit
  // survive, which is why the loop looks for an existing one first.
  cells.Resize(data.Width, data.Height);
  for (const CellData& record : data.Cells) {
    Cell* cell = cells.GetAll(record.Pos());
    if (!cell) cell = cells.CreateCell(record.Pos());
    // A record outside the grid is dropped without a message.
    if (!cell) continue;
    for (const auto& trait : record.Traits) {
      // The cell keeps the bare pointer, so the owner of the data must outlive the cell's use of
      // the trait.
      if (trait)
        cell->Traits.Add(trait.get());
      else
        engine::logWarning(
            fmt::format("Skipping an unknown trait of the cell at {}", record.Pos().ToString()));
    }
  }
  DeserializePiecesIntoBoard(pieces, data.Pieces, customInitialization);
}

void DeserializePiecesIntoBoard(Pieces& pieces, const std::vector<PieceData>& data,
                                const InitialiseNewPieceHandler& customInitialization) {
  // States are filled in by the callback given to CreatePieceAt, not after it returns.
  for (const PieceData& record : data)
    pieces.CreatePieceAt(record.Id, record.Pos(),
                         [&](Piece* piece) { DeserializePieceData(record, *piece, customInitialization); });
}

void DeserializePieceData(const PieceData& data, Piece& newPiece,
                          const InitialiseNewPieceHandler& customInitialization) {
  for (const auto& state : data.States) {
    if (!state) {
      engine::logWarning(fmt::format("Skipping an unknown state of the piece at {}", data.Pos().ToString()));
      continue;
    }
    const std::string* owner = OwnerOf(state->stateClass);
    // A state that no component owns is accepted by any piece; an owned one needs the piece's
    // definition to agree.
    if (owner && !newPiece.Definition().OwnsState(*state)) {
      engine::logWarning(fmt::format("Skipping state {} Component {} is missing",
                                     engine::shortTypeName(typeid(*state)), *owner));
      continue;
    }
    // The record may serve several pieces, so each takes a copy made in its own board's region.
    newPiece.States.OverwriteState(state->CreateCopy(newPiece.Board().Region));
  }
  // Runs last, so the handler finds the recorded states in place and may change them.
  if (customInitialization) customInitialization(&newPiece);
}

BoardData GenerateBoardData(const Pieces& pieces) {
  BoardData data;
  pieces.Cells.Iterate(AllCells, [&](Cell* cell) {
    CellData& record = data.Cells.emplace_back();
    record.X = cell->coord.x;
    record.Y = cell->coord.y;
    // The empty owner makes a shared_ptr that counts nothing and never deletes: the trait stays
    // the board's.
    for (const CellTrait* trait : cell->Traits.Iterate())
      if (!JsonTypeId(typeid(*trait)).empty())
        record.Traits.emplace_back(std::shared_ptr<void>(),
                                   const_cast<CellTrait*>(trait));  // the board's own
  });
  data.Pieces = GeneratePieceData(pieces.IteratePieces(OnlyEnabledCells));
  data.Width = pieces.Cells.Columns();
  data.Height = pieces.Cells.Rows();
  return data;
}

std::vector<PieceData> GeneratePieceData(const std::vector<Piece*>& pieces) {
  std::vector<PieceData> data;
  for (Piece* piece : pieces) {
    Cell* cell = piece->GetCell();
    // A piece that stands on no cell has no position to record.
    if (!cell) continue;
    PieceData& record = data.emplace_back();
    record.X = cell->coord.x;
    record.Y = cell->coord.y;
    record.Id = piece->Definition().id;
    for (RuntimeState* state : piece->States.IterateStates())
      if (IsSaved(*state)) record.States.emplace_back(std::shared_ptr<void>(), state);  // the piece's own
  }
  return data;
}

std::string Serialize(const Pieces& pieces) {
  return JsonSerializer::Encode(GenerateBoardData(pieces));
}

BoardData DeserializeBoardData(std::string_view json) {
  auto data = JsonSerializer::Decode<BoardData>(json);
  if (!data) throw engine::Error("Cannot Deserialize Game Board. BoardData invalid");
  return *data;
}

void CopyStateData(const Piece& from, Piece& to) {
  // No component check here, unlike DeserializePieceData. States that only the target has are not
  // visited.
  for (RuntimeState* state : from.States.IterateStates())
    if (IsSaved(*state)) to.States.OverwriteState(state->CreateCopy(to.Board().Region));
}

}  // namespace BoardEngine::BoardSerializer

namespace BoardEngine::PieceDataCollectionSerializer {

void Serialize(IPieceDataCollection& collection, const IGameBoard& board) {
  collection.GetPieces() = BoardSerializer::GeneratePieceData(board.Pieces.IteratePieces(OnlyEnabledCells));
}

void Deserialize(IPieceDataCollection& collection, IGameBoard& board) {
  // The board's own size is passed back, so the resize drops no cell for being out of bounds.
  BoardData data{collection.GetPieces(), CreateCellData(board), board.Cells.Columns(), board.Cells.Rows()};
  BoardSerializer::DeserializeIntoBoard(board.Pieces, data);
}

std::vector<CellData> CreateCellData(const IGameBoard& board) {
  std::vector<CellData> cells;
  // The trait lists stay empty, so cells that already exist keep the traits they have.
  board.Cells.IterateLocations(AllCells, [&](Coord at) { cells.push_back({at.x, at.y, {}}); });
  return cells;
}

}  // namespace BoardEngine::PieceDataCollectionSerializer
