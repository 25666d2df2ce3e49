/*
 * Measures one change of a count followed by one local save, on a document filled beforehand so
 * that the filling isn't timed.
 */
#include <benchmark/benchmark.h>

#include "engine/core/App.h"
#include "meta/economy/inventory/InventoryState.h"
#include "support/PlayerStubs.h"

namespace {

// The whole document with 200 items: under 0.5 ms.
void SaveSettings(benchmark::State& state) {
  engine::App::current().start({.offscreen = true});
  NoFriendsStub friends;
  CloudStub cloud;
  {
    // The inner block ends the manager's life before the app is reset.
    Quellar::UserSettingsManager settings(0, friends, cloud);
    auto* inventory = settings.GetSettings<QuellarModules::Inventory::PersistableState>();
    for (int i = 0; i < 200; ++i) inventory->Set("Item" + std::to_string(i), i);
    for (auto _ : state) {
      // Makes each round save a document that differs from the last.
      inventory->Add("Item7", 1);
      settings.SaveLocalSettings();
    }
  }
  engine::App::current().reset();
}
BENCHMARK(SaveSettings)->Unit(benchmark::kMicrosecond);

}  // namespace
