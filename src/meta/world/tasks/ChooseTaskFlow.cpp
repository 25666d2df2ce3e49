/*
 * Runs the view in which the player picks the next task, and builds the controller through which
 * that task is paid for. The flow fills the view with buttons, lets the last completed task leave,
 * and polls a shared result until a click has written a choice into it. A task that is too dear
 * leads to the not-enough-currency view and, unless play is pressed there, back to the choice.
 * Nothing is charged here: the purchase controller goes out in the result, and PayForTask is left
 * to its receiver.
 */
#include "meta/world/tasks/ChooseTaskFlow.h"

#include "foundation/fibers/FiberAnimation.h"

namespace QuellarModules::Tasks {

using engine::Object;
using engine::Ref;
using ViewFramework::IViewStack;

// Factories are asked in the order of registration and the first button wins. Null tells the flow
// to use the standard button.
IChooseTaskButton* ChooseTaskButtonFactoryRegistry::TryCreateTaskButton(IStoryTaskData* task, ITaskTree& tree,
                                                                        IChooseTaskView& view) {
  for (const auto& factory : factories_)
    if (auto* button = factory->TryCreateTaskButton(task, tree, view)) return button;
  return nullptr;
}
void ChooseTaskButtonFactoryRegistry::CreateCustomButtons(IChooseTaskButtonFactoryContext& context) {
  for (const auto& factory : factories_) factory->CreateCustomButtons(context);
}
void ChooseTaskButtonFactoryRegistry::CreateLastCompletedButton(IChooseTaskButtonFactoryContext& context) {
  for (const auto& factory : factories_) factory->CreateLastCompletedButton(context);
}
Step ChooseTaskButtonFactoryRegistry::AnimateLastCompletedButton() {
  // Loops over a copy, because the fiber pauses between factories and a registration in that time
  // could invalidate the iterators of the real list.
  for (const auto& factory : std::vector(factories_)) co_yield factory->AnimateLastCompletedButton();
}

// --- paying ----------------------------------------------------------------------------------------------

namespace {

// Stands in for a task without a price, so the flow can treat both kinds alike.
class FreePurchaseTaskController final : public IPurchaseTaskController {
 public:
  explicit FreePurchaseTaskController(IStoryTaskData* task) : task_(task) {}
  Step ShowNotEnoughCurrency(EnumeratorResult<bool>) override { co_return; }
  bool CanAffordTask() const override { return true; }
  void PayForTask() override {}
  IStoryTaskData* Task() const override { return task_; }

 private:
  IStoryTaskData* task_;
};

class PurchaseTaskController final : public IPurchaseTaskController {
 public:
  PurchaseTaskController(ITaskAssets& assets, IViewStack& viewStack, ITaskCurrencyProvider& currency,
                         IChooseTaskEvents& events, IStoryTaskData* task, std::int32_t cost)
      : assets_(assets),
        viewStack_(viewStack),
        currency_(currency),
        events_(events),
        task_(task),
        taskCost_(cost) {}
  // Waits until the view is closed, play is pressed or the view's object is gone. The caller reads
  // the answer from didClickPlay, which is left untouched unless play came first.
  Step ShowNotEnoughCurrency(EnumeratorResult<bool> didClickPlay) override {
    INotEnoughCurrencyView* view = assets_.CreateNotEnoughCurrencyView();
    const Ref<Object> object(view->gameObject());
    // Shared with the click handlers, so a click that arrives after this fiber has ended still
    // writes to living memory.
    auto closed = std::make_shared<bool>(false);
    view->CloseClicked().add([closed] { *closed = true; });
    view->PlayClicked().add([closed, didClickPlay] {
      // The exchange lets the first click decide: play counts only if neither button was pressed
      // before, and it closes the view as well.
      if (!std::exchange(*closed, true)) didClickPlay.set(true);
    });
    co_yield viewStack_.PushView(view, true);
    while (object && !*closed) co_yield nullptr;
    // Raised however the view ended, even if its object was destroyed from elsewhere.
    events_.NotEnoughCurrency();
    if (object) co_yield viewStack_.PopView(view, true);
    if (object) engine::destroy(object.get());
  }
  bool CanAffordTask() const override { return currency_.GetTaskCurrencyAmount() >= taskCost_; }
  void PayForTask() override { currency_.PayForTask(*task_, taskCost_); }
  IStoryTaskData* Task() const override { return task_; }

 private:
  ITaskAssets& assets_;
  IViewStack& viewStack_;
  ITaskCurrencyProvider& currency_;
  IChooseTaskEvents& events_;
  IStoryTaskData* task_;
  const std::int32_t taskCost_;
};

// --- choosing --------------------------------------------------------------------------------------------

class ChooseTaskFlow final : public IChooseTaskFlow {
 public:
  ChooseTaskFlow(ChooseTaskServices& services, std::shared_ptr<ITaskTree> tree)
      : services_(services), tree_(std::move(tree)) {}
  Step ChooseTask(EnumeratorResult<ChooseTaskResult> result) override;

 private:
  using Result = EnumeratorResult<ChooseTaskResult>;
  IChooseTaskButton* CreateTaskButton(IStoryTaskData* task, IChooseTaskButton* (ITaskAssets::*create)(),
                                      IChooseTaskView& view, Result result, std::int32_t index,
                                      bool invokeFactory);
  void ChooseOnClick(IChooseTaskButton* button, IStoryTaskData* task, Result result);
  Step AnimateLastCompletedTask(IChooseTaskView* view, ILastCompletedTaskButton* button,
                                TaskProgressionResult progression);

  ChooseTaskServices& services_;
  std::shared_ptr<ITaskTree> tree_;
};

// Copies of the result share one value, so what the click stores here is seen by the loop in
// ChooseTask. The controller is created at the click, not with the button.
void ChooseTaskFlow::ChooseOnClick(IChooseTaskButton* button, IStoryTaskData* task, Result result) {
  button->Clicked.add([this, button, task, result] {
    result.value().CurrentTask = services_.purchases.Create(task);
    result.value().ChooseTaskButton = button;
  });
}

IChooseTaskButton* ChooseTaskFlow::CreateTaskButton(IStoryTaskData* task,
                                                    IChooseTaskButton* (ITaskAssets::*create)(),
                                                    IChooseTaskView& view, Result result, std::int32_t index,
                                                    bool invokeFactory) {
  // A button made by a factory gets its click handler here but is neither added to the view nor
  // refreshed; that is up to the factory, which receives the view for it.
  if (invokeFactory)
    if (auto* made = services_.buttonFactory.TryCreateTaskButton(task, *tree_, view)) {
      ChooseOnClick(made, task, result);
      return made;
    }
  IChooseTaskButton* button = (services_.assets.*create)();
  view.AddButton(button);
  button->RefreshUI(index, *task, services_.costs.TryGetCostFromTask(*task).value_or(0));
  ChooseOnClick(button, task, result);
  return button;
}

Step ChooseTaskFlow::AnimateLastCompletedTask(IChooseTaskView* view, ILastCompletedTaskButton* button,
                                              TaskProgressionResult progression) {
  if (button) {
    co_yield button->AnimateOut();
    button->Destroy();
    const float from = progression.LastNormalizedProgression(), to = progression.NormalizedProgression();
    // Moves the bar from the old progress to the new: from 0.4 to 0.6, a curve value of 0.5 shows
    // 0.5. The clamp keeps the bar between the two ends.
    co_yield FiberAnimation::Animate(0.5f, engine::Curve::easeInOut(), [=](float v) {
      view->SetProgress(from + (to - from) * std::clamp(v, 0.f, 1.f));
    });
  }
  co_yield services_.buttonFactory.AnimateLastCompletedButton();
}

Step ChooseTaskFlow::ChooseTask(Result result) {
  // A copy, because ClearLastCompletedTask is called on the tree further down, while the handlers
  // still get these ids through the context.
  const std::vector<std::string> lastCompleted = tree_->GetLastCompletedTaskIds();
  // Has to come before the buttons are made, since their handlers write into this value.
  result.set({});
  IChooseTaskView* view = services_.assets.CreateChooseTaskView();
  const Ref<Object> object(view->gameObject());
  const TaskProgressionResult progression = services_.progression.Calculate(*tree_);
  view->ClearTasks();

  // What was completed since the last time leaves first.
  ILastCompletedTaskButton* leaving = nullptr;
  // Only the first completed task that exists and is not automatic gets a leaving button; the
  // break ends the search there.
  for (const std::string& id : lastCompleted) {
    auto* task = tree_->GetTaskFromId<IStoryTaskData>(id);
    if (!task || task->Automatic) continue;
    // The empty result keeps clicks on this button away from the flow's own choice, and the false
    // keeps the custom factories out.
    IChooseTaskButton* button =
        CreateTaskButton(task, &ITaskAssets::CreateLastCompletedTaskButton, *view, {}, 100, false);
    leaving = services_.assets.GetLastCompletedButton(button);
    if (leaving) view->SetProgress(progression.LastNormalizedProgression());
    break;
  }
  IChooseTaskButtonFactoryContext buttons{view, nullptr};
  services_.buttonFactory.CreateLastCompletedButton(buttons);
  // Gives custom buttons a way to end the flow: a function stored here stops the wait below and
  // travels out in the result for the caller.
  buttons.FlowClosed = [result](std::function<void()> closed) {
    result.value().ClosedByCustomFlow = std::move(closed);
  };
  services_.buttonFactory.CreateCustomButtons(buttons);
  std::int32_t index = 0;
  for (TaskData* task : tree_->GetActiveTasks())
    if (auto* story = dynamic_cast<IStoryTaskData*>(task))
      CreateTaskButton(story, &ITaskAssets::CreateTaskButton, *view, result, index++, true);
  IChooseTaskButton* completeEpisode = nullptr;
  // Offered when the tree has nothing left but the collection still reports something active,
  // which is how a following episode shows itself.
  if (!tree_->AnyLeft() && services_.activeTasks.HasAnyActiveTasks()) {
    completeEpisode = services_.assets.CreateCompleteEpisodeTaskButton();
    view->AddButton(completeEpisode);
    completeEpisode->Clicked.add([result] { result.value().DidClickCompleteEpisode = true; });
    if (leaving) completeEpisode->SetActive(false);
  }

  auto animation = Fiber::Create();
  // Set up before the first pause, so the animation fiber is also ended when the flow returns
  // early or is stopped.
  co_yield Fiber::OnExit{[animation] { Fiber::TerminateIfAble(animation); }};
  auto context = std::make_shared<IChooseTaskFlowContext>(
      IChooseTaskFlowContext{tree_, lastCompleted, animation, false});
  for (const auto& handler : services_.handlers.Handlers()) handler->Initialize(*context);
  co_yield services_.viewStack.PushView(view, true);
  if (!object) co_return;
  // Runs in a fiber of its own, so the handlers and the player do not have to wait for it.
  animation->Start(AnimateLastCompletedTask(view, leaving, progression));
  tree_->ClearLastCompletedTask();
  // Copied for the same reason as the factories: handlers may be registered while this fiber
  // pauses.
  for (const auto& handler : std::vector(services_.handlers.Handlers()))
    co_yield handler->FlowStarted(*context);
  if (!object) co_return;
  if (completeEpisode) completeEpisode->SetActive(true);

  auto running = std::make_shared<bool>(true);
  view->Dismissed().add([running] { *running = false; });
  result.value().CurrentTask = nullptr;  // pressed while the view came
  result.value().DidClickCompleteEpisode = false;
  // Comes after Dismissed has been subscribed, so that a dismissal raised by this call is not
  // missed.
  if (context->CloseView) view->DismissClicked();
  for (;;) {
    // A reference and not a copy, so each pass of the wait sees what the handlers have written
    // since.
    const ChooseTaskResult& chosen = result.value();
    while (object && *running && !chosen.CurrentTask && !chosen.DidClickCompleteEpisode &&
           !chosen.ClosedByCustomFlow)
      co_yield nullptr;
    // Without a chosen task the wait ended by dismissal, by the episode button or by a custom
    // flow, and the choice is over. So it is with an affordable task; one for 300 with 200 in hand
    // goes on to the view below.
    if (!chosen.CurrentTask || chosen.CurrentTask->CanAffordTask()) break;
    EnumeratorResult<bool> play;
    // Holds the controller while its own fiber runs; another click could replace CurrentTask in
    // the meantime and release it.
    auto task = chosen.CurrentTask;
    co_yield task->ShowNotEnoughCurrency(play);
    result.value().DidClickPlay = play;
    if (play) break;
    result.value().CurrentTask = nullptr;  // another one may be chosen
    *running = true;
  }
  const ChooseTaskResult chosen = result.value();  // what is pressed while the view goes counts no more
  // Applies only when a task was chosen and play was not pressed; the call has to precede PopView
  // to affect it.
  if (!chosen.DidClickPlay && chosen.CurrentTask) services_.focusAnimators.DisableNextPushAndPop();
  Fiber::TerminateIfAble(animation);
  if (object) co_yield services_.viewStack.PopView(view, !context->CloseView);
  // Puts the snapshot back over anything clicked while the view was going.
  result.set(chosen);
  if (object) engine::destroy(object.get());
}

}  // namespace

std::shared_ptr<IPurchaseTaskController> PurchaseTaskControllerFactory::Create(IStoryTaskData* task) {
  // The presence of a price decides, not its size: a price of 0 still gives the paying controller,
  // and no price gives the free one.
  if (auto cost = costs_.TryGetCostFromTask(*task))
    return std::make_shared<PurchaseTaskController>(assets_, viewStack_, currency_, Events, task, *cost);
  return std::make_shared<FreePurchaseTaskController>(task);
}
// The flow refers to the services stored in this factory, so the factory must outlive the flows it
// creates.
std::shared_ptr<IChooseTaskFlow> ChooseTaskFlowFactory::CreateFlow(std::shared_ptr<ITaskTree> taskTree) {
  return std::make_shared<ChooseTaskFlow>(services_, std::move(taskTree));
}

}  // namespace QuellarModules::Tasks
