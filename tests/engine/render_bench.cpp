/*
 * Measures moving a thousand sprites and gathering them into a draw list each round. It reads
 * build/content relative to the working folder, so that content has to be built first.
 */
#include <benchmark/benchmark.h>

#include "engine/core/App.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/resources/Resources.h"

using namespace engine;

// A thousand moving sprites of one atlas, sorted by depth; the drawing itself left out.
static void ThousandSprites(benchmark::State& state) {
  App::Options options;
  options.offscreen = true;
  options.content = "build/content";
  App::current().start(options);
  auto* camera = Object::create("Camera")->add<Camera>();
  std::vector<Place*> places;
  for (int i = 0; i < 1000; ++i) {
    auto* s = Object::create("s")->add<SpriteRenderer>();
    s->sprite = resources::load<Sprite>("Art/piece-red");
    places.push_back(s->place());
  }
  DrawList list;
  float t = 0;
  for (auto _ : state) {
    // Depths spread over 0 to 99 and t shifts them all, so every sprite has a new position each
    // round.
    t += 0.01f;
    for (std::size_t i = 0; i < places.size(); ++i)
      places[i]->setPosition({static_cast<float>(i % 40), t, static_cast<float>(i * 37 % 100) + t});
    Drawing::gather(*camera, list);
  }
  state.counters["calls"] = static_cast<double>(list.batches().size());
  App::current().reset();
}
BENCHMARK(ThousandSprites)->Unit(benchmark::kMicrosecond);
