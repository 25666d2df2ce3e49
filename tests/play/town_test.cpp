/*
 * Plays the game through its home screen and checks the town behind it: where its camera stands,
 * how its props look, and how tasks bought with amber change them. A test starts a game at some
 * progress, waits for the home screen or the map camera, and then acts through taps, drags or
 * services fetched with get. The usual path of a task is choose, a tap on Tasks/0, and a wait
 * until look gives the new variation. Several tests restart the game or replace its stored folder,
 * so that what they read afterwards comes from what was saved.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <set>

#include "board/rules/Goals.h"
#include "engine/canvas/Button.h"
#include "engine/input/Input.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/prefs/QuellarPlayerPrefs.h"
#include "foundation/sound/SoundWhenShown.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/world/customisation/Customization.h"
#include "meta/world/map/MapCamera.h"
#include "meta/world/map/Props.h"
#include "meta/world/tasks/Tasks.h"
#include "play/mainlevels/MainLevels.h"
#include "player/settings/UserSettingsManager.h"
#include "support/HomeScreen.h"
#include "support/LevelPlay.h"
#include "support/Memory.h"

namespace {

// The town behind the home tab.
class Town : public HomeScreen {
 protected:
  // The whole path from the root of the view, because the game looks objects up by path. Tests
  // also append to it, as with /Pulse/Badge/Count.
  static constexpr const char* corner =
      "MainView/ContentLocation/HomeTabContent/Interface/TaskCorner/TaskButton";
  // The purchase test counts the children of this object to see how many tasks a finished one has
  // opened.
  static constexpr const char* newTasks =
      "MainView/ContentLocation/HomeTabContent/Interface/TaskCorner/NewTasks";
  // A prop without a chosen variation gives an empty string, so a test can compare with "" to say
  // that nothing has changed yet.
  std::string look(const char* prop) {
    return get<QuellarModules::RemodraCustomization::ICustomizationModel>()->TryGetVariation(prop).value_or(
        "");
  }
  // Asks the factory afresh on each call, because the camera goes away with the town and comes
  // back later. There must be a current camera: call waitForTown first, and don't call this while
  // another tab is open.
  Dunmere::Map::IMapCamera& camera() {
    return *get<Dunmere::Map::IMapCameraFactory>()->TryGetCurrentCamera();
  }
  // The home screen may be up before the town is, so this waits for the map camera as well and
  // then lets sixty frames pass before a test measures anything. It returns void because
  // ASSERT_TRUE leaves the function it stands in with a plain return.
  void waitForTown() {
    ASSERT_TRUE(isHome());
    ASSERT_TRUE(game->runUntil(
        [this] { return get<Dunmere::Map::IMapCameraFactory>()->TryGetCurrentCamera() != nullptr; }));
    game->step(60);
  }
  std::int32_t amber() { return get<IInventoryService>()->GetAmount("Amber"); }
  // Finds a button by its own name, wherever it hangs in the scene, and taps the first match.
  // Without a match nothing is tapped and nothing fails here, so it is the caller's next check
  // that has to notice.
  void tapNamed(std::string_view button) {
    for (engine::Object* root : engine::Scene::current().roots())
      for (auto* found : root->getAllBelow<engine::Button>())
        if (found->object()->name() == button) return game->tap(found->object()->path());
  }
  // Leaves the task view open with its first entry at Tasks/0, ready to be tapped. It waits for
  // the home screen and the corner itself, so it can follow a restart or a finished task directly.
  void choose() {
    ASSERT_TRUE(game->runUntil([&] { return isHome() && game->object(corner); }));
    game->step(60);
    game->tap(corner);
    ASSERT_TRUE(game->runUntil([this] { return game->object("ChooseTaskView/Panel/Tasks/0") != nullptr; }));
    game->step(60);
  }
};

TEST_F(Town, MovesUnderTheFingerAndGlidesToItsEdge) {
  startAt(12);
  waitForTown();
  const float seen = camera().OrthoSize();
  const engine::Vec3 start = camera().Position();
  EXPECT_EQ(start, engine::Vec3(0, -10, 0));
  // The finger goes from y 500 to 900 and the camera's y falls by more than 1: the town goes along
  // with the finger, so the camera moves the other way.
  game->drag({540, 500}, {540, 900}, 8);
  const float lifted = camera().Position().y;
  EXPECT_LT(lifted, start.y - 1);
  // No finger is down any more, so the further half unit comes from the glide alone.
  game->step(60);
  EXPECT_LT(camera().Position().y, lifted - 0.5f) << "it glides on";
  // The glide has to run out first, or the resting place that is compared below would still be
  // moving.
  game->step(120);
  const float still = camera().Position().y;
  get<ICustomizationModel>()->SetVariation("gate", "raised");
  // Five frames let the change begin before the finger comes down. The finger then stays for
  // ninety frames and lifts, and the camera has to be within 0.05 of where it stood.
  game->step(5);
  game->press({540, 900});
  game->step(90);
  game->release();
  game->step(30);
  EXPECT_NEAR(camera().Position().y, still, 0.05f) << "not by a finger that came while the town changed";
  // Twelve long drags are meant to go further than the town reaches, so that the edge decides
  // where the camera stops and not the length of the drags.
  for (int i = 0; i < 12; ++i) {
    game->drag({540, 500}, {540, 1400}, 5);
    game->step(10);
  }
  game->step(120);
  // OrthoSize is half the height of the view, so the lower border of the picture meets y = -60
  // when the centre is that much above it. A size of 12, for example, would give -48.
  EXPECT_FLOAT_EQ(camera().Position().y, -60 + seen) << "the town ends here";

  const engine::Vec3 rested = camera().Position();
  // What counts is where the finger comes down: it starts on the button and then travels 300
  // pixels, enough to move the town had it started beside it.
  game->drag(Game::centreOf(corner), Game::centreOf(corner) + engine::Vec2{0, 300}, 8);
  game->step(30);
  EXPECT_EQ(camera().Position(), rested) << "a finger on a button moves nothing";
  // The app is paused before the restart, and the new game must bring the camera back to the same
  // place. That place is far from the starting point (0, -10, 0), so it can only come from what
  // was stored.
  engine::App::current().setPaused(true);
  restart();
  waitForTown();
  EXPECT_EQ(camera().Position(), rested);
  using Dunmere::Map::MapCameraPersistance;
  // NaN fails every ordered comparison, so holding a position between two edges by comparing
  // doesn't reliably stop it. Load has to leave the camera where it is.
  QuellarPlayerPrefs::SetFloat(MapCameraPersistance::POSITION_Y, std::nanf(""));
  MapCameraPersistance(&camera()).Load();
  EXPECT_EQ(camera().Position(), rested) << "no number is no place";
}

TEST_F(Town, GrowsAroundThePointBetweenTwoFingers) {
  startAt(12);
  waitForTown();
  using K = engine::input::Happening::Kind;
  // The fingers lie on opposite sides of the middle, at middle plus and minus apart times far.
  // With far 1.5 that is (825, 1190) and (375, 1010). The middle stays put, so the fingers zoom
  // without dragging.
  const engine::Vec2 middle{600, 1100}, apart{150, 60};
  auto put = [&](K kind, float far) {
    // 71 and 72 tell the two fingers apart; both events come before the next frame, so the game
    // sees the pair move together.
    engine::input::happen({kind, middle + apart * far, 71, {}});
    engine::input::happen({kind, middle - apart * far, 72, {}});
    game->step(2);
  };
  put(K::FingerDown, 1.5f);
  put(K::FingerMove, 1.4f);  // past the threshold
  // Measured after the threshold has been passed, so that the comparison covers nothing but the
  // zoom itself.
  const engine::Vec3 below = camera().ScreenToWorldPoint(middle);
  const float seen = camera().OrthoSize();
  // The spread grows from 1.4 to 1.7, so a size that follows it shrinks to 1.4 / 1.7, about 0.82
  // of what it was. That is below the 0.85 asked for.
  for (float far : {1.5f, 1.6f, 1.7f}) put(K::FingerMove, far);
  EXPECT_LT(camera().OrthoSize(), seen * 0.85f);
  EXPECT_NEAR(camera().ScreenToWorldPoint(middle).x, below.x, 0.01f);
  EXPECT_NEAR(camera().ScreenToWorldPoint(middle).y, below.y, 0.01f);
  // Going from 1.7 to 0.3 would make the view more than five times as large, so the limit of 10
  // takes over.
  put(K::FingerMove, 0.3f);
  EXPECT_FLOAT_EQ(camera().OrthoSize(), 10) << "as far away as it goes";
  // With no distance between the fingers, a ratio of spreads would divide by zero. The frames
  // after the release give a bad number time to reach the camera before the last check.
  put(K::FingerMove, 0);  // one pixel for both
  put(K::FingerUp, 0);
  game->step(60);
  EXPECT_TRUE(std::isfinite(camera().OrthoSize()) && std::isfinite(camera().Position().x));
}

// The picture of it is only there until the town has been loaded.
TEST_F(Town, IsThereAgainAfterAnotherTab) {
  startAt(12);
  waitForTown();
  // The factory is kept across the tab changes, while the camera is asked for anew each time.
  auto& cameras = *get<Dunmere::Map::IMapCameraFactory>();
  // Place and size differ from those of a fresh town, so a camera that merely started over would
  // be noticed.
  const engine::Vec3 here{1, -30, 0};
  camera().SetOrthoSize(7);
  camera().SetPosition(here);
  for (const char* tab : {"Shop", "Settings"}) {
    tapNamed(std::string(tab) + "TabButton");
    game->step(60);
    // Behind another tab there is no current camera, so camera() must wait until the home tab is
    // back.
    EXPECT_FALSE(cameras.TryGetCurrentCamera());
    tapNamed("HomeTabButton");
    game->step(60);
    ASSERT_TRUE(cameras.TryGetCurrentCamera());
    EXPECT_EQ(camera().Position(), here) << "where the player left it";
    EXPECT_EQ(camera().OrthoSize(), 7);
    // The picture stays in the tree and is switched off, which is why it can still be looked up
    // and asked.
    EXPECT_FALSE(game->object("MainView/ContentLocation/HomeTabContent/Harbour")->active());
  }
}

// Told in one line; the home screen comes up, tasks stay open, and a level can be played.
TEST_F(Town, IsMissedWhenAnAreaIsDamaged) {
  namespace fs = std::filesystem;
  // An empty scene means that the area is left out altogether. The other text breaks off inside a
  // key, so the area is there but can't be parsed. The second field is what the error has to
  // mention.
  const struct {
    std::string scene, told;
  } cases[] = {{"", "did not come with the game"}, {R"({"objects":[{"na)", "map-deep.scene.json"}};
  for (const auto& [scene, told] : cases) {
    SCOPED_TRACE(told);
    const Folder damaged;
    // The target of a symbolic link is resolved from the folder of the link, so a relative path to
    // the content would lead nowhere from inside the copy.
    const fs::path whole = fs::absolute("build/content"), copy = damaged.path();
    // Scenes is a real folder, so that its bundles can be linked one by one. Linking it whole
    // would bring the good map-deep along, and the write below would land in the real content.
    fs::create_directories(copy / "streaming/Scenes");
    fs::create_symlink(whole / "resources", copy / "resources");
    for (const char* kept : {"streaming/Levels", "streaming/generated.assetbundle"})
      fs::create_symlink(whole / kept, copy / kept);
    // The stem drops the extension, so map-deep.assetbundle is compared as map-deep and left out.
    for (const auto& bundle : fs::directory_iterator(whole / "streaming/Scenes"))
      if (bundle.path().stem() != "map-deep")
        fs::create_symlink(bundle, copy / "streaming/Scenes" / bundle.path().filename());
    if (!scene.empty()) damaged.write("streaming/Scenes/map-deep.assetbundle/map-deep.scene.json", scene);
    // Must be set before startAt, which brings up the game on this copy.
    content = copy;
    startAt(12);
    ASSERT_TRUE(isHome());
    choose();
    game->tap("ChooseTaskView/Panel/Tasks/0");
    game->step(90);
    EXPECT_EQ(look("lamp"), "") << "it waits for the town";
    get<IMainLevelStarter>()->TryStartLevel();
    EXPECT_TRUE(levelscreen::enter(*game));
    // Everything that isn't plain is gathered, and ElementsAre wants exactly these two messages in
    // this order. One more warning or error from the damaged area fails the test.
    std::vector<std::string> errors;
    for (const Game::Line& line : game->log)
      if (line.type != engine::LogType::Plain) errors.push_back(line.text);
    ASSERT_THAT(errors, testing::ElementsAre(testing::AllOf(testing::StartsWith("The town can't be shown"),
                                                            testing::HasSubstr(told)),
                                             testing::StartsWith("No map camera found")));
    // The game must go before the round ends, since the content it runs on lies in the folder that
    // leaves scope here.
    game.reset();
  }
}

// First gathers each prop's id together with each look it has, such as lamp and lit, and then goes
// through the tasks of the tree. A pair that isn't in the set would be a task asking for something
// the scene can't show.
TEST_F(Town, HasEveryLookThatATaskMayAskFor) {
  startAt(12);
  ASSERT_TRUE(isHome());
  std::set<std::pair<std::string, std::string>> looks;
  for (engine::Object* root : engine::Scene::current().roots())
    for (auto* prop : root->getAllBelow<Dunmere::Props::Prop>(true))
      for (const std::string& look : prop->GetVariations()) looks.emplace(prop->id, look);
  // The cast is to a reference, so a task of another type throws and fails the test instead of
  // being passed over.
  for (auto* task : get<QuellarModules::Tasks::ITaskTreeProvider>()->GetTaskTree()->GetTasks())
    for (const auto& change : dynamic_cast<QuellarModules::Tasks::StoryTaskData&>(*task).Props)
      EXPECT_TRUE(looks.contains({change.PropId, change.VariationId}))
          << task->Id << " wants " << change.PropId << " to be " << change.VariationId;
}

TEST_F(Town, ATaskIsBoughtWithAFingerAndChangesTheTown) {
  startAt(12);
  ASSERT_TRUE(isHome());
  get<IInventoryService>()->Set("Amber", 500, "");
  // Declared before the token, so the listener that writes to it goes first. The comparison adds 1
  // for the sound looked for and 0 for others.
  int heard = 0;
  engine::ScopedToken listening = DunmereGameBoard::SoundWhenShown::Appeared.add(
      [&heard](const auto& sound) { heard += sound.EffectName() == "task-done"; });
  choose();
  // The spot is taken while the view is still open, because its path may be gone after Close. The
  // second tap then falls on the same pixels while the view is closing.
  const engine::Vec2 task = Game::centreOf("ChooseTaskView/Panel/Tasks/0");
  game->tap("ChooseTaskView/Panel/Close");
  game->tap(task);
  game->step(300);
  EXPECT_EQ(look("lamp"), "") << "nothing is chosen in a view that closes";
  // Each round names the prop, its look afterwards and how many tasks follow. Lighting the lamp
  // opens one task, the gate, which is then at Tasks/0 in the second round; raising the gate opens
  // two.
  for (const auto& [prop, changed, opened] : {std::tuple{"lamp", "lit", 1}, {"gate", "raised", 2}}) {
    choose();
    picture(std::string("choose-") + prop);
    game->tap("ChooseTaskView/Panel/Tasks/0");
    ASSERT_TRUE(game->runUntil([&] { return look(prop) == changed; }, 1200)) << prop;
    game->step(20);
    picture(std::string("town-changes-") + prop);
    EXPECT_TRUE(game->runUntil([&] { return game->object(newTasks)->place()->childCount() == opened; }, 200))
        << "what follows flies in";
    game->step(200);
    picture(std::string("town-after-") + prop);
  }
  EXPECT_EQ(amber(), 400) << "the lamp is free, the gate costs 100";
  EXPECT_EQ(heard, 2) << "each change is heard";
  restart();
  ASSERT_TRUE(isHome());
  EXPECT_EQ(look("gate"), "raised");
  EXPECT_EQ(amber(), 400);
  get<IMainProgressionModelWriter>()->SetProgress(4);
  get<IMainLevelStarter>()->TryStartLevel();
  ASSERT_TRUE(levelscreen::enter(*game));
  // The path spells the prop and its look, so the object lit under lamp being active means that
  // the saved look was applied to the sea too.
  EXPECT_TRUE(game->object("Sea/lamp/lit")->active()) << "it stands behind the levels too";
}

TEST_F(Town, ShowsAtOnceWhatWasMendedOnAnotherPhone) {
  startAt(12);
  waitForTown();
  get<IInventoryService>()->Set("Amber", 500, "");
  auto& settings = *get<IUserSettings>();
  const std::string badge = std::string(corner) + "/Pulse/Badge/Count";
  EXPECT_FALSE(shown(badge)) << "only the lamp can be lit, and for nothing";
  // Starts as a copy of this phone's own settings, so that the other phone differs in nothing but
  // the two tables changed below: the looks of the props and the completed tasks.
  QuellarModules::UserSettings::UserSettingsDTO theirs;
  settings.UserSettingsToHashTable(theirs.PrivateSettings, theirs.PublicSettings);
  theirs.PrivateSettings["props"].asTable()->set("cv", jsonDecode(R"({"lamp":"lit","jetty":"mended"})"));
  theirs.PrivateSettings["tasktree"].asTable()->set("td",
                                                    jsonDecode(R"({"dunmere":{"completed":["lamp"]}})"));
  // One frame is all the town gets to show the merged data. The second call merges the same data
  // again, which is then older than the change made here.
  auto synchronize = [&] {
    dynamic_cast<QuellarModules::UserSettings::IDataMerger&>(settings).MergeLocalWithData(theirs);
    settings.SettingsSynced();
    game->step();
  };
  // Asks the animator in the town what it is playing. look would tell what the model holds, even
  // if the town hadn't followed.
  auto stands = [&](const char* prop) {
    auto* found = get<ICustomizableVisualizerRegistry>()->TryGetVisualizer(prop);
    return found->object()->get<engine::Animator>()->current();
  };
  synchronize();
  EXPECT_EQ(stands("lamp"), "lit");
  EXPECT_EQ(stands("jetty"), "mended");
  // The lamp now counts as completed and the gate comes next; 500 amber covers its price of 100,
  // so there is something to buy.
  EXPECT_TRUE(shown(badge));
  get<ICustomizationModel>()->SetVariation("jetty", "moored");
  synchronize();
  EXPECT_EQ(stands("jetty"), "moored") << "the cloud has nothing newer";
}

TEST_F(Town, WithoutTheAmberNothingIsBoughtAndALevelIsOffered) {
  startAt(12);
  ASSERT_TRUE(isHome());
  // With the lamp done, the first task is the gate at 100 amber, and 99 is one short.
  get<QuellarModules::Tasks::ITaskTreeProvider>()->GetTaskTree()->CompleteTask("lamp");
  get<IInventoryService>()->Set("Amber", 99, "");
  restart();
  choose();
  // In both rounds Play is pressed right after the answer. After Close it must not count: the task
  // view has to be still open, as the next round taps the task again. After Play the task view is
  // gone and the level is offered.
  for (const char* answer : {"Close", "Play"}) {
    game->tap("ChooseTaskView/Panel/Tasks/0");
    game->step(60);
    ASSERT_TRUE(game->object("NotEnoughCurrencyView")) << "the task can be chosen again";
    picture("not-enough-amber");
    game->tap(std::string("NotEnoughCurrencyView/Panel/") + answer);
    game->tap("NotEnoughCurrencyView/Panel/Play");
    game->step(60);  // the first press counts
    EXPECT_FALSE(game->object("NotEnoughCurrencyView"));
  }
  EXPECT_FALSE(game->object("ChooseTaskView"));
  EXPECT_TRUE(game->object("PreAttemptViewCollectGoal"));
  EXPECT_EQ(amber(), 99);
  EXPECT_EQ(look("gate"), "");
}

TEST_F(Town, ATaskIsDoneThoughNobodyWatches) {
  startAt(12);
  ASSERT_TRUE(isHome());
  choose();
  game->tap("ChooseTaskView/Panel/Tasks/0");
  ASSERT_TRUE(game->runUntil([&] { return !game->object("ChooseTaskView"); }));
  game->step(10);
  // The tab changes ten frames after the task view has gone, and ten frames later the model must
  // already say lit. The purchase test allows up to 1200 frames for the same change when it is
  // watched.
  tapNamed("SettingsTabButton");
  game->step(10);
  EXPECT_EQ(look("lamp"), "lit");
}

// Killed in any frame, the player has either the amber or the task.
TEST_F(Town, ATaskIsPaidAndDoneOrNeither) {
  startAt(12);
  ASSERT_TRUE(isHome());
  auto tree = get<QuellarModules::Tasks::ITaskTreeProvider>()->GetTaskTree();
  // The lamp is free, so it is done beforehand and the purchase is the gate for 100 amber: there
  // must be a payment for the two halves to come apart.
  tree->CompleteTask("lamp");
  get<IInventoryService>()->Set("Amber", 500, "");
  restart();
  choose();
  game->tap("ChooseTaskView/Panel/Tasks/0");
  const Folder kept;
  int copies = 0;
  std::string last;
  // Every frame is written to disk, and the whole folder is copied whenever the store differs from
  // the last one seen. Each numbered copy is what a game killed in that frame would leave behind.
  for (int frame = 0; frame < 300; ++frame) {
    game->step();
    engine::storage::saveToDisk();
    if (auto now = engine::resources::readFile(folder.path() + "/store.json"); now != last) {
      last = now;
      Folder::copy(folder.path(), kept.path() + "/" + std::to_string(copies++));
    }
  }
  // The purchase must have changed the store at least once after the first copy, or there would be
  // no step between before and after to check.
  ASSERT_GE(copies, 2);
  EXPECT_EQ(amber(), 400);
  for (int i = 0; i < copies; ++i) {
    SCOPED_TRACE(i);
    // The running game ends before its folder is replaced, so that it can't write over the copy,
    // and the next one starts from the copy's state.
    game.reset();
    Folder::copy(kept.path() + "/" + std::to_string(i), folder.path());
    start();
    ASSERT_TRUE(isHome());
    const bool done = get<QuellarModules::Tasks::ITaskTreeProvider>()->GetTaskTree()->IsTaskCompleted("gate");
    // Either the gate is done, with 400 amber and raised, or it isn't, with 500 and no look. A
    // mixture such as 400 amber without the task fails.
    EXPECT_EQ(amber(), done ? 400 : 500);
    EXPECT_EQ(look("gate"), done ? "raised" : "");
  }
}

// The town comes and goes with each level.
TEST_F(Town, FiftyTripsIntoALevelLeaveMemoryWhereItWasLong) {
  startAt(3);
  levelscreen::forgoDynamicLessons();
  ASSERT_TRUE(isHome());
  auto travel = [this](int times) {
    for (int i = 0; i < times; ++i) {
      // Lives are filled up before each trip, so that a long series doesn't end for want of them.
      get<IInventoryService>()->Set("Life", 5, std::nullopt);
      game->step(60);
      game->tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
      EXPECT_TRUE(levelscreen::enter(*game));
      for (const char* button : {"Pause", "Quit"}) {
        tapNamed(button);
        game->step(40);
      }
      EXPECT_TRUE(game->runUntil([this] { return game->object("MainView") && !levelscreen::board(); }, 1200));
      EXPECT_TRUE(isHome());
      // The lines of the log would otherwise pile up from trip to trip and be counted as memory in
      // use.
      game->log.clear();
    }
    return memoryInUse();
  };
  // The first ten trips fill what is loaded once and kept, so the measure starts after them. The
  // fifty that follow may add less than 1 MB together, about 0.02 MB a trip.
  const double before = travel(10), after = travel(50);
  std::printf("%.1f MB after ten trips, %.1f MB after sixty\n", before, after);
  EXPECT_LT(after, before + 1);
}

// Who has won the last level lights the lighthouse, and is thanked; the episode that follows has no tasks
// yet.
TEST_F(Town, ShinesOneDay) {
  // Progress counts the levels already won, so the number of all names leaves none to play.
  startAt(static_cast<std::int32_t>(play::names().size()));
  ASSERT_TRUE(game->runUntil([this] { return shown("OutOfContentView/Board/Reset"); }, 1200));
  EXPECT_FALSE(game->object("MainView"));
  auto tree = get<QuellarModules::Tasks::ITaskTreeProvider>()->GetTaskTree();
  // Everything but the lighthouse is completed, so it is the one task on offer, and the 300 amber
  // are exactly its price: nothing is left afterwards.
  for (auto* task : tree->GetTasks())
    if (task->Id != "lighthouse") tree->CompleteTask(task->Id);
  get<IInventoryService>()->Set("Amber", 300, "");
  game->step(60);
  picture("end-of-the-charts");
  game->tap("OutOfContentView/Board/Reset");
  game->tap({540, 800});
  waitForTown();
  EXPECT_FALSE(game->object("OutOfContentView"));
  const std::string interface = "MainView/ContentLocation/HomeTabContent/Interface";
  EXPECT_EQ(game->object(interface + "/PlayLevel")->place()->childCount(), 0);
  EXPECT_FALSE(shown(interface + "/ChestTrack"));
  picture("home-without-levels");

  choose();
  game->tap("ChooseTaskView/Panel/Tasks/0");
  ASSERT_TRUE(game->runUntil([&] { return look("lighthouse") == "lit"; }, 1800));
  game->step(150);
  picture("lighthouse");
  EXPECT_FLOAT_EQ(game->object(interface)->get<engine::CanvasGroup>()->alpha(), 0)
      << "nothing stands before it while it changes";
  game->step(240);
  EXPECT_EQ(amber(), 0);

  const std::int32_t coins = get<IInventoryService>()->GetAmount("Coin");
  game->tap(corner);
  game->step(90);
  ASSERT_EQ(game->object("ChooseTaskView/Panel/Tasks")->place()->childCount(), 1);
  // The entry is taken as the first child and tapped by its own path, so the test doesn't depend
  // on what it is called.
  game->tap(game->object("ChooseTaskView/Panel/Tasks")->place()->child(0)->object()->path());
  game->step(240);
  ASSERT_TRUE(game->object("TownShinesView"));
  picture("town-shines");
  EXPECT_EQ(game->object("TownShinesView/Speech/Message")->get<engine::Text>()->text(),
            "The storm is only a story now. Dunmere thanks you!");
  EXPECT_EQ(get<IInventoryService>()->GetAmount("Coin"), coins + 1000);
  // The centre is taken once, before the view goes. The second tap falls on a view that is
  // closing, and the coins are counted again at the end to show that the thousand came once.
  const engine::Vec2 thanks = Game::centreOf("TownShinesView/FirstButton");
  game->tap(thanks);
  game->tap(thanks);
  game->step(90);
  EXPECT_FALSE(game->object("TownShinesView"));
  // The corner is tapped twice in each round but one press of FirstButton must leave no dialog, so
  // the second tap may not open another. The second round shows that the message can be called up
  // again.
  for (int i = 0; i < 2; ++i) {
    EXPECT_FALSE(shown(std::string(corner) + "/Pulse/Badge/Count"));
    const engine::Vec2 at = Game::centreOf(corner);
    game->tap(at);
    game->tap(at);
    game->step(90);
    ASSERT_TRUE(game->object("BasicDialogView"));
    EXPECT_EQ(game->object("BasicDialogView/Panel/Message")->get<engine::Text>()->text(),
              "There will be more to mend soon.");
    game->tap("BasicDialogView/Panel/FirstButton");
    game->step(90);
    EXPECT_FALSE(game->object("BasicDialogView"));
  }
  EXPECT_EQ(get<IInventoryService>()->GetAmount("Coin"), coins + 1000);
}

}  // namespace
