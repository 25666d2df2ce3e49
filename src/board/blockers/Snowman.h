#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

// Sandcastle: leaves sand in all cells around it when it goes.
class Snowman final : public PieceComponent {};

class SnowmanSystem final : public ISystem {
 public:
  static constexpr const char* PIECE_ID_TO_SPAWN = "c";
  static constexpr std::int32_t BOARD_LAYER_TO_CHECK = 0;
  SnowmanSystem(Pieces& pieces, Cells& cells) : pieces_(pieces), cells_(cells) {}
  void Start() override;

 private:
  void HandlePiece(Piece* piece);
  // With none for every place where no sand can lie.
  std::vector<Cell*> IterateCellsToSpreadSandTo(const Piece* snowman) const;
  void CreatePiecesAtCells(const std::vector<Cell*>& cells);

  Pieces& pieces_;
  Cells& cells_;
};

}  // namespace DunmereGameBoard
