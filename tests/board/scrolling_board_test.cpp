#include <gtest/gtest.h>

#include "board/areas/ScrollingBoard.h"
#include "engine/core/Environment.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

struct ScrollingBoard {
  ScrollingBoard(std::string_view drawing, const std::string& record) {
    engine::resources::open("assets");
    TextBoard::Options options;
    options.records = R"(,"ScrollingLevelFeatureData":{"_type_":"ScrollingLevelFeatureData",)" + record + "}";
    auto document = TextBoard::Document(drawing, options);
    auto spawning = std::make_shared<SpawningConfiguration>();  // in the hidden line below the board
    for (int x = 0; x < document->Board.Width; ++x) {
      Spawner& spawner = spawning->SpawnerCollection.All.emplace_back();
      spawner.SpawnerType = SpawnerType::Loop;
      spawner.SpawnCoords.emplace_back(x, 0);
      for (int i = 0; i < 3; ++i) {
        SpawnerEntry& entry = spawner.Entries.emplace_back();
        entry.PieceId = "n";
        entry.PieceStates.push_back(
            std::make_shared<ColorableState>(static_cast<MatchColors>(1 << (x + i) % 3)));
      }
    }
    document->SetData(spawning);
    board = CollectGoalGameBoardFactory().CreateGameBoard(1, *document, moves);
    board->LoadBoard(document);
    board->Start();
    scrolling = board->GetSystem<ScrollingBoardSystem>();
  }
  void Step(int ticks) {
    for (; ticks > 0; --ticks) {
      ++engine::environment().frameNumber;
      board->Tick();
    }
  }
  MovesTracker moves{9};
  std::unique_ptr<GameBoard> board;
  ScrollingBoardSystem* scrolling;
};

}  // namespace

TEST(ScrollingBoard, PushesItsPiecesUntilTheyAreNearTheEdge) {
  // Gravity pulls down, the board pushes up: one cell a second, at once at full speed.
  ScrollingBoard b("....\n....\n....\n....\nYYPY\n", R"("spd":1,"spdm":1,"wc":true,"wh":1)");
  EXPECT_EQ(drawBoard(*b.board), "....\n....\n....\n....\nYYPY\nRGBR\n");
  EXPECT_TRUE(b.scrolling->HasClearedEnoughToWin());
  b.Step(30);
  EXPECT_NEAR(b.scrolling->VisualOffset().y, 0.5f, 0.05f);
  b.board->GameboardPausing.Pause();
  b.Step(60);
  EXPECT_NEAR(b.scrolling->VisualOffset().y, 0.5f, 0.05f);
  b.board->GameboardPausing.Unpause();
  b.Step(40);
  EXPECT_EQ(drawBoard(*b.board), "....\n....\n....\nYYPY\nRGBR\nGBRG\n");
  EXPECT_FALSE(b.scrolling->HasClearedEnoughToWin());
  b.Step(600);
  EXPECT_TRUE(b.scrolling->ScrollingBlocked());
  EXPECT_EQ(boardFaults(*b.board), "");
}
