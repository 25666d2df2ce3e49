/*
 * Measures how fast JSON is read and written, on about a megabyte of text per round. One document
 * made of repeated levels serves three of the benchmarks, and one with many strings is built for
 * the other. Each reports its rate from rounds times the length of the source text.
 */
#include <benchmark/benchmark.h>

#include "board/kernel/LevelData.h"
#include "engine/resources/Resources.h"
#include "foundation/json/JsonSerializer.h"

namespace {

// A list of levels, about 1 MB.
const std::string& document() {
  // Built on the first call and kept, so later callers share the same text.
  static const std::string text = [] {
    // Reading and writing the level again gives it the writer's own form. The path is relative to
    // the working directory.
    std::string level = BoardEngine::WriteLevelData(*BoardEngine::ReadLevelData(engine::resources::readFile(
        "build/content/streaming/Levels/leveldatabase.assetbundle/Level010.level.json")));
    std::string all = "[";
    while (all.size() < (1u << 20)) all += level + ",";
    // The comma after the last level stays; the lenient reader skips it.
    return all + "]";
  }();
  return text;
}

void JsonRead(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(jsonDecode(document()));
  state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * document().size()));
}
BENCHMARK(JsonRead);

// What services answer: longer texts, fewer numbers.
void JsonReadTexts(benchmark::State& state) {
  std::string text = "[";
  for (int i = 0; text.size() < (1u << 20); ++i)
    text += "{\"id\":\"player-" + std::to_string(i) + "\",\"score\":" + std::to_string(i * 37) +
            ",\"message\":\"Thank you for the lives, see you at the reef tomorrow\"},";
  text += "]";
  for (auto _ : state) benchmark::DoNotOptimize(jsonDecode(text));
  state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * text.size()));
}
BENCHMARK(JsonReadTexts);

void JsonReadLevels(benchmark::State& state) {
  using Levels = std::vector<std::shared_ptr<BoardEngine::LevelData>>;
  // Also includes building the level objects, not just the tree of values.
  for (auto _ : state) benchmark::DoNotOptimize(JsonSerializer::Decode<Levels>(document()));
  state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * document().size()));
}
BENCHMARK(JsonReadLevels);

void JsonWrite(benchmark::State& state) {
  // Decoded before the loop, so only the writing is timed.
  const engine::Value tree = jsonDecode(document());
  for (auto _ : state) benchmark::DoNotOptimize(jsonEncode(tree));
  state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * document().size()));
}
BENCHMARK(JsonWrite);

}  // namespace
