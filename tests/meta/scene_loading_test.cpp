/*
 * Runs scene loading from bundles, map loading and the town's own map, with every load a coroutine
 * that moves only when a fiber steps it. The bundle tests write a small game folder, start a game
 * on it and resolve a loader factory from a container bound to the bundle system. The map loader
 * test needs no game: fake loaders write down what was started and end when the test lets them.
 * The last test boots the game's real content and checks objects, texture memory and the log.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "bundles/AssetBundleAnalytics.h"
#include "bundles/AutomaticAssetBundles.h"
#include "engine/device/Figures.h"
#include "engine/render/Drawing.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/resources/Bundle.h"
#include "engine/scene/Scene.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "foundation/fibers/FiberHelper.h"
#include "meta/world/map/MapLoader.h"
#include "support/Folder.h"
#include "support/Game.h"

using namespace Dunmere;
using namespace QuellarModules::AutomaticAssetBundles;

namespace {

// The downloader takes a reporter by reference, so there has to be one. It drops all it is told,
// since the tests judge by thrown text and by the game's log.
struct NoReports final : QuellarModules::AssetBundles::IAnalyticsReporter {
  using Text = const std::string&;
  void ReportAssetBundleDownloadCompleted(Text, Text, std::uint64_t) override {}
  void ReportAssetBundleDownloadStarted(Text, Text) override {}
  void ReportAssetBundleDownloadFailed(Text, Text, Text) override {}
  void ReportAssetBundleLoadFromCacheFailed(Text, Text, Text) override {}
  void ReportNullAssetBundle(Text, Text) override {}
};
struct EverythingIsGenerated final : QuellarModules::Autogeneration::IAutogenerationQuerier {
  bool IsGenerated(const QuellarModules::Autogeneration::IAutogenerationType&) override { return true; }
};

// Scenes of a test's own, in the running game.
class SceneLoading : public testing::Test {
 protected:
  // The start scene is one the constructor writes itself, so the folder must be filled before a
  // game is made from these options.
  static engine::App::Options options(const std::string& content) {
    engine::App::Options o;
    o.content = content;
    o.scene = "Empty";
    return o;
  }
  // The order matters: the files are written before the game is made on their folder, and the
  // container gets its bindings before the loader factory is resolved from it.
  SceneLoading() {
    folder.write("resources/Scenes/Empty.scene.json", R"({"objects":[]})");
    std::string entries, files;
    // Each id is entered in both databases, but the constructor writes no bundle for any of them.
    // A test adds what it needs; "missing" gets nothing, so it fails for want of its files and not
    // as an unknown id.
    for (const char* id : {"sea", "empty", "cut", "zip", "missing"}) {
      // The quotes are part of the text, so it can go straight into both JSON lists. The comma is
      // empty only for the first id, while files is still empty; from "empty" on it is ",".
      const std::string file = fmt::format(R"("Scenes/{}.assetbundle")", id),
                        comma = files.empty() ? "" : ",";
      // An entry is keyed by the hash of the id, not by the id's text. Doubled braces come out of
      // fmt as single ones.
      entries += fmt::format(R"({}{{"AssetId":{},"Filename":{}}})", comma,
                             RunTime::AssetIdentifier(id).GetHashCode(), file);
      files += comma + file;
    }
    folder.write("resources/AutomaticAssetBundleUrlDatabase.asset.json",
                 R"({"type":"AssetBundleUrlDatabase","entries":[)" + entries + "]}");
    folder.write("resources/LocalBundlesDatabase.json", R"({"filenames":[)" + files + "]}");
    game = std::make_unique<Game>(options(folder.path()));
    game->exceptionsExpected = true;
    // The builder is given addresses of members, so the downloader and the parameters have to live
    // as long as the system does.
    system = AutomaticAssetBundlesSystemBuilder::Build(&downloader, &parameters);
    auto rules = container.Configuration.ForAll();
    rules.WhenInjecting<RunTime::IDownloadRequestFactory>().UseObject(system.RequestFactory);
    rules.WhenInjecting<QuellarModules::Autogeneration::IAutogenerationQuerier>().UseObject(&querier);
    loaders = container.Resolve<Scenes::ISceneLoaderFactory>();
  }
  // A bundle is a folder here: "sea" with "Moss.template.json" becomes
  // streaming/Scenes/sea.assetbundle/Moss.template.json.
  void bundle(const std::string& id, const std::string& file, std::string_view text) {
    folder.write("streaming/Scenes/" + id + ".assetbundle/" + file, text);
  }
  // The text of what it throws; empty when it ends well.
  std::string run(Step step) {
    // RunAndCatch puts an exception into this result instead of letting it leave Step(), so the
    // loop below ends normally for a failed load too.
    EnumeratorResult<std::exception_ptr> fault;
    Fiber fiber;
    fiber.Start(FiberHelper::RunAndCatch(std::move(step), fault));
    // The game steps only after a fiber step that left work to do. A load that ends at its first
    // step therefore costs no frame, and one that hangs is given up after 100.
    for (int i = 0; i < 100 && fiber.Step(); ++i) game->step();
    try {
      if (fault.value()) std::rethrow_exception(fault.value());
    } catch (const std::exception& e) {
      return e.what();
    }
    // Without a fault there are two answers left: empty for a finished step, a sentence for one
    // that used up its frames.
    return fiber.IsTerminated() ? "" : "it never ends";
  }
  // Looks at the roots of the current scene only; each comparison adds 0 or 1.
  std::size_t roots(std::string_view name) {
    std::size_t count = 0;
    for (engine::Object* root : engine::Scene::current().roots()) count += root->name() == name;
    return count;
  }

  // Members are destroyed from the last to the first, so the container goes before the querier,
  // system and downloader bound into it, and the game before its folder.
  Folder folder;
  std::unique_ptr<Game> game;
  NoReports reporter;
  QuellarModules::AssetBundles::AssetBundleDownloader downloader{reporter};
  AutomaticAssetBundlesParameters parameters;
  AutomaticAssetBundlesSystem system;
  EverythingIsGenerated querier;
  DIContainer container;
  Scenes::ISceneLoaderFactory* loaders = nullptr;
};

TEST_F(SceneLoading, ASceneComesWithItsOwnPartsAndTakesThemAlong) {
  // The three files lead from one to the next: the scene's Sea takes Parts/Rock, whose child Moss
  // takes the Moss template at the bundle's top. Finding "Sea/Moss" later proves the whole chain.
  bundle("sea", "sea.scene.json", R"({"objects":[{"name":"Sea","template":"@Parts/Rock"}]})");
  bundle("sea", "Parts/Rock.template.json", R"({"children":[{"name":"Moss","template":"@Moss"}]})");
  bundle("sea", "Moss.template.json", "{}");
  auto events = Scenes::CreateSceneLoaderEvents();
  int finished = 0, progress = 0;
  // Counts a finish only if it brings the right id and a scene with exactly one root, so 2 below
  // means that both loads were right.
  events->LoadingFinished.add([&](const std::string& guid, const engine::SceneHandle& scene) {
    finished += guid == "sea" && scene.roots().size() == 1;
  });
  events->LoadingProgressChanged.add([&](const std::string&, float) { ++progress; });

  auto first = loaders->Create("sea"), second = loaders->Create("sea");
  EXPECT_EQ(run(first->Load(events.get())), "");
  EXPECT_EQ(run(second->Load(events.get())), "")
      << "one level's sea may still stand when the next one's comes";
  EXPECT_EQ(finished, 2);
  EXPECT_EQ(progress, 0) << "it was there in the same frame";
  EXPECT_TRUE(game->object("Sea/Moss"));
  EXPECT_EQ(run(first->Unload()), "");
  // Two copies stood and one was unloaded, so the second loader's copy must be untouched.
  EXPECT_EQ(roots("Sea"), 1u);
  second.reset();
  game->step();
  EXPECT_EQ(roots("Sea"), 0u) << "one that is dropped goes too";
  // Unloading a second time does not throw; it only leaves a line in the log.
  EXPECT_EQ(run(first->Unload()), "");
  EXPECT_EQ(game->log.back().text, "Invalid Scene to unload");
}

TEST_F(SceneLoading, BrokenBundlesAreTold) {
  // This bundle exists and has a template, but no scene file.
  bundle("empty", "Rock.template.json", "{}");
  bundle("cut", "cut.scene.json", R"({"objects":[{"name":"Se)");
  // A plain file stands where the other bundles have a folder.
  folder.write("streaming/Scenes/zip.assetbundle", "PK");
  const std::pair<const char*, const char*> cases[] = {{"missing", "did not come with the game"},
                                                       {"empty", "holds no scene"},
                                                       {"cut", "cut.scene.json"},
                                                       {"zip", "zip file"}};
  for (auto [id, told] : cases) {
    auto loader = loaders->Create(id);
    // The log's length is taken before the load, to show that a failure reaches the caller as an
    // exception without being logged as well.
    const std::size_t lines = game->log.size();
    // The events are a temporary that lives until the end of this whole expression, so the pointer
    // stays good while run() steps the load.
    const std::string fault = run(loader->Load(Scenes::CreateSceneLoaderEvents().get()));
    EXPECT_TRUE(fault.starts_with("Unable to load location, error: ")) << fault;
    EXPECT_NE(fault.find(told), fault.npos) << fault;
    EXPECT_EQ(game->log.size(), lines) << "who loads it tells";
  }
}

// Loaders whose work ends when the test says so.
struct SlowAreas final : Areas::IAreaLoaderFactory {
  struct Loader final : Areas::IAreaLoader {
    explicit Loader(SlowAreas& areas, std::string id) : areas(areas), id(std::move(id)) {}
    engine::SceneHandle EngineScene() const override { return {}; }
    float Progress() const override { return 0; }
    Step Load(Areas::IAreaLoaderEvents*) override {
      // The id is noted once, before any waiting, so started shows the order of starts and not of
      // ends. With the id absent from slow, the load ends without yielding.
      areas.started += id;
      while (areas.slow.find(id) != std::string::npos) co_yield nullptr;
    }
    Step Unload() override {
      // A minus marks an unload, so one string tells the order of both: "a-a" is a load and then
      // its unload.
      areas.started += "-" + id;
      co_return;
    }
    SlowAreas& areas;
    std::string id;
  };
  std::unique_ptr<Areas::IAreaLoader> Create(const std::string& id) override {
    return std::make_unique<Loader>(*this, id);
  }
  // The ids in slow are found by substring search, which works because the ids here are single
  // letters.
  std::string started, slow;
};

TEST(MapLoader, LoadsFourAreasAtATimeAndHoldsOneMap) {
  SlowAreas areas;
  auto events = Areas::CreateAreaLoaderEvents();
  Map::MapLoader loader(4, areas, *events);
  Map::MapInfo map;
  for (const char* id : {"a", "b", "c", "d", "e"}) map.AreaScenes.push_back({id, {}});
  areas.slow = "b";
  // Runs a step to its end and gives the text of its exception, or an empty string. It has no
  // frame limit, so a step that waits for a slow area must not be passed to it.
  auto fault = [](Step step) -> std::string {
    EnumeratorResult<std::exception_ptr> thrown;
    Fiber fiber;
    fiber.Start(FiberHelper::RunAndCatch(std::move(step), thrown));
    fiber.StepUntilTerminated();
    try {
      if (thrown.value()) std::rethrow_exception(thrown.value());
    } catch (const std::exception& e) {
      return e.what();
    }
    return "";
  };
  EXPECT_EQ(fault(loader.Unload()), "No map loaded, call Load first");
  EXPECT_EQ(fault(loader.Load({})), "");
  EXPECT_EQ(fault(loader.Unload()), "No map loaded, call Load first") << "a map without areas is none";

  Fiber loading;
  loading.Start(loader.Load(map));
  // After five steps a, c and d are done and only b holds on, yet e is not expected to start: the
  // areas go in groups of four, and a free place is not refilled.
  for (int i = 0; i < 5; ++i) loading.Step();
  EXPECT_EQ(areas.started, "abcd");
  // A map that is still loading already counts as loaded. The refusal has to come at once, since b
  // is still slow.
  EXPECT_EQ(fault(loader.Load(map)), "Map still loaded, call Unload first");
  areas.slow.clear();
  loading.StepUntilTerminated();
  EXPECT_EQ(areas.started, "abcde");
  EXPECT_EQ(fault(loader.Unload()), "");
  EXPECT_EQ(areas.started, "abcde-a-b-c-d-e");
  EXPECT_EQ(fault(loader.Load(map)), "");
}

// The game's own: every area comes and goes without a complaint.
TEST(Town, ConsistsOfThreeAreas) {
  engine::App::Options options;
  options.scene = "Lagoon";
  Game game(options);
  DIContainer container;
  BootStrapping::Boot::Configure(container);
  auto& loader = *container.Resolve<Map::IMapLoader>();
  EnumeratorResult<Map::IMapDatabase*> database;
  Fiber fiber;
  // One fiber serves for every step in turn, each run to its end before the next starts. Step()
  // turns false when the work is over, and the game goes on between the steps.
  auto run = [&](Step step) {
    fiber.Start(std::move(step));
    EXPECT_TRUE(game.runUntil([&] { return !fiber.Step(); }));
  };
  run(container.Resolve<Map::IMapDatabaseFactory>()->Load(database));
  ASSERT_TRUE(database.value());
  ASSERT_EQ(database.value()->Maps().size(), 1u);
  game.step(3);
  // Loaded before the first measurement, so that its texture is not counted as the town's.
  engine::resources::load<engine::Sprite>("Art/fx-bubble");  // of the board, which is always there
  engine::Drawing::pixels(90, 160);
  const std::int64_t textures = engine::device::textureMemory();
  run(loader.Load(database.value()->Maps()[0]));
  // Drawn at the same size as before the load, so both measurements follow a drawing and differ by
  // what the town brought.
  engine::Drawing::pixels(90, 160);
  EXPECT_LT(engine::device::textureMemory() - textures, 76'000'000);
  for (const char* area : {"HarbourMap", "GardensMap", "DeepMap"}) EXPECT_TRUE(game.object(area)) << area;
  run(loader.Unload());
  game.step();
  EXPECT_FALSE(game.object("DeepMap"));
  // ADD_FAILURE does not stop the test, so every line that is not plain gets reported.
  for (const Game::Line& line : game.log)
    if (line.type != engine::LogType::Plain) ADD_FAILURE() << line.text;
}

}  // namespace
