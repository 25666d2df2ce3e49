/*
 * Declares the parts from which the task choice is put together. Handlers and button factories are
 * collected in registries, the purchase factory turns a task into something payable, and the flow
 * factory hands all services to each flow it creates. The registry of button factories is a button
 * factory itself, so the flow talks to one object however many are registered. Flows and purchase
 * controllers refer back to their factories, which must therefore outlive them.
 */
#pragma once

#include "meta/world/tasks/Tasks.h"
#include "ui/views/ViewAnimations.h"

namespace QuellarModules::Tasks {

class ChooseTaskFlowHandlerRegistry final : public IChooseTaskFlowHandlerRegistry {
 public:
  void Register(std::shared_ptr<IChooseTaskFlowHandler> handler) override {
    handlers_.push_back(std::move(handler));
  }
  // Returns the live list. Whoever pauses while going through it should take a copy first, as the
  // flow does.
  const std::vector<std::shared_ptr<IChooseTaskFlowHandler>>& Handlers() const override { return handlers_; }

 private:
  std::vector<std::shared_ptr<IChooseTaskFlowHandler>> handlers_;
};
// Order of registration matters for TryCreateTaskButton, where the first factory with an answer
// wins; the other calls go to each factory in turn.
class ChooseTaskButtonFactoryRegistry final : public IChooseTaskButtonFactoryRegistry,
                                              public IChooseTaskButtonFactory {
 public:
  void Register(std::shared_ptr<IChooseTaskButtonFactory> factory) override {
    factories_.push_back(std::move(factory));
  }
  IChooseTaskButton* TryCreateTaskButton(IStoryTaskData* task, ITaskTree& tree,
                                         IChooseTaskView& view) override;
  void CreateCustomButtons(IChooseTaskButtonFactoryContext& context) override;
  void CreateLastCompletedButton(IChooseTaskButtonFactoryContext& context) override;
  Step AnimateLastCompletedButton() override;

 private:
  std::vector<std::shared_ptr<IChooseTaskButtonFactory>> factories_;
};

class IChooseTaskEvents {
 public:
  Event<> NotEnoughCurrency;
};
class PurchaseTaskControllerFactory final : public IPurchaseTaskControllerFactory {
 public:
  PurchaseTaskControllerFactory(ITaskAssets& assets, ViewFramework::IViewStack& viewStack,
                                ITaskCurrencyProvider& currency, const ITaskCostCalculator& costs)
      : assets_(assets), viewStack_(viewStack), currency_(currency), costs_(costs) {}
  std::shared_ptr<IPurchaseTaskController> Create(IStoryTaskData* task) override;
  // One event object for all controllers made here. They hold a reference to it, so a single
  // subscription hears of each shortage.
  IChooseTaskEvents Events;

 private:
  ITaskAssets& assets_;
  ViewFramework::IViewStack& viewStack_;
  ITaskCurrencyProvider& currency_;
  const ITaskCostCalculator& costs_;
};

// Made of references only: copying it is cheap and copies no service, but each service has to stay
// alive as long as any copy is used.
struct ChooseTaskServices {
  ITaskAssets& assets;
  ViewFramework::IViewStack& viewStack;
  const ITaskProgressionCalculator& progression;
  QuellarModules::CanvasViews::IViewFocusAnimatorController& focusAnimators;
  IChooseTaskFlowHandlerRegistry& handlers;
  IChooseTaskButtonFactory& buttonFactory;
  IActiveTaskCollection& activeTasks;
  IPurchaseTaskControllerFactory& purchases;
  const ITaskCostCalculator& costs;
};
class ChooseTaskFlowFactory final : public IChooseTaskFlowFactory {
 public:
  explicit ChooseTaskFlowFactory(ChooseTaskServices services) : services_(services) {}
  std::shared_ptr<IChooseTaskFlow> CreateFlow(std::shared_ptr<ITaskTree> taskTree) override;

 private:
  ChooseTaskServices services_;
};

}  // namespace QuellarModules::Tasks
