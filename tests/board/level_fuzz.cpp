/*
 * A fuzz target that takes any bytes as a level document and plays the resulting board for 300
 * ticks. Along the way it gives input, dismisses lessons and strikes all open cells, so that the
 * rules meet odd boards in motion. An `engine::Error` counts as a proper refusal; other exceptions
 * and crashes are left for the fuzzer to report. `startingDocument` supplies shipped levels as
 * material to start from.
 */
#include <fmt/format.h>

#include "engine/core/Environment.h"
#include "support/DocumentMutator.h"
#include "support/LessonVisuals.h"
#include "support/StageBoards.h"

// Picks a shipped level from a random number; a third of the numbers go to the battles. For 7 the
// remainder by 3 is 1, which gives Level008; for 6 it is 0 and 6 / 3 % 5 is 2, which gives
// Kraken001.
std::string startingDocument(unsigned random) {
  static constexpr const char* battles[] = {"Battle", "Duel", "Kraken", "Jellyfish", "Crab"};
  const std::string name = random % 3 ? fmt::format("Level{:03}", random % 60 + 1)
                                      : fmt::format("{}001", battles[random / 3 % std::size(battles)]);
  return engine::resources::readFile(
      fmt::format("build/content/streaming/Levels/leveldatabase.assetbundle/{}.level.json", name));
}

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  engine::resources::open("build/content");
  engine::environment().log = [](auto, auto, auto) {};
  return 0;
}

// Whatever stands on the board is struck, as by a power piece or by a match beside it.
static void strike(DunmereGameBoard::GameBoard& board, BoardEngine::HitType type,
                   BoardEngine::MatchColors colour) {
  // One scope serves the whole sweep, so all the hits belong to a single attack.
  auto* scope = board.Attacking()->CreateAttackScope(colour);
  for (BoardEngine::Cell* cell : board.Cells.List(BoardEngine::OnlyEnabledCells))
    scope->DirectHitCell(cell->coord, type, nullptr);
}

// Any text as a level document: it is refused with an error of the game, or gives a board that plays.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    auto level = BoardEngine::ReadLevelData({reinterpret_cast<const char*>(data), size});
    if (!level) return 0;
    // The result is dropped; the call is there to run the writer on odd documents too.
    BoardEngine::WriteLevelData(*level);
    // The tracker and the visuals are declared before the board, so they are destroyed after it.
    DunmereGameBoard::MovesTracker moves(5);
    LessonVisuals visuals;
    auto board = makeBoard(1, *level, moves);
    board->LoadBoard(level);
    // Larger boards are loaded but not played, which bounds the time that one input can take.
    if (board->Cells.Columns() * board->Cells.Rows() > 400) return 0;
    board->Start();
    auto* lessons = board->GetSystem<DunmereGameBoard::SwapTutorialSystem>();
    lessons->SetTutorial(level->GetData<DunmereGameBoard::TutorialDefinition>(), visuals);
    // The actions repeat every 50 ticks at 5, 10, 25 and 40, with time between them for the board
    // to react.
    for (int i = 0; i < 300; ++i) {
      ++engine::environment().frameNumber;
      if (visuals.asksToDismiss) visuals.Dismiss();
      // Does what a lesson asks for. With a single cell in the list, front and back are the same,
      // which makes it a tap.
      if (const auto asked = board->Input.InputWhiteList(); i % 50 == 5 && !asked.empty())
        board->Input.HandleInput({asked.front(), asked.back()});
      // The swap moves one column to the right in each period, from x=0 and 1 to x=5 and 6, in row
      // 1.
      if (i % 50 == 10) board->Input.HandleInput({{i / 50, 1}, {i / 50 + 1, 1}});
      if (i % 50 == 25) strike(*board, BoardEngine::HitType::Power, BoardEngine::MatchColors::None);
      if (i % 50 == 40) strike(*board, BoardEngine::HitType::Neighbor, BoardEngine::MatchColors::Red);
      board->Tick();
    }
  } catch (const engine::Error&) {
  }
  return 0;
}
