/*
 * Checks which pieces homing attacks prefer. CalculateTargetValue scores one piece, given a goal
 * classifier, an attacker and what it carries, while FindBestTarget picks a piece from the whole
 * board. The tests pin exact scores around crabs, walls, areas and padlocks, then the effect of a
 * payload, of moss and of two seekers sent at one piece.
 */
#include <gmock/gmock.h>

#include "board/areas/UnlockableAreas.h"
#include "board/battles/Padlocks.h"
#include "board/blockers/Spreader.h"
#include "board/kernel/Health.h"
#include "board/powers/PowerTargets.h"
#include "board/powers/TargetEvaluation.h"
#include "board/rules/Goals.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

// With the game's own weights.
TEST(BlockerTargets, DrawHomingAttacks) {
  // Says no to each piece, so the scores below come from the blockers and the area and not from
  // level goals.
  struct NoGoals final : IGoalClassifier {
    bool IsGoalPiece(const Piece*) const override { return false; }
  } noGoals;
  TextBoard b("dRwGR\nGYRYB\nYGBGR\nGYGYB\nYGYGR\n",
              {.records = R"(,"UnlockableAreas":{"_type_":"UnlockableAreas","rs":[
                 {"l":4,"r":4,"b":0,"t":0,"g":{"id":"n","pg":3,"c":4}}]})",
               .pieces = R"({"x":3,"y":3,"id":"L"},{"x":4,"y":4,"id":"f"})"});
  // Layer 2 is where the main pieces are looked up; layer 3 is asked for at {3, 3}. The two nulls
  // stand for no attacker and no payload.
  auto value = [&](Coord at, std::int32_t layer = 2) {
    return b.board->GetSystem<CellTargetEvaluation>()->CalculateTargetValue(
        b.board->Pieces.GetPieceAt(at, layer, AllCells), noGoals, nullptr, nullptr);
  };
  // The crab stands at {0, 4}. The scores fit 60 divided by the distance below it, so 60, 30 and
  // 20, but they end after three cells: the fourth gives 0, not 15.
  EXPECT_EQ(value({0, 3}), 60) << "right under a crab";
  EXPECT_EQ(value({0, 2}), 30);
  EXPECT_EQ(value({0, 1}), 20);
  EXPECT_EQ(value({0, 0}), 0) << "too far down";
  EXPECT_EQ(value({2, 2}), 100) << "blue opens an area";
  EXPECT_EQ(value({1, 4}), 0);

  EXPECT_EQ(value({2, 4}), 0) << "a wall that holds out";
  b.board->Pieces.GetMainPieceAt({2, 4}, AllCells)->States.GetState<HealthState>()->SetHitPoints(1);
  EXPECT_EQ(value({2, 4}), 150);

  EXPECT_EQ(value({3, 3}, 3), 0);
  // The main piece is removed before another is put in its cell. The same query on layer 3 then
  // gives 120 in place of 0, so the score depends on what lies beneath.
  b.board->Pieces.Remove(b.board->Pieces.GetMainPieceAt({3, 3}, AllCells));
  b.board->Pieces.CreatePieceAt("l", {3, 3});
  EXPECT_EQ(value({3, 3}, 3), 120) << "a leaf over a snail";

  b.board->Pieces.Remove(b.board->Pieces.GetMainPieceAt({3, 1}, AllCells));
  b.board->Pieces.CreatePieceAt("K", {3, 1});
  EXPECT_EQ(value({3, 1}), 100) << "sand to come";

  Piece* locked = b.board->Pieces.GetMainPieceAt({1, 4}, AllCells);
  // A lock that still needs a key puts the piece far below the other scores here, which run from 0
  // to 150. Once its one key is given, the score returns to the 0 it had before.
  locked->States.AddState<InvincibilityPadlockState>()->KeysNeeded = 1;
  EXPECT_EQ(value({1, 4}), -5000);
  locked->States.GetState<InvincibilityPadlockState>()->ProvideKeys(1);
  EXPECT_EQ(value({1, 4}), 0);
}

// A boulder feels no seeker, but what one carries; and a rocket would stop there.
TEST(BlockerTargets, SeekersAimAtWhatTheyCanBreak) {
  TextBoard b(".#.##R##ssbv\n", {.goals = R"({"id":"B","ca":true},{"id":"J","ca":true})",
                                 .pieces = R"({"x":0,"y":0,"id":"B"},{"x":2,"y":0,"id":"J"})"});
  auto at = [&](std::int32_t x) { return b.board->Pieces.GetMainPieceAt({x, 0}, AllCells); };
  auto* targets = b.board->GetSystem<PowerTargetEvaluation>();
  at(2)->Die();
  ASSERT_TRUE(at(2)) << "a jellyfish lingers";
  // Boulder and jellyfish are both named in the goals, yet the plain red piece at x = 5 wins: the
  // jellyfish is already dying, and the boulder needs a payload.
  EXPECT_EQ(targets->FindBestTarget(at(8), nullptr).target, at(5));
  EXPECT_EQ(targets->FindBestTarget(at(9), at(10)).target, at(0));
  auto value = [&](const Piece* payload) {
    return b.board->GetSystem<CellTargetEvaluation>()->CalculateTargetValue(
        at(0), *b.board->GetSystem<UnlockableAreasSystem>(), at(8), payload);
  };
  // Taking the difference cancels what the two calls share, so the 50 is the payload's part alone.
  EXPECT_EQ(value(at(11)) - value(at(10)), -50);
}

// Only an attacker that carries moss is worth sending, and only to where there is none.
TEST(BlockerTargets, MossGoesWhereThereIsNone) {
  TextBoard b("RRGR\nGBYB\n", {.goals = R"({"id":"g","ca":true},{"id":"n","pg":9,"c":1})",
                               .pieces = R"({"x":0,"y":0,"id":"g"},{"x":0,"y":1,"id":"g"})"});
  // Asks the board's own tracker, so here the moss and red goals do count. It keeps a reference,
  // so the board must outlive it.
  struct Goals final : IGoalClassifier {
    explicit Goals(const GameBoard& board) : tracker(*board.GetSystem<IGoalsTracker>()) {}
    bool IsGoalPiece(const Piece* piece) const override { return tracker.HasActiveGoal(piece); }
    const IGoalsTracker& tracker;
  } goals(*b.board);
  auto at = [&](Coord c) { return b.board->Pieces.GetMainPieceAt(c, AllCells); };
  auto value = [&](Coord c, const Piece* attacker) {
    return b.board->GetSystem<CellTargetEvaluation>()->CalculateTargetValue(at(c), goals, attacker, nullptr);
  };
  Piece* carrier = at({0, 0});
  carrier->States.AddState<SpreadPayload>();
  EXPECT_EQ(value({2, 0}, carrier), 100) << "a bare cell";
  EXPECT_EQ(value({1, 1}, carrier), 200) << "with a red piece";
  // The red goal adds nothing by itself: a red piece gives 200 on a bare cell to a carrier, but 0
  // where moss already lies or when the attacker has none.
  EXPECT_EQ(value({0, 1}, carrier), 0) << "red, but covered already";
  EXPECT_EQ(value({1, 1}, at({3, 0})), 0) << "carries nothing";
}

TEST(BlockerTargets, MossIsSoughtPastABigCrateWhereGravityPointsUp) {
  // The four blanks leave room for q, placed at {1, 1}, their lower left cell. Moss covers {0, 0}
  // alone, so bare cells remain to be found.
  TextBoard b("RGB\nR..\nB..\nGYB\n", {.goals = R"({"id":"g","ca":true})",
                                       .records = R"(,"Gravity":{"_type_":"Gravity","d":1})",
                                       .pieces = R"({"x":0,"y":0,"id":"g"},{"x":1,"y":1,"id":"q"})"});
  Piece* carrier = b.board->Pieces.GetMainPieceAt({0, 0}, AllCells);
  carrier->States.AddState<SpreadPayload>();
  EXPECT_TRUE(b.board->GetSystem<PowerTargetEvaluation>()->FindBestTarget(carrier, nullptr).target);
}

// The piece that one seeker has claimed still feels the other that comes first.
TEST(BlockerTargets, TwoSeekersHitOnePieceTwice) {
  TextBoard b("s##########s###.#v\n",
              {.goals = R"({"id":"z","ca":true})", .pieces = R"({"x":15,"y":0,"id":"z"})"});
  Piece* castle = b.board->Pieces.GetMainPieceAt({15, 0}, AllCells);
  // The seekers start 15 and 4 cells from the castle, so the near one can land first although it
  // is launched second.
  b.Tap({0, 0});
  b.Tap({11, 0});
  b.Step(240);
  EXPECT_TRUE(castle->IsDying());
}
