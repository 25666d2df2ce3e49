#pragma once

#include "board/kernel/GameBoardBase.h"
#include "board/kernel/LevelData.h"

// Moves a board between its live form and the board record of a level document.
namespace BoardEngine::BoardSerializer {

using InitialiseNewPieceHandler = Pieces::InitialiseNewPieceHandler;

// Boards are tall when they scroll, but no document may ask for more than this.
inline constexpr std::int32_t LargestSide = 1000, LargestArea = 10'000;

void DeserializeIntoBoard(Pieces& pieces, const BoardData& data,
                          const InitialiseNewPieceHandler& customInitialization = nullptr);
void DeserializePiecesIntoBoard(Pieces& pieces, const std::vector<PieceData>& data,
                                const InitialiseNewPieceHandler& customInitialization = nullptr);
// Gives a new piece copies of the recorded states; those its type has no component for are skipped.
void DeserializePieceData(const PieceData& data, Piece& newPiece,
                          const InitialiseNewPieceHandler& customInitialization = nullptr);

// These records refer to the board's own traits and states: they are good as long as the board is.
BoardData GenerateBoardData(const Pieces& pieces);
std::vector<PieceData> GeneratePieceData(const std::vector<Piece*>& pieces);
std::string Serialize(const Pieces& pieces);
// Throws for a text that is no board record.
BoardData DeserializeBoardData(std::string_view json);
void CopyStateData(const Piece& from, Piece& to);  // those that documents keep

}  // namespace BoardEngine::BoardSerializer

// The pieces that a feature record carries, laid out on a board of their own.
namespace BoardEngine::PieceDataCollectionSerializer {

void Serialize(IPieceDataCollection& collection, const IGameBoard& board);
void Deserialize(IPieceDataCollection& collection,
                 IGameBoard& board);  // fills every hole of the grid with a cell
std::vector<CellData> CreateCellData(const IGameBoard& board);

}  // namespace BoardEngine::PieceDataCollectionSerializer
