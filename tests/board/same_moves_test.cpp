/*
 * Plays small boards and levels under changed circumstances and compares drawings after a fixed
 * number of steps, or the fingerprints of played levels. Where two runs are compared, a play
 * lambda takes the circumstance as a parameter and builds a fresh board. The gravity tests close
 * or hold cells first, so that a piece has to choose its way. The last two look at what a shuffle
 * puts into a board without a move.
 */
#include <gtest/gtest.h>

#include "board/kernel/Health.h"
#include "board/powers/PowerPieces.h"
#include "board/rules/Gravity.h"
#include "board/rules/HintSystem.h"
#include "board/rules/ShuffleSystem.h"
#include "engine/core/Environment.h"
#include "support/LevelPlay.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

// The same moves give the same board, whatever else happens around it.
namespace {

// A field without a match or a move, with a pair of power pieces in its middle.
std::string FieldWith(std::string_view pair) {
  std::string rows;
  for (int y = 0; y < 9; ++y) rows += y % 2 ? "BPGYBPGYB\n" : "GYBPGYBPG\n";
  // A row is nine letters and a line break, so 4 * 10 + 4 is column 4 of the fifth line. With nine
  // rows that line is y = 4 from either end, which is why the tests swap {4, 4} and {5, 4}.
  rows[4 * 10 + 4] = pair[0];
  rows[4 * 10 + 5] = pair[1];
  return rows;
}
constexpr const char* pairs[] = {"mv", "mb", "ms", "mm", "bv", "bh", "bb", "sb", "ss", "vh"};

void CloseDownwards(TextBoard& b, std::initializer_list<Coord> cells) {
  for (Coord at : cells)
    b.board->Cells.GetAll(at)->Traits.Add(b.board->Make<CellTraitBlockDownwardsGravity>());
}
void HoldClosed(TextBoard& b, std::initializer_list<Coord> cells) {
  for (Coord at : cells) b.board->GetSystem<IGravitySystem>()->BlockCellForSeconds(at, 0.3f);
}

}  // namespace

TEST(SameMoves, TheLengthOfAFrameDoesNotCount) {
  engine::Environment own;
  own.log = [](auto, auto, auto) {};
  engine::Environment::Use use(own);
  for (const char* pair : pairs) {
    auto play = [pair](float frame) {
      engine::environment().delta = frame;
      TextBoard b(FieldWith(pair));
      EXPECT_TRUE(b.Swap({4, 4}, {5, 4})) << pair;
      std::string story;
      for (int step = 0; step < 400; ++step) {
        b.Step();
        story += b.Draw();
      }
      return story;
    };
    std::string steady = play(1 / 60.0f);
    // Comparing inside EXPECT_TRUE prints the pair when it fails, not two stories of 400 boards.
    // As each step is drawn, a piece arriving one step late is enough to fail.
    EXPECT_TRUE(play(0.0175f) == steady) << pair;
    EXPECT_TRUE(play(0.007f) == steady) << pair;
  }
}

TEST(SameMoves, APairOfPowerPiecesIsCombinedOnce) {
  for (const char* pair : pairs) {
    TextBoard b(FieldWith(pair));
    ASSERT_TRUE(b.Swap({4, 4}, {5, 4})) << pair;
    for (int step = 0; step < 20; ++step) {
      EXPECT_FALSE(b.Swap({4, 4}, {5, 4}) || b.Swap({5, 4}, {4, 4})) << pair << " after " << step;
      b.Step();
    }
    EXPECT_EQ(b.moves.CurrentMoves(), 98) << pair;
  }
}

TEST(SameMoves, ARefusedSwapChangesNothing) {
  auto play = [](bool refusal) {
    TextBoard b(".R.#GRG\n.G.#RBR\n");
    CloseDownwards(b, {{0, 1}, {2, 1}});
    HoldClosed(b, {{0, 0}, {2, 0}});
    // Ten steps are about 0.17 of the 0.3 seconds, so both lower side cells are still held and R
    // at {1, 1} has yet to choose one. The refused swap falls into this wait, and a trace of it
    // could send R down the other side.
    b.Step(10);
    std::uint64_t changes = b.board->Cells.Changes;
    if (refusal) EXPECT_FALSE(b.Swap({4, 1}, {4, 0}));
    EXPECT_EQ(b.board->Cells.Changes, changes);
    b.Step(60);
    return b.Draw();
  };
  EXPECT_EQ(play(true), play(false));
}

TEST(SameMoves, ARefusedSlideIsTriedAgainOnTheOtherSide) {
  TextBoard b(".R.\n.G.\n", {.moves = 0});  // without a move left nothing is shuffled
  CloseDownwards(b, {{0, 1}, {2, 1}});
  HoldClosed(b, {{2, 0}});
  b.Step();
  EXPECT_EQ(b.Draw(), ".R.\n.G.\n");
  // The first step tried the held cell on the right and left R where it was. This one takes {0,
  // 0}, while the right cell is still held for some 16 steps.
  b.Step();
  EXPECT_EQ(b.Draw(), "...\nRG.\n");
}

TEST(SameMoves, ARestingPieceFollowsACellThatTurns) {
  TextBoard b(".\n.\nR\n", {.moves = 0});
  b.Step(30);
  GravityInfo up(Coord::Up);
  // The piece itself isn't touched, so gravity has to notice the turned cells and lift R from y =
  // 0 to y = 2.
  for (std::int32_t y = 0; y < 3; ++y) b.board->Cells.GetAll({0, y})->Traits.Add(&up);
  b.Step(60);
  EXPECT_EQ(b.Draw(), "R\n.\n.\n");
}

TEST(SameMoves, NeitherFramesNorOutsideChanceReachTheRules) {
  engine::Environment own;
  own.log = [](auto, auto, auto) {};
  engine::Environment::Use use(own);
  auto play = [](const char* level, int seed, int stepsPerFrame, int chance) {
    // This generator belongs to the surroundings, while the level gets its own seed. A rule that
    // drew from here would give another fingerprint for chance 2.
    engine::environment().random.seed(chance);
    return play::level(play::document(level), seed, play::Player::Greedy, stepsPerFrame).fingerprint;
  };
  int seed = 0;
  for (const char* level :
       {"Level010", "Level033", "Level036", "Duel001", "Kraken001", "Jellyfish001", "Crab001"}) {
    const auto steady = play(level, ++seed, 1, 1);
    EXPECT_EQ(play(level, seed, 2, 1), steady) << level;
    EXPECT_EQ(play(level, seed, 1, 2), steady) << level;
  }
}

// What lies under or over another piece can't make room for a new one.
TEST(Shuffle, LeavesNoPieceWithoutACellAsALastResort) {
  engine::resources::open("build/content");
  PieceDefinitions definitions;
  auto define = [&definitions](const char* id, BoardLayer layer, bool health) {
    auto& made = *definitions.definitions.emplace_back(std::make_shared<PieceDefinition>());
    made.id = id;
    made.boardLayer = static_cast<std::int32_t>(layer);
    if (health) made.components.push_back(std::make_shared<Health>());
  };
  define("tile", BoardLayer::Bottom, true);
  define("rock", BoardLayer::Main, false);
  define("v", BoardLayer::Main, false);
  define("h", BoardLayer::Main, false);
  MovesTracker moves(9);
  GameBoard board(definitions, BoardCoreAssets::LoadSettings(), 1, moves);
  board.Cells.Resize(2, 1);
  for (std::int32_t x = 0; x < 2; ++x) board.Cells.CreateCell({x, 0});
  // Cell 0 holds a rock over its tile and cell 1 a bare tile, so the new piece has to go into cell
  // 1. The definitions v and h are not placed here and are left for the shuffle to create.
  board.Pieces.CreatePieceAt("rock", {0, 0});
  for (std::int32_t x = 0; x < 2; ++x) board.Pieces.CreatePieceAt("tile", {x, 0});
  StabilityMonitoringSystem stability(board);
  HintSystem hints(board, stability);
  ShuffleSystem shuffle(board, stability, hints);
  shuffle.LoadLevelData(LevelData());
  shuffle.DoShuffle();
  EXPECT_EQ(boardFaults(board), "");
  EXPECT_EQ(board.Pieces.GetMainPieceAt({0, 0}, AllCells)->Definition().id, "rock");
  EXPECT_TRUE(board.Pieces.GetMainPieceAt({1, 0}, AllCells));
}

TEST(Shuffle, TakesWhatAChestLeavesForTheNewPiece) {
  TextBoard b("T\n");
  b.Step(30);
  EXPECT_EQ(b.Faults(), "");
  EXPECT_NE(std::string("vhbs").find(b.Draw()[0]), std::string::npos) << b.Draw();
}
