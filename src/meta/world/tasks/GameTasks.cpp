/*
 * Supplies the game's own side of the task system: prices, the currency in the inventory, the
 * views and buttons, the task tree, and the flow that plays a task. Playing moves the map camera
 * to each prop, sets the prop's new variation and completes the task in the tree at the end.
 * Payment is separate from this and goes through the currency provider. Build creates the services
 * together and reads the id of the currency from an asset.
 */
#include <fmt/format.h>

#include "engine/core/Environment.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/world/customisation/Episodes.h"
#include "meta/world/map/MapCamera.h"
#include "meta/world/tasks/Tasks.h"

// What tasks are in this game: they cost amber, and change the town.
namespace Dunmere::Tasks {

using namespace QuellarModules::Tasks;
using Map::IMapCamera;
using Map::IMapCameraBoundsAnimatorFactory;
using Map::IMapCameraFactory;
using Props::IPropBoundsCalculator;
using Props::Prop;
using QuellarModules::Inventory::InventoryItemMetaData;
using QuellarModules::TaskSystem::ITaskTreeFactory;
using QuellarModules::TaskSystem::TaskTreeAsset;

TYPE(StoryTaskData, JsonId{"story"})

class TaskInventoryItem final {
 public:
  void fields(Fields& f) { f("taskCurrency", taskCurrency); }
  Asset<InventoryItemMetaData> taskCurrency;
};
TYPE(TaskInventoryItem)

namespace {

class TaskAssetWrapper final : public ITaskAssets {
 public:
  IChooseTaskButton* CreateTaskButton() override {
    return Create<IChooseTaskButton>("Tasks/ChooseTaskButton");
  }
  IChooseTaskButton* CreateLastCompletedTaskButton() override {
    return Create<IChooseTaskButton>("Tasks/LastCompletedChooseTaskButton");
  }
  IChooseTaskButton* CreateCompleteEpisodeTaskButton() override {
    return Create<IChooseTaskButton>("Tasks/CompleteEpisodeButton");
  }
  // Looks for the second interface on the button's own object. The flow plays no leaving animation
  // when this gives null.
  ILastCompletedTaskButton* GetLastCompletedButton(IChooseTaskButton* button) override {
    return button->gameObject()->get<ILastCompletedTaskButton>();
  }
  IChooseTaskView* CreateChooseTaskView() override { return Create<IChooseTaskView>("Tasks/ChooseTaskView"); }
  INotEnoughCurrencyView* CreateNotEnoughCurrencyView() override {
    return Create<INotEnoughCurrencyView>("Tasks/NotEnoughCurrencyView");
  }

 private:
  template <class T>
  static T* Create(const char* path) {
    return AssetModels::Create<T>(path);
  }
};

// The price follows from the tier: tier 3 costs 300. An automatic task has no price at all, which
// is not the same as a price of 0, and so gets the free purchase controller.
class TaskCostCalculator final : public ITaskCostCalculator {
 public:
  std::optional<std::int32_t> TryGetCostFromTask(const IStoryTaskData& task) const override {
    return task.Automatic ? std::nullopt : std::optional(task.Tier * 100);
  }
};

class TaskCurrencyProvider final : public ITaskCurrencyProvider {
 public:
  TaskCurrencyProvider(std::string taskCurrencyId, IInventoryService& inventory)
      : taskCurrencyId_(std::move(taskCurrencyId)), inventory_(inventory) {
    changed_ = inventory.InventoryChanged.add([this](const QuellarModules::Inventory::ItemChangeInfo& info) {
      // Changes to other items are filtered out, so listeners hear only about the task currency.
      if (info.Item == this->taskCurrencyId_) TaskCurrencyAmountChanged();
    });
  }
  std::int32_t GetTaskCurrencyAmount() const override { return inventory_.GetAmount(taskCurrencyId_); }
  // Does not look at the balance itself; callers ask CanAffordTask first. The event comes after
  // Consume, so listeners who read the amount get the new one.
  void PayForTask(const IStoryTaskData&, std::int32_t amount) override {
    inventory_.Consume(taskCurrencyId_, amount, "Pay for task");
    TaskCurrencyAmountChanged();
  }

 private:
  std::string taskCurrencyId_;
  IInventoryService& inventory_;
  engine::ScopedToken changed_;
};

// Asks the factory on each call and keeps no tree, so callers hold the shared pointer for as long
// as they need the tree.
class TaskTreeProvider final : public ITaskTreeProvider {
 public:
  explicit TaskTreeProvider(ITaskTreeFactory& factory) : factory_(factory) {}
  std::shared_ptr<ITaskTree> GetTaskTree() override {
    return factory_.CreateFromAsset(*AssetModels::Get<TaskTreeAsset>("AllTasks"));
  }

 private:
  ITaskTreeFactory& factory_;
};

struct PlayServices {
  IMapCameraFactory& cameras;
  IMapCameraBoundsAnimatorFactory& animators;
  ICustomizableVisualizerRegistry& visualizers;
  ICustomizationModel& customization;
  IPropBoundsCalculator& propBounds;
};

// The camera goes from prop to prop, and each gets its new look.
class PlayTaskFlow final : public IFiberRunnable {
 public:
  // The task is dereferenced at once and kept as a reference: it must not be null and must outlive
  // the flow.
  PlayTaskFlow(PlayServices& services, std::shared_ptr<ITaskTree> tree, StoryTaskData* task)
      : services_(services), tree_(std::move(tree)), task_(*task) {}
  // Once a camera has been found, the task is completed at the end even if single props were
  // missing or the camera has gone meanwhile.
  Step Run() override {
    IMapCamera* camera = services_.cameras.TryGetCurrentCamera();
    if (!camera) {  // the town could not be loaded: the task stays open, and costs nothing
      engine::logError("No map camera found, when playing task " + task_.Title);
      co_return;
    }
    for (const TaskPropData& prop : task_.Props) {
      // The address tells the first prop from the others, so the pause falls only between props:
      // three props give two pauses, 1.6 seconds in all. A pause is cut short when the camera
      // goes.
      if (&prop != &task_.Props.front())
        co_yield FiberHelper::RunWhile(FiberHelper::Wait(0.8f), [this, camera] { return IsThere(camera); });
      co_yield PlayProp(camera, prop);
    }
    engine::logInfo("Playing " + task_.Title);
    // Comes after the last prop, so whoever reacts to the completion finds the new looks already
    // set.
    tree_->CompleteTask(task_.Id);
  }

 private:
  // The data is taken by value, so this fiber has its own copy across its pauses.
  Step PlayProp(IMapCamera* camera, TaskPropData data) {
    engine::logInfo("Prop ID : " + data.PropId);
    auto* visualizer = services_.visualizers.TryGetVisualizer(data.PropId);
    if (!visualizer) {
      engine::logError("No prop with " + data.PropId + " found on map");
      co_return;
    }
    auto* prop = dynamic_cast<Prop*>(visualizer);
    // A visualizer that is not a Prop is handled like one without bounds: the error is logged and
    // its variation is not set.
    auto bounds = prop ? services_.propBounds.TryGetBoundsForProp(*prop) : std::nullopt;
    if (!bounds) {
      engine::logError(
          fmt::format("No bounds for prop {} {} found", data.PropId, visualizer->object()->name()));
      co_return;
    }
    // Leaves a margin of 2 on each side in x and y: bounds from (0, 0) to (4, 2) become (-2, -2)
    // to (6, 4). Depth stays as it is.
    const engine::Vec3 around{2, 2, 0};
    // Checked before the pointer is handed to the animator, as the camera may have gone during an
    // earlier pause. IsThere compares the address and does not touch the camera.
    if (IsThere(camera)) {
      auto animator = services_.animators.Create(camera);
      co_yield FiberHelper::RunWhile(
          animator->AnimateToBounds({bounds->min - around, bounds->max + around}, 1),
          [this, camera] { return IsThere(camera); });
    }
    // Stands outside the camera check, so the prop gets its look even when nobody watches.
    services_.customization.SetVariation(data.PropId, data.VariationId);
  }

  // Somebody who leaves for another tab takes the camera along; the task is done all the same.
  bool IsThere(IMapCamera* camera) const { return services_.cameras.TryGetCurrentCamera() == camera; }

  PlayServices& services_;
  std::shared_ptr<ITaskTree> tree_;
  const StoryTaskData& task_;
};
class PlayTaskFlowFactory final : public IPlayTaskFlowFactory {
 public:
  // Keeps the services for the flows, which only refer to them; the factory must outlive each flow
  // it creates.
  explicit PlayTaskFlowFactory(PlayServices services) : services_(services) {}
  std::shared_ptr<IFiberRunnable> Create(std::shared_ptr<ITaskTree> tree, IStoryTaskData* task) override {
    return std::make_shared<PlayTaskFlow>(services_, std::move(tree), task);
  }

 private:
  PlayServices services_;
};

}  // namespace

// Owns the services through their interfaces. The objects passed to Build are not owned and must
// outlive this struct.
struct TaskSystem {
  std::unique_ptr<ITaskAssets> taskAssets;
  std::unique_ptr<ITaskCostCalculator> taskCostCalculator;
  std::unique_ptr<ITaskCurrencyProvider> taskCurrencyProvider;
  std::unique_ptr<IPlayTaskFlowFactory> playTaskFlowFactory;
  std::unique_ptr<ITaskTreeProvider> taskTreeProvider;

  static TaskSystem Build(ITaskTreeFactory* taskTreeFactory, IInventoryService* inventoryService,
                          IMapCameraFactory* mapCameraFactory, ICustomizableVisualizerRegistry* visualizers,
                          IMapCameraBoundsAnimatorFactory* animators, IPropBoundsCalculator* propBounds,
                          ICustomizationModel* customization) {
    // The id is read once here and copied into the currency provider; the asset, its currency
    // entry and the pointers passed in are used without a null check and must exist.
    const std::string currency =
        AssetModels::Get<TaskInventoryItem>("Tasks/TaskInventoryItem")->taskCurrency->Id();
    // Both braced lists are filled by position, so their order has to follow the fields of
    // TaskSystem and PlayServices. It differs from the order of the parameters, where the
    // visualizers come before the animators.
    return {std::make_unique<TaskAssetWrapper>(), std::make_unique<TaskCostCalculator>(),
            std::make_unique<TaskCurrencyProvider>(currency, *inventoryService),
            std::make_unique<PlayTaskFlowFactory>(
                PlayServices{*mapCameraFactory, *animators, *visualizers, *customization, *propBounds}),
            std::make_unique<TaskTreeProvider>(*taskTreeFactory)};
  }
};
BUILDER(TaskSystem)

}  // namespace Dunmere::Tasks
