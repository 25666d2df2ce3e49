/*
 * Lets a board rise line by line while gravity pulls its pieces down, and checks what pausing,
 * boosters, combinations, hints and matches do meanwhile. The helper builds a level with a looping
 * spawner for each column, loads and starts it, and the tests then tick it by hand. A tick is a
 * sixtieth of a second, so tick counts turn into cells through the speed in the record. Row 0 is
 * the hidden line, which puts the lowest drawn row at y = 1.
 */
#include <gtest/gtest.h>

#include <set>

#include "board/areas/ScrollingBoard.h"
#include "board/powers/BoosterSystem.h"
#include "board/powers/Seeker.h"
#include "engine/core/Environment.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

struct ScrollingBoard {
  ScrollingBoard(std::string_view drawing, const std::string& record) {
    engine::resources::open("build/content");
    TextBoard::Options options;
    // The record is JSON text set into the document, hence the leading comma. The caller brings
    // the remaining fields, and the brace is closed here.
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
        // The remainder is taken before the shift, so the colour bit is 1, 2 or 4. The first line
        // becomes RGBR and the next GBRG, as column x starts x colours further on and repeats
        // after three.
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
  Piece* At(Coord at) const { return board->Pieces.GetMainPieceAt(at, OnlyEnabledCells); }
  // The board is created with this tracker, so it is declared first and destroyed after the board.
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
  // With the 30 ticks before the pause this makes 70, or 1.17 cells: the pieces stand one cell
  // higher and a new line has come in below. The 60 paused ticks don't count. Two lines now stand
  // above the hidden one, too many to win.
  b.Step(40);
  EXPECT_EQ(drawBoard(*b.board), "....\n....\n....\nYYPY\nRGBR\nGBRG\n");
  EXPECT_FALSE(b.scrolling->HasClearedEnoughToWin());
  b.Step(600);
  EXPECT_TRUE(b.scrolling->ScrollingBlocked());
  EXPECT_EQ(boardFaults(*b.board), "");
}

// The board goes on while a hammer swings and a colour wheel spins.
TEST(ScrollingBoard, WhatTakesItsTimeStrikesThePiecesItWasAimedAt) {
  constexpr const char* drawing = "....\n....\n....\n....\n....\n....\nYPYP\nPYPY\nYPYP\n";
  for (const char* booster : {"BoosterClearSingle", "BoosterClearCross"}) {
    SCOPED_TRACE(booster);
    ScrollingBoard b(drawing, R"("spd":1,"spdm":1)");
    b.Step(30);
    // The targets are kept as pointers, because the board rises on during the 90 ticks after the
    // booster and other pieces come to stand at these coordinates.
    std::set<const Piece*> struck, wanted{b.At({1, 2})};
    if (booster == std::string("BoosterClearCross"))
      for (Coord at : {Coord(0, 2), Coord(2, 2), Coord(3, 2), Coord(1, 0), Coord(1, 1), Coord(1, 3)})
        wanted.insert(b.At(at));
    b.board->Attacking()->PieceHit.add([&](const HitInfo& hit) {
      if (hit.attackInfo.hitType == HitType::Power) struck.insert(hit.piece);
    });
    b.board->GetSystem<BoosterSystem>()->TriggerBooster(booster, {1, 2});
    b.Step(90);
    EXPECT_EQ(struck, wanted);
  }
  for (const char* partner : {"h", "b", "s", "m"}) {
    SCOPED_TRACE(partner);
    ScrollingBoard b(drawing, R"("spd":1,"spdm":1)");
    b.Step(30);
    for (auto [at, id] : {std::pair(Coord(1, 2), "m"), std::pair(Coord(2, 2), partner)}) {
      b.board->Pieces.Remove(b.At(at));
      b.board->Pieces.CreatePieceAt(id, at);
    }
    b.board->Input.HandleCombo({{1, 2}, {2, 2}});
    b.Step(900);
    EXPECT_EQ(boardFaults(*b.board), "");
  }
}

// A match above holds a propeller back that takes off, while the other columns go on.
TEST(ScrollingBoard, APropellerTakesOffWhereItStands) {
  ScrollingBoard b("....\n....\n....\nYPYP\nPYPY\nsPYs\n", R"("spd":1,"spdm":1)");
  b.board->GetSystem<SeekerSystem>()->DoubleSeekersEnabled = true;
  // After 57 ticks the board has risen 0.95 of a cell, so both propellers are set off just before
  // the columns change cells. In column 0 the busy piece above can't move on and holds its
  // propeller back.
  b.Step(57);
  Piece *above = b.At({0, 2}), *beside = b.At({1, 2}), *carried = b.At({3, 1});
  above->Busyness.Set(b.board->Make<SimpleMatchBusyState>());
  for (Coord at : {Coord(0, 1), Coord(3, 1)}) b.board->Input.HandleInput({at, at});
  b.Step(5);
  ASSERT_EQ(b.At({3, 2}), carried);
  EXPECT_EQ(carried->Busyness.Get<ActivatedSeekerState>()->position.y, 2) << "it is drawn there";
  b.Step(5);
  ASSERT_EQ(b.At({1, 3}), beside);
  EXPECT_EQ(b.At({0, 2}), above) << "it keeps its cell";
}

// The next line may bring a move; once the board rests, nothing comes any more.
TEST(ScrollingBoard, NobodyShufflesWhileItRises) {
  ScrollingBoard b("....\n....\n....\n....\n....\nYPYP\n", R"("spd":1,"spdm":1)");
  int withoutMove = 0;
  b.board->GetSystem<HintSystem>()->FailedToCreateHint.add([&] { ++withoutMove; });
  // The limit of 600 ticks makes a board that doesn't come to rest fail at the assertion below
  // instead of looping forever.
  for (int i = 0; i < 600 && !b.scrolling->ScrollingBlocked(); ++i) b.Step(1);
  ASSERT_TRUE(b.scrolling->ScrollingBlocked());
  EXPECT_EQ(withoutMove, 0);
  b.Step(120);
  EXPECT_GT(withoutMove, 0);
}

TEST(ScrollingBoard, NewPiecesCompleteLines) {
  ScrollingBoard b("....\nPYPY\nYPYP\nPYPY\nRPYP\nRYPY\n", R"("spd":1,"spdm":1)");
  ASSERT_EQ(drawBoard(*b.board), "....\nPYPY\nYPYP\nPYPY\nRPYP\nRYPY\nRGBR\n");
  // The first R of the hidden line stands under two others in column 0. They match once that line
  // takes part; without the match the red piece could still be found at the bottom.
  b.Step(300);
  EXPECT_NE(ColorableState::TryGetColour(b.At({0, 0})), MatchColors::Red) << drawBoard(*b.board);
}

TEST(ScrollingBoard, TwoWheelsLeaveTheSpawningToTheTide) {
  ScrollingBoard b("....\n....\n....\n....\nmmPY\n", R"("spd":0.1,"spdm":0.1)");
  b.Step(200);  // the first line takes part
  b.board->Input.HandleCombo({{0, 1}, {1, 1}});
  b.Step(300);
  // 500 ticks at 0.1 cells a second are 0.83 of a cell, so no new line is due yet. The wheels
  // clear the hidden line too, and the spawners mustn't refill it early.
  EXPECT_EQ(drawBoard(*b.board), "....\n....\n....\n....\n....\n....\n");
}
