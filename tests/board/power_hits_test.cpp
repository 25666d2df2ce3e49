#include <gtest/gtest.h>

#include "board/rules/Goals.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

// Power pieces hit what they reach.
namespace {

// No match and no move, 9 x 9, with a propeller and its partner in the middle of the lowest row.
std::string field(char partner, std::initializer_list<std::pair<int, char>> put = {}) {
  std::string d =
      "GBYPGBYPG\nYPGBYPGBY\nGBYPGBYPG\nYPGBYPGBY\nGBYPGBYPG\nYPGBYPGBY\nGBYPGBYPG\nYPGBYPGBY\nGBYPsXYPG\n";
  d[d.find('X')] = partner;
  for (auto [at, piece] : put) d[static_cast<std::size_t>(at)] = piece;
  return d;
}
int left(TextBoard& b) {
  return b.board->GetSystem<IGoalsTracker>()->CollectGoals()[0]->GoalAmountLeft();
}

}  // namespace

TEST(Propellers, APairHitsWhatFalls) {
  for (auto [one, other] : {std::pair{38, 48}, {5, 65}}) {
    TextBoard b(field('s', {{one, 'R'}, {other, 'R'}}), {.goals = R"({"id":"n","pg":2,"c":1})"});
    b.Swap({4, 0}, {5, 0}), b.Settle();
    EXPECT_EQ(left(b), 0) << one;
  }
}

TEST(Propellers, APairHitsAPieceAsOftenAsItAims) {
  TextBoard b(field('s', {{48, 'z'}}), {.goals = R"({"id":"z","ca":true})"});
  b.Swap({4, 0}, {5, 0}), b.Settle();
  EXPECT_EQ(left(b), 0);
}

TEST(Propellers, StrikeAllAroundAlsoWithABomb) {
  TextBoard b(field('b'));
  const Piece* above = b.board->Pieces.GetMainPieceAt({5, 1}, AllCells);
  b.Swap({4, 0}, {5, 0}), b.Step(10);
  EXPECT_TRUE(above->IsRemoved());
}
