/*
 * Follows one piece down an empty column and checks its speed, the cells it keeps reserved, and
 * how a fall ends by landing, by being stopped or by losing its piece. The fixture takes the first
 * step itself, so each test begins with the fall under way and its state in fall. Handlers write
 * landings and stops into told, which shows their order. The last test stands apart and checks
 * which cells gravity blockers hold.
 */
#include <gtest/gtest.h>

#include "board/kernel/MultiCell.h"
#include "board/rules/GravitySearch.h"
#include "support/KernelBoard.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

// One piece above an empty column.
class FallTest : public ::testing::Test {
 protected:
  FallTest() {
    gravity.PieceLanded.add([this](Piece* p) { told += "landed" + p->GetCell()->coord.ToString() + " "; });
    // The busy state exists only once the fall has begun, so this step must come before it is
    // fetched.
    board.Step();
    fall = piece->Busyness.Get<GravityBusyState>();
    fall->WasForceStopped.add(
        [this](GravityBusyState*) { told += "stopped" + piece->GetCell()->coord.ToString() + " "; });
  }
  int StepWhileFalling() {
    int steps = 0;
    // A fall that never ends returns 1000, which a test can tell from a normal end.
    for (; gravity.AnyFalling() && steps < 1000; ++steps) board.Step();
    return steps;
  }
  bool IsReserved(Coord at) const { return gravity.IsCellOccupiedByFall(board.board->Cells.GetAll(at)); }

  // Must stay ahead of the members below, which are set up from it in the order of declaration.
  TextBoard board{"R\n.\n.\n.\n"};
  IGravitySystem& gravity = *board.board->GetSystem<IGravitySystem>();
  const GravitySystemSettings& settings = SettingsOf<GravitySystemSettings>(*board.board);
  Piece* piece = board.board->Pieces.PiecesList()[0];
  GravityBusyState* fall = nullptr;
  std::string told;
};

}  // namespace

TEST_F(FallTest, SpeedsUpAndKeepsTheCellBehindItForAWhile) {
  ASSERT_TRUE(fall);
  // The piece belongs to the next cell from the start of the movement, although it has hardly left
  // [0,3].
  EXPECT_EQ(piece->GetCell()->coord, Coord(0, 2));  // the cell it moves into
  float speed = fall->currentSpeed;
  EXPECT_FLOAT_EQ(speed, std::min(settings.startSpeed + settings.acceleration / 60, settings.maxSpeed));
  // The cell left behind stays reserved until the piece has covered this share of the way, so that
  // no other piece follows too closely.
  while (fall->PositionNormalized() < settings.newPieceFallGap) {
    EXPECT_TRUE(IsReserved({0, 3}));
    board.Step();
  }
  EXPECT_FALSE(IsReserved({0, 3}));
  EXPECT_GT(fall->currentSpeed, speed);
  StepWhileFalling();
  EXPECT_LE(fall->currentSpeed, settings.maxSpeed);
  EXPECT_EQ(told, "landed[0,0] ");
  // The loop ended with the step of the landing, so the frame stored is the current one.
  EXPECT_EQ(piece->States.GetState<GravityState>()->LandingFrame, board.board->FrameCount());
  EXPECT_FALSE(piece->IsBusy());
}

TEST_F(FallTest, CanBeStoppedAtTheNextCell) {
  fall->forceStopAtNextCoord = true;
  StepWhileFalling();
  // The column below is still empty, so this is a stop and no landing is told.
  EXPECT_EQ(told, "stopped[0,2] ");
}

TEST_F(FallTest, StoppedWhereItEndsAnywayItHasLandedToo) {
  while (!(fall->Destination() == Coord(0, 0))) board.Step();
  fall->forceStopAtNextCoord = true;
  StepWhileFalling();
  // Where the forced stop falls on the last cell both events are raised, the landing first.
  EXPECT_EQ(told, "landed[0,0] stopped[0,0] ");
}

// Else nothing could ever come into the column again.
TEST_F(FallTest, EndsWithItsPiece) {
  EXPECT_TRUE(IsReserved({0, 3}));
  board.board->Pieces.Remove(piece);
  // No step lies between the removal and these checks: the fall and its reservation must end at
  // once.
  EXPECT_FALSE(gravity.AnyFalling());
  EXPECT_FALSE(IsReserved({0, 3}));
}

TEST_F(FallTest, MayLoseItsPieceAsItLands) {
  // Added after the fixture's handler, which still needs the cell of the piece to write it down.
  gravity.PieceLanded.add([this](Piece* p) { board.board->Pieces.Remove(p); });
  EXPECT_LT(StepWhileFalling(), 1000);
  EXPECT_EQ(told, "landed[0,0] ");
  EXPECT_EQ(board.Draw(), ".\n.\n.\n.\n");
  EXPECT_FALSE(piece->IsBusy());
}

TEST(GravityBlocker, HoldsWhatLiesInItsCellsUntilItIsGone) {
  KernelBoard b;
  auto wide = std::make_shared<StaticMultiCellLayout>();
  // Offsets from the place of the piece: put at [0,1], the wide net covers [0,1] and [1,1].
  wide->coords = {{0, 0}, {1, 0}};
  b.Define("net", BoardLayer::Attachments, std::make_shared<GravityBlocker>());
  b.Define("wide net", BoardLayer::Attachments, wide, std::make_shared<GravityBlocker>());
  Piece *net = b.Put("net", {0, 0}), *large = b.Put("wide net", {0, 1});
  // Made after the nets were put down, so it has to find those already there and then follow their
  // removal.
  GravityBlockerTracker blockers(b.board.Pieces);
  auto held = [&] {
    std::string cells;
    b.board.Cells.Iterate(AllCells, [&](Cell* cell) {
      if (blockers.DoesCellHaveGravityBlocker(cell)) cells += cell->coord.ToString();
    });
    return cells;
  };
  EXPECT_EQ(held(), "[0,0][0,1][1,1]");
  b.board.Pieces.Remove(large);
  EXPECT_EQ(held(), "[0,0]");
  b.board.Pieces.Remove(net);
  EXPECT_EQ(held(), "");
}
