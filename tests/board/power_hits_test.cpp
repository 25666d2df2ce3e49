/*
 * Sets off power pieces on boards drawn as text and checks what their hits removed or what a goal
 * still lacks. A drawing becomes a board, one tap or swap starts the strike, and the hits come in
 * the ticks that follow, so a test must settle or step the board before it looks. Drawings begin
 * with the top row but coordinates count rows from the foot.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "board/powers/Seeker.h"
#include "board/rules/Goals.h"
#include "engine/core/Environment.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

// Power pieces hit what they reach.
namespace {

// No match and no move, 9 x 9, with a propeller and its partner in the middle of the lowest row.
std::string field(char partner, std::initializer_list<std::pair<int, char>> put = {}) {
  std::string d =
      "GBYPGBYPG\nYPGBYPGBY\nGBYPGBYPG\nYPGBYPGBY\nGBYPGBYPG\nYPGBYPGBY\nGBYPGBYPG\nYPGBYPGBY\nGBYPsXYPG\n";
  // The partner lands at (5, 0), beside the propeller at (4, 0). The indices in put count the
  // newlines too: 48 is row 4 from the top, column 8, which is the cell (8, 4).
  d[d.find('X')] = partner;
  for (auto [at, piece] : put) d[static_cast<std::size_t>(at)] = piece;
  return d;
}
int left(TextBoard& b) {
  return b.board->GetSystem<IGoalsTracker>()->CollectGoals()[0]->GoalAmountLeft();
}

}  // namespace

// On sand, which stays where a hit meets only what falls past.
TEST(PowerPieces, SpareNothingInTheCellsThatTheyStrike) {
  engine::Environment own;
  own.log = [](auto, auto, auto) {};
  engine::Environment::Use use(own);
  std::string sand;
  for (int i = 0; i < 81; ++i)
    sand += fmt::format(R"({}{{"x":{},"y":{},"id":"c"}})", i ? "," : "", i % 9, i / 9);
  for (std::string pair : {"v", "h", "b", "s", "vv", "vh", "hh", "vb", "hb", "bb", "sv", "sh", "sb", "ss",
                           "mv", "mb", "ms", "mm"})
    for (Coord from : {Coord(4, 4), {1, 7}, {7, 1}})
      for (Coord way : {Coord::Right, Coord::Up, Coord::Left, Coord::Down}) {
        const Coord to = from + way;
        std::string drawing = field('P');
        auto at = [&drawing](Coord c) -> char& {
          return drawing[static_cast<std::size_t>((8 - c.y) * 10 + c.x)];
        };
        // Overwrites the propeller that field() brings along, so that the pieces under test are
        // the only power pieces at the start.
        at({4, 0}) = 'Y';
        at(from) = pair.front();
        if (pair.size() > 1) at(to) = pair.back();
        TextBoard b(drawing, {.spawner = true, .pieces = sand});
        std::vector<Coord> struck;
        b.board->Attacking()->CellAttacked.add([&](const CellAttackInfo& attack) {
          if (attack.hitType == HitType::Power) struck.push_back(attack.at);
        });
        if (pair.size() > 1)
          b.Swap(from, to);
        else
          b.Tap(from);
        b.Settle();
        for (Coord c : struck)
          EXPECT_FALSE(b.board->Pieces.HasPieceAt(c, static_cast<std::int32_t>(BoardLayer::Bottom)))
              << pair << " from " << from.ToString() << " to " << to.ToString() << " at " << c.ToString();
      }
}

TEST(PowerPieces, AColourWheelBreaksTheBottlesOnItsPieces) {
  TextBoard b("OG\nRG\nRm\n", {.moves = 1});
  b.Tap({1, 0});
  b.Settle();
  // The left column is cleared whole, and the two greens drop one row into the cell that the wheel
  // left.
  EXPECT_EQ(b.Draw(), "..\n.G\n.G\n");
}

// In whatever order the wheel strikes its pieces.
TEST(PowerPieces, AColourWheelBreaksALeafAndSparesThePieceBelow) {
  for (int seed = 1; seed <= 4; ++seed) {
    TextBoard b("BYBYPYBYP\nRRBRRBRRm\n",
                {.seed = seed, .pieces = R"({"x":1,"y":0,"id":"L","sd":[{"_type_":"HealthState","hp":1}]})"});
    // Red leads with six pieces against five blue ones, and the leaf lies on one of the reds. The
    // pointer is taken now to follow this very piece, not whatever stands in the cell later.
    const Piece* below = b.board->Pieces.GetMainPieceAt({1, 0}, AllCells);
    b.Tap({8, 0});
    b.Settle();
    EXPECT_FALSE(below->IsRemoved()) << seed;
    EXPECT_FALSE(b.board->Pieces.HasPieceAt({1, 0}, static_cast<std::int32_t>(BoardLayer::Attachments)));
  }
}

TEST(Propellers, APairHitsWhatFalls) {
  // The field has no other red. 38 and 48 are (8, 5) and (8, 4), one on top of the other; 5 and 65
  // are (5, 8) and (5, 2), in the column above the partner.
  for (auto [one, other] : {std::pair{38, 48}, {5, 65}}) {
    TextBoard b(field('s', {{one, 'R'}, {other, 'R'}}), {.goals = R"({"id":"n","pg":2,"c":1})"});
    b.Swap({4, 0}, {5, 0});
    b.Settle();
    EXPECT_EQ(left(b), 0) << one;
  }
}

TEST(Propellers, APairHitsAPieceAsOftenAsItAims) {
  TextBoard b(field('s', {{48, 'z'}}), {.goals = R"({"id":"z","ca":true})"});
  b.Swap({4, 0}, {5, 0});
  b.Settle();
  EXPECT_EQ(left(b), 0);
}

TEST(Propellers, TwoOfOneTapMayHitTheSamePiece) {
  TextBoard b(field('Y', {{48, 'z'}}), {.goals = R"({"id":"z","ca":true})"});
  b.board->GetSystem<SeekerSystem>()->DoubleSeekersEnabled = true;
  b.Tap({4, 0});
  b.Settle();
  EXPECT_EQ(left(b), 0);
}

TEST(Propellers, StrikeAllAroundAlsoWithABomb) {
  TextBoard b(field('b'));
  const Piece* above = b.board->Pieces.GetMainPieceAt({5, 1}, AllCells);
  b.Swap({4, 0}, {5, 0});
  // Ten steps instead of a settle, so the piece must go early on.
  b.Step(10);
  EXPECT_TRUE(above->IsRemoved());
}
