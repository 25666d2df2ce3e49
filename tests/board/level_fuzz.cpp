#include "board/factory/GameBoardFactory.h"
#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"

// Any text as a level document: it is refused with an error of the game, or gives a board that runs.
extern "C" int LLVMFuzzerInitialize(int*, char***) {
  engine::resources::open("assets");
  engine::environment().log = [](auto, auto, auto) {};
  return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    auto level = BoardEngine::ReadLevelData({reinterpret_cast<const char*>(data), size});
    if (!level) return 0;
    BoardEngine::WriteLevelData(*level);
    DunmereGameBoard::MovesTracker moves(5);
    auto board = DunmereGameBoard::CollectGoalGameBoardFactory().CreateGameBoard(1, *level, moves);
    board->LoadBoard(level);
    if (board->Cells.Columns() * board->Cells.Rows() > 400) return 0;
    board->Start();
    for (int i = 0; i < 20; ++i) board->Tick();
  } catch (const engine::Error&) {
  }
  return 0;
}
