/*
 * Builds a small board directly from the kernel for tests that bring their own pieces. The
 * constructor makes a cell at each location; a test then describes a piece type with Define and
 * places it by its id with Put. DisabledCells is a separate predicate that a test fills with
 * coordinates.
 */
#pragma once

#include "board/kernel/GameBoard.h"

// A rectangle of cells without any rule, and piece types made up by the test.
struct KernelBoard {
  explicit KernelBoard(std::int32_t columns = 3, std::int32_t rows = 3, std::int32_t seed = 1)
      : board(definitions, settings, seed) {
    board.Cells.Resize(columns, rows);
    board.Cells.IterateLocations(BoardEngine::AllCells,
                                 [this](BoardEngine::Coord at) { board.Cells.CreateCell(at); });
  }
  // Components are shared pointers, in order.
  template <class... C>
  BoardEngine::PieceDefinition& Define(std::string id, BoardEngine::BoardLayer layer, C... components) {
    // The reference is to the definition that the shared pointer owns, so it does not depend on
    // where the list keeps its pointers.
    auto& made = *definitions.definitions.emplace_back(std::make_shared<BoardEngine::PieceDefinition>());
    made.id = std::move(id);
    made.boardLayer = static_cast<std::int32_t>(layer);
    made.hitFlags = BoardEngine::HitType::Power;
    (made.components.push_back(std::move(components)), ...);
    return made;
  }
  BoardEngine::Piece* Put(std::string_view id, BoardEngine::Coord at) {
    return board.Pieces.CreatePieceAt(id, at);
  }

  // Declared before the board, whose constructor is handed both of these: members are made in this
  // order and destroyed in reverse.
  BoardEngine::PieceDefinitions definitions;
  DunmereGameBoard::GameBoardSettings settings;
  BoardEngine::GameBoardBase board;
};

// Disables the cells it lists.
struct DisabledCells final : BoardEngine::IDisabledCellPredicate {
  bool IsCellDisabled(const BoardEngine::Cell* cell) const override {
    // No cell at all counts as not disabled.
    return cell && IsLocationDisabled(cell->coord);
  }
  bool IsLocationDisabled(BoardEngine::Coord at) const override {
    return std::find(cells.begin(), cells.end(), at) != cells.end();
  }
  std::vector<BoardEngine::Coord> cells;
};
