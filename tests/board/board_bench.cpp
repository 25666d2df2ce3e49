/*
 * Measures the time and heap allocations of board ticks, of loading a level and of a whole game. A
 * replaced global operator new counts allocations, and benchmarks that report them take the
 * difference around their measured loop. Stage ties a board to its move counter and advances the
 * global frame number before each tick. WholeLevel records a game first and then replays its
 * moves, which works only while equal seeds give equal boards.
 */
#include <benchmark/benchmark.h>
#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <ctime>
#include <new>

#include "board/battles/BattleTargets.h"
#include "board/levels/LevelRecording.h"
#include "board/rules/Goals.h"
#include "engine/core/Environment.h"
#include "support/LessonVisuals.h"
#include "support/LevelPlay.h"
#include "support/StageBoards.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {
// Relaxed order is enough, since this is a bare count and guards no other data. It covers the
// whole process, other threads included.
std::atomic<std::int64_t> allocations = 0;
}
void* operator new(std::size_t size) {
  allocations.fetch_add(1, std::memory_order_relaxed);
  // malloc(0) may return null, which would look like a failure here, so an empty request asks for
  // one byte.
  if (void* memory = std::malloc(size ? size : 1)) return memory;
  throw std::bad_alloc();
}
// The memory comes from malloc, so both forms of delete must hand it to free.
void operator delete(void* memory) noexcept {
  std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept {
  std::free(memory);
}

namespace {

// Shared by the recorded game and the boards that replay it; with another seed the moves would
// meet other pieces.
constexpr std::int32_t seed = 7;

// A full board of five colours with all rules and a goal that no one reaches in 25 moves.
std::shared_ptr<const LevelData> Document() {
  auto level = std::make_shared<LevelData>(*play::document(8));
  auto basic = std::make_shared<LevelBasicData>();
  // The same 25 as in Stage, whose counter WholeLevel expects to reach 0.
  basic->Moves = 25;
  level->SetData(basic);
  auto goals = std::make_shared<LevelGoals>();
  goals->Goals.emplace_back().PieceId = "n";
  goals->Goals[0].PieceGoal = 9999;
  goals->Goals[0].Colors = MatchColors::Red;
  level->SetData(goals);
  return level;
}

// The order of the members matters: makeBoard is given moves, so moves must be built before board
// and destroyed after it.
struct Stage {
  explicit Stage(const std::shared_ptr<const LevelData>& document)
      : moves(25), board(makeBoard(seed, *document, moves)) {
    board->LoadBoard(document);
    board->Start();
  }
  void Tick() {
    ++engine::environment().frameNumber;
    board->Tick();
  }
  MovesTracker moves;
  std::unique_ptr<GameBoard> board;
};

void Quiet(engine::Environment& environment) {
  environment.log = [](auto, auto, auto) {};
}

// Of the level with this number in its name; also while its lesson waits for the player.
void QuietTick(benchmark::State& state) {
  Quiet(engine::environment());
  const auto document = play::document(static_cast<int>(state.range(0)));
  // Declared before the stage, so it outlives the board whose tutorial system receives it.
  LessonVisuals visuals;
  Stage stage(document);
  if (state.range(1))
    stage.board->GetSystem<SwapTutorialSystem>()->SetTutorial(document->GetData<TutorialDefinition>(),
                                                              visuals);
  for (int i = 0; i < 600; ++i) stage.Tick();
  // Read after the 600 ticks, so loading and settling stay out of the average. With 5000
  // allocations in 1000 iterations the counter shows 5.
  std::int64_t before = allocations;
  for (auto _ : state) stage.Tick();
  state.counters["allocations"] =
      benchmark::Counter(static_cast<double>(allocations - before), benchmark::Counter::kAvgIterations);
}
BENCHMARK(QuietTick)->ArgNames({"level", "lesson"})->Args({8, 0})->Args({8, 1})->Args({50, 0})->Args({60, 0});

// A full board under ten targets, a boss with each kind of strike among them.
std::shared_ptr<const LevelData> BattleDocument(std::string_view pair) {
  std::string field;
  for (int y = 0; y < 7; ++y) field += y % 2 ? "BPGYBPGYB\n" : "GYBPGYBPG\n";
  // A line is 9 letters and a newline, so offset 34 is column 4 of the fourth line, which is y = 3
  // in seven rows. WholeBoardFires swaps {4, 3} and {5, 3}, the cells that the pair fills.
  field.replace(3 * 10 + 4, 2, pair);
  std::string targets;
  // The column is the length of the text so far modulo 8, which keeps it between 0 and 7. The
  // kraken gets 0; its entry is 27 characters long, so the next target gets 27 % 8 = 3.
  for (const char* id : {"kraken", "greatjelly", "giantcrab", "chest", "coinbox", "barrel", "barrel", "trunk",
                         "urchin", "urchin"})
    targets +=
        fmt::format(R"({}{{"x":{},"y":1,"id":"{}"}})", targets.empty() ? "" : ",", targets.size() % 8, id);
  return TextBoard::Document(
      field, {.records = fmt::format(R"(,"StageType":{{"_type_":"StageType","stageTypeId":"Battle"}},)"
                                     R"("Battle":{{"_type_":"Battle","stages":[{{"sp":[{}]}}]}})",
                                     targets)});
}

void QuietBattleTick(benchmark::State& state) {
  Quiet(engine::environment());
  engine::resources::open("build/content");
  Stage stage(BattleDocument("GY"));
  for (int i = 0; i < 600; ++i) stage.Tick();
  std::int64_t before = allocations;
  for (auto _ : state) stage.Tick();
  state.counters["allocations"] =
      benchmark::Counter(static_cast<double>(allocations - before), benchmark::Counter::kAvgIterations);
}
BENCHMARK(QuietBattleTick);

// Microseconds of this thread's own.
double ProcessorTime() {
  timespec time{};
  // Time in which the thread does not run is left out, so a tick interrupted by other work does
  // not pass for a slow one.
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e6 + static_cast<double>(time.tv_nsec) / 1e3;
}

// Magic with magic: every piece of the board fires.
void WholeBoardFires(benchmark::State& state) {
  Quiet(engine::environment());
  engine::resources::open("build/content");
  const auto document = BattleDocument("mm");
  // Both are maxima over the ticks that follow the move, across all iterations, and not averages.
  double worst = 0;
  std::size_t bullets = 0;
  for (auto _ : state) {
    Stage stage(document);
    for (int i = 0; i < 60; ++i) stage.Tick();
    TryMakeMove(*stage.board, {{4, 3}, {5, 3}});
    for (int i = 0; i < 300; ++i) {
      const double from = ProcessorTime();
      stage.Tick();
      worst = std::max(worst, ProcessorTime() - from);
      // Read after the tick has been timed, so counting the bullets does not add to worst.
      bullets = std::max(bullets,
                         stage.board->GetSystem<BattleTargetSystem>()->BulletSimulation().Bullets().size());
    }
  }
  state.counters["bullets"] = static_cast<double>(bullets);
  state.counters["worst_us"] = worst;
}
BENCHMARK(WholeBoardFires)->Unit(benchmark::kMillisecond);

void LoadLevel(benchmark::State& state) {
  Quiet(engine::environment());
  auto document = Document();
  // The stage is destroyed at the end of each iteration, so the time includes tearing the board
  // down.
  for (auto _ : state) Stage stage(document);
}
BENCHMARK(LoadLevel)->Unit(benchmark::kMicrosecond);

// 25 random valid moves, each after the board has settled.
void WholeLevel(benchmark::State& state) {
  Quiet(engine::environment());
  auto document = Document();
  play::Result played = play::level(document, seed, play::Player::Random);
  if (!played.ended || !played.faults.empty()) return state.SkipWithError(played.faults.c_str());
  std::int64_t before = allocations;
  for (auto _ : state) {
    Stage stage(document);
    int tick = 0;
    for (const auto& [at, move] : played.moves) {
      // Each move goes in at the tick it was recorded at, when the replayed board is in the same
      // state as the recorded one.
      while (tick < at) {
        stage.Tick();
        ++tick;
      }
      TryMakeMove(*stage.board, move);
    }
    while (tick++ < played.ticks) stage.Tick();
    // Moves left over mean that the replay went another way than the recording, so its figures
    // would be worthless.
    if (stage.moves.CurrentMoves() != 0) return state.SkipWithError("the moves did not fit");
  }
  state.SetItemsProcessed(state.iterations());
  using benchmark::Counter;
  state.counters["ticks"] = static_cast<double>(played.ticks);
  // The inverted rate is seconds per tick: 10 games of 2000 ticks in 0.4 s are 50000 ticks a
  // second, shown as 20 microseconds.
  state.counters["per tick"] =
      Counter(static_cast<double>(state.iterations()) * played.ticks, Counter::kIsRate | Counter::kInvert);
  // Counts a whole game, building and destroying its stage included, but not the recording made
  // before the loop.
  state.counters["allocations"] = Counter(static_cast<double>(allocations - before), Counter::kAvgIterations);
}
BENCHMARK(WholeLevel)->Unit(benchmark::kMillisecond);

}  // namespace
