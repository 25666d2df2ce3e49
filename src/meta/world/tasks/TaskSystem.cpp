/*
 * Lets the player choose and play story tasks, and keeps the task widgets and new-task cards in
 * step with progress. A click on the task button pushes a flow if any task is active, and
 * otherwise raises an end-of-content event. The flow waits for a choice, then raises an event,
 * runs a callback or starts play with payment tied to completion. One shared object owns the
 * working parts and subscribes them to the tree, settings, currency and active tasks; these events
 * drive the widgets. Build hands out interface pointers into that object.
 */
#include <algorithm>

#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "meta/world/tasks/ActiveTasks.h"
#include "meta/world/tasks/ChooseTaskFlow.h"
#include "meta/world/tasks/TaskViews.h"

namespace QuellarModules::Tasks {
namespace {

using CanvasViews::IViewFocusAnimatorController;
using PuzzleGames::GameCore::IFlowStack;
using TaskSystem::ITaskEvents;
using ViewFramework::IViewStack;

// --- the flow --------------------------------------------------------------------------------------------

class TaskFlowEvents final : public ITaskFlowEvents {};
class TaskEndOfContentEvents final : public ITaskEndOfContentEvents {};

class TaskFlow final : public IFlow {
 public:
  TaskFlow(IChooseTaskFlowFactory& choose, IPlayTaskFlowFactory& play, ITaskEvents& taskEvents,
           ITaskFlowEvents& flowEvents, std::shared_ptr<ITaskTree> tree)
      : choose_(choose),
        play_(play),
        taskEvents_(taskEvents),
        flowEvents_(flowEvents),
        tree_(std::move(tree)) {}
  // The branches are tried in order, so a result with several of them set takes the first that
  // matches. With no current task, or one the player can't afford, the flow simply ends.
  Step Run() override {
    EnumeratorResult<ChooseTaskResult> result;
    auto choosing = choose_.CreateFlow(tree_);
    co_yield choosing->ChooseTask(result);
    const ChooseTaskResult chosen = result.value();
    if (chosen.DidClickPlay) {
      flowEvents_.PlayLevelClicked();
    } else if (chosen.DidClickCompleteEpisode) {
      flowEvents_.CompleteEpisodeClicked();
    } else if (chosen.ClosedByCustomFlow) {
      chosen.ClosedByCustomFlow();
    } else if (auto task = chosen.CurrentTask; task && task->CanAffordTask()) {
      // The price goes in the moment of completion: one save holds both.
      auto paying = std::make_shared<engine::ScopedToken>(taskEvents_.TaskCompleted.add(
          [task](const std::string&, ITaskTree&, const std::string&) { task->PayForTask(); }));
      // TaskTree::CompleteTask raises TaskCompleted before it saves, so the listener above has to
      // be in place before play starts. The exit hook removes it when the flow is over; a player
      // who leaves without completing pays nothing, and a later completion doesn't charge for this
      // task.
      co_yield Fiber::OnExit{[paying] { paying->remove(); }};
      co_yield play_.Create(tree_, task->Task());
    }
  }

 private:
  IChooseTaskFlowFactory& choose_;
  IPlayTaskFlowFactory& play_;
  ITaskEvents& taskEvents_;
  ITaskFlowEvents& flowEvents_;
  std::shared_ptr<ITaskTree> tree_;
};

class TaskFlowInitializer final : public ITaskFlowInitializer {
 public:
  TaskFlowInitializer(IFlowStack& flowStack, ITaskTreeProvider& provider,
                      std::function<std::shared_ptr<IFlow>(std::shared_ptr<ITaskTree>)> create)
      : flowStack_(flowStack), provider_(provider), create_(std::move(create)) {}
  void InitializeTaskFlow() override {
    // The tree is fetched at push time, so each new flow gets the provider's current one. While a
    // flow is in the stack, the call does nothing.
    if (!IsTaskFlowRunning()) flowStack_.Push(create_(provider_.GetTaskTree()));
  }
  // This looks for the concrete type, so create_ must yield a TaskFlow; with another type the
  // check would miss it and a second flow could be pushed.
  bool IsTaskFlowRunning() const override { return flowStack_.IsFlowInStack<TaskFlow>(); }

 private:
  IFlowStack& flowStack_;
  ITaskTreeProvider& provider_;
  std::function<std::shared_ptr<IFlow>(std::shared_ptr<ITaskTree>)> create_;
};

class TaskButtonController final : public ComponentLifecycleHandler<ITaskButton> {
 public:
  TaskButtonController(IActiveTaskCollection& tasks, ITaskFlowInitializer& flow, ITaskEndOfContentEvents& end)
      : ComponentLifecycleHandler(InitializationTiming::Creation), tasks_(tasks), flow_(flow), end_(end) {}
  void InitializeComponent(ITaskButton* button) override {
    // The choice is made at the click, not when the button appears, so the button needs no update
    // when the active tasks change.
    button->Clicked.add(
        [this] { tasks_.HasAnyActiveTasks() ? flow_.InitializeTaskFlow() : end_.EndOfContentClicked(); });
  }

 private:
  IActiveTaskCollection& tasks_;
  ITaskFlowInitializer& flow_;
  ITaskEndOfContentEvents& end_;
};

// --- badges ----------------------------------------------------------------------------------------------

// Keeps all widgets of a kind up to date.
template <class Widget>
class WidgetsController : public ComponentLifecycleHandler<Widget> {
 public:
  WidgetsController(InitializationTiming timing, std::function<void(Widget&)> update)
      : ComponentLifecycleHandler<Widget>(timing), update_(std::move(update)) {}
  void InitializeComponent(Widget* widget) override {
    // Widget kinds with a Changed event of their own are refreshed one at a time when they raise
    // it. This is decided at compile time; for other kinds the token stays empty.
    engine::ScopedToken asks;
    if constexpr (requires { widget->Changed; })
      asks = widget->Changed.add([this, widget] { update_(*widget); });
    widgets_.emplace_back(widget, std::move(asks));
    update_(*widget);
  }
  void TeardownComponent(Widget* widget) override {
    std::erase_if(widgets_, [widget](const auto& one) { return one.first == widget; });
  }
  void UpdateAll() {
    // update_ must not register or tear down a widget of this kind, since that would change the
    // vector under the loop.
    for (const auto& [widget, asks] : widgets_) update_(*widget);
  }

 private:
  std::function<void(Widget&)> update_;
  std::vector<std::pair<Widget*, engine::ScopedToken>> widgets_;
};

class AffordableTaskCountWidgetProviderFactory final : public IAffordableTaskCountWidgetProviderFactory,
                                                       public IAffordableTaskCountWidgetProvider {
 public:
  void Register(std::shared_ptr<IAffordableTaskCountWidgetProvider> provider) override {
    // A provider's change is passed on as this object's own, so Parts needs only one subscription
    // for all providers. Registering raises no change itself; the new provider counts from the
    // next refresh on.
    provider->Changed.add([this] { Changed(); });
    providers_.push_back(std::move(provider));
  }
  // The providers share one context and run in order of registration; with none registered, the
  // caller's count stands.
  void Count(AffordableTaskCountWidgetProviderContext& context) override {
    for (const auto& provider : providers_) provider->Count(context);
  }

 private:
  std::vector<std::shared_ptr<IAffordableTaskCountWidgetProvider>> providers_;
};

class TaskCardFactoryRegistry final : public ITaskCardFactoryRegistry, public ITaskCardFactory {
 public:
  void Register(std::shared_ptr<ITaskCardFactory> factory) override {
    factories_.push_back(std::move(factory));
  }
  bool HasNewCards() const override {
    return std::ranges::any_of(factories_, &ITaskCardFactory::HasNewCards);
  }
  void CreateCards(TaskCardFactoryContext& context) override {
    // Each factory is called, even one whose HasNewCards is false, so CreateCards has to cope with
    // having nothing to add.
    for (const auto& factory : factories_) factory->CreateCards(context);
  }

 private:
  std::vector<std::shared_ptr<ITaskCardFactory>> factories_;
};

// New tasks fly to the task button when their screen gets the player's attention.
class NewTaskAnimatorController final {
 public:
  NewTaskAnimatorController(NewTaskAnimator& animator, INewTaskCollection& tasks, ITaskCardFactory& cards)
      : animator_(&animator), tasks_(tasks), cards_(cards) {
    focused_ = animator.Focused.add([this] {
      if ((!this->tasks_.NewTasks().empty() || this->cards_.HasNewCards()) && animationFiber_->IsTerminated())
        animationFiber_->Start(Animate());
    });
    unfocused_ = animator.Unfocused.add([this] { Fiber::TerminateIfAble(animationFiber_); });
  }
  // Animate uses the members of this object, so the fiber has to end before they are destroyed.
  ~NewTaskAnimatorController() { Fiber::TerminateIfAble(animationFiber_); }

 private:
  Step Animate() {
    const engine::Ref<TaskButtonAnimator> button = animator_->taskButtonAnimator;
    // Without a button the cards have nowhere to fly; the new tasks stay in the collection for a
    // later focus.
    if (!button) co_return;
    button->Started();
    auto context = std::make_shared<TaskCardFactoryContext>(TaskCardFactoryContext{{}, animator_.get()});
    auto objects = std::make_shared<std::vector<engine::Ref<engine::Object>>>();
    // Set up before the first wait, so that Started is matched by Stopped even if focus is lost
    // during the delay. The list is shared because it is still empty here and the hook must see
    // the cards added later.
    co_yield Fiber::OnExit{[button, objects] {
      if (button) button->Stopped();
      for (const auto& card : *objects)
        if (card) engine::destroy(card.get());
    }};
    co_yield FiberHelper::Wait(animator_->startDelay);
    // The collection is read only after the delay. If the fiber ends during the wait, nothing has
    // been cleared and the tasks can fly at the next focus.
    for (const IStoryTaskData* task : tasks_.NewTasks()) {
      context->Cards.push_back(animator_->CreateTaskCard());
      context->Cards.back()->Initialize(task);
    }
    // Cleared once the cards exist but before they move, so an animation cut short doesn't show
    // the same tasks again.
    tasks_.Clear();
    cards_.CreateCards(*context);
    std::vector<Step> all;
    for (INewTaskCard* card : context->Cards) {
      if (auto* component = dynamic_cast<engine::Component*>(card)) objects->push_back(component->object());
      // The size is taken before this card is added, which staggers the starts: with an
      // offsetDelay of 0.2 the first three cards get 0, 0.2 and 0.4.
      all.push_back(card->Animate(animator_->offsetDelay * float(all.size())));
    }
    co_yield FiberHelper::RunParallel(std::move(all));
  }
  engine::Ref<NewTaskAnimator> animator_;
  INewTaskCollection& tasks_;
  ITaskCardFactory& cards_;
  std::shared_ptr<Fiber> animationFiber_ = Fiber::Create();
  engine::ScopedToken focused_, unfocused_;
};
class NewTaskAnimatorHandler final : public ComponentLifecycleHandler<NewTaskAnimator> {
 public:
  NewTaskAnimatorHandler(INewTaskCollection& tasks, ITaskCardFactory& cards)
      : ComponentLifecycleHandler(InitializationTiming::Creation), tasks_(tasks), cards_(cards) {}
  void InitializeComponent(NewTaskAnimator* animator) override {
    controllers_[animator] = std::make_unique<NewTaskAnimatorController>(*animator, tasks_, cards_);
  }
  void TeardownComponent(NewTaskAnimator* animator) override { controllers_.erase(animator); }

 private:
  std::map<NewTaskAnimator*, std::unique_ptr<NewTaskAnimatorController>> controllers_;
  INewTaskCollection& tasks_;
  ITaskCardFactory& cards_;
};

// --- the module ------------------------------------------------------------------------------------------

struct TaskNeeds {
  // These pointers are borrowed. Parts dereferences them without a check, so each must be set and
  // must outlive it.
  ITaskTreeProvider* taskTreeProvider;
  ITaskCostCalculator* taskCostCalculator;
  ITaskCurrencyProvider* taskCurrencyProvider;
  IPlayTaskFlowFactory* playTaskFlowFactory;
  ITaskAssets* taskAssets;
  IViewStack* viewStack;
  IViewFocusAnimatorController* viewFocusAnimatorController;
  IFlowStack* flowStack;
  ITaskEvents* taskEvents;
  IUserSettings* userSettings;
};

// Members are built in the order of their declaration, not of the initializer list, so each must
// stand below those its constructor uses: needs first, endOfContent before activeTasks, purchases
// before choose. The lambdas capture this, so the object must stay at one address.
struct Parts {
  explicit Parts(const TaskNeeds& given)
      : needs(given),
        firstTask(*needs.taskTreeProvider),
        activeTasks(endOfContent, *needs.taskCostCalculator),
        purchases(*needs.taskAssets, *needs.viewStack, *needs.taskCurrencyProvider,
                  *needs.taskCostCalculator),
        choose({*needs.taskAssets, *needs.viewStack, progression, *needs.viewFocusAnimatorController,
                handlers, buttons, activeTasks, purchases, *needs.taskCostCalculator}),
        initializer(*needs.flowStack, *needs.taskTreeProvider,
                    [this](std::shared_ptr<ITaskTree> tree) {
                      return std::make_shared<TaskFlow>(choose, *needs.playTaskFlowFactory, *needs.taskEvents,
                                                        flowEvents, std::move(tree));
                    }),
        activeTasksController(activeTasks, *needs.taskTreeProvider, *needs.taskEvents),
        progressBars(
            InitializationTiming::Creation,
            [this](ITaskProgressBar& bar) {
              // The tree is fetched anew at each update, so after TaskTreeChanged the bars show
              // the provider's current one.
              bar.SetProgress(
                  progression.Calculate(*needs.taskTreeProvider->GetTaskTree()).NormalizedProgression());
            }),
        taskButtons(activeTasks, initializer, endOfContentEvents),
        activeCounts(
            InitializationTiming::EnableDisable,
            [this](IActiveTaskCountWidget& widget) { widget.RefreshUI(activeTasks.CountActiveTasks()); }),
        affordableCounts(
            InitializationTiming::EnableDisable,
            [this](IAffordableTaskCountWidget& widget) {
              AffordableTaskCountWidgetProviderContext context{activeTasks.CountAffordableActiveTasks(
                  needs.taskCurrencyProvider->GetTaskCurrencyAmount())};
              countProviders.Count(context);
              widget.RefreshUI(context);
            }),
        newTasksController(newTasks, *needs.taskTreeProvider, *needs.taskEvents) {
    tokens.push_back(needs.taskTreeProvider->TaskTreeChanged.add([this] { progressBars.UpdateAll(); }));
    // Synced settings may hold other progress, so a sync is announced as a tree change. That
    // reaches the progress bars through the subscription above.
    tokens.push_back(
        needs.userSettings->SettingsSynced.add([this] { needs.taskTreeProvider->TaskTreeChanged(); }));
    // CompleteTask records the id before it raises this event, so the new task can already be
    // counted although it isn't saved yet.
    tokens.push_back(needs.taskEvents->TaskCompleted.add(
        [this](const std::string&, ITaskTree&, const std::string&) { progressBars.UpdateAll(); }));
    tokens.push_back(activeTasks.Changed.add([this] {
      activeCounts.UpdateAll();
      affordableCounts.UpdateAll();
    }));
    tokens.push_back(
        needs.taskCurrencyProvider->TaskCurrencyAmountChanged.add([this] { affordableCounts.UpdateAll(); }));
    tokens.push_back(countProviders.Changed.add([this] { affordableCounts.UpdateAll(); }));
  }

  TaskNeeds needs;
  ChooseTaskFlowHandlerRegistry handlers;
  TaskProgressionCalculator progression;
  ChooseTaskButtonFactoryRegistry buttons;
  FirstTaskEvaluator firstTask;
  TaskEndOfContentProviderRegistry endOfContent;
  ActiveTaskCollection activeTasks;
  PurchaseTaskControllerFactory purchases;
  ChooseTaskFlowFactory choose;
  TaskFlowEvents flowEvents;
  TaskFlowInitializer initializer;
  ActiveTaskCollectionController activeTasksController;
  WidgetsController<ITaskProgressBar> progressBars;
  TaskEndOfContentEvents endOfContentEvents;
  TaskButtonController taskButtons;
  WidgetsController<IActiveTaskCountWidget> activeCounts;
  AffordableTaskCountWidgetProviderFactory countProviders;
  WidgetsController<IAffordableTaskCountWidget> affordableCounts;
  NewTaskCollection newTasks;
  NewTaskCollectionController newTasksController;
  TaskCardFactoryRegistry cards;
  NewTaskAnimatorHandler newTaskAnimators{newTasks, cards};
  // Declared last so that the tokens are destroyed first, while the parts their callbacks use
  // still exist.
  std::vector<engine::ScopedToken> tokens;
};

}  // namespace

struct TaskSystem {
  std::shared_ptr<void> parts;  // owns the rest
  // The pointers from here on lead into parts and keep nothing alive themselves.
  ITaskFlowEvents* taskFlowEvents;
  IChooseTaskFlowHandlerRegistry* chooseTaskFlowHandlerRegistry;
  ITaskFlowInitializer* taskFlowInitializer;
  IChooseTaskButtonFactoryRegistry* chooseTaskButtonFactoryRegistry;
  ITaskCardFactoryRegistry* taskCardFactoryRegistry;
  IAffordableTaskCountWidgetProviderFactory* affordableTaskCountWidgetProviderFactory;
  IFirstTaskEvaluator* firstTaskEvaluator;
  ITaskEndOfContentProviderRegistry* taskEndOfContentProviderRegistry;
  ITaskEndOfContentEvents* taskEndOfContentEvents;

  static TaskSystem Build(TaskNeeds needs) {
    // The list below is positional, so it must follow the order in which the fields are declared.
    auto parts = std::make_shared<Parts>(needs);
    return {parts,
            &parts->flowEvents,
            &parts->handlers,
            &parts->initializer,
            &parts->buttons,
            &parts->cards,
            &parts->countProviders,
            &parts->firstTask,
            &parts->endOfContent,
            &parts->endOfContentEvents};
  }
};
BUILDER(TaskSystem)

}  // namespace QuellarModules::Tasks
