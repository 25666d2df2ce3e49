/*
 * Turns a drawing into a level document, builds a real board from it and draws boards back into
 * text. The constructor loads and starts the board; Step() and Settle() then drive it tick by
 * tick, while Draw() and Faults() only read it. Both directions share one string of colour
 * letters.
 */
#include "support/TextBoard.h"

#include <fmt/format.h>

#include <map>
#include <set>

#include "board/levels/LevelRecording.h"
#include "board/powers/PowerPieces.h"
#include "engine/core/App.h"
#include "engine/resources/Resources.h"

using namespace DunmereGameBoard;

namespace {
// The place of a letter gives its bit: R is 1, G 2, B 4, Y 8 and P 16. A new order would change
// the colours of every drawing.
constexpr std::string_view colours = "RGBYP";

std::vector<std::string_view> rowsOf(std::string_view drawing) {
  std::vector<std::string_view> rows;
  for (std::size_t at = 0; at < drawing.size();) {
    std::size_t end = std::min(drawing.find('\n', at), drawing.size());
    // Empty lines are dropped, so a raw string may begin with a line break: "\nRG\nBY\n" gives RG
    // and BY. The rows are views into `drawing`, which must outlive them.
    if (end > at) rows.push_back(drawing.substr(at, end - at));
    at = end + 1;
  }
  return rows;
}
}  // namespace

std::shared_ptr<BoardEngine::LevelData> TextBoard::Document(std::string_view drawing,
                                                            const Options& options) {
  auto rows = rowsOf(drawing);
  std::string cells, pieces, tops;
  std::size_t width = 0;
  std::set<std::size_t> fed;
  for (std::size_t r = 0; r < rows.size(); ++r) {
    // The top row is read first, but y counts from the bottom: of three rows the first gets y = 2.
    std::size_t y = rows.size() - 1 - r;
    // The longest row sets the width; a shorter one just has no cells at its right end.
    width = std::max(width, rows[r].size());
    for (std::size_t x = 0; x < rows[r].size(); ++x) {
      char c = rows[r][x];
      if (c == ' ' || c == '#') continue;
      cells += fmt::format(R"({}{{"x":{},"y":{}}})", cells.empty() ? "" : ",", x, y);
      // Rows come from the top down, so the first cell met in a column is its highest, and only
      // that one joins the spawner's list.
      if (fed.insert(x).second) tops += fmt::format(R"({}{{"x":{},"y":{}}})", tops.empty() ? "" : ",", x, y);
      if (c == '.') continue;
      std::size_t colour = colours.find(c);
      // B stands at place 2 and gets 1 << 2 = 4 on a piece "n"; a letter that is no colour becomes
      // the id itself, without a state.
      std::string states = colour == colours.npos
                               ? ""
                               : fmt::format(R"(,"sd":[{{"_type_":"ColorableState","hp":{}}}])", 1 << colour);
      pieces += fmt::format(R"({}{{"x":{},"y":{},"id":"{}"{}}})", pieces.empty() ? "" : ",", x, y,
                            colour == colours.npos ? c : 'n', states);
    }
  }
  if (!options.pieces.empty()) pieces += (pieces.empty() ? "" : ",") + options.pieces;
  std::string entries, colourEntries;
  // Both lists get the same five colours, bits 1 to 16, with equal "wt"; the spawner's entries
  // also name the piece.
  for (int i = 0; i < 5; ++i) {
    std::string rest = fmt::format(R"("wt":100,"sd":[{{"_type_":"ColorableState","hp":{}}}]}})", 1 << i);
    entries += (i ? ",{\"pid\":\"n\"," : "{\"pid\":\"n\",") + rest;
    colourEntries += (i ? ",{" : "{") + rest;
  }
  std::string json = fmt::format(
      R"({{"_type_":"Lvl","s":{},"sd":{{"b":{{"_type_":"b","m":{}}},"Goals":{{"_type_":"Goals","gl":[{}]}},)"
      R"("CGroupC":{{"_type_":"CGroupC","g":{{"c":[{{"t":0,"e":[{}]}}]}}}},)"
      R"("SpawnC":{{"_type_":"SpawnC","s":{{"s":[{}]}}}}{}}},"bd":{{"width":{},"height":{},"cells":[{}],"pcs":[{}]}}}})",
      options.seed, options.moves, options.goals, colourEntries,
      options.spawner ? fmt::format(R"({{"st":0,"c":[{}],"se":[{}]}})", tops, entries) : "", options.records,
      width, rows.size(), cells, pieces);
  return BoardEngine::ReadLevelData(json);
}

TextBoard::TextBoard(std::string_view drawing, const Options& options) : moves(options.moves) {
  // A running game has its own.
  if (!engine::App::current().started()) engine::resources::open("build/content");
  auto document = Document(drawing, options);
  CollectGoalGameBoardFactory ordinary;
  board = (options.factory ? *options.factory : ordinary).CreateGameBoard(options.seed, *document, moves);
  board->LoadBoard(document);
  board->Start();
}

void TextBoard::Step(int ticks) {
  for (; ticks > 0; --ticks) {
    // Each tick counts as a new frame, so code that compares frame numbers can tell the ticks
    // apart.
    ++engine::environment().frameNumber;
    board->Tick();
  }
}

bool TextBoard::Settle() {
  // It takes five stable ticks in a row, and an unstable one sets the count back to 0, so a short
  // rest between two falls does not end the wait. The board gets at most 3601 ticks before this
  // gives up.
  for (int quiet = 0, ticks = 0; quiet < 5; ++ticks) {
    if (ticks > 3600) return false;
    Step();
    quiet = board->Stability()->IsBoardStable() ? quiet + 1 : 0;
  }
  return true;
}

bool TextBoard::Swap(Coord from, Coord to) {
  return TryMakeMove(*board, {from, to});
}

std::string drawBoard(const GameBoard& board) {
  std::string drawing;
  for (std::int32_t y = board.Cells.Rows() - 1; y >= 0; --y) {
    for (std::int32_t x = 0; x < board.Cells.Columns(); ++x) {
      Cell* cell = board.Cells.GetAll({x, y});
      Piece* piece = cell ? cell->GetPiece() : nullptr;
      // Shows just the first character of the id, so "stone" appears as s.
      char c = !cell ? '#' : !piece ? '.' : piece->Definition().id[0];
      // The id alone does not tell the colour; an n whose colour is none of the five bits stays n.
      if (c == 'n')
        for (std::size_t i = 0; i < colours.size(); ++i)
          if (ColorableState::TryGetColour(piece) == static_cast<MatchColors>(1 << i)) c = colours[i];
      drawing += c;
    }
    drawing += '\n';
  }
  return drawing;
}

std::string boardFaults(const GameBoard& board) {
  std::map<const Piece*, int> slots;
  std::string faults;
  board.Cells.Iterate(AllCells, [&](Cell* cell) {
    cell->IteratePieces([&](Piece* piece) {
      ++slots[piece];
      if (piece->IsRemoved()) faults += fmt::format("removed piece '{}' in a cell; ", piece->Definition().id);
      // A piece over several cells is also met from cells other than the one it names, so this
      // holds just for pieces that cover one.
      if (piece->GetCell() != cell && piece->CellOccupancy()->IterateCoords().size() == 1)
        faults += fmt::format("piece '{}' does not know its cell; ", piece->Definition().id);
    });
  });
  // Compares the cells that list a piece with the places it claims: one that covers two must have
  // been met twice. A piece that no cell lists counts 0 and is told as well.
  for (const Piece* piece : board.Pieces.PiecesList())
    if (slots[piece] != static_cast<int>(piece->CellOccupancy()->IterateCoords().size()))
      faults += fmt::format("piece '{}' stands in {} cells; ", piece->Definition().id, slots[piece]);
  return faults;
}

std::string TextBoard::Draw() const {
  return drawBoard(*board);
}
std::string TextBoard::Faults() const {
  return boardFaults(*board);
}
