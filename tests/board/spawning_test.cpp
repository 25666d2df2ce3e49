/*
 * Feeds spawner settings as JSON into a column of six empty cells, lets it fill for 300 ticks and
 * reads the pieces off in the order they came. A table of cases goes through the kinds of spawner
 * with their limits, queues and goals. The colour group test instead draws fresh boards for twenty
 * seeds, without a step.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "board/rules/ISpawnerSystem.h"
#include "foundation/json/JsonSerializer.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

// What a level's spawners bring into one empty column, the first piece first.
std::string Spawned(const std::string& spawners, const std::string& queue, const std::string& goals) {
  auto document = TextBoard::Document(".\n.\n.\n.\n.\n.\n", {.goals = goals});
  document->SetData(JsonSerializer::Decode<SpawningConfiguration>(
      fmt::format(R"({{"s":{{"s":[{}]}},"pdsp":[{}]}})", spawners, queue)));
  MovesTracker moves(9);
  auto board = CollectGoalGameBoardFactory().CreateGameBoard(1, *document, moves);
  board->LoadBoard(document);
  board->Start();
  for (int i = 0; i < 300; ++i) board->Tick();
  std::string column = drawBoard(*board);
  std::erase(column, '\n');
  // The first piece falls to the bottom and the drawing starts at the top, so the column is read
  // backwards.
  return {column.rbegin(), column.rend()};
}

}  // namespace

TEST(Spawning, EachKindOfSpawnerKeepsItsOrderAndItsLimits) {
  engine::resources::open("build/content");
  // The first spawner names no cell and steps in where the column's own one is used up: weights 2,
  // 0 and 1 by default give "bbh", then "vvv". The open goal is for kind 0, which makes nothing
  // once the goals are complete.
  const std::string always = R"({"st":2,"se":[{"pid":"v"}]},)", open = R"({"id":"n","pg":9,"c":1})";
  struct Case {
    // Queued pieces come by rising y, whatever their order in the text, and those of another x are
    // left out: s at 4 and b at 1 give "bs".
    std::string first, kind, entries, spawned, queue = "", goals = "";
  } cases[] = {
      {"", "2", R"({"pid":"b"},{"pid":"s"},{"pid":"h"})", "bshbsh"},
      {"", "4", R"({"pid":"b"},{"pid":"s"},{"pid":"b"})", "bsb"},
      {always, "1", R"({"pid":"b","wt":2},{"pid":"s","wt":0},{"pid":"h"})", "bbhvvv"},
      {"", "2", R"({"pid":"v"})", "bsvvvv",
       R"({"x":0,"y":4,"id":"s"},{"x":1,"y":0,"id":"m"},{"x":0,"y":1,"id":"b"})"},
      {"", "0", R"({"pid":"b","wt":9999,"pmc":1},{"pid":"s","wt":9999,"plc":2},{"pid":"h","wt":0})", "bsshhh",
       "", open},
      {"", "0", R"({"pid":"b","wt":9999,"mode":1},{"pid":"h","wt":0})", "bbhhhh", "", R"({"id":"b","pg":2})"},
      {"", "0", R"({"pid":"b","wt":9999,"dsl":[{"x":0,"y":5}]},{"pid":"h"})", "hhhhhh", "", open},
      {"", "0", R"({"pid":"b"})", "......"},  // all goals are complete
  };
  for (const Case& c : cases) {
    std::string spawner = fmt::format(R"({{"st":{},"c":[{{"x":0,"y":5}}],"se":[{}]}})", c.kind, c.entries);
    // Just the expected length is compared, so "bsb" says nothing about the fourth piece.
    EXPECT_EQ(Spawned(c.first + spawner, c.queue, c.goals).substr(0, c.spawned.size()), c.spawned) << spawner;
  }
}

// Which one differs from game to game.
TEST(ColorGroups, MayAllBeOfOneColour) {
  const std::string records = R"(,"CGroupC":{"_type_":"CGroupC","g":{"c":[{"t":0,"e":[]},{"t":1,"e":[
      {"wt":1,"sd":[{"_type_":"ColorableState","hp":1}]},{"wt":1,"sd":[{"_type_":"ColorableState","hp":2}]}]}]}})";
  std::string pieces;
  for (int x : {0, 2, 4})
    pieces +=
        fmt::format(R"({}{{"x":{},"y":1,"id":"n","sd":[{{"_type_":"RandomColorGroupState","group":1}}]}})",
                    x ? "," : "", x);
  std::set<char> colours;
  for (int seed = 1; seed <= 20; ++seed) {
    const std::string drawn =
        TextBoard(".B.B.\nYGYYB\n", {.seed = seed, .records = records, .pieces = pieces}).Draw();
    EXPECT_TRUE(drawn[0] == drawn[2] && drawn[2] == drawn[4]) << drawn;
    colours.insert(drawn[0]);
  }
  // Both colours have to turn up, so a group stuck on one fails. The seeds are fixed, which keeps
  // the result the same from run to run.
  EXPECT_EQ(colours, (std::set{'R', 'G'}));
}
