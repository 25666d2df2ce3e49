/*
 * Drives a board drawn as text through its input object and checks which taps and swaps become
 * moves, what a move costs and what can shut input off. The first drawn line is the top row, so in
 * the first test R stands at [1,1] and the hole is at [2,0]. An input whose two coordinates are
 * equal is a tap, any other a swap. Watch has to run before the inputs, since its handlers hear
 * just what is raised afterwards; they append to a string and a list that the tests compare whole.
 */
#include <gtest/gtest.h>

#include "board/kernel/Colors.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

class BoardInputTest : public ::testing::Test {
 protected:
  // Notes what the input tells, in order.
  void Watch(TextBoard& board) {
    BoardInput& input = board.board->Input;
    input.MadeMove.add([&](const SwapInputInfo& i) {
      // The count is read inside the handler, so the number shows that the move is already paid
      // for when MadeMove is raised: the first accepted move out of 10 reads 9.
      told += "move" + i.From.ToString() + i.To.ToString() + std::to_string(board.moves.CurrentMoves()) + " ";
    });
    input.InvalidTap.add([&](Coord at) { told += "badtap" + at.ToString() + " "; });
    input.InvalidSwap.add([&](const SwapInputInfo& i) { told += "badswap" + i.From.ToString() + " "; });
    board.board->Attacking()->CellAttacked.add([&](const CellAttackInfo& a) { attacked.push_back(a.at); });
  }
  std::string told;
  std::vector<Coord> attacked;
};

TEST_F(BoardInputTest, TapsAndSwapsBecomeMovesOrAreRefused) {
  TextBoard board("vR.\nGB#\n", {.moves = 10});
  Watch(board);
  BoardInput& input = board.board->Input;
  input.HandleInput({{1, 1}, {1, 1}});  // a plain piece takes no tap, yet its cell is attacked
  input.HandleInput({{2, 0}, {2, 0}});  // a hole
  input.HandleInput({{2, 1}, {1, 1}});  // nothing there to move
  input.HandleInput({{1, 1}, {2, 0}});  // no cell to move to
  EXPECT_EQ(told, "badtap[1,1] badtap[2,0] badswap[2,1] badswap[1,1] ");
  told.clear();
  input.HandleInput({{1, 1}, {2, 1}});  // into an empty cell
  input.HandleInput({{0, 1}, {0, 1}});
  EXPECT_EQ(told, "move[1,1][2,1]9 move[0,1][0,1]8 ");
  board.Step();
  // The first entry comes from the refused tap. The other three are the row y = 1, which the piece
  // at [0,1] attacks over its whole length, including [1,1], which the swap has just emptied.
  EXPECT_EQ(attacked, (std::vector<Coord>{{1, 1}, {0, 1}, {1, 1}, {2, 1}}));
}

// Whether it lies, begins to fall or lands just now: it goes off for a move, or neither happens.
TEST_F(BoardInputTest, APowerPieceGoesOffForAMoveAndNeverWithoutOne) {
  int moves = 0;
  // Each wait taps the piece at another moment of its way down the empty column. A refused tap
  // must cost nothing and leave the piece, and an accepted one must cost a single move even though
  // a second tap follows.
  for (int wait = 0; wait < 26; ++wait) {
    TextBoard board("vRG\n.GR\n.RG\n.GR\n", {.moves = 10});
    Piece* power = board.board->Pieces.GetMainPieceAt({0, 3}, AllCells);
    board.Step(wait);
    board.Tap(power->GetCell()->coord);
    board.Tap(power->GetCell() ? power->GetCell()->coord : Coord::Zero);  // a second finger
    const int used = 10 - board.moves.CurrentMoves();
    moves += used;
    ASSERT_TRUE(board.Settle());
    EXPECT_EQ(power->IsRemoved() ? 1 : 0, used) << wait;
  }
  // Each round adds 0 or 1, so the 26 rounds must hold at least 3 taps that worked and at least 1
  // that was refused; otherwise the loop would have tried one outcome alone.
  EXPECT_GT(moves, 2);
  EXPECT_LT(moves, 26);
}

TEST_F(BoardInputTest, ASwapMarksBothPiecesAndMayChangeAColour) {
  TextBoard board("R\nm\n");
  Pieces& pieces = board.board->Pieces;
  Piece *red = pieces.GetMainPieceAt({0, 1}, AllCells), *magic = pieces.GetMainPieceAt({0, 0}, AllCells);
  int changes = 0;
  magic->States.GetState<ColorableState>()->ColorChanged.add([&] { ++changes; });
  board.board->Input.HandleInput({{0, 1}, {0, 0}});
  EXPECT_EQ(pieces.GetMainPieceAt({0, 0}, AllCells), red);
  EXPECT_EQ(ColorableState::TryGetColour(magic), MatchColors::Red);
  EXPECT_EQ(changes, 1);
  auto* swapped = magic->States.GetState<SwappedState>();
  ASSERT_TRUE(swapped && red->States.HasState<SwappedState>());
  // Both cells lie in column 0, so the swap was a vertical one.
  EXPECT_FALSE(swapped->IsHorizontal);
  EXPECT_EQ(swapped->SwappedWithColor, MatchColors::Red);
}

TEST_F(BoardInputTest, TakesInputOnlyWhileItMay) {
  // Declared ahead of the board, which is given its address, so that it is destroyed after the
  // board.
  struct Blocker final : IInputBlockingSystem {
    bool IsBlockingInput() const override { return blocking; }
    bool blocking = false;
  } blocker;
  TextBoard board("vv\n", {.moves = 1});
  Watch(board);
  BoardInput& input = board.board->Input;
  input.RegisterInputBlockingSystem(&blocker);
  EXPECT_TRUE(input.IsBoardInteractable());
  blocker.blocking = true;
  EXPECT_FALSE(input.IsBoardInteractable());
  blocker.blocking = false;
  input.DisableInput();
  input.HandleInput({{0, 0}, {0, 0}});
  EXPECT_EQ(told, "");
  input.EnableInput();
  board.moves.SetMoves(0);
  input.HandleInput({{0, 0}, {0, 0}});
  EXPECT_EQ(told, "");
  // The second argument lets an input through although no moves are left, and the count then goes
  // below zero, from 0 to -1.
  input.HandleInput({{0, 0}, {0, 0}}, true);
  EXPECT_EQ(told, "move[0,0][0,0]-1 ");
}

TEST_F(BoardInputTest, AWhiteListNarrowsIt) {
  TextBoard board("vGB\n");
  BoardInput& input = board.board->Input;
  struct Case {
    std::vector<Coord> list;
    SwapInputInfo info;
    bool allowed;
  };
  // With an empty list the swap passes. One coordinate stands for a tap on that cell, and a swap
  // starting there is refused. Two coordinates stand for the swap between them in either
  // direction, and a tap on one of them is refused.
  const Case cases[] = {
      {{}, {{0, 0}, {1, 0}}, true},
      {{{0, 0}}, {{0, 0}, {0, 0}}, true},
      {{{0, 0}}, {{0, 0}, {1, 0}}, false},
      {{{0, 0}, {1, 0}}, {{0, 0}, {0, 0}}, false},
      {{{0, 0}, {1, 0}}, {{1, 0}, {0, 0}}, true},
      {{{0, 0}, {1, 0}}, {{1, 0}, {2, 0}}, false},
  };
  for (const Case& c : cases) {
    input.SetInputWhiteList(c.list);
    EXPECT_EQ(input.IsInputAllowed(c.info), c.allowed)
        << c.list.size() << c.info.From.ToString() << c.info.To.ToString();
  }
}

TEST_F(BoardInputTest, AStepCanWaitForTheNextTap) {
  TextBoard board("vG\n");
  EnumeratorResult<Coord> clicked;
  Fiber fiber;
  fiber.Start(board.board->Input.WaitForClick(clicked));
  EXPECT_TRUE(fiber.Step());
  // A plain piece takes no tap, so the wait goes on; the accepted tap at [0,0] is what ends it and
  // fills in the result.
  board.Tap({1, 0});
  EXPECT_TRUE(fiber.Step());
  board.Tap({0, 0});
  EXPECT_FALSE(fiber.Step());
  EXPECT_EQ(clicked.value(), Coord(0, 0));
}

}  // namespace
