#pragma once

#include "meta/world/tasks/Tasks.h"

namespace QuellarModules::Tasks {

class TaskEndOfContentProviderRegistry final : public ITaskEndOfContentProviderRegistry,
                                               public ITaskEndOfContentProvider {
 public:
  void Register(std::shared_ptr<ITaskEndOfContentProvider> one) override { provider = std::move(one); }
  bool IsEndOfContent() override { return provider && provider->IsEndOfContent(); }

 private:
  std::shared_ptr<ITaskEndOfContentProvider> provider;
};

class ActiveTaskCollection final : public IActiveTaskCollection {
 public:
  ActiveTaskCollection(ITaskEndOfContentProvider& endOfContent, const ITaskCostCalculator& costs)
      : endOfContent(endOfContent), costs(costs) {}
  void Add(ActiveTask task) override { activeTasks.push_back(task); }
  std::int32_t CountActiveTasks() const override { return std::int32_t(IterateActiveTasks().size()); }
  const std::vector<ActiveTask>& IterateTasks() const override { return activeTasks; }
  void Clear() override { activeTasks.clear(); }
  std::int32_t CountAffordableActiveTasks(std::int32_t currencyAmount) const override;
  bool HasAnyActiveTasks() const override { return CountActiveTasks() > 0 || AnotherEpisodeFollows(); }
  bool HasAnyActiveAutomaticTasks() const override;
  std::vector<ActiveTask> IterateActiveTasks() const override;

 private:
  bool AnotherEpisodeFollows() const { return CountActiveTasks() == 0 && !endOfContent.IsEndOfContent(); }
  std::vector<ActiveTask> activeTasks;
  ITaskEndOfContentProvider& endOfContent;
  const ITaskCostCalculator& costs;
};
// Keeps it to the present tree.
class ActiveTaskCollectionController final {
 public:
  ActiveTaskCollectionController(IActiveTaskCollection& collection, ITaskTreeProvider& provider,
                                 TaskSystem::ITaskEvents& events);

 private:
  void Refresh();
  IActiveTaskCollection& collection;
  ITaskTreeProvider& provider;
  std::shared_ptr<ITaskTree> tree_;  // owns nothing that the collection shows
  engine::ScopedToken changed_, completed_;
};

class TaskProgressionCalculator final : public ITaskProgressionCalculator {
 public:
  TaskProgressionResult Calculate(const ITaskTree& tree) const override;
};
class TaskTreeCostCalculator final : public ITaskTreeCostCalculator {
 public:
  explicit TaskTreeCostCalculator(const ITaskCostCalculator& costs) : costs(costs) {}
  std::int32_t CalculateTotalCost(const ITaskTree& tree) const override { return Sum(tree.GetTasks()); }
  std::int32_t CalculateTotalCompletedCost(const ITaskTree& tree) const override {
    return Sum(tree.GetCompletedTasks());
  }

 private:
  std::int32_t Sum(const ITaskTree::Tasks& tasks) const;
  const ITaskCostCalculator& costs;
};

class FirstTaskEvaluator final : public IFirstTaskEvaluator {
 public:
  explicit FirstTaskEvaluator(ITaskTreeProvider& provider) : provider(provider) {}
  bool IsTaskIdFirst(const std::string& taskId) const override;
  bool IsTaskIdFirstPlayableTask(const std::string& taskId) const override;
  bool IsCurrentTaskFirstPlayableTask() const override;

 private:
  ITaskTreeProvider& provider;
};

class NewTaskCollection final : public INewTaskCollection {
 public:
  void AddNewTask(IStoryTaskData* task) override { newTasks.push_back(task); }
  void Clear() override { newTasks.clear(); }
  const std::vector<IStoryTaskData*>& NewTasks() const override { return newTasks; }

 private:
  std::vector<IStoryTaskData*> newTasks;
};
// A completed task opens others: those that have a price are new.
class NewTaskCollectionController final {
 public:
  NewTaskCollectionController(INewTaskCollection& collection, ITaskTreeProvider& provider,
                              TaskSystem::ITaskEvents& events);

 private:
  static std::vector<IStoryTaskData*> OpenTasks(const ITaskTree& tree);
  std::vector<IStoryTaskData*> oldActiveTasks;
  engine::ScopedToken completed_;
};

}  // namespace QuellarModules::Tasks
