/*
 * Tests the rules of play on small drawn boards: which gestures count as moves, what matches make,
 * which cells power pieces strike, and how goals, falling, hints, shuffles and recordings behave.
 * Most tests make one input, advance the board and compare drawings or counts gathered by
 * handlers. Those handlers must be connected before the input, because the events are not kept for
 * later. Tests that need an exact effect use a field without matches, so that the tested pair
 * alone starts things.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <map>
#include <set>

#include "board/levels/LevelRecording.h"
#include "board/powers/Magic.h"
#include "board/powers/PowerPieces.h"
#include "board/rules/Goals.h"
#include "board/rules/HintSystem.h"
#include "board/rules/ShuffleSystem.h"
#include "engine/core/Environment.h"
#include "support/LogCatcher.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

// A field without a match or a move, 9 x 9; the middle pair is for the case.
std::string field(char left, char right) {
  std::string rows;
  for (int y = 0; y < 9; ++y) rows += y % 2 ? "BPGYBPGYB\n" : "GYBPGYBPG\n";
  // Ten characters to a row, newline included. The middle row has the same number from either end,
  // so the pair stands at (4, 4) and (5, 4).
  rows[4 * 10 + 4] = left;
  rows[4 * 10 + 5] = right;
  return rows;
}

// Collects the cells struck by power hits while it lives; a cell struck twice counts once. The
// handler holds this object's address, so it must stay where it was made, and the board must
// outlive it. The token is declared last and therefore goes first, before the set that the handler
// fills.
struct Strikes {
  explicit Strikes(TextBoard& b) : board(b) {
    cells = b.board->Attacking()->CellAttacked.add([this](const BoardEngine::CellAttackInfo& a) {
      if (a.hitType == HitType::Power) hit.emplace(a.at.x, a.at.y);
    });
  }
  std::string drawing() const {
    std::string text;
    // From the top row down, to compare directly with drawings.
    for (int y = board.board->Cells.Rows() - 1; y >= 0; --y) {
      for (int x = 0; x < board.board->Cells.Columns(); ++x) text += hit.contains({x, y}) ? '*' : '.';
      text += '\n';
    }
    return text;
  }
  TextBoard& board;
  std::set<std::pair<int, int>> hit;
  engine::ScopedToken cells;
};

}  // namespace

// A net lies on the piece at the lower right.
TEST(Formations, AGestureIsATapASwapACombinationOrNoMove) {
  using FormationChecking::MoveType;
  TextBoard text("GRG.\nRBR#\nvbYP\n", {.pieces = R"({"x":3,"y":0,"id":"f"})"});
  GameBoard& board = *text.board;
  const NeighborCache neighbours(board, OnlyEnabledCells);
  // A gesture that ends where it began is judged as a tap. All cases share one board, so their
  // order does not matter as long as detection changes nothing.
  const struct {
    const char* what;
    SwapInputInfo gesture;
    MoveType move;
  } cases[] = {
      {"a power piece", {{0, 0}, {0, 0}}, MoveType::Tap},
      {"a plain piece", {{0, 1}, {0, 1}}, MoveType::None},
      {"no piece", {{3, 2}, {3, 2}}, MoveType::None},
      {"a hole", {{3, 1}, {3, 1}}, MoveType::None},
      {"three in a row", {{1, 2}, {1, 1}}, MoveType::Swap},
      {"no match", {{0, 2}, {1, 2}}, MoveType::None},
      {"a power piece moves without one", {{2, 0}, {1, 0}}, MoveType::Swap},
      {"two power pieces", {{0, 0}, {1, 0}}, MoveType::Combo},
      {"nothing moves into a hole", {{2, 1}, {3, 1}}, MoveType::None},
      {"nothing comes from an empty cell", {{3, 2}, {2, 2}}, MoveType::None},
      {"a net holds it", {{2, 0}, {3, 0}}, MoveType::None},
  };
  for (const auto& c : cases)
    EXPECT_EQ(FormationChecking::DetectMove(c.gesture, board, neighbours), c.move) << c.what;
}

// The piece at from is swapped onto to, and the new piece must appear there. In the row of four,
// the red at (1, 1) comes down to (1, 0) and completes RRRR, which makes a v; a column of four
// makes an h. There is no spawner, so pieces added are the ones made by the match, and a surplus
// one would lengthen the text and fail the comparison.
TEST(Formations, EachMakesItsPowerPieceWhereThePieceWasMoved) {
  struct Case {
    const char *what, *board;
    Coord from, to;
    const char* piece;  // none for a plain clear
    int removed;
  } cases[] = {
      {"row of three", "GRG\nRBR\n", {1, 1}, {1, 0}, "", 3},
      {"row of four", "GRGY\nRBRR\n", {1, 1}, {1, 0}, "v", 4},
      {"column of four", "RB\nRY\nGR\nRB\n", {1, 1}, {0, 1}, "h", 4},
      {"square", "GRB\nRBG\nRRY\n", {1, 2}, {1, 1}, "s", 4},
      {"row of five", "GYRYG\nRRBRR\n", {2, 1}, {2, 0}, "m", 5},
      {"L", "RGB\nRBG\nGRR\nRBY\n", {0, 0}, {0, 1}, "b", 5},
      {"T", "GRG\nRBR\nGRB\nBRG\n", {1, 3}, {1, 2}, "b", 5},
  };
  for (const Case& c : cases) {
    TextBoard b(c.board);
    std::string made;
    Coord at;
    int removed = 0;
    b.board->Pieces.PieceRemoved.add([&](Piece*) { ++removed; });
    b.board->Pieces.PieceAdded.add([&](Piece* p) {
      made += p->Definition().id;
      at = p->GetCell()->coord;
    });
    ASSERT_TRUE(b.Swap(c.from, c.to)) << c.what;
    b.Step(20);
    EXPECT_EQ(made, c.piece) << c.what;
    if (!made.empty()) EXPECT_EQ(at, c.to) << c.what;
    EXPECT_EQ(removed, c.removed) << c.what;
  }
}

TEST(PowerPieces, StrikeTheirCells) {
  std::string row = "*********\n", none = ".........\n";
  auto rows = [](const std::string& r, int n) {
    std::string all;
    while (n-- > 0) all += r;
    return all;
  };
  // The swap ends at (5, 4), so the shapes of pairs are centred on column 5, those of single
  // pieces on column 4. Two bombs reach four cells to each side, columns 1 to 9, of which the
  // board cuts off the last.
  std::string cross = rows(".....*...\n", 4) + row + rows(".....*...\n", 4);
  std::string thick = rows("....***..\n", 3) + rows(row, 3) + rows("....***..\n", 3);
  struct Case {
    const char* pair;  // one alone is tapped, two are swapped
    std::string strikes;
  } cases[] = {
      {"v", rows("....*....\n", 9)},
      {"h", rows(none, 4) + row + rows(none, 4)},
      {"b", rows(none, 2) + rows("..*****..\n", 5) + rows(none, 2)},
      {"vv", cross},
      {"vh", cross},
      {"hh", cross},
      {"vb", thick},
      {"bh", thick},
      {"bb", rows(".********\n", 9)},
      {"mm", rows(row, 9)},
  };
  for (const Case& c : cases) {
    // A one-letter string has its closing zero at index 1, which marks the case as a tap and puts
    // a plain Y beside the piece.
    bool single = !c.pair[1];
    TextBoard b(field(c.pair[0], single ? 'Y' : c.pair[1]));
    Strikes strikes(b);
    if (single)
      b.Tap({4, 4});
    else
      EXPECT_TRUE(b.Swap({4, 4}, {5, 4})) << c.pair;
    EXPECT_TRUE(b.Settle()) << c.pair;
    EXPECT_EQ(strikes.drawing(), c.strikes) << c.pair;
    EXPECT_EQ(b.Faults(), "") << c.pair;
    // A pair costs one move, just like a tap: 99 becomes 98.
    EXPECT_EQ(b.moves.CurrentMoves(), 98) << c.pair;
  }
}

TEST(PowerPieces, SeekersFlyToTheGoal) {
  struct Case {
    const char* pair;
    int goals;  // red pieces struck
  } cases[] = {{"s", 1}, {"ss", 4}, {"sb", 1}};
  for (const Case& c : cases) {
    std::string board = field(c.pair[0], c.pair[1] ? c.pair[1] : 'Y');
    // The four corners, the only reds on the board. The goal asks for nine, so it stays open
    // however many of them are struck.
    for (int at : {0, 8, 80, 88}) board[static_cast<std::size_t>(at)] = 'R';
    TextBoard b(board, {.goals = R"({"id":"n","pg":9,"c":1})"});
    int red = 0;
    b.board->Pieces.PieceCollectedForGoal.add(
        [&](Piece* p) { red += ColorableState::TryGetColour(p) == MatchColors::Red; });
    // Tap returns nothing, and both arms of the conditional need the same type, hence the cast.
    c.pair[1] ? (void)b.Swap({4, 4}, {5, 4}) : b.Tap({4, 4});
    EXPECT_TRUE(b.Settle()) << c.pair;
    EXPECT_EQ(red, c.goals) << c.pair;
    EXPECT_EQ(b.Faults(), "") << c.pair;
  }
}

TEST(PowerPieces, MagicTakesAllOfOneColour) {
  // Yellow is the most frequent: 20 besides the pair.
  struct Case {
    const char* pair;
    const char* made;
  } cases[] = {{"m", ""}, {"mv", "vh"}, {"hm", "vh"}, {"mb", "b"}, {"sm", "s"}};
  for (const Case& c : cases) {
    TextBoard b(field(c.pair[0], c.pair[1] ? c.pair[1] : 'G'));
    b.Step(2);
    auto count = [&](char colour) {
      std::string drawn = b.Draw();
      return std::count(drawn.begin(), drawn.end(), colour);
    };
    std::map<char, long> before;
    for (char colour : {'G', 'B', 'Y', 'P'}) before[colour] = count(colour);
    // Strictly greater, so the earlier letter wins a tie. With a power piece as partner, green and
    // blue both stand at 22 and green is taken; the lone wheel has a G beside it, which makes 23.
    char most = 'G';
    for (char colour : {'B', 'Y', 'P'})
      if (before[colour] > before[most]) most = colour;
    // Counts pieces added whose id is among the expected letters, and collected pieces n of the
    // leading colour. The colour value is one bit by place in RGBYP: G is at 1, so 1 << 1 gives 2.
    // For mv with 22 greens, 23 pieces must be made.
    long made = 0, struckOfColour = 0;
    b.board->Pieces.PieceAdded.add([&](Piece* p) {
      made += std::string_view(c.made).find(p->Definition().id) != std::string_view::npos;
    });
    b.board->Pieces.PieceCollectedForGoal.add([&](Piece* p) {
      struckOfColour += ColorableState::TryGetColour(p) ==
                            static_cast<MatchColors>(1 << std::string_view("RGBYP").find(most)) &&
                        p->Definition().id == "n";
    });
    c.pair[1] ? (void)b.Swap({4, 4}, {5, 4}) : b.Tap({4, 4});
    b.Step(100);                                               // the strike, or the last swap
    if (*c.made) EXPECT_EQ(made, before[most] + 1) << c.pair;  // and one where the two met
    EXPECT_GE(struckOfColour, before[most]) << c.pair;
    EXPECT_TRUE(b.Settle()) << c.pair;
    EXPECT_EQ(b.Faults(), "") << c.pair;
  }
}

TEST(Swaps, OnlyThoseThatMatchCount) {
  TextBoard b("GRG\nRBR\nYYB\n");
  EXPECT_FALSE(b.Swap({0, 0}, {0, 1}));  // makes nothing
  EXPECT_FALSE(b.Swap({0, 0}, {2, 0}));  // too far
  EXPECT_FALSE(b.Swap({2, 2}, {3, 2}));  // off the board
  // The refused swaps cost no move and leave the drawing as it was; the one below lines up three
  // reds in the middle row and is paid for.
  EXPECT_EQ(b.moves.CurrentMoves(), 99);
  EXPECT_EQ(b.Draw(), "GRG\nRBR\nYYB\n");
  EXPECT_TRUE(b.Swap({1, 2}, {1, 1}));
  EXPECT_EQ(b.moves.CurrentMoves(), 98);
}

TEST(Goals, CountOnlyTheirPieces) {
  TextBoard b("GRG\nRBR\nYYB\n", {.goals = R"({"id":"n","pg":3,"c":1},{"id":"n","pg":1,"c":2})"});
  auto& goals = *b.board->GetSystem<IGoalsTracker>();
  b.Swap({1, 2}, {1, 1});
  // The swap clears three reds, just what the first goal asks. The greens only fall, so the second
  // goal, and with it the whole, stays open.
  b.Step(30);
  EXPECT_TRUE(goals.IsGoalReached("n", MatchColors::Red));
  EXPECT_FALSE(goals.IsGoalReached("n", MatchColors::Green));
  EXPECT_FALSE(goals.CompletedAllGoals());
}

TEST(Gravity, FillsEveryColumnAndSlidesPastOverhangs) {
  // The holes at (1, 2) and (3, 2) cut off the cells beneath them, which can be filled only from
  // the side. A dot left in the drawing would be an empty cell.
  TextBoard b("RG.BY\n.#.#.\n.....\n.....\n", {.spawner = true});
  EXPECT_TRUE(b.Settle());
  EXPECT_EQ(b.Faults(), "");
  EXPECT_EQ(b.Draw().find('.'), std::string::npos) << b.Draw();

  TextBoard corner("xG\n.v\n");  // pieces try the right side first: here it is a wall
  EXPECT_TRUE(corner.Settle());
  // G is held up by v and has the edge on its right, so it slides left into the cell beneath x.
  EXPECT_EQ(corner.Draw(), "x.\nGv\n");
}

TEST(Idle, HintOrShuffle) {
  TextBoard b("GRGY\nRBRB\nYYBG\nBGYB\n");
  auto& hints = *b.board->GetSystem<HintSystem>();
  // Long enough without input for the board to look for hints; the first one found must be a swap
  // that the board accepts.
  b.Step(600);
  ASSERT_FALSE(hints.FoundHints().empty());
  const Hint& hint = hints.FoundHints()[0];
  EXPECT_TRUE(b.Swap(hint.Location(), hint.MoveToTarget));

  TextBoard stuck("RGRG\nBYBY\nRGRG\nBYBY\n");  // no move at all
  stuck.Step(600);
  EXPECT_NE(stuck.Draw(), "RGRG\nBYBY\nRGRG\nBYBY\n");
  EXPECT_FALSE(stuck.board->GetSystem<HintSystem>()->FoundHints().empty());
  EXPECT_EQ(stuck.Faults(), "");

  // The swap that every shuffle prepares is barred by the net.
  std::string goals;
  // One goal of five pieces for each colour bit, 25 in total, so that any coloured piece taken
  // shows up in the sum: 24 left means exactly one was counted.
  for (int colour : {1, 2, 4, 8, 16})
    goals += fmt::format(R"({}{{"id":"n","pg":5,"c":{}}})", goals.empty() ? "" : ",", colour);
  TextBoard held("RGBY\n", {.goals = goals, .pieces = R"({"x":2,"y":0,"id":"f"})"});
  held.Step(900);
  EXPECT_FALSE(held.board->GetSystem<HintSystem>()->FoundHints().empty()) << held.Draw();
  int left = 0;
  for (const IGoalData* goal : held.board->GetSystem<IGoalsTracker>()->CollectGoals())
    left += goal->GoalAmountLeft();
  EXPECT_EQ(left, 24) << "the piece that made way counts";
}

TEST(Recording, PlaysTheSameLevelAgain) {
  std::string drawing = field('v', 'b');
  auto document = TextBoard::Document(drawing, {.seed = 7, .spawner = true});
  // Builds a fresh board from the same document and seed for each run. The frame count is joined
  // to the drawing, so both runs must tick equally often to compare equal.
  auto playOnce = [&](const std::function<void(GameBoard&)>& play) {
    MovesTracker moves(99);
    auto board = CollectGoalGameBoardFactory().CreateGameBoard(7, *document, moves);
    board->LoadBoard(document);
    board->Start();
    play(*board);
    return drawBoard(*board) + std::to_string(board->FrameCount());
  };
  std::string json;
  std::string first = playOnce([&](GameBoard& board) {
    struct Never final : IRecordingStopProvider {
      bool ShouldStopRecording() const override { return false; }
    };
    auto recorder = LevelRecorder::Create(document, "seven", std::make_unique<Never>());
    recorder->StartRecording(board);
    for (int i = 0; i < 900; ++i) {
      // The move comes before the tick of this round, when the board has ticked 40 times, and so
      // is recorded with tick count 40.
      if (i == 40) TryMakeMove(board, {{4, 4}, {5, 4}});
      board.Tick();
    }
    json = LevelRecorder::GetLastRecording(true);
  });
  auto recording = LevelRecordingParser::TryParseRecording("\"" + json + "\"");
  ASSERT_TRUE(recording);
  ASSERT_EQ(recording->Steps.size(), 1u);
  EXPECT_EQ(recording->Steps[0].TickCount, 40);
  std::string again = playOnce([&](GameBoard& board) {
    LevelRecordingPlayer player(board, recording, nullptr);
    Fiber fiber;
    fiber.Start(player.Run());
    for (int i = 0; i < 900; ++i) {
      // The player steps before the tick, in the same place where the move was made in the first
      // run; the other way round it would come a tick late.
      fiber.Step();
      board.Tick();
    }
  });
  EXPECT_EQ(again, first);
  EXPECT_THROW(LevelRecordingParser::TryParseRecording("CLR:H4sIAAAA"), engine::Error);
}
