#pragma once

#include "board/engine/GameBoardBase.h"
#include "board/engine/LevelData.h"

// Moves a board between its live form and the board record of a level document.
namespace BoardEngine::BoardSerializer {

using InitialiseNewPieceHandler = Pieces::InitialiseNewPieceHandler;

// Boards are tall when they scroll, but no document may ask for more than this.
inline constexpr std::int32_t LargestSide = 1000, LargestArea = 10'000;

void DeserializeIntoBoard(Pieces& pieces, const BoardData& data, const InitialiseNewPieceHandler& customInitialization = nullptr);
void DeserializePiecesIntoBoard(Pieces& pieces, const std::vector<PieceData>& data,
                                const InitialiseNewPieceHandler& customInitialization = nullptr);
// Gives a new piece copies of the recorded states; those its type has no component for are skipped.
void DeserializePieceData(const PieceData& data, Piece& newPiece, const InitialiseNewPieceHandler& customInitialization = nullptr);

BoardData GenerateBoardData(const Pieces& pieces);
std::vector<PieceData> GeneratePieceData(const std::vector<Piece*>& pieces);
std::string Serialize(const Pieces& pieces);
void CopyStateData(const Piece& from, Piece& to);  // those that documents keep

}  // namespace BoardEngine::BoardSerializer
