/*
 * Pins down the geometry of the board: turning coordinates, the orders in which cells are walked,
 * how holes and disabled cells are treated, and what a cell holds. Coordinates are written x
 * first, with y growing upward. Rules pick their cells by these walks, so another order with the
 * same cells would still be a change in behaviour. Expected lists are therefore compared in order,
 * with coordsOf turning cells into coordinates.
 */
#include <gtest/gtest.h>

#include "support/KernelBoard.h"
#include "support/LogCatcher.h"

using namespace BoardEngine;
using DunmereGameBoard::Point;

namespace {

using Coords = std::vector<Coord>;

Coords coordsOf(const std::vector<Cell*>& cells) {
  Coords coords;
  for (Cell* c : cells) coords.push_back(c->coord);
  return coords;
}

}  // namespace

TEST(Coord, TurnsAndLists) {
  // The turns go clockwise. A quarter turn maps (x, y) to (y, -x), so (1, 2) becomes (2, -1), and
  // three quarters map it to (-y, x), which gives (-2, 1).
  struct Turn {
    CoordAngle angle;
    Coord upAndRight;  // where (1, 2) goes
  } turns[] = {{CoordAngle::Angle0, {1, 2}},
               {CoordAngle::Angle90, {2, -1}},
               {CoordAngle::Angle180, {-1, -2}},
               {CoordAngle::Angle270, {-2, 1}}};
  for (const Turn& t : turns)
    EXPECT_EQ(CoordTransformation::Rotate({1, 2}, CoordTransformation::GetFromAngle(t.angle)), t.upAndRight);
  // 45 is no named value of the enum, and an angle without an entry is refused instead of rounded.
  EXPECT_THROW(CoordTransformation::GetFromAngle(static_cast<CoordAngle>(45)), engine::MissingKeyError);

  // Both corners belong to the square, and y runs fastest. If the second corner lies to the left
  // of the first, the result is empty; the corners are not exchanged.
  EXPECT_EQ(CoordTransformation::GetSquare({0, 0}, {1, 2}),
            (Coords{{0, 0}, {0, 1}, {0, 2}, {1, 0}, {1, 1}, {1, 2}}));
  EXPECT_TRUE(CoordTransformation::GetSquare({2, 0}, {1, 0}).empty());
  EXPECT_EQ(Coord(3, 5).ToString() + Point(3, 5).ToString(), "[3,5]x = 3, y = 5");
  // Each axis is divided as whole numbers, 7 / 2 = 3, and a zero divisor gives 0 on its axis.
  EXPECT_EQ(Point(7, -7) / Point(2, 0), Point(3, 0));
  EXPECT_TRUE(Point::AreAdjacent({2, 2}, {2, 1}));
  // Neither a diagonal neighbour nor the point itself counts as adjacent.
  EXPECT_FALSE(Point::AreAdjacent({2, 2}, {3, 3}) || Point::AreAdjacent({2, 2}, {2, 2}));
}

// Rules and replays depend on these orders.
TEST(Cells, AreWalkedInTheirOrders) {
  KernelBoard b(3, 2);
  Cells& cells = b.board.Cells;
  // List goes row by row from the bottom, while IterateLocations below goes column by column. The
  // two can't be exchanged where order matters.
  EXPECT_EQ(coordsOf(cells.List(AllCells)), (Coords{{0, 0}, {1, 0}, {2, 0}, {0, 1}, {1, 1}, {2, 1}}));
  Coords locations, neighbours;
  cells.IterateLocations(AllCells, [&](Coord at) { locations.push_back(at); });
  EXPECT_EQ(locations, (Coords{{0, 0}, {0, 1}, {1, 0}, {1, 1}, {2, 0}, {2, 1}}));
  cells.GetNeighbors({1, 0}, AllCells, [&](Cell* cell) { neighbours.push_back(cell->coord); });
  // Left, up, right; the cell below would lie outside the grid and is left out.
  EXPECT_EQ(neighbours, (Coords{{0, 0}, {1, 1}, {2, 0}}));
}

TEST(Cells, HolesAndDisabledCellsAreLeftOut) {
  KernelBoard b(1, 4);
  Cells& cells = b.board.Cells;
  cells.Set(nullptr, {0, 1});
  Cell* bottom = cells.GetAll({0, 0});
  // The search steps over the hole at [0,1] and goes on to [0,2].
  EXPECT_EQ(cells.FindNextCell(bottom, Coord::Up, OnlyEnabledCells), cells.GetAll({0, 2}));
  EXPECT_EQ(cells.FindNextCell(bottom, Coord::Down, AllCells), nullptr);

  DisabledCells disabled;
  disabled.cells = {{0, 2}};
  cells.RegisterDisabledCellPredicate(&disabled);
  EXPECT_EQ(cells.Get({0, 2}, OnlyEnabledCells), nullptr);
  // Unlike a hole, a disabled cell ends the search: [0,3] is enabled and lies beyond it, yet
  // nothing is found.
  EXPECT_EQ(cells.FindNextCell(bottom, Coord::Up, OnlyEnabledCells), nullptr);
  EXPECT_EQ(cells.FindNextCell(bottom, Coord::Up, AllCells), cells.GetAll({0, 2}));
  EXPECT_EQ(coordsOf(cells.List(OnlyEnabledCells)), (Coords{{0, 0}, {0, 3}}));
  EXPECT_THROW(cells.Set(bottom, {1, 0}), engine::IndexError);
}

TEST(Cells, StayAtTheirPlaceWhenTheGridIsResized) {
  KernelBoard b(3, 3);
  Cells& cells = b.board.Cells;
  b.Define("n", BoardLayer::Main);
  Piece* piece = b.Put("n", {1, 1});
  Cell* cell = cells.GetAll({1, 1});
  // From 3 by 3 to 2 by 4. Column 2 is cut off, and row 3 is new but has no cells until CreateCell
  // makes one.
  cells.Resize(2, 4);
  EXPECT_EQ(cells.GetAll({1, 1}), cell);
  EXPECT_EQ(cell->GetPiece(), piece);
  EXPECT_EQ(cells.GetAll({2, 1}), nullptr);
  EXPECT_EQ(cells.GetAll({1, 3}), nullptr);
  cells.CreateCell({1, 3});
  EXPECT_EQ(cells.GetCellBounds(), engine::Vec2(2, 4));
  // Cells have their centres on whole coordinates, so the middle of 2 by 4 lies at (2 - 1) / 2 and
  // (4 - 1) / 2.
  EXPECT_EQ(cells.GetBoardCentre(), engine::Vec2(0.5f, 1.5f));
}

TEST(Cell, HoldsOnePieceInEachLayer) {
  KernelBoard b;
  b.Define("tile", BoardLayer::Bottom);
  b.Define("n", BoardLayer::Main);
  b.Define("cage", BoardLayer::Attachments);
  Piece *tile = b.Put("tile", {1, 1}), *cage = b.Put("cage", {1, 1});
  Cell* cell = b.board.Cells.GetAll({1, 1});
  EXPECT_EQ(cell->GetTopPiece(), cage);
  EXPECT_TRUE(cell->HasPieceAboveMainLayer());
  // The cage lies above the main layer but not above layer 3.
  EXPECT_FALSE(cell->HasPieceInMainLayer() || cell->HasPieceAboveLayer(3));

  LogCatcher log;
  // The slot is taken, so this is logged and the first tile keeps it, but nothing is thrown.
  Piece* second = b.Put("tile", {1, 1});
  EXPECT_TRUE(log.has("Attaching piece tile at layer 1:[1,1] already occupied by tile"));
  EXPECT_EQ(cell->GetPiece(1), tile);
  // The slot is cleared by layer, without asking who holds it, so the first tile disappears from
  // the cell although the second one was never in the slot.
  second->SetCell(nullptr);  // takes the slot with it, as ever
  EXPECT_EQ(cell->GetPiece(1), nullptr);
}

TEST(Cell, HasOneTraitOfEachClass) {
  KernelBoard b;
  CellTraitsCollection& traits = b.board.Cells.GetAll({0, 0})->Traits;
  CellTraitSpawningOverrides first, second;
  CellTraitBlockSpawning block;
  traits.Add(&first);
  traits.Add(&block);
  traits.Add(&second);
  // The second trait takes over the place of the first, which is why it comes ahead of the one
  // added in between.
  EXPECT_EQ(traits.Iterate(), (std::vector<const CellTrait*>{&second, &block}));
  EXPECT_EQ(traits.GetImplementation<ICellTraitBlockSpawning>(), &block);
  // This takes out second, since first was already replaced by it.
  traits.Remove(&first);  // by its class
  EXPECT_FALSE(traits.Has<CellTraitSpawningOverrides>());
  EXPECT_TRUE(traits.Has<CellTraitBlockSpawning>());
}
