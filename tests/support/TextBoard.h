#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "board/factory/GameBoardFactory.h"

std::string drawBoard(const DunmereGameBoard::GameBoard& board);
// What is wrong with the pieces and cells; empty when all is in order.
std::string boardFaults(const DunmereGameBoard::GameBoard& board);

// Boards drawn as text, top row first. R G B Y P: coloured pieces; v h b s m: power pieces; '.': a cell
// without a piece; ' ' or '#': no cell.
class TextBoard {
 public:
  struct Options {
    std::int32_t seed = 1, moves = 99;
    std::string goals;  // as documents list them: {"id":"n","pg":5,"c":1}
    bool spawner = false;
    std::string records;  // more feature records
    std::string pieces;   // more pieces, as documents list them: {"x":0,"y":0,"id":"g"}
    DunmereGameBoard::IGameBoardFactory* factory = nullptr;  // of another kind of stage
  };
  explicit TextBoard(std::string_view drawing) : TextBoard(drawing, Options{}) {}
  TextBoard(std::string_view drawing, const Options& options);
  // The document of such a board.
  static std::shared_ptr<BoardEngine::LevelData> Document(std::string_view drawing, const Options& options);

  void Step(int ticks = 1);
  // Until nothing has moved for a moment; false when that takes longer than a minute of play.
  bool Settle();
  // As the player does it: a normal swap, a combination, or nothing when it is not allowed.
  bool Swap(BoardEngine::Coord from, BoardEngine::Coord to);
  void Tap(BoardEngine::Coord at) { board->Input.HandleInput({at, at}); }
  std::string Draw() const;
  std::string Faults() const;

  DunmereGameBoard::MovesTracker moves;
  std::unique_ptr<DunmereGameBoard::GameBoard> board;
};
