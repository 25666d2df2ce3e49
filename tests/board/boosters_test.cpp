/*
 * Triggers boosters by their id on boards drawn as text and checks what each does to pieces,
 * moves, goals and availability, and that a recording repeats them. The effects of hammer and
 * trident are spread over many steps, so those tests trigger first, then step the board and watch
 * when pieces go or cells are attacked. Boosters that choose their own place, or need none, are
 * given the coordinate nowhere. Most boards have no spawner, so pieces can be counted without new
 * ones coming in.
 */
#include <gtest/gtest.h>

#include "board/levels/LevelRecording.h"
#include "board/powers/BoosterLogics.h"
#include "board/powers/Seeker.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

constexpr const char* quiet = "RGRGRG\nGBGBGB\nRGRGRG\nGBGBGB\nRGRGRG\nGBGBGB\n";  // no match, no falls
// Both values sit at the ends of the int range, so any offset to the right or downward would
// overflow. The lowest int is written as a subtraction because 2147483648 by itself doesn't fit an
// int.
constexpr Coord nowhere{2147483647, -2147483647 - 1};

// A piece counts when its id occurs anywhere within ids, so "vhbsm" counts five kinds of piece in
// one call.
int count(const TextBoard& board, std::string_view ids) {
  int found = 0;
  for (const Piece* piece : board.board->Pieces.PiecesList())
    found += ids.find(piece->Definition().id) != ids.npos;
  return found;
}
BoosterSystem& boosters(TextBoard& board) {
  return *board.board->GetSystem<BoosterSystem>();
}

}  // namespace

TEST(Boosters, HammerBreaksTheChosenPieceAfterItsSwing) {
  TextBoard board(quiet);
  const IBoosterLogic* hammer = BoosterLogicRegistry::TryGetBooster("BoosterClearSingle");
  EXPECT_TRUE(hammer->CanRunAt(*board.board, {2, 2}));
  EXPECT_FALSE(hammer->CanRunAt(*board.board, {9, 9}));
  EXPECT_FALSE(hammer->CanRunAt(*board.board, nowhere));
  Piece* struck = board.board->Pieces.GetMainPieceAt({2, 2}, OnlyEnabledCells);
  boosters(board).TriggerBooster("BoosterClearSingle", {2, 2});
  board.Step(50);
  EXPECT_TRUE(struck->IsBusy());  // nobody may move it meanwhile
  EXPECT_FALSE(struck->IsRemoved());
  // Stops at the very step that removes the piece, so the count below is 36 - 1 = 35, taken before
  // later steps can change the board further.
  for (int i = 0; i < 60 && !struck->IsRemoved(); i++) board.Step();
  EXPECT_TRUE(struck->IsRemoved());
  EXPECT_EQ(board.board->Pieces.PiecesList().size(), 35u);
}

// The piece hangs in the air until the hammer comes down.
TEST(Boosters, HammerBreaksAlsoWhatHasLostItsFooting) {
  TextBoard board("R\nG\n", {.moves = 0});  // nothing is shuffled
  Piece* struck = board.board->Pieces.GetMainPieceAt({0, 1}, OnlyEnabledCells);
  boosters(board).TriggerBooster("BoosterClearSingle", {0, 1});
  board.Step(10);
  // Taken away 10 steps into the swing, while the struck piece above is still waiting for the
  // blow.
  board.board->Pieces.Remove(board.board->Pieces.GetMainPieceAt({0, 0}, OnlyEnabledCells));
  board.Settle();
  EXPECT_TRUE(struck->IsRemoved());
}

TEST(Boosters, TridentStrikesRowAndColumnOutward) {
  TextBoard board(quiet);
  std::vector<std::pair<int, Coord>> struck;
  int step = 0;
  auto token = board.board->Attacking()->CellAttacked.add(
      [&](const CellAttackInfo& info) { struck.emplace_back(step, info.at); });
  boosters(board).TriggerBooster("BoosterClearCross", {0, 0});
  for (; step < 120; step++) board.Step();
  // From the corner of a 6 by 6 board, row and column make 6 + 6 - 1 = 11 cells.
  ASSERT_GE(struck.size(), 11u);
  EXPECT_EQ(struck[0].second, (Coord{0, 0}));
  for (auto& [when, at] : struck) EXPECT_TRUE(at.x == 0 || at.y == 0);
  // The eleventh attack is five cells from the corner and must come more than 20 steps after the
  // first, which is more than 4 steps for each cell.
  EXPECT_GT(struck[10].first, struck[0].first + 5 * 4);  // the last five cells away
}

TEST(Boosters, PlacingSparesGoalsAndPowerPieces) {
  for (const char* id : {"BoosterBomb", "BoosterMagic", "BoosterRocket", "BoosterSeeker"}) {
    TextBoard board("RRG\nGGR\nRvG\n", {.goals = R"({"id":"n","pg":4,"c":1})"});
    boosters(board).TriggerBooster(id, nowhere);
    board.Settle();
    // One power piece is drawn and one is placed, which makes 2. Any other number would mean that
    // the drawn one was replaced or that one of them went off.
    EXPECT_EQ(count(board, "vhbsm"), 2) << id;
    // The goal still stands at 4, so the piece that made room was not counted as collected.
    EXPECT_EQ(board.board->GetSystem<IGoalsTracker>()->CollectGoals()[0]->GoalAmountLeft(), 4) << id;
    EXPECT_EQ(board.Faults(), "");
  }
  TextBoard full("vh\nbs\n");
  boosters(full).TriggerBooster("BoosterBomb", nowhere);  // finds no place
  EXPECT_EQ(count(full, "b"), 1);
  TextBoard chest("Tv\n");
  boosters(chest).TriggerBooster("BoosterMagic", nowhere);  // not what the chest would leave
  EXPECT_EQ(chest.Draw(), "mv\n");
  EXPECT_EQ(chest.Faults(), "");
}

TEST(Boosters, TheOthers) {
  TextBoard board(quiet, {.moves = 10});
  // The count shows the effect of each id: Addmove takes it from 10 to 9, and RemoveMove brings it
  // back to 10.
  boosters(board).TriggerBooster("Addmove", nowhere);
  EXPECT_EQ(board.moves.CurrentMoves(), 9);
  boosters(board).TriggerBooster("RemoveMove", nowhere);
  EXPECT_EQ(board.moves.CurrentMoves(), 10);
  boosters(board).TriggerBooster("DoubleSeeker", nowhere);
  EXPECT_TRUE(board.board->GetSystem<SeekerSystem>()->DoubleSeekersEnabled);
  const std::string before = board.Draw();
  boosters(board).TriggerBooster("BoosterShuffle", nowhere);
  board.Settle();
  EXPECT_NE(board.Draw(), before);
  // An unknown id is passed over without an exception.
  boosters(board).TriggerBooster("BoosterUnheardOf", nowhere);
  // Has to be adapted, like the number of recorded steps in the replay test, when a booster is
  // added to the registry or taken out.
  EXPECT_EQ(BoosterLogicRegistry::BoosterIds().size(), 10u);
}

TEST(Boosters, LessonsGiveThemAwayOrInsistOnOne) {
  TextBoard board(quiet);
  BoosterSystem& system = boosters(board);
  int changes = 0;
  auto token = system.BoosterAvailabilityChanged.add([&] { changes++; });
  system.SetExclusiveBooster("BoosterBomb");
  EXPECT_TRUE(system.IsBoosterAllowed("BoosterBomb"));
  EXPECT_FALSE(system.IsBoosterAllowed("BoosterMagic"));
  system.SetExclusiveBooster("");
  EXPECT_TRUE(system.IsBoosterAllowed("BoosterMagic"));
  system.MakeBoosterFree("BoosterBomb", true);
  system.MakeBoosterFree("BoosterBomb", true);
  EXPECT_TRUE(system.IsBoosterFree("BoosterBomb"));
  // Two calls to SetExclusiveBooster and two to MakeBoosterFree make 4. The event is raised for a
  // repeated call too, though it alters nothing.
  EXPECT_EQ(changes, 4);
}

TEST(Boosters, AReplayUsesThemAgain) {
  // The goal is set so high that collecting pieces doesn't complete it while the boosters run.
  const TextBoard::Options options{.seed = 5, .goals = R"({"id":"n","pg":9999})", .spawner = true};
  TextBoard board("......\n......\n......\n......\n......\n", options);
  auto recorder =
      LevelRecorder::Create(TextBoard::Document("......\n......\n......\n......\n......\n", options), "",
                            std::make_unique<RecordingStopProvider>(*board.board));
  // Recording starts before the first step, so the steps in which the board fills up are part of
  // it. The replay therefore also begins with an unsettled board.
  recorder->StartRecording(*board.board);
  board.Settle();
  for (const IBoosterLogic* booster : BoosterLogicRegistry::All()) {
    // The 7 steps between boosters let them strike a board still in motion, so the replay must get
    // the timing right as well.
    board.Step(7);
    boosters(board).TriggerBooster(booster->Id(), booster->RequiresPosition() ? Coord{2, 2} : nowhere);
    if (booster->CoolDownDelay() > 0.1f) board.Settle();
  }
  board.Settle();
  auto recording = LevelRecordingParser::TryParseRecording(LevelRecorder::GetLastRecording(true));
  ASSERT_TRUE(recording);
  // One entry for each of the ten registered boosters, those triggered at nowhere included.
  ASSERT_EQ(recording->Steps.size(), 10u);

  TextBoard again("......\n......\n......\n......\n......\n", options);
  LevelRecordingPlayer player(*again.board, recording, nullptr);
  Fiber fiber;
  fiber.Start(player.Run());
  while (fiber.Step()) again.Step();
  again.Settle();
  EXPECT_EQ(again.Draw(), board.Draw());
}
