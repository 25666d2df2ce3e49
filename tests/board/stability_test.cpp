/*
 * Pins down when a board counts as stable, in which order pausing is announced, and which colours
 * the random pool offers. The pool test replaces the board's spawners with a small class of its
 * own, whose columns are written as letters, and turns the pool back into letters to compare it.
 */
#include <gtest/gtest.h>

#include "board/rules/ColorAssignment.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

TEST(Stability, ComesBackTwoQuietStepsAfterTheLastChange) {
  TextBoard b("GRG\nRBR\nYYB\n");
  IBoardStability& stability = *b.board->Stability();
  EXPECT_TRUE(stability.IsBoardStable());
  // A change shows at once, before a step is taken. The board ends up stable again, so the calls
  // below can follow one another; their order matters, as the piece that comes fills the cell just
  // emptied.
  auto expectTwoStepsAfter = [&](const char* what, const std::function<void()>& change) {
    change();
    EXPECT_FALSE(stability.IsBoardStable()) << what;
    b.Step();
    EXPECT_FALSE(stability.IsBoardStable()) << what;
    b.Step();
    EXPECT_TRUE(stability.IsBoardStable()) << what;
  };
  Pieces& pieces = b.board->Pieces;
  expectTwoStepsAfter("a piece leaves", [&] { pieces.Remove(pieces.GetMainPieceAt({0, 2}, AllCells)); });
  expectTwoStepsAfter("a piece comes", [&] { pieces.CreatePieceAt("n", {0, 2}); });
  expectTwoStepsAfter("a piece counts",
                      [&] { pieces.CollectForGoal(pieces.GetMainPieceAt({0, 2}, AllCells)); });
  expectTwoStepsAfter("a move is made", [&] { b.board->Input.MadeMove({{0, 0}, {0, 0}}); });

  // The closure is gone after this statement while the coroutine runs on, so it must not capture
  // anything. Its waits change no piece, yet they keep the board unstable.
  b.board->RunLogic([]() -> Step {
    for (int i = 0; i < 5; ++i) co_yield nullptr;
  }());
  for (int i = 0; i < 6; ++i) {
    b.Step();
    EXPECT_FALSE(stability.IsBoardStable()) << i;
  }
}

TEST(Pausing, TellsBeforeItHappens) {
  GameBoardPausing pausing;
  std::string told;
  pausing.Paused.add([&] { told += pausing.IsPaused() ? "P" : "p"; });
  pausing.Unpaused.add([&] { told += pausing.IsPaused() ? "U" : "u"; });
  // Listeners run before the state changes: the first call gives "p", the second, already paused,
  // "P". Pauses aren't counted, so a single Unpause ends both.
  pausing.Pause();
  pausing.Pause();
  EXPECT_TRUE(pausing.IsPaused());
  pausing.Unpause();
  EXPECT_FALSE(pausing.IsPaused());
  EXPECT_EQ(told, "pPU");
}

namespace {

// Each spawner feeds the column of its number with colours as text: "RG".
struct Spawners final : ISpawnerSystem {
  explicit Spawners(const std::vector<std::string>& columns) {
    for (const std::string& colours : columns) {
      Spawner& spawner = configuration.SpawnerCollection.All.emplace_back();
      for (char c : colours) {
        SpawnerEntry& entry = spawner.Entries.emplace_back();
        std::size_t colour = std::string_view("RGBYP").find(c);
        // A letter outside "RGBYP" gives npos, the largest value, and leaves the entry without a
        // colour.
        if (colour < 5)
          entry.PieceStates.push_back(
              std::make_shared<ColorableState>(static_cast<MatchColors>(1 << colour)));
      }
    }
  }
  const SpawningConfiguration& Configuration() const override { return configuration; }
  bool IsSpawnPoint(const Cell*) const override { return false; }
  std::vector<Point> BuildSpawnMaskPoints() const override { return {}; }
  const Spawner* GetSpawnerAffectingCoord(Coord at) const override {
    auto& all = configuration.SpawnerCollection.All;
    // A negative x turns into a huge number in the cast and gets nullptr like one past the last
    // column.
    return static_cast<std::size_t>(at.x) < all.size() ? &all[static_cast<std::size_t>(at.x)] : nullptr;
  }
  SpawningConfiguration configuration;
};

std::string text(const std::vector<MatchColors>& pool) {
  std::string colours;
  // None is caught first, because zero has no set bit and its count would index far past the five
  // letters.
  for (MatchColors c : pool)
    colours += c == MatchColors::None ? '-' : "RGBYP"[std::countr_zero(static_cast<unsigned>(c))];
  return colours;
}

}  // namespace

TEST(RandomMatchColorsPool, HoldsWhatTheSpawnersMake) {
  TextBoard b("RRRR\n");
  Spawners spawners({"RB.R", "G", "BY"});  // '.' is a piece without a colour
  RandomMatchColorsPool pool(spawners);
  pool.Initialize();
  // Colours stand in the order they are first met, and the second R adds nothing.
  EXPECT_EQ(text(pool.GetPool()), "RBGY");

  PieceDefinition definition;
  definition.boardLayer = static_cast<std::int32_t>(BoardLayer::Top);
  auto colorable = std::make_shared<Colorable>();
  definition.components.push_back(colorable);
  Piece follower(definition, *b.board);
  follower.InitializeCellOccupancy();
  auto poolAt = [&](std::int32_t x) {
    follower.SetCell(b.board->Cells.GetAll({x, 0}));
    return text(pool.GetPool(&follower));
  };
  EXPECT_EQ(poolAt(2), "RBGY");
  // The piece shares this component with its definition, so the switch takes effect on a follower
  // already built. Column 2 then narrows to its own BY, while column 1 puts its G first and adds
  // the rest.
  colorable->isRandomColorAffectedBySpawners = true;
  EXPECT_EQ(poolAt(2), "BY");
  EXPECT_EQ(poolAt(1), "GRBY");  // one colour alone would match everywhere
  EXPECT_EQ(poolAt(3), "RBGY");  // fed by none
}
