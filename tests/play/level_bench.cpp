/*
 * Times single frames of levels that are kept busy on purpose. BusyFrame enters a level, tops up
 * its moves and targets, lets a callback stir the board, and then measures one step of the app and
 * the gathering of what its cameras would draw. The stirring is done while the timer is paused, so
 * that it doesn't count itself.
 */
#include <benchmark/benchmark.h>

#include <ctime>
#include <optional>

#include "board/battles/BattleTargets.h"
#include "board/kernel/Health.h"
#include "board/powers/PowerPieces.h"
#include "boardview/core/VisualBoard.h"
#include "engine/core/App.h"
#include "engine/render/Drawing.h"
#include "engine/scene/Scene.h"
#include "support/LevelPlay.h"
#include "support/LevelScreen.h"

using namespace DunmereGameBoard;

// Of this thread, in milliseconds: others on the machine don't count.
static double processorTime() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

// The small jellyfish falls to the first bullet, the great one with all its arms to none.
static void keepFighting(GameBoard& board) {
  // A level without this system is left alone. Setting the points anew on each call undoes the
  // damage done since the last one.
  if (auto* battle = board.GetSystem<BattleTargetSystem>())
    for (Piece* target : battle->BattleTargetPieces())
      target->States.GetState<BoardEngine::HealthState>()->SetHitPoints(
          target->Definition().id == "smalljelly" ? 1 : 90);
}

// Gives null and leaves the board as it was if the cell has no main piece or a busy one; the
// callers then skip their input.
static Piece* putPiece(GameBoard& board, const char* kind, Coord at) {
  Piece* piece = board.Pieces.GetMainPieceAt(at, OnlyEnabledCells);
  if (!piece || piece->IsBusy()) return nullptr;
  board.Pieces.Remove(piece);
  return board.Pieces.CreatePieceAt(kind, at);
}

// It never rests: matches, and twice a second a power piece goes off.
static void matchAndBlast(GameBoard& board, int frame) {
  static int number = 0;
  // Frame 15 brings a match, frame 30 a power piece, frame 45 a match again.
  if (frame % 15 != 0) return;
  auto moves = play::validMoves(board);
  if (frame % 30 == 0) {
    static constexpr const char* kinds[] = {"b", "v", "m", "s", "h"};
    auto cells = board.Cells.List(OnlyEnabledCells);
    // Steps of seven spread the pieces over the board: with 60 cells the ninth lands on 63 % 60 =
    // 3. The counter is static, so it runs on from one benchmark to the next; raised here, it also
    // picks the kind below.
    Coord at = cells[static_cast<std::size_t>(++number * 7) % cells.size()]->coord;
    if (putPiece(board, kinds[number % 5], at)) board.Input.HandleInput({at, at});
  } else if (!moves.empty()) {
    board.Input.HandleInput(moves[static_cast<std::size_t>(frame) % moves.size()].info);
  }
}

// Magic meets magic every six seconds: in a battle each piece of the board fires.
static void clearWhole(GameBoard& board, int frame) {
  // The second piece is only tried if the first was placed.
  if (frame % 360 == 0 && putPiece(board, "m", {4, 3}) && putPiece(board, "m", {5, 3}))
    board.Input.HandleInput({{4, 3}, {5, 3}});
}

// A frame of a large level. The pictures are put together but not drawn.
static void BusyFrame(benchmark::State& state, const char* level, void (*keepBusy)(GameBoard&, int frame)) {
  engine::App::Options options;
  options.scene = "PlayTest";
  options.seed = 2;
  options.level = play::place(level);
  auto& app = engine::App::current();
  std::optional<Game> game;
  auto board = []() -> GameBoard* {
    for (engine::Object* root : engine::Scene::current().roots())
      if (auto* visuals = root->getBelow<VisualBoard>()) return visuals->Board();
    return nullptr;
  };
  engine::DrawList list;
  double worst = 0;
  std::size_t mostBullets = 0;
  int frame = 0;
  for (auto _ : state) {
    state.PauseTiming();
    if (!board()) {  // at the start, and after it was won
      game.reset();
      game.emplace(options);
      levelscreen::enter(*game);
    }
    if (GameBoard* b = board()) {
      if (++frame % 15 == 0) {
        // Brings the moves back to exactly 20: with 17 left it adds 3.
        b->MovesTracker.AddMoves(20 - b->MovesTracker.CurrentMoves());
        keepFighting(*b);
      }
      keepBusy(*b, frame);
      if (auto* battle = b->GetSystem<BattleTargetSystem>())
        mostBullets = std::max(mostBullets, battle->BulletSimulation().Bullets().size());
    }
    state.ResumeTiming();
    // The benchmark itself reports an average, so the slowest frame is kept by hand, over the same
    // two calls.
    const double from = processorTime();
    app.step(1);
    for (engine::Camera* camera : engine::Camera::all()) engine::Drawing::gather(*camera, list);
    worst = std::max(worst, processorTime() - from);
  }
  state.counters["worst_ms"] = worst;
  // Left out where no bullet ever flew.
  if (mostBullets > 0) state.counters["bullets"] = static_cast<double>(mostBullets);
}
// The count is fixed, so that each level is stirred equally often; clearWhole gets at most ten
// turns in 3600 frames.
BENCHMARK_CAPTURE(BusyFrame, Level010, "Level010", matchAndBlast)
    ->Unit(benchmark::kMicrosecond)
    ->Iterations(3600);
BENCHMARK_CAPTURE(BusyFrame, Level050, "Level050", matchAndBlast)
    ->Unit(benchmark::kMicrosecond)
    ->Iterations(3600);
BENCHMARK_CAPTURE(BusyFrame, Level060, "Level060", matchAndBlast)
    ->Unit(benchmark::kMicrosecond)
    ->Iterations(3600);
BENCHMARK_CAPTURE(BusyFrame, Jellyfish001, "Jellyfish001", matchAndBlast)
    ->Unit(benchmark::kMicrosecond)
    ->Iterations(3600);
BENCHMARK_CAPTURE(BusyFrame, WholeBoardFires, "Kraken001", clearWhole)
    ->Unit(benchmark::kMicrosecond)
    ->Iterations(3600);
