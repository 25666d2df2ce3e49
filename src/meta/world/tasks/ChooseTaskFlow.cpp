#include "meta/world/tasks/ChooseTaskFlow.h"

#include "foundation/fibers/FiberAnimation.h"

namespace QuellarModules::Tasks {

using engine::Object;
using engine::Ref;
using ViewFramework::IViewStack;

IChooseTaskButton* ChooseTaskButtonFactoryRegistry::TryCreateTaskButton(IStoryTaskData* task, ITaskTree& tree,
                                                                        IChooseTaskView& view) {
  for (const auto& factory : factories)
    if (auto* button = factory->TryCreateTaskButton(task, tree, view)) return button;
  return nullptr;
}
void ChooseTaskButtonFactoryRegistry::CreateCustomButtons(IChooseTaskButtonFactoryContext& context) {
  for (const auto& factory : factories) factory->CreateCustomButtons(context);
}
void ChooseTaskButtonFactoryRegistry::CreateLastCompletedButton(IChooseTaskButtonFactoryContext& context) {
  for (const auto& factory : factories) factory->CreateLastCompletedButton(context);
}
Step ChooseTaskButtonFactoryRegistry::AnimateLastCompletedButton() {
  for (const auto& factory : std::vector(factories)) co_yield factory->AnimateLastCompletedButton();
}

// --- paying ----------------------------------------------------------------------------------------------

namespace {

class FreePurchaseTaskController final : public IPurchaseTaskController {
 public:
  explicit FreePurchaseTaskController(IStoryTaskData* task) : task(task) {}
  Step ShowNotEnoughCurrency(EnumeratorResult<bool>) override { co_return; }
  bool CanAffordTask() const override { return true; }
  void PayForTask() override {}
  IStoryTaskData* Task() const override { return task; }

 private:
  IStoryTaskData* task;
};

class PurchaseTaskController final : public IPurchaseTaskController {
 public:
  PurchaseTaskController(ITaskAssets& assets, IViewStack& viewStack, ITaskCurrencyProvider& currency,
                         IChooseTaskEvents& events, IStoryTaskData* task, std::int32_t cost)
      : assets(assets),
        viewStack(viewStack),
        currency(currency),
        events(events),
        task(task),
        taskCost(cost) {}
  Step ShowNotEnoughCurrency(EnumeratorResult<bool> didClickPlay) override {
    INotEnoughCurrencyView* view = assets.CreateNotEnoughCurrencyView();
    const Ref<Object> object(view->gameObject());
    auto closed = std::make_shared<bool>(false);
    view->CloseClicked().add([closed] { *closed = true; });
    view->PlayClicked().add([closed, didClickPlay] {
      if (!std::exchange(*closed, true)) didClickPlay.set(true);
    });
    co_yield viewStack.PushView(view, true);
    while (object && !*closed) co_yield nullptr;
    events.NotEnoughCurrency();
    if (object) co_yield viewStack.PopView(view, true);
    if (object) engine::destroy(object.get());
  }
  bool CanAffordTask() const override { return currency.GetTaskCurrencyAmount() >= taskCost; }
  void PayForTask() override { currency.PayForTask(*task, taskCost); }
  IStoryTaskData* Task() const override { return task; }

 private:
  ITaskAssets& assets;
  IViewStack& viewStack;
  ITaskCurrencyProvider& currency;
  IChooseTaskEvents& events;
  IStoryTaskData* task;
  const std::int32_t taskCost;
};

// --- choosing --------------------------------------------------------------------------------------------

class ChooseTaskFlow final : public IChooseTaskFlow {
 public:
  ChooseTaskFlow(ChooseTaskServices& services, std::shared_ptr<ITaskTree> tree)
      : services(services), tree(std::move(tree)) {}
  Step ChooseTask(EnumeratorResult<ChooseTaskResult> result) override;

 private:
  using Result = EnumeratorResult<ChooseTaskResult>;
  IChooseTaskButton* CreateTaskButton(IStoryTaskData* task, IChooseTaskButton* (ITaskAssets::*create)(),
                                      IChooseTaskView& view, Result result, std::int32_t index,
                                      bool invokeFactory);
  void ChooseOnClick(IChooseTaskButton* button, IStoryTaskData* task, Result result);
  Step AnimateLastCompletedTask(IChooseTaskView* view, ILastCompletedTaskButton* button,
                                TaskProgressionResult progression);

  ChooseTaskServices& services;
  std::shared_ptr<ITaskTree> tree;
};

void ChooseTaskFlow::ChooseOnClick(IChooseTaskButton* button, IStoryTaskData* task, Result result) {
  button->Clicked.add([this, button, task, result] {
    result.value().CurrentTask = services.purchases.Create(task);
    result.value().ChooseTaskButton = button;
  });
}

IChooseTaskButton* ChooseTaskFlow::CreateTaskButton(IStoryTaskData* task,
                                                    IChooseTaskButton* (ITaskAssets::*create)(),
                                                    IChooseTaskView& view, Result result, std::int32_t index,
                                                    bool invokeFactory) {
  if (invokeFactory)
    if (auto* made = services.buttonFactory.TryCreateTaskButton(task, *tree, view)) {
      ChooseOnClick(made, task, result);
      return made;
    }
  IChooseTaskButton* button = (services.assets.*create)();
  view.AddButton(button);
  button->RefreshUI(index, *task, services.costs.TryGetCostFromTask(*task).value_or(0));
  ChooseOnClick(button, task, result);
  return button;
}

Step ChooseTaskFlow::AnimateLastCompletedTask(IChooseTaskView* view, ILastCompletedTaskButton* button,
                                              TaskProgressionResult progression) {
  if (button) {
    co_yield button->AnimateOut();
    button->Destroy();
    const float from = progression.LastNormalizedProgression(), to = progression.NormalizedProgression();
    co_yield FiberAnimation::Animate(0.5f, engine::Curve::easeInOut(), [=](float v) {
      view->SetProgress(from + (to - from) * std::clamp(v, 0.f, 1.f));
    });
  }
  co_yield services.buttonFactory.AnimateLastCompletedButton();
}

Step ChooseTaskFlow::ChooseTask(Result result) {
  const std::vector<std::string> lastCompleted = tree->GetLastCompletedTaskIds();
  result.set({});
  IChooseTaskView* view = services.assets.CreateChooseTaskView();
  const Ref<Object> object(view->gameObject());
  const TaskProgressionResult progression = services.progression.Calculate(*tree);
  view->ClearTasks();

  // What was completed since the last time leaves first.
  ILastCompletedTaskButton* leaving = nullptr;
  for (const std::string& id : lastCompleted) {
    auto* task = tree->GetTaskFromId<IStoryTaskData>(id);
    if (!task || task->Automatic) continue;
    IChooseTaskButton* button =
        CreateTaskButton(task, &ITaskAssets::CreateLastCompletedTaskButton, *view, {}, 100, false);
    leaving = services.assets.GetLastCompletedButton(button);
    if (leaving) view->SetProgress(progression.LastNormalizedProgression());
    break;
  }
  IChooseTaskButtonFactoryContext buttons{view, nullptr};
  services.buttonFactory.CreateLastCompletedButton(buttons);
  buttons.FlowClosed = [result](std::function<void()> closed) {
    result.value().ClosedByCustomFlow = std::move(closed);
  };
  services.buttonFactory.CreateCustomButtons(buttons);
  std::int32_t index = 0;
  for (TaskData* task : tree->GetActiveTasks())
    if (auto* story = dynamic_cast<IStoryTaskData*>(task))
      CreateTaskButton(story, &ITaskAssets::CreateTaskButton, *view, result, index++, true);
  IChooseTaskButton* completeEpisode = nullptr;
  if (!tree->AnyLeft() && services.activeTasks.HasAnyActiveTasks()) {
    completeEpisode = services.assets.CreateCompleteEpisodeTaskButton();
    view->AddButton(completeEpisode);
    completeEpisode->Clicked.add([result] { result.value().DidClickCompleteEpisode = true; });
    if (leaving) completeEpisode->SetActive(false);
  }

  auto animation = Fiber::Create();
  co_yield Fiber::OnExit{[animation] { Fiber::TerminateIfAble(animation); }};
  auto context =
      std::make_shared<IChooseTaskFlowContext>(IChooseTaskFlowContext{tree, lastCompleted, animation, false});
  for (const auto& handler : services.handlers.Handlers()) handler->Initialize(*context);
  co_yield services.viewStack.PushView(view, true);
  if (!object) co_return;
  animation->Start(AnimateLastCompletedTask(view, leaving, progression));
  tree->ClearLastCompletedTask();
  for (const auto& handler : std::vector(services.handlers.Handlers()))
    co_yield handler->FlowStarted(*context);
  if (!object) co_return;
  if (completeEpisode) completeEpisode->SetActive(true);

  auto running = std::make_shared<bool>(true);
  view->Dismissed().add([running] { *running = false; });
  result.value().CurrentTask = nullptr;  // pressed while the view came
  result.value().DidClickCompleteEpisode = false;
  if (context->CloseView) view->DismissClicked();
  for (;;) {
    const ChooseTaskResult& chosen = result.value();
    while (object && *running && !chosen.CurrentTask && !chosen.DidClickCompleteEpisode &&
           !chosen.ClosedByCustomFlow)
      co_yield nullptr;
    if (!chosen.CurrentTask || chosen.CurrentTask->CanAffordTask()) break;
    EnumeratorResult<bool> play;
    auto task = chosen.CurrentTask;
    co_yield task->ShowNotEnoughCurrency(play);
    result.value().DidClickPlay = play;
    if (play) break;
    result.value().CurrentTask = nullptr;  // another one may be chosen
    *running = true;
  }
  const ChooseTaskResult chosen = result.value();  // what is pressed while the view goes counts no more
  if (!chosen.DidClickPlay && chosen.CurrentTask) services.focusAnimators.DisableNextPushAndPop();
  Fiber::TerminateIfAble(animation);
  if (object) co_yield services.viewStack.PopView(view, !context->CloseView);
  result.set(chosen);
  if (object) engine::destroy(object.get());
}

}  // namespace

std::shared_ptr<IPurchaseTaskController> PurchaseTaskControllerFactory::Create(IStoryTaskData* task) {
  if (auto cost = costs.TryGetCostFromTask(*task))
    return std::make_shared<PurchaseTaskController>(assets, viewStack, currency, Events, task, *cost);
  return std::make_shared<FreePurchaseTaskController>(task);
}
std::shared_ptr<IChooseTaskFlow> ChooseTaskFlowFactory::CreateFlow(std::shared_ptr<ITaskTree> taskTree) {
  return std::make_shared<ChooseTaskFlow>(services, std::move(taskTree));
}

}  // namespace QuellarModules::Tasks
