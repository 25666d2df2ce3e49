/*
 * Level documents are read, written and put on boards here to see that nothing is lost on the way
 * and that bad input is contained. `Load` takes the whole path from JSON text through `LevelData`
 * to a started board, and `Holds` compares JSON trees. The early tests go round in a circle: text
 * to document and back, board to records and back. The later ones look at single records, at
 * exchanging two documents and at damaged ones.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "board/kernel/BoardSerializer.h"
#include "board/rules/Goals.h"
#include "board/rules/ISpawnerSystem.h"
#include "foundation/json/MiniJSON.h"
#include "support/LogCatcher.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;
using engine::Value;

namespace {

// Every key and value of `part` stands in `whole` too. Numbers, texts and the order of lists count.
bool Holds(const Value& whole, const Value& part) {
  // The comparison goes one way: `whole` may have further keys, such as defaults that the writer
  // spells out.
  if (part.isTable()) {
    for (const auto& [key, value] : *part.asTable())
      if (!whole.isTable() || !whole.asTable()->has(key) || !Holds(whole[key], value)) return false;
    return true;
  }
  if (!part.isList()) return whole == part;
  // Lists have to agree in length, for an extra element would be an extra piece or cell and not a
  // harmless default.
  if (!whole.isList() || whole.asList()->size() != part.asList()->size()) return false;
  for (std::size_t i = 0; i < part.asList()->size(); ++i)
    if (!Holds((*whole.asList())[i], (*part.asList())[i])) return false;
  return true;
}

// Returns null if the text is no level, and lets errors from building or loading the board pass to
// the caller. The caller owns `moves` and has to keep it alive as long as the board.
std::unique_ptr<GameBoard> Load(std::string_view json, IMovesTracker& moves) {
  engine::resources::open("build/content");
  auto document = BoardEngine::ReadLevelData(json);
  if (!document) return nullptr;
  auto board = CollectGoalGameBoardFactory().CreateGameBoard(1, *document, moves);
  board->LoadBoard(document);
  board->Start();
  return board;
}

TEST(LevelDocument, EveryLevelComesBackAsItWasWritten) {
  int levels = 0;
  for (const auto& file :
       std::filesystem::directory_iterator("build/content/streaming/Levels/leveldatabase.assetbundle")) {
    if (!file.path().string().ends_with(".level.json")) continue;
    std::string text = engine::resources::readFile(file.path().string());
    auto level = BoardEngine::ReadLevelData(text);
    ASSERT_TRUE(level) << file.path();
    std::string written = BoardEngine::WriteLevelData(*level);
    // The written text is compared with the original as a tree, since the order of keys and the
    // spacing may differ.
    EXPECT_TRUE(Holds(jsonDecode(written), jsonDecode(text))) << file.path();
    // Once written by the game, a level must come out identical character by character when it is
    // read and written again.
    EXPECT_EQ(BoardEngine::WriteLevelData(*BoardEngine::ReadLevelData(written)), written) << file.path();
    ++levels;
  }
  // Without this the test would also pass on a folder that has no levels.
  EXPECT_GT(levels, 0);
}

TEST(LevelDocument, ABoardTurnsIntoRecordsAndBack) {
  TextBoard board("RG.\nB#v\nPYm\n");
  // A cell trait has no sign in the text board, so it is added by hand to see that traits are
  // written too.
  board.board->Cells.GetAll({0, 0})->Traits.Add(board.board->Make<CellTraitBlockSpawning>());
  // The small document supplies the other records that a board needs; only its board part is
  // replaced.
  auto copy = std::make_shared<BoardEngine::LevelData>(*TextBoard::Document("R", {}));
  copy->Board = BoardEngine::BoardSerializer::GenerateBoardData(board.board->Pieces);
  MovesTracker moves(9);
  auto again = Load(BoardEngine::WriteLevelData(*copy), moves);
  ASSERT_TRUE(again);
  EXPECT_TRUE(again->Cells.GetAll({0, 0})->Traits.Has<CellTraitBlockSpawning>());
  // The # in the middle row is a hole, and it must stay one instead of coming back as an empty
  // cell.
  EXPECT_EQ(again->Cells.GetAll({1, 1}), nullptr);
  // The new board is started but not ticked, so nothing has moved and both texts must be equal.
  EXPECT_EQ(BoardEngine::BoardSerializer::Serialize(again->Pieces),
            BoardEngine::BoardSerializer::Serialize(board.board->Pieces));
  // What a board does to its pieces stays out of the document.
  again->Pieces.PiecesList()[0]->States.GetState<ColorableState>()->SetColors(MatchColors::Pink);
  // The board works on its own copy of the states, so recolouring a live piece leaves the loaded
  // document as it was.
  EXPECT_NE(FindState<ColorableState>(again->LevelData().Board.Pieces[0].States)->colors, MatchColors::Pink);
}

TEST(LevelDocument, ARecordsPiecesMoveToAnotherBoard) {
  // Both boards have the same shape, with a hole at (0,0). Only the pieces v, R and h travel,
  // which is why three are counted below.
  TextBoard from("vR\n#h\n"), to("..\n#.\n");
  MarinescapePieces scene;
  BoardEngine::PieceDataCollectionSerializer::Serialize(scene, *from.board);
  BoardEngine::PieceDataCollectionSerializer::Deserialize(scene, *to.board);
  EXPECT_EQ(to.Draw(), "vR\n.h\n");
  std::string record = BoardEngine::BoardSerializer::Serialize(to.board->Pieces);
  EXPECT_EQ(BoardEngine::BoardSerializer::DeserializeBoardData(record).Pieces.size(), 3u);
  // Valid JSON of the wrong kind is an error here, not an empty board.
  EXPECT_THROW(BoardEngine::BoardSerializer::DeserializeBoardData("[]"), engine::Error);
}

TEST(LevelDocument, RecordsAreFoundByTheirOwnId) {
  // The key "b" is where the basic record would stand, but the record there calls itself Goals.
  // Lookup goes by `_type_`, so no basic record is found.
  auto level = BoardEngine::ReadLevelData(
      R"({"_type_":"Lvl","sd":{"b":{"_type_":"Goals"},"x":{"_type_":"Unknown"}}})");
  ASSERT_TRUE(level);
  EXPECT_EQ(level->Seed, -1);
  EXPECT_EQ(level->GetData<LevelBasicData>(), nullptr);
  // Removing a record that is absent does nothing, however often it is done.
  level->RemoveData<LevelBasicData>();
  level->RemoveData<LevelBasicData>();
  for (int moves : {3, 4}) {
    auto basic = std::make_shared<LevelBasicData>();
    basic->Moves = moves;
    // The second round replaces the record of the first instead of adding another beside it.
    level->SetData(basic);
    EXPECT_EQ(level->GetData<LevelBasicData>()->Moves, moves);
  }
  // The outer `_type_` may be missing. A basic record without members gets 100 moves and normal
  // difficulty.
  auto plain = BoardEngine::ReadLevelData(R"({"sd":{"b":{"_type_":"b"}}})");
  EXPECT_EQ(plain->GetData<LevelBasicData>()->Moves, 100);
  EXPECT_EQ(plain->GetData<LevelBasicData>()->Difficulty, LevelDifficulty::Normal);
}

TEST(LevelDocument, SwapExchangesWhatBelongsToTheStage) {
  auto first = TextBoard::Document("R", {.moves = 1, .goals = R"({"id":"n","pg":1})"});
  auto second = TextBoard::Document("GG", {.moves = 2});
  // The board and the goals change places, while the number of moves stays with its document:
  // `first` is now two cells wide but still has 1 move.
  Swap(*first, *second);
  EXPECT_EQ(first->Board.Width, 2);
  EXPECT_EQ(first->GetData<LevelBasicData>()->Moves, 1);
  EXPECT_TRUE(first->GetData<LevelGoals>()->Goals.empty());
  EXPECT_EQ(second->GetData<LevelGoals>()->Goals.size(), 1u);
}

// Levels may come from a newer game, be cut short or be made to do harm.
TEST(LevelDocument, BrokenOnesAreSkippedInPartOrRefusedClearly) {
  // These are the records that a board needs in order to load, so that in the cases using them
  // only the board part is at fault.
  const std::string sd =
      R"("sd":{"b":{"_type_":"b"},"Gravity":{"_type_":"Gravity","d":0},"SpawnC":{"_type_":"SpawnC"},)"
      R"("Goals":{"_type_":"Goals"},"CGroupC":{"_type_":"CGroupC","g":{"c":[{"t":0}]}}})";
  struct Case {
    const char* what;
    std::string json;
    const char* error;    // none: it loads
    const char* warning;  // none: in silence
    std::size_t pieces = 0;
  };
  auto board = [&](std::string bd) { return "{" + sd + R"(,"bd":{)" + bd + "}}"; };
  // Missing coordinates count as 0, so {"id":"v"} stands at (0,0). Sizes of 2000000000 each would
  // give 4000000000000000000 cells, far beyond 32 bits, and are refused before a grid is made.
  // Unknown traits and states are skipped and the piece stays, but an unknown piece refuses the
  // whole level. Two pieces in one place bring a warning, and both are kept.
  const Case cases[] = {
      {"no basic record", R"({"bd":{}})", "no basic record", nullptr},
      {"negative size", board(R"("width":-1,"height":3)"), "BoardData invalid", nullptr},
      {"huge size", board(R"("width":2000000000,"height":2000000000)"), "BoardData invalid", nullptr},
      {"a size that is no number", board(R"("width":{})"), "is no", nullptr},
      {"nulls in the lists",
       board(
           R"("width":1,"height":1,"cells":[null,{"x":0,"y":0,"trts":[null]}],"pcs":[null,{"x":0,"y":0,"id":"v","sd":[null]}])"),
       nullptr, "Skipping an unknown", 1},
      {"unknown trait and state",
       board(
           R"("width":1,"height":1,"cells":[{"trts":[{"_type_":"Newer"}]}],"pcs":[{"id":"v","sd":[{"_type_":"Newer"}]}])"),
       nullptr, "Skipping an unknown", 1},
      {"a state that the piece has no component for",
       board(
           R"("width":1,"height":1,"cells":[{}],"pcs":[{"id":"v","sd":[{"_type_":"ColorableState","hp":1}]}])"),
       nullptr, "Skipping state ColorableState Component Colorable is missing", 1},
      {"an unknown piece", board(R"("width":1,"height":1,"cells":[{}],"pcs":[{"id":"newer"}])"),
       "No piece definition for newer", nullptr},
      {"cells and pieces outside the grid",
       board(
           R"("width":1,"height":1,"cells":[{"x":5,"y":-7},{"x":2147483647,"y":2147483647}],"pcs":[{"x":3,"id":"v"}])"),
       nullptr, nullptr, 0},
      {"two pieces in one place", board(R"("width":1,"height":1,"cells":[{}],"pcs":[{"id":"v"},{"id":"h"}])"),
       nullptr, "already occupied", 2},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    LogCatcher log;
    MovesTracker moves(5);
    std::string error;
    try {
      auto loaded = Load(c.json, moves);
      ASSERT_TRUE(loaded);
      EXPECT_EQ(loaded->Pieces.PiecesList().size(), c.pieces);
      // Loading is not enough: what was let through must also survive some ticks.
      for (int i = 0; i < 10; ++i) loaded->Tick();
    } catch (const engine::Error& e) {
      error = e.what();
    }
    // An error has to occur exactly when the case names one, so an unexpected refusal fails as
    // well.
    EXPECT_EQ(error.empty(), !c.error) << error;
    if (c.error) EXPECT_NE(error.find(c.error), error.npos) << error;
    if (c.warning) EXPECT_TRUE(log.has(c.warning));
  }
  // Text that is no level gives null and not an exception: nothing, a list, a document cut short,
  // a number and a record of another type.
  for (const char* text : {"", "[]", "{\"sd\":{\"b\":", "7", "{\"_type_\":\"Goals\"}"})
    EXPECT_FALSE(BoardEngine::ReadLevelData(text)) << text;
}

}  // namespace
