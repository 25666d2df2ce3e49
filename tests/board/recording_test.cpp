/*
 * Records play on a board, reads the recording back from its text and replays it, expecting the
 * same final drawing; further tests cover the text format and when recording stops. A replay
 * matches only if it begins with the same drawing and seed, and if recorder and player both start
 * before the first tick, because steps are placed by tick count.
 */
#include <gtest/gtest.h>

#include <limits>

#include "board/levels/LevelRecording.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/json/JsonSerializer.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

// Empty at the start and filled by the spawner, so what the board holds follows from the seed and
// the moves.
constexpr const char* open = "......\n......\n......\n......\n......\n......\n";

// Plays the recording on a new board and gives the board as it then stands.
std::string Replay(const std::shared_ptr<LevelRecording>& recording, bool skip = false) {
  TextBoard board(open, {.seed = recording->Seed, .spawner = true});
  LevelRecordingPlayer player(*board.board, recording, nullptr);
  player.SkipEmptyPortions = skip;
  Fiber fiber;
  fiber.Start(player.Run());
  // The player acts first and the board ticks after it, which puts a move before the tick it was
  // recorded at. The limit turns an endless replay into a text that no drawing equals.
  for (int steps = 0; fiber.Step(); ++steps) {
    if (steps > 20000) return "it does not end";
    board.Step();
  }
  return board.Draw();
}

class RecordingTest : public ::testing::Test {
 protected:
  // Some moves of a player, now and then a second one before the board has settled.
  void Play() {
    auto recorder = LevelRecorder::Create(TextBoard::Document(open, {.spawner = true}), "",
                                          std::make_unique<RecordingStopProvider>(*played.board));
    recorder->StartRecording(*played.board);
    played.Settle();
    int moves = 0;
    for (int x = 0; x < 5; ++x)
      for (int y = 0; y < 5; ++y) {
        // Tries the neighbour to the right, then the one above. Refused swaps are skipped and not
        // counted, since the recording must hold exactly as many steps as there were moves.
        if (!played.Swap({x, y}, {x + 1, y}) && !played.Swap({x, y}, {x, y + 1})) continue;
        if (++moves % 3)
          played.Settle();
        else
          played.Step(7);
      }
    // Moves 1 and 2 settle but move 3 gets seven steps, so a fourth move is needed for one to
    // follow a board that may still be in motion.
    ASSERT_GT(moves, 3);
    played.Settle();
    text = LevelRecorder::GetLastRecording(true);
    recording = LevelRecordingParser::TryParseRecording(text);
    ASSERT_TRUE(recording);
    ASSERT_EQ(recording->Steps.size(), static_cast<std::size_t>(moves));
  }
  TextBoard played{open, {.seed = 77, .goals = R"({"id":"n","pg":9999})", .spawner = true}};
  std::string text;
  std::shared_ptr<LevelRecording> recording;
};

TEST_F(RecordingTest, AReplayGivesTheSameBoard) {
  Play();
  EXPECT_EQ(recording->Seed, 77);
  EXPECT_EQ(Replay(recording), played.Draw());
  // Two actions in one step are both played.
  LevelRecordingStep again = recording->Steps.back();
  // The copy has the same tick as the last step. The outcome may differ from the played board, so
  // the replay is merely asked to end.
  recording->Steps.push_back(again);
  EXPECT_NE(Replay(recording), "it does not end");
}

TEST_F(RecordingTest, ATimeStepFromOutsideCannotStopTheClock) {
  Play();
  for (float step : {0.0f, -1.0f, std::numeric_limits<float>::quiet_NaN(), 1e30f}) {
    recording->FixedTimeStep = step;
    EXPECT_EQ(Replay(recording), played.Draw()) << step;
  }
  EXPECT_EQ(engine::environment().fixedStep, 1.0f / 60);
  recording->Steps.clear();
  EXPECT_THROW(Replay(recording), engine::ArgumentError);
}

TEST(Recording, TextsArePackedOrPlain) {
  std::string packed = LevelRecordingCompressor::Compress("{\"s\":5}"), json;
  for (const std::string& text : {packed, "\"" + packed + "\""}) {
    EXPECT_TRUE(LevelRecordingCompressor::DeCompress(text, json));
    EXPECT_EQ(json, "{\"s\":5}");
  }
  EXPECT_FALSE(LevelRecordingCompressor::DeCompress("{\"s\":5}", json));
  EXPECT_FALSE(LevelRecordingCompressor::DeCompress("\"", json));
  EXPECT_EQ(LevelRecordingParser::TryParseRecording("{\"s\":5}")->Seed, 5);
  // Text that is no recording gives null, while packed text that is broken or cut short throws.
  EXPECT_FALSE(LevelRecordingParser::TryParseRecording("nothing"));
  EXPECT_THROW(LevelRecordingParser::TryParseRecording("CLR:!!"), engine::FormatError);
  EXPECT_THROW(LevelRecordingParser::TryParseRecording(packed.substr(0, 20)), engine::FormatError);
}

TEST(Recording, StopsWhenTheStageIsOverOrGone) {
  auto stage = std::make_unique<TextBoard>("v.\nRG\n",
                                           TextBoard::Options{.moves = 1, .goals = R"({"id":"n","pg":9})"});
  auto recorder = LevelRecorder::Create(TextBoard::Document("v.\nRG\n", {}), "one",
                                        std::make_unique<RecordingStopProvider>(*stage->board));
  recorder->StartRecording(*stage->board);
  EXPECT_EQ(LevelRecorder::GetCurrentLevel(), "one");
  // The recorder asks its stop provider during this update, so a finished stage is noticed here
  // and not at the tap.
  FiberCtrl::ForceUpdate();
  EXPECT_TRUE(recorder->IsRecording());
  stage->Tap({0, 1});
  ASSERT_TRUE(stage->Settle());
  FiberCtrl::ForceUpdate();
  EXPECT_FALSE(recorder->IsRecording());
  EXPECT_EQ(recorder->Recording().Steps.size(), 1u);

  auto next = std::make_unique<TextBoard>("vG\n");
  recorder = LevelRecorder::Create(TextBoard::Document("vG\n", {}), "two",
                                   std::make_unique<RecordingStopProvider>(*next->board));
  recorder->StartRecording(*next->board);
  // The recorder goes before the board that its stop provider refers to; the update afterwards
  // must not reach for either.
  recorder.reset();
  next.reset();
  FiberCtrl::ForceUpdate();
}

}  // namespace
