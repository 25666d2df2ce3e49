/*
 * Answers questions about the story tasks of a tree: which are open, which can be paid for, how
 * far the player has come and what has just opened. One controller rebuilds the task collection
 * when the tree changes or a task in it is completed; another compares the open tasks before and
 * after a completion to find the new ones. The progress, cost and first-task helpers store no
 * results and work from the tree each time.
 */
#include "meta/world/tasks/ActiveTasks.h"

#include <algorithm>

namespace QuellarModules::Tasks {

// Null for a task of another kind; the callers pass over such tasks.
static IStoryTaskData* storyOf(TaskData* task) {
  return dynamic_cast<IStoryTaskData*>(task);
}

// Works on a copy, so completed tasks stay in the collection for IterateTasks.
std::vector<ActiveTask> ActiveTaskCollection::IterateActiveTasks() const {
  std::vector<ActiveTask> open = activeTasks_;
  std::erase_if(open, &ActiveTask::IsComplete);
  return open;
}
std::int32_t ActiveTaskCollection::CountAffordableActiveTasks(std::int32_t currencyAmount) const {
  const auto count = std::int32_t(std::ranges::count_if(activeTasks_, [&](const ActiveTask& task) {
    // A completed task and one without a price both yield no cost and are not counted. With 250 in
    // hand and open tasks at 100, 200 and 300, the count is 2.
    auto cost = task.IsComplete ? std::nullopt : costs_.TryGetCostFromTask(*task.Data);
    return cost && currencyAmount >= *cost;
  }));
  // With no open task and more content to come, the next episode counts as one affordable thing.
  // Open tasks that are all too dear still give 0.
  return count == 0 && AnotherEpisodeFollows() ? 1 : count;
}
bool ActiveTaskCollection::HasAnyActiveAutomaticTasks() const {
  return std::ranges::any_of(activeTasks_,
                             [](const ActiveTask& task) { return !task.IsComplete && task.Data->Automatic; });
}

ActiveTaskCollectionController::ActiveTaskCollectionController(IActiveTaskCollection& collection,
                                                               ITaskTreeProvider& provider,
                                                               TaskSystem::ITaskEvents& events)
    : collection_(collection), provider_(provider) {
  changed_ = provider.TaskTreeChanged.add([this] { Refresh(); });
  completed_ = events.TaskCompleted.add([this](const std::string& tree, ITaskTree&, const std::string&) {
    // Completions in other trees are ignored; the trees are matched by id, not by object.
    if (tree == this->provider_.GetTaskTree()->Data().Id) Refresh();
  });
  Refresh();
}
void ActiveTaskCollectionController::Refresh() {
  tree_ = provider_.GetTaskTree();
  collection_.Clear();
  for (TaskData* task : tree_->GetActiveTasks())
    if (auto* story = storyOf(task)) collection_.Add({story, false});
  for (TaskData* task : tree_->GetCompletedTasks())
    if (auto* story = storyOf(task)) collection_.Add({story, true});
  // Raised once after both passes, so listeners see the full list and not a half-built one.
  collection_.Changed();
}

// Automatic tasks are left out of both numbers, as the player does not choose them. Five story
// tasks, one of them automatic, with two of the others completed, give 4 and 2.
TaskProgressionResult TaskProgressionCalculator::Calculate(const ITaskTree& tree) const {
  auto count = [](const ITaskTree::Tasks& tasks) {
    return std::int32_t(std::ranges::count_if(tasks, [](TaskData* task) {
      auto* story = storyOf(task);
      return story && !story->Automatic;
    }));
  };
  return {count(tree.GetTasks()), count(tree.GetCompletedTasks())};
}
std::int32_t TaskTreeCostCalculator::Sum(const ITaskTree::Tasks& tasks) const {
  std::int32_t sum = 0;
  for (TaskData* task : tasks)
    if (auto* story = storyOf(task)) sum += costs_.TryGetCostFromTask(*story).value_or(0);
  return sum;
}

bool FirstTaskEvaluator::IsTaskIdFirst(const std::string& taskId) const {
  auto tree = provider_.GetTaskTree();
  auto roots = tree->GetRoots();
  return taskId == (roots.empty() ? "" : roots.front()->Id);
}
// Roots are not counted as playable themselves: the result is the first task that depends on a
// root. If nothing depends on root A and C depends on root B, it is C. Without any such task the
// id is empty.
static std::string firstPlayableTaskOf(const ITaskTree& tree) {
  for (const TaskData* root : tree.GetRoots())
    if (auto next = tree.GetDependingTasks(root->Id); !next.empty()) return next.front()->Id;
  return {};
}
bool FirstTaskEvaluator::IsTaskIdFirstPlayableTask(const std::string& taskId) const {
  return taskId == firstPlayableTaskOf(*provider_.GetTaskTree());
}
bool FirstTaskEvaluator::IsCurrentTaskFirstPlayableTask() const {
  auto tree = provider_.GetTaskTree();
  auto open = tree->GetActiveTaskIds();
  return std::ranges::find(open, firstPlayableTaskOf(*tree)) != open.end();
}

// The open tasks are recorded at construction, so what is open by then is not reported as new.
NewTaskCollectionController::NewTaskCollectionController(INewTaskCollection& collection,
                                                         ITaskTreeProvider& provider,
                                                         TaskSystem::ITaskEvents& events)
    : oldActiveTasks_(OpenTasks(*provider.GetTaskTree())) {
  completed_ =
      events.TaskCompleted.add([this, &collection](const std::string&, ITaskTree& tree, const std::string&) {
        // If A and B were open and completing A opens C, the list is now B and C, and C alone is
        // added. Tasks are compared by address, so this relies on the trees handing out the same
        // task objects.
        auto open = OpenTasks(tree);
        for (IStoryTaskData* task : open)
          if (std::ranges::find(oldActiveTasks_, task) == oldActiveTasks_.end()) collection.AddNewTask(task);
        oldActiveTasks_ = std::move(open);
      });
}
std::vector<IStoryTaskData*> NewTaskCollectionController::OpenTasks(const ITaskTree& tree) {
  std::vector<IStoryTaskData*> open;
  for (TaskData* task : tree.GetActiveTasks())
    if (auto* story = storyOf(task); story && !story->Automatic) open.push_back(story);
  return open;
}

}  // namespace QuellarModules::Tasks
