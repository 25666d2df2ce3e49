/*
 * Checks how closed parts of a board open during play, and how a goal decides that a cell can
 * still help it. The boards are small text drawings, top row first, with regions or areas added as
 * JSON; a test advances one by ticks and compares the enabled cells with another drawing. Rooms
 * open in sequence once the open one has nothing left to offer, while an area waits for a goal of
 * its own. The last two tests question goal logic directly and leave a board idle.
 */
#include <gmock/gmock.h>

#include "board/areas/LevelRegions.h"
#include "board/areas/UnlockableAreas.h"
#include "board/blockers/DefaultGoalLogicBase.h"
#include "support/LogCatcher.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

// Rows run from the highest y down to 0, so the result reads like the drawings: in a grid of two
// rows the first line is y = 1. The newline is added in the loop's step, after the cells of the
// row.
std::string enabled(const GameBoard& board) {
  std::string rows;
  for (int y = board.Cells.Rows() - 1; y >= 0; --y, rows += '\n')
    for (int x = 0; x < board.Cells.Columns(); ++x)
      rows += board.Cells.HasCell({x, y}, OnlyEnabledCells) ? 'o' : '.';
  return rows;
}
// The text starts with a comma, so it has to follow another member of the level's JSON object.
std::string regions(const std::string& list) {
  return R"(,"LevelRegions":{"_type_":"LevelRegions","rs":[)" + list + "]}";
}

}  // namespace

TEST(LevelRegions, TheNextRoomOpensWhenNothingServesAGoalAnyMore) {
  TextBoard b("GxBG\nRRBR\nYBYG\nBYGY\n",
              {.goals = R"({"id":"n","pg":3,"c":1},{"id":"n","pg":99,"c":8})",
               .records = regions(R"({"l":0,"r":3,"b":2,"t":3,"g":true},{"l":0,"r":3,"b":0,"t":1})")});
  auto& rooms = *b.board->GetSystem<LevelRegionSystem>();
  std::vector<int> opened;
  // Subscribed after the board was built, so the list holds later changes alone. Top tells the
  // rooms apart: 3 is the upper one, 1 the lower.
  rooms.ActiveRegionChanged.add([&](const LevelRegion& room) { opened.push_back(room.Top); });
  b.Step(60);
  EXPECT_EQ(enabled(*b.board), "oooo\noooo\n....\n....\n");
  EXPECT_FALSE(b.Swap({0, 1}, {0, 0})) << "a cell of a closed room takes no input";

  // The swap turns row 2 from RRBR into RRRB, and its three reds meet the first goal's 3 exactly.
  ASSERT_TRUE(b.Swap({2, 2}, {3, 2}));  // the last red pieces; yellow ones lie below only
  ASSERT_TRUE(b.Settle());
  EXPECT_EQ(enabled(*b.board), "....\n....\noooo\noooo\n");
  EXPECT_THAT(opened, testing::ElementsAre(1));
  EXPECT_EQ(rooms.ActiveRegion(), rooms.LastRegion());
  EXPECT_FALSE(b.board->Pieces.HasPieceAt({1, 3}, 2)) << "a crate would stop what falls through";
  EXPECT_EQ(b.Faults(), "");
}

TEST(LevelRegions, PiecesOfClosedRoomsAndAreasHaveTheirColours) {
  const std::string area =
      R"(,"UnlockableAreas":{"_type_":"UnlockableAreas","rs":[{"l":0,"r":3,"b":0,"t":0,"g":{"id":"n","pg":9}}]})";
  // The bottom row is closed in two ways, by a second room and by an area whose goal of 9 is not
  // met; both must give the same result.
  for (const std::string& closed :
       {regions(R"({"l":0,"r":3,"b":1,"t":1},{"l":0,"r":3,"b":0,"t":0})"), area}) {
    TextBoard b("RGBY\n....\n",
                {.records = closed,
                 .pieces = R"({"x":0,"y":0,"id":"n"},{"x":1,"y":0,"id":"n"},{"x":2,"y":0,"id":"n"})"});
    ASSERT_EQ(enabled(*b.board), "oooo\n....\n");
    EXPECT_EQ(b.Draw().find('n'), std::string::npos) << b.Draw();
  }
}

TEST(LevelRegions, AMatchClearsAsSoonAsItsRoomIsOpen) {
  TextBoard b("GYGYB\nGYBGY\nYGYBG\nRRRGB\n",
              {.records = regions(R"({"l":0,"r":4,"b":3,"t":3},{"l":0,"r":4,"b":0,"t":2})")});
  // No move is made here. The only reds drawn are the three in the closed bottom row, so their
  // match has to go off by itself once the room opens.
  EXPECT_TRUE(b.Settle());
  EXPECT_EQ(b.Draw().find('R'), std::string::npos) << b.Draw();
}

TEST(LevelRegions, RoomsOutsideTheGridAreSkipped) {
  LogCatcher log;
  TextBoard b("GRB\nRBG\n",
              {.records = regions(R"({"l":50,"r":58,"b":-9,"t":-1},{"l":5,"r":1,"b":5,"t":1})")});
  b.Step(10);
  EXPECT_EQ(enabled(*b.board), "ooo\nooo\n");
  // One error for each bad region: the first lies wholly off the 3 by 2 grid, the second has its
  // left beyond its right and its bottom above its top.
  EXPECT_EQ(log.count(engine::LogType::Error), 2);
}

TEST(UnlockableAreas, OpenWhenTheirOwnGoalIsMet) {
  TextBoard b("BGYG\nRRBR\nYBYG\nBYGY\n", {.goals = R"({"id":"n","pg":9,"c":1})",
                                           .records = R"(,"UnlockableAreas":{"_type_":"UnlockableAreas","rs":[
                 {"l":0,"r":3,"b":0,"t":1,"g":{"id":"n","pg":3,"c":1}},
                 {"l":90,"r":99,"b":0,"t":1,"g":{"id":"n","pg":3,"c":1}}]})"});
  auto& areas = *b.board->GetSystem<UnlockableAreasSystem>();
  IGoalData* goal = b.board->GetSystem<IGoalsTracker>()->CollectGoals().front();
  // The second area starts at column 90 of a grid four wide and is already dropped, so front() is
  // the one over rows 0 and 1.
  ASSERT_EQ(areas.IterateAreas().size(), 1u);
  UnlockableArea* area = areas.IterateAreas().front();
  b.Step(120);
  ASSERT_EQ(area->UnlockAnimation, 0) << "waiting opens none";
  EXPECT_EQ(enabled(*b.board), "oooo\noooo\n....\n....\n");
  Piece* red = b.board->Pieces.GetMainPieceAt({0, 2}, AllCells);
  EXPECT_TRUE(areas.IsGoalPiece(red));

  ASSERT_TRUE(b.Swap({2, 2}, {3, 2}));
  while (!area->GoalComplete()) b.Step();
  EXPECT_FALSE(areas.IsGoalPiece(red)) << "it needs no more";
  EXPECT_EQ(goal->GoalAmountLeft(), 9) << "what an area takes, the level does not see";
  // The loop above stops on the tick that completes the goal, so the delay counts from there:
  // still closed after 30 ticks, open after 90.
  b.Step(30);
  EXPECT_EQ(areas.IterateAreas().size(), 1u) << "half a second of delay";
  b.Step(60);
  EXPECT_TRUE(area->IsUnlocked());
  EXPECT_EQ(enabled(*b.board), "oooo\noooo\noooo\noooo\n");
  EXPECT_TRUE(b.Settle());
  EXPECT_EQ(b.Faults(), "");
}

// A crab above a closed room can't be collected, so the room above has nothing left for it.
TEST(BlockerGoals, CountCellsThatServeThem) {
  // The amount left is a plain field, so the test can finish the goal by setting it to 0 without
  // collecting anything.
  struct Goal final : DefaultGoalLogicBase {
    Goal(BoardEngine::Pieces& pieces, const LevelGoal& goal) : DefaultGoalLogicBase(pieces, goal) {}
    std::int32_t GoalAmountLeft() const override { return left; }
    std::int32_t left = 1;
  };
  TextBoard b("dRGR\nGYRY\ndBYB\n",
              {.records = regions(R"({"l":0,"r":3,"b":1,"t":2},{"l":0,"r":3,"b":0,"t":0})")});
  auto serves = [&](Goal& goal, Coord at) {
    return goal.CellContributesTowardsActiveGoal(b.board->Cells.GetAll(at));
  };
  Goal crabs(b.board->Pieces, {.PieceId = "d"});
  EXPECT_TRUE(serves(crabs, {0, 2}));
  EXPECT_FALSE(serves(crabs, {0, 1}));
  EXPECT_TRUE(serves(crabs, {0, 0})) << "there is no cell below";
  Piece* crab = b.board->Pieces.GetMainPieceAt({0, 2}, AllCells);
  Piece* below = b.board->Pieces.GetMainPieceAt({0, 1}, AllCells);
  // Both cells are emptied before the crab moves down, so {0, 1} does not hold two pieces. Before,
  // that cell failed for lack of a crab; now it has one and fails because the cell below belongs
  // to the closed room.
  crab->SetCell(nullptr);
  below->SetCell(nullptr);
  crab->SetCell(b.board->Cells.GetAll({0, 1}));
  EXPECT_FALSE(serves(crabs, {0, 1}));
  crabs.left = 0;
  EXPECT_FALSE(serves(crabs, {0, 0}));

  Goal any(b.board->Pieces, {.PieceId = "n"}),
      red(b.board->Pieces, {.PieceId = "n", .Colors = MatchColors::Red});
  // A goal without a colour accepts Blue, while one for Red wants exactly Red and refuses a mix
  // that contains it. Ids are compared by case.
  EXPECT_TRUE(any.IsMatch("n", MatchColors::Blue));
  EXPECT_TRUE(red.IsMatch("n", MatchColors::Red));
  EXPECT_FALSE(red.IsMatch("n", MatchColors::Red | MatchColors::Blue));
  EXPECT_FALSE(red.IsMatch("N", MatchColors::Red));
}

TEST(Idle, AShuffleLeavesCrabsAlone) {
  TextBoard b("dG\nGY\n");
  b.Step(300);
  EXPECT_EQ(b.Draw()[0], 'd');
}
