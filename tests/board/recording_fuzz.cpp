/*
 * Feeds arbitrary bytes to the recording parser and, when a recording with a level of modest size
 * comes out, plays it for a limited time on a board built from that level and seed. An engine
 * error counts as a proper refusal; any other exception leaves the function and ends the fuzzing
 * run as a crash.
 */
#include <fmt/format.h>

#include "board/factory/GameBoardFactory.h"
#include "board/levels/LevelRecording.h"
#include "engine/core/Environment.h"
#include "support/DocumentMutator.h"

using namespace DunmereGameBoard;

std::string startingDocument(unsigned random) {
  // The remainder plus one picks levels 1 to 20: 37 gives Level018. The three steps are a swap, a
  // piece b set at (3, 3), and a tap there, written as a swap onto itself.
  std::string level = engine::resources::readFile(fmt::format(
      "build/content/streaming/Levels/leveldatabase.assetbundle/Level{:03}.level.json", random % 20 + 1));
  return fmt::format(
      R"({{"s":1,"fts":0.0167,"ln":"a","ts":[{{"ti":2,"ad":{{"_type_":"RecInput","sw":{{"from":{{"x":1,"y":1}},"to":{{"x":2,"y":1}}}}}}}},)"
      R"({{"ti":9,"ad":{{"_type_":"RecPiece","pc":"b","crd":{{"x":3,"y":3}}}}}},{{"ti":20,"ad":{{"_type_":"RecInput","sw":{{"from":{{"x":3,"y":3}},"to":{{"x":3,"y":3}}}}}}}}],"ld":{}}})",
      level);
}

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  engine::resources::open("build/content");
  engine::environment().log = [](auto, auto, auto) {};
  return 0;
}

// Any text as a recording: it is refused, or played on a board of its own level.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  // Kept because a replay cut short by the step limit or an error could leave its own time step
  // behind for the next input.
  float step = engine::environment().fixedStep;
  try {
    auto recording = LevelRecordingParser::TryParseRecording({reinterpret_cast<const char*>(data), size});
    if (!recording || !recording->LevelData ||
        static_cast<std::int64_t>(recording->LevelData->Board.Width) * recording->LevelData->Board.Height >
            400)
      return 0;
    MovesTracker moves(9);
    auto board = CollectGoalGameBoardFactory().CreateGameBoard(recording->Seed, *recording->LevelData, moves);
    board->LoadBoard(recording->LevelData);
    board->Start();
    LevelRecordingPlayer player(*board, recording, nullptr);
    Fiber fiber;
    fiber.Start(player.Run());
    for (int i = 0; i < 300 && fiber.Step(); ++i) {
      ++engine::environment().frameNumber;
      board->Tick();
    }
  } catch (const engine::Error&) {
  }
  engine::environment().fixedStep = step;
  return 0;
}
