/*
 * Tests chains of retractable blockers: how links join by where they point, that a hit costs the
 * chain its head, that a cut link frees the way for a piece, and that a lock on one link holds
 * them all. Chains turns a list of Link into level records, with a goal on the pieces t, and the
 * tests compare the drawn board and the goal after some steps.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include "board/blockers/RetractableBlocker.h"
#include "board/rules/Goals.h"
#include "support/LogCatcher.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

struct Link {
  // The cases below show the directions: 0 points nowhere, 1 up, 2 down, 3 left, 4 right, 6 up and
  // right, 7 down and left.
  int x, y, direction;
  const char* id = "t";
};
std::string links(const std::vector<Link>& chain) {
  std::string pieces;
  for (const Link& l : chain)
    pieces += fmt::format(R"({}{{"x":{},"y":{},"id":"{}","sd":[{{"_type_":"RbState","d":{}}}]}})",
                          pieces.empty() ? "" : ",", l.x, l.y, l.id, l.direction);
  return pieces;
}
constexpr const char* arms = R"({"id":"t","ca":true})";

struct Chains : TextBoard {
  Chains(const char* drawing, const std::vector<Link>& chain)
      : TextBoard(drawing, {.goals = arms, .pieces = links(chain)}) {}
  std::int32_t GoalLeft() const {
    return board->GetSystem<IGoalsTracker>()->CollectGoals().front()->GoalAmountLeft();
  }
  // One action that strikes every cell.
  void Strike() {
    AttackScope* scope = board->Attacking()->CreateAttackScope(MatchColors::None);
    board->Cells.Iterate(AllCells,
                         [&](Cell* cell) { scope->DirectHitCell(cell->coord, HitType::Power, nullptr); });
  }
};

}  // namespace

TEST(RetractableBlockers, LinkByWhereTheyPoint) {
  // A link left alone draws back by itself within the 90 steps, so the drawing tells which ones
  // joined. In "two at one" both 0,0 and 2,0 point at 1,0: the first stays joined, the second
  // goes, and one error is logged.
  struct Case {
    const char* what;
    std::vector<Link> chain;
    const char* left;  // a moment after the start
    int goal;          // chains at the start
    int errors;
  } cases[] = {
      {"a row", {{0, 0, 4}, {1, 0, 4}, {2, 0, 0}}, "...\n...\nttt\n", 1, 0},
      {"around a corner, the last one first", {{1, 1, 0}, {1, 0, 1}, {0, 0, 4}}, "...\n.t.\ntt.\n", 1, 0},
      {"across", {{0, 0, 6}, {1, 1, 6}, {2, 2, 0}}, "..t\n.t.\nt..\n", 1, 0},
      {"alone, or pointing at nothing", {{0, 0, 0}, {2, 2, 4}}, "...\n...\n...\n", 2, 0},
      {"another type does not link", {{0, 0, 4}, {1, 0, 4, "r"}, {2, 0, 0, "r"}}, "...\n...\n.rr\n", 1, 0},
      {"two at one", {{0, 0, 4}, {2, 0, 3}, {1, 0, 1}, {1, 1, 0}}, "...\n.t.\ntt.\n", 2, 1},
      {"a ring", {{0, 0, 4}, {1, 0, 1}, {1, 1, 3}, {0, 1, 2}}, "...\ntt.\ntt.\n", 1, 1},
      {"a direction that does not exist", {{0, 0, 77}, {1, 0, 4}, {2, 0, 0}}, "...\n...\n.tt\n", 2, 0},
  };
  for (const Case& c : cases) {
    LogCatcher log;
    Chains b("...\n...\n...\n", c.chain);
    EXPECT_EQ(b.GoalLeft(), c.goal) << c.what;
    b.Step(90);
    EXPECT_EQ(b.Draw(), c.left) << c.what;
    // The first letter is left out, so the text is found with a capital as well as without.
    EXPECT_EQ(std::ranges::count_if(
                  log.lines,
                  [](auto& line) { return line.second.find("etractable blocker") != std::string::npos; }),
              c.errors)
        << c.what;
  }
}

TEST(RetractableBlockers, OneActionBreaksTheHeadOnly) {
  Chains b("....\n....\n", {{0, 0, 4}, {1, 0, 4}, {2, 0, 4}, {3, 0, 0}});
  // One scope strikes four links, yet only the head at x 0 is lost.
  b.Strike();
  b.Step(5);
  auto* head = b.board->Pieces.GetMainPieceAt({0, 0}, AllCells);
  EXPECT_GT(head->Busyness.Get<RetractableBlockerBusyState>()->RetractionPercent, 0);
  b.Step(15);
  EXPECT_EQ(b.Draw(), "....\n.ttt\n");

  // A hit at the end climbs to the head; one beside a link that draws back already breaks that link too.
  b.board->Attacking()->CreateAttackScope(MatchColors::None)->DirectHitCell({3, 0}, HitType::Power, nullptr);
  b.board->Attacking()->CreateAttackScope(MatchColors::None)->DirectHitCell({2, 0}, HitType::Power, nullptr);
  b.Step(20);
  EXPECT_EQ(b.Draw(), "....\n..tt\n") << "each waits for the one before";
  EXPECT_EQ(b.GoalLeft(), 1);
  // The two hits cost the links at x 1 and x 2; x 3 is then alone and needs no hit.
  b.Step(120);
  EXPECT_EQ(b.Draw(), "....\n....\n") << "the last one goes by itself";
  EXPECT_EQ(b.GoalLeft(), 0);
}

TEST(RetractableBlockers, LetAPieceSlideAsSoonAsTheLinkIsCut) {
  // The chain runs from 1,1 to 0,0, across the way of R from 0,1 to 1,0. Straight down R is
  // blocked by the link at 0,0.
  Chains b("R.##GRGG\n..######\n", {{1, 1, 7}, {0, 0, 0}});
  const Piece* above = b.board->Pieces.GetMainPieceAt({0, 1}, AllCells);
  b.Step(30);
  b.board->Attacking()->CreateAttackScope(MatchColors::None)->DirectHitCell({1, 1}, HitType::Power, nullptr);
  while (b.board->Pieces.GetMainPieceAt({1, 1}, AllCells)) b.Step();
  EXPECT_EQ(above->GetCell()->coord, Coord(1, 0)) << "in the very step in which the link is gone";
}

TEST(RetractableBlockers, AreClaimedAsAWhole) {
  Chains b("...\n", {{0, 0, 4}, {1, 0, 4}, {2, 0, 0}});
  PieceLocks locks;
  auto at = [&](int x) { return b.board->Pieces.GetMainPieceAt({x, 0}, AllCells); };
  // Only the middle link is locked, so the claim has to spread both ways, and the release as well.
  locks.LockPiece(at(1));
  EXPECT_TRUE(at(0)->IsBusy() && at(2)->IsBusy());
  locks.ReleaseAllLockedPieces();
  EXPECT_FALSE(at(0)->IsBusy() || at(1)->IsBusy() || at(2)->IsBusy());
}
