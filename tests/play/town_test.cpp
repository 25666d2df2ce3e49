#include <gmock/gmock.h>

#include <set>

#include "board/rules/Goals.h"
#include "engine/canvas/Button.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/world/customisation/Customization.h"
#include "meta/world/map/MapCamera.h"
#include "meta/world/map/Props.h"
#include "meta/world/tasks/Tasks.h"
#include "play/mainlevels/MainLevels.h"
#include "support/HomeScreen.h"
#include "support/Memory.h"

namespace {

// The town behind the home tab.
class Town : public HomeScreen {
 protected:
  static constexpr const char* corner =
      "MainView/ContentLocation/HomeTabContent/Interface/TaskCorner/TaskButton";
  std::string look(const char* prop) {
    return get<QuellarModules::RemodraCustomization::ICustomizationModel>()->TryGetVariation(prop).value_or(
        "");
  }
  std::int32_t amber() { return get<IInventoryService>()->GetAmount("Amber"); }
  void tapNamed(std::string_view button) {
    for (engine::Object* root : engine::Scene::current().roots())
      for (auto* found : root->getAllBelow<engine::Button>())
        if (found->object()->name() == button) return game->tap(found->object()->path());
  }
  void choose() {
    ASSERT_TRUE(game->runUntil([&] { return isHome() && game->object(corner); }));
    game->step(60);
    game->tap(corner);
    ASSERT_TRUE(game->runUntil([this] { return game->object("ChooseTaskView/Panel/Tasks/0") != nullptr; }));
    game->step(60);
  }
};

TEST_F(Town, StandsBehindTheHomeTabAndMovesUnderTheFinger) {
  startAt(12);
  ASSERT_TRUE(isHome());
  game->step(60);
  picture("town");
  auto& cameras = *get<Dunmere::Map::IMapCameraFactory>();
  ASSERT_TRUE(game->runUntil([&] { return cameras.TryGetCurrentCamera() != nullptr; }));
  game->step(30);
  const auto before = cameras.TryGetCurrentCamera()->Position();
  game->drag({540, 900}, {240, 800}, 12);
  game->step(60);
  picture("town-moved");
  EXPECT_NE(cameras.TryGetCurrentCamera()->Position(), before);
}

TEST_F(Town, HasEveryLookThatATaskMayAskFor) {
  startAt(12);
  ASSERT_TRUE(isHome());
  std::set<std::pair<std::string, std::string>> looks;
  for (engine::Object* root : engine::Scene::current().roots())
    for (auto* prop : root->getAllBelow<Dunmere::Props::Prop>(true))
      for (const std::string& look : prop->GetVariations()) looks.emplace(prop->id, look);
  for (auto* task : get<QuellarModules::Tasks::ITaskTreeProvider>()->GetTaskTree()->GetTasks())
    for (const auto& change : dynamic_cast<QuellarModules::Tasks::StoryTaskData&>(*task).Props)
      EXPECT_TRUE(looks.contains({change.PropId, change.VariationId}))
          << task->Id << " wants " << change.PropId << " to be " << change.VariationId;
}

TEST_F(Town, ATaskIsBoughtWithAFingerAndChangesTheTown) {
  startAt(12);
  ASSERT_TRUE(isHome());
  get<IInventoryService>()->Set("Amber", 500, "");
  for (const auto& [prop, changed] : {std::pair{"lamp", "lit"}, {"gate", "raised"}}) {
    choose();
    picture(std::string("choose-") + prop);
    game->tap("ChooseTaskView/Panel/Tasks/0");
    ASSERT_TRUE(game->runUntil([&] { return look(prop) == changed; }, 1200)) << prop;
    game->step(20);
    picture(std::string("town-changes-") + prop);
    game->step(200);
    picture(std::string("town-after-") + prop);
  }
  EXPECT_EQ(amber(), 400) << "the lamp is free, the gate costs 100";
  restart();
  ASSERT_TRUE(isHome());
  EXPECT_EQ(look("gate"), "raised");
  EXPECT_EQ(amber(), 400);
}

// Killed in any frame, the player has either the amber or the task.
TEST_F(Town, ATaskIsPaidAndDoneOrNeither) {
  startAt(12);
  ASSERT_TRUE(isHome());
  auto tree = get<QuellarModules::Tasks::ITaskTreeProvider>()->GetTaskTree();
  tree->CompleteTask("lamp");
  get<IInventoryService>()->Set("Amber", 500, "");
  restart();
  choose();
  game->tap("ChooseTaskView/Panel/Tasks/0");
  const Folder kept;
  int copies = 0;
  std::string last;
  for (int frame = 0; frame < 300; ++frame) {
    game->step();
    engine::storage::saveToDisk();
    if (auto now = engine::resources::readFile(folder.path() + "/store.json"); now != last)
      last = now, Folder::copy(folder.path(), kept.path() + "/" + std::to_string(copies++));
  }
  ASSERT_GE(copies, 2);
  EXPECT_EQ(amber(), 400);
  for (int i = 0; i < copies; ++i) {
    SCOPED_TRACE(i);
    game.reset();
    Folder::copy(kept.path() + "/" + std::to_string(i), folder.path());
    start();
    ASSERT_TRUE(isHome());
    const bool done = get<QuellarModules::Tasks::ITaskTreeProvider>()->GetTaskTree()->IsTaskCompleted("gate");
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
      get<IInventoryService>()->Set("Life", 5, std::nullopt);
      game->step(60);
      game->tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
      EXPECT_TRUE(levelscreen::enter(*game));
      for (const char* button : {"Pause", "Quit"}) tapNamed(button), game->step(40);
      EXPECT_TRUE(game->runUntil([this] { return game->object("MainView") && !levelscreen::board(); }, 1200));
      EXPECT_TRUE(isHome());
      game->log.clear();
    }
    return memoryInUse();
  };
  const double before = travel(10), after = travel(50);
  std::printf("%.1f MB after ten trips, %.1f MB after sixty\n", before, after);
  EXPECT_LT(after, before + 1);
}

}  // namespace
