/*
 * Holds the state behind the task displays: the story tasks of the present tree, open and
 * completed, and those that have newly opened. The collections are plain lists, which the
 * controllers fill in answer to events. An end-of-content provider decides whether having no open
 * task means that everything is done or that another episode follows. The calculators and the
 * evaluator keep at most references to their services, which must outlive them.
 */
#pragma once

#include "meta/world/tasks/Tasks.h"

namespace QuellarModules::Tasks {

// Holds one provider: a later registration replaces the earlier one. With none registered the
// answer is false, so more content is taken to follow.
class TaskEndOfContentProviderRegistry final : public ITaskEndOfContentProviderRegistry,
                                               public ITaskEndOfContentProvider {
 public:
  void Register(std::shared_ptr<ITaskEndOfContentProvider> one) override { provider_ = std::move(one); }
  bool IsEndOfContent() override { return provider_ && provider_->IsEndOfContent(); }

 private:
  std::shared_ptr<ITaskEndOfContentProvider> provider_;
};

class ActiveTaskCollection final : public IActiveTaskCollection {
 public:
  ActiveTaskCollection(ITaskEndOfContentProvider& endOfContent, const ITaskCostCalculator& costs)
      : endOfContent_(endOfContent), costs_(costs) {}
  void Add(ActiveTask task) override { activeTasks_.push_back(task); }
  // Counts the open tasks, while IterateTasks also returns the completed ones.
  std::int32_t CountActiveTasks() const override { return std::int32_t(IterateActiveTasks().size()); }
  const std::vector<ActiveTask>& IterateTasks() const override { return activeTasks_; }
  void Clear() override { activeTasks_.clear(); }
  std::int32_t CountAffordableActiveTasks(std::int32_t currencyAmount) const override;
  // Can be true while CountActiveTasks is 0, namely when another episode follows.
  bool HasAnyActiveTasks() const override { return CountActiveTasks() > 0 || AnotherEpisodeFollows(); }
  bool HasAnyActiveAutomaticTasks() const override;
  std::vector<ActiveTask> IterateActiveTasks() const override;

 private:
  // Both conditions are needed: with a task still open the present episode is not over, whatever
  // the provider says.
  bool AnotherEpisodeFollows() const { return CountActiveTasks() == 0 && !endOfContent_.IsEndOfContent(); }
  std::vector<ActiveTask> activeTasks_;
  ITaskEndOfContentProvider& endOfContent_;
  const ITaskCostCalculator& costs_;
};
// Keeps it to the present tree.
class ActiveTaskCollectionController final {
 public:
  ActiveTaskCollectionController(IActiveTaskCollection& collection, ITaskTreeProvider& provider,
                                 TaskSystem::ITaskEvents& events);

 private:
  void Refresh();
  IActiveTaskCollection& collection_;
  ITaskTreeProvider& provider_;
  std::shared_ptr<ITaskTree> tree_;  // owns nothing that the collection shows
  // Standing last, the tokens are destroyed before the tree that Refresh writes to.
  engine::ScopedToken changed_, completed_;
};

class TaskProgressionCalculator final : public ITaskProgressionCalculator {
 public:
  TaskProgressionResult Calculate(const ITaskTree& tree) const override;
};
class TaskTreeCostCalculator final : public ITaskTreeCostCalculator {
 public:
  explicit TaskTreeCostCalculator(const ITaskCostCalculator& costs) : costs_(costs) {}
  std::int32_t CalculateTotalCost(const ITaskTree& tree) const override { return Sum(tree.GetTasks()); }
  std::int32_t CalculateTotalCompletedCost(const ITaskTree& tree) const override {
    return Sum(tree.GetCompletedTasks());
  }

 private:
  // Serves both totals; a task without a price adds nothing.
  std::int32_t Sum(const ITaskTree::Tasks& tasks) const;
  const ITaskCostCalculator& costs_;
};

class FirstTaskEvaluator final : public IFirstTaskEvaluator {
 public:
  // The provider is asked again for each question, so the answers follow a change of tree.
  explicit FirstTaskEvaluator(ITaskTreeProvider& provider) : provider_(provider) {}
  bool IsTaskIdFirst(const std::string& taskId) const override;
  bool IsTaskIdFirstPlayableTask(const std::string& taskId) const override;
  bool IsCurrentTaskFirstPlayableTask() const override;

 private:
  ITaskTreeProvider& provider_;
};

// Tasks pile up here, duplicates included, until Clear is called. The pointers are not owned.
class NewTaskCollection final : public INewTaskCollection {
 public:
  void AddNewTask(IStoryTaskData* task) override { newTasks_.push_back(task); }
  void Clear() override { newTasks_.clear(); }
  const std::vector<IStoryTaskData*>& NewTasks() const override { return newTasks_; }

 private:
  std::vector<IStoryTaskData*> newTasks_;
};
// A completed task opens others: those that have a price are new.
class NewTaskCollectionController final {
 public:
  NewTaskCollectionController(INewTaskCollection& collection, ITaskTreeProvider& provider,
                              TaskSystem::ITaskEvents& events);

 private:
  static std::vector<IStoryTaskData*> OpenTasks(const ITaskTree& tree);
  // The open tasks as of construction or the latest completion, without the automatic ones. Each
  // completion is compared with this list, which is then replaced.
  std::vector<IStoryTaskData*> oldActiveTasks_;
  engine::ScopedToken completed_;
};

}  // namespace QuellarModules::Tasks
