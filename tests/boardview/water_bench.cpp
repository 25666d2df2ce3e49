/*
 * Times one frame of water work, which is a step of the simulation, the plane's update from it and
 * the gathering of the draw list; starting the app and building the plane stay outside the timed
 * loop.
 */
#include <benchmark/benchmark.h>

#include "boardview/shapes/Water.h"
#include "engine/core/App.h"
#include "engine/render/Drawing.h"

using namespace DunmereGameBoard;

// What a surface of 48 x 48 costs in a frame up to the draw list. The aim: under 0.25 ms.
static void aWaterSurface(benchmark::State& state) {
  engine::App::Options options;
  options.offscreen = true;
  options.content = "build/content";
  engine::App::current().start(options);
  auto* camera = engine::Object::create("camera")->add<Camera>();
  auto* object = engine::Object::create("water");
  auto* plane = object->add<WaterSegmentedPlane>();
  plane->meshFilter = object->add<engine::MeshRenderer>();
  auto simulation = std::make_shared<WaterSimulation>(WaterSegments{48, 48}, 0.985f, 12.0f);
  plane->Initialize(simulation);
  engine::DrawList list;
  int frame = 0;
  for (auto _ : state) {
    // The first drop falls at frame 60, so a run of fewer iterations measures water that has not
    // been disturbed.
    if (++frame % 60 == 0) simulation->Drop(20, 20, 1, 2);
    simulation->Simulate(1 / 60.0f);
    plane->UpdateFromSimulation(*simulation);
    engine::Drawing::gather(*camera, list);
  }
  engine::App::current().reset();
}
BENCHMARK(aWaterSurface)->Unit(benchmark::kMicrosecond);
