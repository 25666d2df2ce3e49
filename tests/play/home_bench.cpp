/*
 * Measures three costs of the home screen: a frame of it, building it, and reaching it from a
 * start. Each benchmark first makes a Home, which brings the game to a shown main view with saved
 * progress. BuildHome and StartToHome stop the clock while they put things back, so that each
 * round begins alike; HomeFrame changes nothing between its rounds.
 */
#include <benchmark/benchmark.h>

#include "engine/device/Figures.h"
#include "engine/render/Drawing.h"
#include "engine/resources/Resources.h"
#include "engine/storage/Storage.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "play/home/MainScreen.h"
#include "player/progress/MainProgression.h"
#include "support/Folder.h"
#include "support/Game.h"
#include "ui/views/CanvasViews.h"

namespace {

using Dunmere::BootStrapping::Boot;

// The game of a player who has won levels before.
class Home {
  Folder folder_;  // outlives the game, which saves as it ends

 public:
  Home() {
    start();
    game->runUntil([] { return Boot::Container() != nullptr; });
    // The first run serves only to write this progress into the folder. It has to be on disk
    // before the game ends, since the second start finds it there.
    Boot::Container()->Resolve<IMainProgressionModelWriter>()->SetProgress(4);
    engine::storage::saveToDisk();
    // The old game must go first: the assignment in start would build the new one while the old
    // one still lives.
    game.reset();
    start();
    game->runUntil([this] { return game->object("MainView") != nullptr; });
    game->step(120);
  }
  void start() {
    engine::App::Options options;
    options.scene = "Boot";
    options.storage = folder_.path();
    game = std::make_unique<Game>(options);
  }
  std::unique_ptr<Game> game;
};

}  // namespace

// At rest, or with the shop above it. The pictures are put together but not drawn.
static void HomeFrame(benchmark::State& state) {
  Home home;
  if (state.range(0)) {
    home.game->tap("MainView/Coins/Plus");
    home.game->step(60);
  }
  engine::DrawList list;
  std::size_t calls = 0;
  for (auto _ : state) {
    home.game->step();
    // Set back in each round, so the counter reports the last frame, summed over its cameras, and
    // not the whole run.
    calls = 0;
    for (engine::Camera* camera : engine::Camera::all()) {
      engine::Drawing::gather(*camera, list);
      calls += list.batches().size();
    }
  }
  state.counters["calls"] = static_cast<double>(calls);
}
BENCHMARK(HomeFrame)->ArgName("shop")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

static void BuildHome(benchmark::State& state) {
  Home home;
  // Made once and outside the loop; what is timed is its ScreenAcquired alone.
  Dunmere::MainScreen::MainViewController screen({
      Boot::Container()->Resolve<QuellarModules::ViewFramework::IViewStack>(),
      Boot::Container()->Resolve<ITabContentControllerRegistry>(),
      Boot::Container()->Resolve<Dunmere::IFirstTimePlayingProvider>(),
      Boot::Container()->Resolve<IOutOfContentController>(),
      Boot::Container()->Resolve<ILives>(),
  });
  for (auto _ : state) {
    Fiber fiber;
    fiber.Start(screen.ScreenAcquired());
    for (int steps = 0; steps < 4; ++steps) fiber.Step();  // it stands and begins to appear
    state.PauseTiming();
    // The screen is taken down with the clock stopped. The game gets a frame after each step, and
    // a last one once the fiber has ended or 100 have passed.
    fiber.Terminate();
    fiber.Start(screen.ScreenLost());
    for (int frames = 0; fiber.Step() && frames < 100; ++frames) home.game->step();
    home.game->step();
    state.ResumeTiming();
  }
}
BENCHMARK(BuildHome)->Unit(benchmark::kMicrosecond)->Iterations(50);

// From nothing to the home screen's first picture that can be touched.
static void StartToHome(benchmark::State& state) {
  Home home;
  for (auto _ : state) {
    state.PauseTiming();
    home.game.reset();
    engine::resources::open("assets");  // lets go what the game has loaded
    state.ResumeTiming();
    home.start();
    // The order matters: the container is asked only when the main view exists, for early in a
    // start there is none.
    home.game->runUntil([&] {
      return home.game->object("MainView") &&
             Boot::Container()->Resolve<QuellarModules::CanvasViews::IInputController>()->InputEnabled();
    });
    // Still within the measured time, so drawing the first picture counts too.
    engine::Drawing::pixels(540, 960);
  }
  state.counters["texture_MB"] = static_cast<double>(engine::device::textureMemory()) / 1e6;
}
BENCHMARK(StartToHome)->Unit(benchmark::kMillisecond)->Iterations(5);
