/*
 * The shipped levels are checked for faults that loading them would not reveal. One test mends
 * every level and demands that nothing is logged beyond plain lines. The other loads each level
 * onto a board that is never started and lets `faultsOf` look at where its pieces stand. Small
 * made-up boards then show that `faultsOf` finds such faults and does not report good placements.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include "board/areas/LevelRegions.h"
#include "board/blockers/CrumblingWall.h"
#include "board/blockers/Flounder.h"
#include "board/blockers/MegaBlocker.h"
#include "board/blockers/Rabbits.h"
#include "board/blockers/Snowman.h"
#include "board/levels/LevelMending.h"
#include "support/LevelPlay.h"
#include "support/LogCatcher.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

// What a level's author can get wrong without anybody noticing until it is played.
namespace {

using Faults = std::vector<std::string>;

// Returns one text per fault, empty if there is none. The board is loaded but neither started nor
// ticked, so the pieces are still where the document puts them.
Faults faultsOf(const std::shared_ptr<const LevelData>& document) {
  Faults faults;
  MovesTracker moves(9);
  auto board = CollectGoalGameBoardFactory().CreateGameBoard(1, *document, moves);
  board->LoadBoard(document);
  for (const Piece* piece : board->Pieces.IteratePieces(AllCells)) {
    const Coord at = piece->GetCell()->coord;
    bool flounder = piece->GetComponent<Flounder>();
    // A piece may cover several cells, so each is tested and a large piece can be reported more
    // than once. The text names the cell of the piece itself, not the offending offset.
    for (Coord offset : piece->CellOccupancy()->IterateCoords()) {
      // Their systems watch the cells that are open at the start.
      if (board->Cells.IsLocationDisabled(at + offset) &&
          (flounder || piece->GetComponent<Snowman>() || piece->GetComponent<MegaBlocker>() ||
           piece->GetComponent<CrumblingWall>() || piece->GetComponent<RabbitBush>()))
        faults.push_back(fmt::format("'{}' in a closed cell {}", piece->Definition().id, at.ToString()));
      // Every cell under a flounder needs a cover, not just the first.
      if (flounder && !board->Pieces.HasPieceAt(at + offset, FlounderSystem::layerThatCanCoverFlounder))
        faults.push_back(fmt::format("'{}' without sand at {}", piece->Definition().id, at.ToString()));
    }
  }
  // The view is fitted to the first room.
  const auto& rooms = board->GetSystem<LevelRegionSystem>()->IterateRegions();
  // With no rooms the loop body never runs, so rooms[0] is not touched.
  for (const LevelRegion& room : rooms)
    if (room.GetSize() != rooms[0].GetSize()) faults.push_back("rooms of different sizes");
  return faults;
}

}  // namespace

TEST(LevelContent, NothingHasToBeLeftOut) {
  LogCatcher log;
  // MendLevel changes the document it is given, hence the cast. What it leaves out shows up in the
  // log, which is examined afterwards.
  for (const std::string& name : play::names())
    MendLevel(const_cast<LevelData&>(*play::document(name)), BoardCoreAssets::LoadPieceDefinitions());
  for (const auto& [type, text] : log.lines) EXPECT_EQ(type, engine::LogType::Plain) << text;
}

TEST(LevelContent, PiecesStandWhereTheirRulesSeeThem) {
  for (const std::string& name : play::names())
    EXPECT_THAT(faultsOf(play::document(name)), testing::IsEmpty()) << name;

  struct Case {
    const char *piece, *records;
    std::size_t faults;
  };
  // Both rooms are 4 by 2, so their sizes cause no fault. The piece at (1,1) lies in the second
  // one, which is closed at the start.
  const char* room = R"(,"LevelRegions":{"_type_":"LevelRegions","rs":[
      {"l":0,"r":3,"b":2,"t":3},{"l":0,"r":3,"b":0,"t":1}]})";
  // Rows 0 and 1 stay locked until a goal is met, which closes (1,1) in another way.
  const char* area = R"(,"UnlockableAreas":{"_type_":"UnlockableAreas","rs":[
      {"l":0,"r":3,"b":0,"t":1,"g":{"id":"n","pg":3}}]})";
  // Each id is tried on an open board, with rooms and with a locked area: no fault, then one, then
  // one.
  for (const char* id : {"w", "a", "z"})
    for (const Case& c : {Case{id, "", 0}, Case{id, room, 1}, Case{id, area, 1}}) {
      auto document = TextBoard::Document(
          "RGBY\nGBYR\n....\n....\n",
          {.records = c.records, .pieces = fmt::format(R"({{"x":1,"y":1,"id":"{}"}})", c.piece)});
      EXPECT_EQ(faultsOf(document).size(), c.faults) << c.piece << c.records;
    }
}
