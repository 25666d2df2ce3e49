/*
 * Sets the contracts between the task data, the flow that lets the player choose, and the widgets
 * that show the state. A choice starts from a task tree, passes through the view and its buttons,
 * and comes back as a ChooseTaskResult whose controller checks and makes the payment. Registries
 * let other modules add handlers, buttons, cards and counts without the flow knowing them. Steps
 * deliver their values through an EnumeratorResult, since a coroutine that waits cannot simply
 * return one. Tasks travel as plain pointers that own nothing, so their data must outlive every
 * holder.
 */
#pragma once

#include <functional>
#include <memory>

#include "engine/scene/Object.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/flows/FlowStack.h"
#include "meta/world/tasks/TaskTree.h"
#include "ui/views/ViewStack.h"

// The tasks as the player meets them: chosen in a view, paid for, and played on the map.
namespace QuellarModules::Tasks {

using engine::Event;
using engine::Place;
using PuzzleGames::GameCore::IFlow;
using ViewFramework::IView;

struct TaskPropData {
  std::string PropId, VariationId;  // a prop of the map, and the look that it gets
  // The short keys are what the data uses; a member can be renamed as long as its key stays.
  void fields(Fields& f) { f("pid", PropId), f("vid", VariationId); }
};
// Also goes by the name IStoryTaskData, which reads like an interface but is an alias of this
// concrete, final class.
class StoryTaskData final : public TaskData {
 public:
  void fields(Fields& f) override {
    // The base lists its own fields first; without this call they would be left out.
    TaskData::fields(f);
    f("t", Title), f("a", Automatic), f("tier", Tier), f("icon", IconId), f("props", Props);
  }
  std::string Title;       // translated where it is shown
  bool Automatic = false;  // costs nothing, and counts for no progress
  std::int32_t Tier = 0;
  std::string IconId;
  std::vector<TaskPropData> Props;  // in the order in which they change
};
using IStoryTaskData = StoryTaskData;

// --- what the game brings --------------------------------------------------------------------------------

class ITaskCostCalculator {
 public:
  virtual ~ITaskCostCalculator() = default;
  // An empty result is not the same as 0, which is a price and is shown as free.
  virtual std::optional<std::int32_t> TryGetCostFromTask(
      const IStoryTaskData& task) const = 0;  // none: no price
};
class ITaskCurrencyProvider {
 public:
  virtual ~ITaskCurrencyProvider() = default;
  Event<> TaskCurrencyAmountChanged;
  virtual std::int32_t GetTaskCurrencyAmount() const = 0;
  // The amount comes from the caller, so the provider does not work out the price itself.
  virtual void PayForTask(const IStoryTaskData& taskData, std::int32_t amount) = 0;
};
class ITaskTreeProvider {
 public:
  virtual ~ITaskTreeProvider() = default;
  Event<> TaskTreeChanged;
  // Since trees are not shared between calls, comparing them by address says nothing about whether
  // they are the same.
  virtual std::shared_ptr<ITaskTree> GetTaskTree() = 0;  // a new one each time, over the same progress
};
class IPlayTaskFlowFactory {
 public:
  virtual ~IPlayTaskFlowFactory() = default;
  // The flow shares ownership of the tree but not of the task, which has to stay alive until the
  // flow is over.
  virtual std::shared_ptr<IFiberRunnable> Create(std::shared_ptr<ITaskTree> tree, IStoryTaskData* task) = 0;
};

class IChooseTaskButton {
 public:
  Event<> Clicked;
  virtual void SetParent(Place* transform) = 0;
  // The index also becomes the name of the object in ChooseTaskButton, and a cost of 0 or less is
  // shown as free.
  virtual void RefreshUI(std::int32_t index, const IStoryTaskData& storyTaskData, std::int32_t taskCost) = 0;
  virtual void SetActive(bool active) = 0;
  virtual engine::Object* gameObject() const = 0;

 protected:
  ~IChooseTaskButton() = default;
};
class ILastCompletedTaskButton {
 public:
  // Only plays the animation; the object stays until Destroy() is called, so wait for this step
  // before removing it.
  virtual Step AnimateOut() = 0;
  virtual void Destroy() = 0;

 protected:
  ~ILastCompletedTaskButton() = default;
};
// Inherits IView virtually, so a class that reaches it by several paths still has a single IView.
class IChooseTaskView : public virtual IView {
 public:
  // A function and not an event member, because the event belongs to the button inside the view.
  virtual Event<>& Dismissed() = 0;
  virtual void AddButton(IChooseTaskButton* button) = 0;
  virtual void ClearTasks() = 0;
  virtual void SetProgress(float progress) = 0;
  // Dismisses the view from code by way of its button, so listeners need no second path.
  virtual void DismissClicked() = 0;
};
class INotEnoughCurrencyView : public virtual IView {
 public:
  virtual Event<>& CloseClicked() = 0;
  virtual Event<>& PlayClicked() = 0;
};
class ITaskAssets {
 public:
  virtual ~ITaskAssets() = default;
  virtual IChooseTaskButton* CreateTaskButton() = 0;
  virtual IChooseTaskButton* CreateLastCompletedTaskButton() = 0;
  virtual IChooseTaskButton* CreateCompleteEpisodeTaskButton() = 0;
  // The two interfaces sit on separate components, so one pointer cannot simply be converted to
  // the other and has to be looked up.
  virtual ILastCompletedTaskButton* GetLastCompletedButton(IChooseTaskButton* chooseTaskButton) = 0;
  virtual IChooseTaskView* CreateChooseTaskView() = 0;
  virtual INotEnoughCurrencyView* CreateNotEnoughCurrencyView() = 0;
};

// --- what is open and what is done -------------------------------------------------------------------------

struct ActiveTask {
  IStoryTaskData* Data = nullptr;
  bool IsComplete = false;
};
class ITaskEndOfContentProvider {
 public:
  virtual ~ITaskEndOfContentProvider() = default;
  virtual bool IsEndOfContent() = 0;
};
class ITaskEndOfContentProviderRegistry {
 public:
  virtual ~ITaskEndOfContentProviderRegistry() = default;
  virtual void Register(std::shared_ptr<ITaskEndOfContentProvider> provider) = 0;  // replaces the one before
};
class IActiveTaskCollection {
 public:
  virtual ~IActiveTaskCollection() = default;
  Event<> Changed;
  virtual void Add(ActiveTask task) = 0;
  virtual std::int32_t CountActiveTasks() const = 0;
  // Refers to the collection's own list, so do not hold it across Add or Clear.
  virtual const std::vector<ActiveTask>& IterateTasks() const = 0;
  virtual void Clear() = 0;
  // Takes the amount as an argument, so it can also be asked about a sum the player does not have
  // yet.
  virtual std::int32_t CountAffordableActiveTasks(std::int32_t currencyAmount) const = 0;
  // Also true between the last task of an episode and the next episode.
  virtual bool HasAnyActiveTasks() const = 0;
  virtual bool HasAnyActiveAutomaticTasks() const = 0;
  // Returns a copy, which can be walked while the collection changes; the Data pointers in it
  // still lead to the same tasks.
  virtual std::vector<ActiveTask> IterateActiveTasks() const = 0;
};

struct TaskProgressionResult {  // of tasks with a price
  std::int32_t TotalTasks = 0, CompletedTasks = 0;
  // A tree without priced tasks gives 0 instead of a division by zero. With 3 of 4 done the result
  // is 0.75.
  float NormalizedProgression() const { return TotalTasks ? float(CompletedTasks) / float(TotalTasks) : 0; }
  float LastNormalizedProgression() const {
    // The value one completed task earlier: with 3 of 4 done it is 0.75 - 0.25 = 0.5, a starting
    // point for animating the bar.
    return TotalTasks ? NormalizedProgression() - 1 / float(TotalTasks) : 0;
  }
};
class ITaskProgressionCalculator {
 public:
  virtual ~ITaskProgressionCalculator() = default;
  virtual TaskProgressionResult Calculate(const ITaskTree& tree) const = 0;
};
class ITaskTreeCostCalculator {
 public:
  virtual ~ITaskTreeCostCalculator() = default;
  virtual std::int32_t CalculateTotalCost(const ITaskTree& tree) const = 0;
  virtual std::int32_t CalculateTotalCompletedCost(const ITaskTree& tree) const = 0;
};
class IFirstTaskEvaluator {
 public:
  virtual ~IFirstTaskEvaluator() = default;
  virtual bool IsTaskIdFirst(const std::string& taskId) const = 0;
  virtual bool IsTaskIdFirstPlayableTask(const std::string& taskId) const = 0;
  virtual bool IsCurrentTaskFirstPlayableTask() const = 0;
};
class INewTaskCollection {
 public:
  virtual ~INewTaskCollection() = default;
  virtual void AddNewTask(IStoryTaskData* task) = 0;
  virtual void Clear() = 0;
  // Plain pointers, so the tasks must live for as long as they are listed.
  virtual const std::vector<IStoryTaskData*>& NewTasks() const = 0;
};

// --- choosing and paying ---------------------------------------------------------------------------------

class IPurchaseTaskController {
 public:
  virtual ~IPurchaseTaskController() = default;
  // The answer is in didClickPlay once the step has ended, not before.
  virtual Step ShowNotEnoughCurrency(EnumeratorResult<bool> didClickPlay) = 0;
  virtual bool CanAffordTask() const = 0;
  // Returns nothing that could report a failure, so ask CanAffordTask first.
  virtual void PayForTask() = 0;
  virtual IStoryTaskData* Task() const = 0;
};
class IPurchaseTaskControllerFactory {
 public:
  virtual ~IPurchaseTaskControllerFactory() = default;
  // A controller is bound to one task from the start; another task needs another controller.
  virtual std::shared_ptr<IPurchaseTaskController> Create(IStoryTaskData* task) = 0;
};
struct ChooseTaskResult {
  std::shared_ptr<IPurchaseTaskController> CurrentTask;  // may be none
  // With both false and no CurrentTask, the result names no choice at all.
  bool DidClickPlay = false, DidClickCompleteEpisode = false;
  // Empty by default, and calling an empty std::function throws, so test it first.
  std::function<void()> ClosedByCustomFlow;
  IChooseTaskButton* ChooseTaskButton = nullptr;
};
class IChooseTaskFlow {
 public:
  virtual ~IChooseTaskFlow() = default;
  virtual Step ChooseTask(EnumeratorResult<ChooseTaskResult> result) = 0;
};
class IChooseTaskFlowFactory {
 public:
  virtual ~IChooseTaskFlowFactory() = default;
  virtual std::shared_ptr<IChooseTaskFlow> CreateFlow(std::shared_ptr<ITaskTree> taskTree) = 0;
};

// Other modules may act when the view opens, and put buttons of their own into it.
struct IChooseTaskFlowContext {
  std::shared_ptr<ITaskTree> TaskTree;
  std::vector<std::string> LastCompletedTaskIds;
  std::shared_ptr<Fiber> AnimateLastCompletedTaskFiber;
  bool CloseView = false;  // set: the view closes at once
};
class IChooseTaskFlowHandler {
 public:
  virtual ~IChooseTaskFlowHandler() = default;
  virtual void Initialize(IChooseTaskFlowContext& context) = 0;
  // A step, so a handler can wait here over several frames, which Initialize cannot.
  virtual Step FlowStarted(IChooseTaskFlowContext& context) = 0;
};
class IChooseTaskFlowHandlerRegistry {
 public:
  virtual ~IChooseTaskFlowHandlerRegistry() = default;
  // Takes shared ownership, so the caller need not keep the handler alive.
  virtual void Register(std::shared_ptr<IChooseTaskFlowHandler> handler) = 0;
  virtual const std::vector<std::shared_ptr<IChooseTaskFlowHandler>>& Handlers() const = 0;
};
struct IChooseTaskButtonFactoryContext {
  IChooseTaskView* ChooseTaskView = nullptr;
  // Takes a callback as its argument: calling this one asks for the flow to close, and the inner
  // one is what the caller hands along.
  std::function<void(std::function<void()>)> FlowClosed;
  void CloseFlow(std::function<void()> flowClosed) {
    // Without FlowClosed nothing closes, and the callback passed in is dropped without being
    // called.
    if (FlowClosed) FlowClosed(std::move(flowClosed));
  }
};
class IChooseTaskButtonFactory {
 public:
  virtual ~IChooseTaskButtonFactory() = default;
  // A factory may decline a task, so the result has to be tested before use.
  virtual IChooseTaskButton* TryCreateTaskButton(IStoryTaskData* task, ITaskTree& taskTree,
                                                 IChooseTaskView& chooseTaskView) = 0;  // null for none
  virtual void CreateCustomButtons(IChooseTaskButtonFactoryContext& context) = 0;
  virtual void CreateLastCompletedButton(IChooseTaskButtonFactoryContext& context) = 0;
  virtual Step AnimateLastCompletedButton() = 0;
};
class IChooseTaskButtonFactoryRegistry {
 public:
  virtual ~IChooseTaskButtonFactoryRegistry() = default;
  virtual void Register(std::shared_ptr<IChooseTaskButtonFactory> factory) = 0;
};

class ITaskFlowEvents {
 public:
  virtual ~ITaskFlowEvents() = default;
  Event<> PlayLevelClicked, CompleteEpisodeClicked;
};
class ITaskEndOfContentEvents {
 public:
  virtual ~ITaskEndOfContentEvents() = default;
  Event<> EndOfContentClicked;
};
class ITaskFlowInitializer {
 public:
  virtual ~ITaskFlowInitializer() = default;
  virtual void InitializeTaskFlow() = 0;  // nothing while one runs
  virtual bool IsTaskFlowRunning() const = 0;
};

// --- widgets ---------------------------------------------------------------------------------------------

struct AffordableTaskCountWidgetProviderContext {
  std::int32_t Amount = 0;
};
class IAffordableTaskCountWidgetProvider {
 public:
  virtual ~IAffordableTaskCountWidgetProvider() = default;
  Event<> Changed;
  // Returns nothing: the provider writes its number into the context, where Amount starts at 0.
  virtual void Count(AffordableTaskCountWidgetProviderContext& context) = 0;
};
class IAffordableTaskCountWidgetProviderFactory {
 public:
  virtual ~IAffordableTaskCountWidgetProviderFactory() = default;
  virtual void Register(std::shared_ptr<IAffordableTaskCountWidgetProvider> provider) = 0;
};
class INewTaskCard {
 public:
  virtual void Initialize(const IStoryTaskData* storyTaskData) = 0;
  // The delay lets cards that start together appear one after another.
  virtual Step Animate(float delay) = 0;
  virtual void Destroy() = 0;

 protected:
  ~INewTaskCard() = default;
};
// Declared and not included, because TaskViews.h includes this header and the two would form a
// cycle.
class NewTaskAnimator;
struct TaskCardFactoryContext {
  // The cards are not owned here; each one is removed through its own Destroy().
  std::vector<INewTaskCard*> Cards;
  NewTaskAnimator* Animator = nullptr;
};
class ITaskCardFactory {
 public:
  virtual ~ITaskCardFactory() = default;
  virtual bool HasNewCards() const = 0;
  virtual void CreateCards(TaskCardFactoryContext& context) = 0;
};
class ITaskCardFactoryRegistry {
 public:
  virtual ~ITaskCardFactoryRegistry() = default;
  virtual void Register(std::shared_ptr<ITaskCardFactory> factory) = 0;
};

}  // namespace QuellarModules::Tasks
