/*
 * Runs a table of small boards to check how moss, drawn as g, spreads when a match or a power
 * passes a covered cell. Each case makes one swap or tap, lets the board settle and compares the
 * covered cells with a drawing, top row first. The goal's counter must then agree with the cells
 * still bare.
 */
#include <gmock/gmock.h>

#include "board/blockers/Spreader.h"
#include "board/kernel/Health.h"
#include "board/rules/Goals.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

std::string moss(const GameBoard& board) {
  std::string rows;
  for (int y = board.Cells.Rows() - 1; y >= 0; --y, rows += '\n')
    for (int x = 0; x < board.Cells.Columns(); ++x)
      rows += board.GetSystem<SpreaderSystem>()->HasSpreadCoord({x, y}) ? 'g' : '.';
  return rows;
}

}  // namespace

TEST(Spreader, IsCarriedOn) {
  // The bomb at {1, 0} reaches two cells out, which the edges cut to columns 0 to 3 and rows 0 to
  // 2. In the last case the rocket starts on a bare cell and picks up moss at column 3, so column
  // 4 is covered but column 2 is not.
  struct Case {
    const char *what, *drawing, *start;
    Coord from, to;  // the same: a tap
    const char* covered;
  } cases[] = {
      {"by a match that touches it",
       "GYGB\nRRBR\n",
       R"({"x":0,"y":0,"id":"g"})",
       {2, 0},
       {3, 0},
       "....\nggg.\n"},
      {"not by one beside it", "GYGB\nRRBR\n", R"({"x":3,"y":0,"id":"g"})", {2, 0}, {3, 0}, "....\n...g\n"},
      {"but not over other tiles",
       "GYGB\nRRBR\n",
       R"({"x":0,"y":0,"id":"g"},{"x":1,"y":0,"id":"c"})",
       {2, 0},
       {3, 0},
       "....\ng.g.\n"},
      {"by a rocket, but a crate of two hits holds it up",
       "GYGBG\nRhBRx\n",
       R"({"x":1,"y":0,"id":"g"})",
       {1, 0},
       {1, 0},
       ".....\ngggg.\n"},
      {"by a bomb",
       "GYGBG\nYBYGY\nRbBRY\n",
       R"({"x":1,"y":0,"id":"g"})",
       {1, 0},
       {1, 0},
       "gggg.\ngggg.\ngggg.\n"},
      {"by a combination beside it",
       "GYGBG\nRhvRY\n",
       R"({"x":1,"y":0,"id":"g"})",
       {1, 0},
       {2, 0},
       "..g..\nggggg\n"},
      {"by a rocket that passes it",
       "GYGBG\nRhBRY\n",
       R"({"x":3,"y":0,"id":"g"})",
       {1, 0},
       {1, 0},
       ".....\n...gg\n"},
  };
  for (const Case& c : cases) {
    TextBoard b(c.drawing, {.goals = R"({"id":"g","ca":true})", .pieces = c.start});
    // Boards four cells wide have nothing at x = 4, so the lookup may give null.
    if (Piece* crate = b.board->Pieces.GetMainPieceAt({4, 0}, AllCells);
        crate && crate->Definition().id == "x")
      crate->States.GetStateImplementing<IHealthState>()->SetHitPoints(2);
    if (c.from == c.to)
      b.Tap(c.from);
    else
      ASSERT_TRUE(b.Swap(c.from, c.to)) << c.what;
    EXPECT_TRUE(b.Settle()) << c.what;
    std::string covered = moss(*b.board);
    EXPECT_EQ(covered, c.covered) << c.what;
    auto cells = static_cast<std::int32_t>(b.board->Cells.List(AllCells).size());
    // The goal counts bare cells: in the first case 8 cells with 3 covered leave 5.
    EXPECT_EQ(b.board->GetSystem<IGoalsTracker>()->CollectGoals().front()->GoalAmountLeft(),
              cells - std::ranges::count(covered, 'g'))
        << c.what;
    EXPECT_EQ(b.Faults(), "") << c.what;
  }
}
