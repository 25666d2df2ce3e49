/*
 * Measures one frame of many particle effects on the processor: advancing them all and gathering
 * their vertices into a draw list.
 */
#include <benchmark/benchmark.h>

#include "engine/core/App.h"
#include "engine/particles/ParticleSystem.h"

namespace {

using namespace engine;

// A chain of combinations: forty effects with fifty particles each.
void busyParticles(benchmark::State& state) {
  App::Options options;
  options.offscreen = true;
  App& app = App::current();
  app.start(options);
  auto* camera = Object::create("camera")->add<Camera>();
  for (int i = 0; i < 40; ++i) {
    auto* p = Object::create("effect")->add<ParticleSystem>();
    p->bursts = {{0, 50}};
    // With bursts repeating each second and lives of a second, the number of particles stays about
    // the same however long the measurement runs.
    p->loop = true;
    p->duration = 1;
    p->lifetime = 1;
    p->gravity = 1;
    p->turnSpeed = {-90, 90};
    p->sizeOverLife = Curve("0=1 1=0");
    p->alphaOverLife = Curve("0=0 .2=1 1=0");
    p->play();
  }
  app.step(10);
  DrawList list;
  for (auto _ : state) {
    ParticleSystem::advanceAll();
    list.clear();
    Drawing::gather(*camera, list);
    benchmark::DoNotOptimize(list.vertices().data());
  }
  app.reset();
}
BENCHMARK(busyParticles)->Unit(benchmark::kMicrosecond);

}  // namespace
