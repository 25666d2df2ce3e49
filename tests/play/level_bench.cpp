#include <benchmark/benchmark.h>

#include <ctime>
#include <optional>

#include "board/battles/BattleTargets.h"
#include "board/engine/Health.h"
#include "board/powers/PowerPieces.h"
#include "board/view/core/VisualBoard.h"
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
  if (auto* battle = board.GetSystem<BattleTargetSystem>())
    for (Piece* target : battle->BattleTargetPieces())
      target->States.GetState<BoardEngine::HealthState>()->SetHitPoints(
          target->Definition().id == "smalljelly" ? 1 : 90);
}

// A frame of a large level that never rests: matches, and twice a second a power piece goes off. The pictures
// are put together but not drawn.
static void BusyFrame(benchmark::State& state, const char* level) {
  engine::App::Options options;
  options.scene = "PlayTest", options.seed = 2;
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
  int frame = 0, number = 0;
  for (auto _ : state) {
    state.PauseTiming();
    if (!board()) {  // at the start, and after it was won
      game.reset(), game.emplace(options);
      levelscreen::enter(*game);
    }
    if (GameBoard* b = board(); b && ++frame % 15 == 0) {
      b->MovesTracker.AddMoves(20 - b->MovesTracker.CurrentMoves());
      keepFighting(*b);
      auto moves = play::validMoves(*b);
      if (frame % 30 == 0) {
        static constexpr const char* kinds[] = {"b", "v", "m", "s", "h"};
        auto cells = b->Cells.List(OnlyEnabledCells);
        Coord at = cells[static_cast<std::size_t>(++number * 7) % cells.size()]->coord;
        if (Piece* piece = b->Pieces.GetMainPieceAt(at, OnlyEnabledCells); piece && !piece->IsBusy()) {
          b->Pieces.Remove(piece);
          b->Pieces.CreatePieceAt(kinds[number % 5], at);
          b->Input.HandleInput({at, at});
        }
      } else if (!moves.empty()) {
        b->Input.HandleInput(moves[static_cast<std::size_t>(frame) % moves.size()].info);
      }
    }
    state.ResumeTiming();
    const double from = processorTime();
    app.step(1);
    for (engine::Camera* camera : engine::Camera::all()) engine::Drawing::gather(*camera, list);
    worst = std::max(worst, processorTime() - from);
  }
  state.counters["worst_ms"] = worst;
}
BENCHMARK_CAPTURE(BusyFrame, Level010, "Level010")->Unit(benchmark::kMicrosecond)->Iterations(3600);
BENCHMARK_CAPTURE(BusyFrame, Level050, "Level050")->Unit(benchmark::kMicrosecond)->Iterations(3600);
BENCHMARK_CAPTURE(BusyFrame, Level060, "Level060")->Unit(benchmark::kMicrosecond)->Iterations(3600);
BENCHMARK_CAPTURE(BusyFrame, Jellyfish001, "Jellyfish001")->Unit(benchmark::kMicrosecond)->Iterations(3600);
