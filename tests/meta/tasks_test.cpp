/*
 * Checks the tasks of the town, what they cost, how they are counted and how props change their
 * looks. The fixture boots a game and takes services from its container, so the tasks, the
 * inventory and the customisation in a test are the ones the game itself uses. One test needs no
 * game: it builds a small task tree from JSON, with its own storage and events, and follows what
 * completing a task does.
 */
#include <gmock/gmock.h>

#include <random>

#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "foundation/json/JsonSerializer.h"
#include "meta/economy/chests/ChestsModel.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/world/customisation/Customization.h"
#include "meta/world/map/Props.h"
#include "meta/world/tasks/TaskViews.h"
#include "support/Game.h"

namespace {

using namespace QuellarModules::TaskSystem;
using namespace QuellarModules::Tasks;
using testing::ElementsAre;

// Each test gets a game of its own, started at the "Boot" scene. The constructor waits for the
// container, because get() dereferences it without looking.
class Tasks : public testing::Test {
 protected:
  Tasks() {
    EXPECT_TRUE(game.runUntil([] { return Dunmere::BootStrapping::Boot::Container() != nullptr; }));
  }
  template <class T>
  T& get() {
    return *Dunmere::BootStrapping::Boot::Container()->Resolve<T>();
  }
  Game game{{.scene = "Boot"}};
};

// In whatever order they are taken: one to three are open, and the amber of the chests pays for them exactly.
TEST_F(Tasks, AreAllDoneWithTheAmberOfTheChests) {
  auto config = get<QuellarModules::Configuration::IConfigurationGetterFactory>()
                    .GetConfiguration<Dunmere::Chests::ChestRewardsConfig>()
                    .Get();
  // Adds up the amber of every reward in every chest; this sum is the whole budget of a round.
  std::int32_t amber = 0;
  for (const auto& chest : config->Chests)
    for (const auto& gift : chest.Rewards)
      for (const GameItemAmount& item : gift.Rewards->GameItemsPackage->Items)
        if (item.Id == GameItemId("Inventory", "Amber")) amber += item.Amount;

  // The seed is fixed, so the twenty orders are the same on each run and a failure can be
  // repeated.
  std::mt19937 random(3);
  for (int round = 0; round < 20; ++round) {
    auto tree = get<ITaskTreeProvider>().GetTaskTree();
    // A round begins with the chests' sum and nothing more. Falling short fails at the ASSERT_LE
    // below, and a remainder fails at the final check for 0.
    get<IInventoryService>().Set("Amber", amber, std::nullopt);
    while (tree->AnyLeft()) {
      auto open = tree->GetActiveTasks();
      EXPECT_LE(open.size(), 3u);
      // The modulo needs at least one open task, so a tree with work left must never be without
      // one. The cast to a reference throws if the task is of another kind.
      auto& task = dynamic_cast<StoryTaskData&>(*open[random() % open.size()]);
      // A task without a cost is completed without paying.
      if (auto cost = get<ITaskCostCalculator>().TryGetCostFromTask(task)) {
        ASSERT_LE(*cost, get<ITaskCurrencyProvider>().GetTaskCurrencyAmount());
        get<ITaskCurrencyProvider>().PayForTask(task, *cost);
      }
      tree->CompleteTask(task.Id);
    }
    EXPECT_EQ(tree->Progress(), tree->NumTasks());
    EXPECT_EQ(get<IInventoryService>().GetAmount("Amber"), 0);
    // Everything is undone again, so that the next round finds all the tasks left to do.
    for (TaskData* task : tree->GetTasks()) tree->UncompleteTask(task->Id);
  }
}

TEST_F(Tasks, AThingToMendTellsItsLooks) {
  // The clips and the states are locals that the animator gets by address, which is why the bridge
  // is destroyed by hand at the end of the test, while they still exist.
  engine::AnimationClip gap, whole;
  gap.name = "gap";
  whole.name = "whole";
  engine::AnimatorStates states;
  states.layers = {{.states = {{.name = "Gap", .clip = &gap}, {.name = "Whole", .clip = &whole}}}};
  auto* bridge = Object::create("Bridge")->add<Dunmere::Props::Prop>();
  bridge->id = "bridge";
  // The animator is fetched without having been added here, so adding the Prop has to bring one
  // along.
  bridge->object()->get<engine::Animator>()->setStates(&states);

  auto& registry = get<QuellarModules::RemodraCustomization::ICustomizablesRegistry>();
  bridge->RegisterCustomizables(registry);
  auto* looks = registry.TryGetCustomizableFromId("bridge");
  ASSERT_TRUE(looks);
  EXPECT_THAT(registry.IterateAllCustomizables(), ElementsAre(looks));
  // The first state gives the default. The expected ids are written like the clips, "gap" and
  // "whole", not like the states "Gap" and "Whole".
  EXPECT_EQ(looks->DefaultVariation()->Id(), "gap");
  EXPECT_EQ(looks->Variations().size(), 2u);
  EXPECT_EQ(looks->GetVariation("whole")->Name(), "whole");
  EXPECT_FALSE(looks->GetVariation("unheard of"));
  // Two preferred ids go in and one is taken out, so "whole" alone remains.
  registry.AddPreferredVariationIds("bridge", {"gap", "whole"});
  registry.RemovePreferredVariationIds("bridge", {"gap"});
  EXPECT_THAT(*registry.TryGetPreferredVariationIds("bridge"), ElementsAre("whole"));
  registry.RemoveCustomizable(*looks);
  EXPECT_FALSE(registry.TryGetCustomizableFromId("bridge"));
  engine::destroyNow(bridge->object());
}

TEST(TaskTrees, AnswerFromWhatIsDone) {
  // B waits for A, C waits for A and B, and D has an empty list. A has no entry at all, which must
  // mean the same as an empty one: both A and D are open at the start.
  auto data = *JsonSerializer::HashtableToObject<TaskTreeData>(engine::Value(jsonDecode(
      R"({"id": "t", "tasks": [{"id": "A"}, {"id": "B"}, {"id": "C"}, {"id": "D"}],
          "dependencies": {"B": ["A"], "C": ["A", "B"], "D": []}})")));
  struct Memory final : IStateStorage<TaskTreeStateData> {
    TaskTreeStateData state;
    // The count lives outside, because the tree takes ownership of the storage and the test still
    // has to read it.
    int* saves;
    explicit Memory(int* saves) : saves(saves) {}
    TaskTreeStateData& State() override { return state; }
    void Save() override { ++*saves; }
  };
  struct Events final : ITaskEvents {
  } events;
  int saves = 0;
  TaskTree tree(data, std::make_unique<Memory>(&saves), events);
  std::string told;
  // The handler runs when the task already counts as completed but nothing has been saved. The
  // check for 0 holds because the tree completes just one task in this test.
  events.TaskCompleted.add([&](const std::string& id, ITaskTree& which, const std::string& task) {
    told += id + task + (which.IsTaskCompleted(task) ? "+" : "-");
    EXPECT_EQ(saves, 0) << "before it is saved";
  });
  EXPECT_THAT(tree.GetActiveTaskIds(), ElementsAre("A", "D"));
  EXPECT_EQ(tree.GetRoots().size(), 2u);
  tree.CompleteTask("A");
  EXPECT_EQ(told, "tA+");
  EXPECT_EQ(saves, 1);
  // With A done, B opens; C still waits for B.
  EXPECT_THAT(tree.GetActiveTaskIds(), ElementsAre("B", "D"));
  EXPECT_THAT(tree.GetLastCompletedTaskIds(), ElementsAre("A"));
  EXPECT_EQ(tree.GetDependingTasks("A").size(), 2u);
  // One of four tasks is done.
  EXPECT_FLOAT_EQ(tree.NormalizedProgress(), 0.25f);
  // A is reached twice, directly and through B, but is listed once.
  EXPECT_THAT(TaskTreeDependenciesResolver(data).FindAllDependenciesOfTask("C"), ElementsAre("B", "A"));
  // C is the last one, although D stands at the end of the list.
  EXPECT_EQ(TaskTreeTaskFinder(data).TryFindLastTask()->Id, "C");
  TaskTreeIndexCalculator numbers;
  // The numbers fit a count level by level: A 0, D 1, B 2, C 3.
  EXPECT_EQ(numbers.CalculateIndexFromTaskId(tree, "D"), 1);
  EXPECT_EQ(numbers.CalculateIndexFromTaskId(tree, "C"), 3);
  data.Id = "unsound";
  data.Dependencies["C"] = {"nobody"};
  // Asked twice, so that a first failure may not leave something behind that lets the second call
  // succeed.
  for (int time = 1; time <= 2; ++time)
    EXPECT_THROW(numbers.CalculateIndexFromTaskId(tree, "C"), engine::MissingKeyError) << time;

  // Merging joins the completed tasks: {A, B} with {B, C} gives A, B, C with B only once, and a
  // tree known only to the other side is taken over.
  TaskTreePersistableState own, cloud;
  own.TaskTreesData["t"].CompletedTaskIds = {"A", "B"};
  cloud.TaskTreesData["t"].CompletedTaskIds = {"B", "C"};
  cloud.TaskTreesData["u"].CompletedTaskIds = {"X"};
  own.MergeFromOther(cloud, nullptr);
  EXPECT_THAT(own.TaskTreesData["t"].CompletedTaskIds, ElementsAre("A", "B", "C"));
  EXPECT_THAT(own.TaskTreesData["u"].CompletedTaskIds, ElementsAre("X"));
}

TEST_F(Tasks, AreCountedOnABadge) {
  auto* badge = engine::Object::create("Badge");
  // Kept inactive until its fields are set and two tasks are done, so the widget finds everything
  // in place when it is switched on.
  badge->setActive(false);
  auto* widget = badge->add<ActiveTaskCountWidget>();
  widget->visualRoot = engine::Object::create("Count", badge->place());
  widget->label = widget->visualRoot->add<engine::Text>();
  auto tree = get<ITaskTreeProvider>().GetTaskTree();
  tree->CompleteTask("lamp");
  tree->CompleteTask("gate");
  badge->setActive(true);
  EXPECT_EQ(widget->label->text(), "2");
  // The badge stays active here, so the widget has to follow the completed tasks by itself and
  // hide its count once none is open.
  for (TaskData* task : tree->GetTasks())
    if (!tree->IsTaskCompleted(task->Id)) tree->CompleteTask(task->Id);
  EXPECT_FALSE(widget->visualRoot->active());
}

TEST_F(Tasks, ChangeTheLooksOfProps) {
  auto& model = get<ICustomizationModel>();
  std::string told;
  model.VariationChanged.add([&](const std::string& id, const std::string& old, const std::string& now) {
    told += id + ":" + old + ">" + now + " ";
  });
  // Nothing was chosen before, and the event then names the new look as the old one too:
  // "raised>raised".
  model.SetVariation("gate", "raised");
  model.SetVariation("gate", "sunk");
  EXPECT_EQ(told, "gate:raised>raised gate:raised>sunk ");
  // From here changes are provisional, and a second start before the stop throws. Stopping with
  // false drops "raised" and brings back "sunk".
  model.StartNonPersistedState();
  EXPECT_THROW(model.StartNonPersistedState(), engine::Error);
  model.SetVariation("gate", "raised");
  EXPECT_EQ(model.TryGetVariation("gate"), "raised");
  model.StopNonPersistedState(false);
  EXPECT_EQ(model.TryGetVariation("gate"), "sunk");
  EXPECT_EQ(model.TryGetVariation("bell"), std::nullopt);
}

}  // namespace
