/*
 * Works out which tasks of a tree are completed, active or still waiting by combining an authored
 * definition with the completed ids in the player's settings, and records new completions there.
 * Loading an asset turns its JSON into the definition and drops dependencies that name no task.
 * The factory joins a definition, its saved state and the shared events into a tree. Helpers walk
 * the dependency map to order and number tasks, and one edits saved progress that is still in
 * table form.
 */
#include "meta/world/tasks/TaskTree.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "foundation/composition/Producer.h"
#include "foundation/json/ForgivingJson.h"

namespace QuellarModules::TaskSystem {

TYPE(TaskData)
TYPE(TaskTreePersistableState, Quellar::SettingsProviderAttribute("tasktree", false))
TYPE(TaskTreeAsset)

static bool contains(const std::vector<std::string>& ids, const std::string& id) {
  return std::ranges::find(ids, id) != ids.end();
}
static void removeFirst(std::vector<std::string>& ids, const std::string& id) {
  if (auto found = std::ranges::find(ids, id); found != ids.end()) ids.erase(found);
}

TaskData* TaskTreeData::Find(const std::string& id) const {
  for (const auto& task : Tasks)
    if (task && task->Id == id) return task.get();
  return nullptr;
}

// Adds what the other state has and takes nothing away, so progress from both sides survives: own
// [a, b] merged with [b, c] gives [a, b, c]. A tree known only to the other side is copied whole.
void TaskTreePersistableState::MergeFromOther(const TaskTreePersistableState& newest,
                                              const TaskTreePersistableState*) {
  auto merge = [](std::vector<std::string>& own, const std::vector<std::string>& other) {
    for (const std::string& id : other)
      if (!contains(own, id)) own.push_back(id);
  };
  for (const auto& [id, tree] : newest.TaskTreesData) {
    auto [own, isNew] = TaskTreesData.emplace(id, tree);
    if (isNew) continue;
    merge(own->second.CompletedTaskIds, tree.CompletedTaskIds);
    merge(own->second.LastCompletedTaskIds, tree.LastCompletedTaskIds);
  }
}

// --- the tree --------------------------------------------------------------------------------------------

template <class F>
ITaskTree::Tasks TaskTree::Those(F wanted) const {
  // The result keeps the authored order and leaves out null entries. Its pointers belong to the
  // definition.
  Tasks found;
  for (const auto& task : data_.Tasks)
    if (task && wanted(*task)) found.push_back(task.get());
  return found;
}
ITaskTree::Tasks TaskTree::GetTasks() const {
  return Those([](const TaskData&) { return true; });
}
ITaskTree::Tasks TaskTree::GetActiveTasks() const {
  return Those([this](const TaskData& task) { return IsTaskActive(task.Id); });
}
ITaskTree::Tasks TaskTree::GetCompletedTasks() const {
  return Those([this](const TaskData& task) { return IsTaskCompleted(task.Id); });
}
ITaskTree::Tasks TaskTree::GetRoots() const {
  return Those([this](const TaskData& task) { return IsTaskRoot(task); });
}
// Gives direct followers only: if b waits for a, and c for b, asking about a yields b alone.
ITaskTree::Tasks TaskTree::GetDependingTasks(const std::string& taskId) const {
  return Those([&](const TaskData& task) {
    auto before = data_.Dependencies.find(task.Id);
    return before != data_.Dependencies.end() && contains(before->second, taskId);
  });
}
std::vector<std::string> TaskTree::GetActiveTaskIds() const {
  std::vector<std::string> ids;
  for (const TaskData* task : GetActiveTasks()) ids.push_back(task->Id);
  return ids;
}

bool TaskTree::IsTaskCompleted(const std::string& taskId) const {
  return contains(progression_->State().CompletedTaskIds, taskId);
}
bool TaskTree::IsTaskRoot(const TaskData& task) const {
  auto before = data_.Dependencies.find(task.Id);
  return before == data_.Dependencies.end() || before->second.empty();
}
bool TaskTree::AreDependenciesCompleted(const std::string& taskId) const {
  auto before = data_.Dependencies.find(taskId);
  // No entry and an empty list both mean there is nothing to wait for, as all_of is true for an
  // empty range.
  return before == data_.Dependencies.end() ||
         std::ranges::all_of(before->second, [this](const std::string& id) { return IsTaskCompleted(id); });
}

void TaskTree::CompleteTask(const std::string& taskId) {
  // The order matters. Listeners of the event already find the task completed, and what they
  // change, such as the payment in TaskFlow, happens before the Save at the end.
  // LastCompletedTaskIds gets the id only after they have returned.
  progression_->State().CompletedTaskIds.push_back(taskId);
  taskEvents_.TaskCompleted(data_.Id, *this, taskId);
  progression_->State().LastCompletedTaskIds.push_back(taskId);
  progression_->Save();
}
// Takes one entry out of each list and, unlike CompleteTask, raises no event, so listeners don't
// learn of it from here.
void TaskTree::UncompleteTask(const std::string& taskId) {
  removeFirst(progression_->State().CompletedTaskIds, taskId);
  removeFirst(progression_->State().LastCompletedTaskIds, taskId);
  progression_->Save();
}
void TaskTree::ClearLastCompletedTask() {
  progression_->State().LastCompletedTaskIds.clear();
  progression_->Save();
}

// --- as it is authored -----------------------------------------------------------------------------------

Data::NodeState& Data::GraphState::GetNodeState(const std::string& id) {
  // A missing node is added with its default position and width. The returned reference holds only
  // until a later call adds another node, as the vector may then move its elements.
  auto found = std::ranges::find(nodeStates, id, &NodeState::id);
  return found != nodeStates.end() ? *found : nodeStates.emplace_back(NodeState{id});
}
void Data::TaskTreeAsset::loaded(const std::string& file) {
  std::vector<std::string> faults;
  // If the JSON yields no object, Data stays as it was and the checks below run on that. Faults
  // are collected and logged at the end rather than thrown.
  if (auto tree = JsonSerializer::HashtableToObject<TaskTreeData>(json_, faults)) Data = std::move(*tree);
  std::set<std::string> ids;
  for (const auto& task : Data.Tasks)
    if (task && !ids.insert(task->Id).second)
      faults.push_back(fmt::format("tasks: \"{}\" stands twice", task->Id));
  // What waits for a task that isn't there would never open.
  auto unknown = [&](const std::string& id) {
    if (!ids.contains(id)) faults.push_back(fmt::format("dependencies: there is no task \"{}\"", id));
    return !ids.contains(id);
  };
  // The lists are trimmed first, then entries whose own task is missing are dropped. A task whose
  // only prerequisite was unknown is left with an empty list, which makes it a root, open from the
  // start.
  for (auto& [id, before] : Data.Dependencies) std::erase_if(before, unknown);
  std::erase_if(Data.Dependencies, [&](const auto& entry) { return unknown(entry.first); });
  for (const std::string& fault : faults) engine::logError(fmt::format("{}: json.{}", file, fault));
}

// --- questions about a definition ------------------------------------------------------------------------

std::vector<std::string> TaskTreeDependenciesResolver::FindAllDependenciesOfTask(
    const std::string& start) const {
  // Searches breadth first, one level per pass. If d waits for b and c, and both wait for a, all
  // grows to [b, c, a] and is returned as [a, c, b]. Ids already found are not followed again,
  // which also ends the search on a ring of dependencies.
  std::vector<std::string> all, frontier{start};
  while (!frontier.empty()) {
    std::vector<std::string> next;
    for (const std::string& id : frontier) {
      auto before = data_.Dependencies.find(id);
      if (before == data_.Dependencies.end()) continue;
      std::vector<std::string> fresh = before->second;
      std::erase_if(fresh, [&](const std::string& one) { return contains(all, one); });
      all.insert(all.end(), fresh.begin(), fresh.end());
      next.insert(next.end(), fresh.begin(), fresh.end());
    }
    frontier = std::move(next);
  }
  std::ranges::reverse(all);
  return all;
}

static void calculateDepths(TaskTreeIndexData::Node& node, std::int32_t depth) {
  // The recursion ends at tasks with no Outs, so it expects no ring among the tasks a root leads
  // to.
  node.Depth = depth;
  for (TaskTreeIndexData::Node* next : node.Outs) calculateDepths(*next, depth + 1);
}
const TaskTreeIndexData& TaskTreeIndexCalculator::CreateData(const ITaskTree& tree) {
  // Results are cached by tree id and not refreshed, so a definition changed under the same id
  // still gets the first result.
  if (auto found = nodeData_.find(tree.Data().Id); found != nodeData_.end()) return found->second;
  TaskTreeIndexData made;
  std::vector<TaskTreeIndexData::Node*> inOrder;
  for (const TaskData* task : tree.GetTasks()) {
    auto& node = made.Nodes[task->Id];
    node = std::make_unique<TaskTreeIndexData::Node>(TaskTreeIndexData::Node{task->Id});
    inOrder.push_back(node.get());
  }
  auto named = [&](const std::string& id) -> TaskTreeIndexData::Node& {
    auto node = made.Nodes.find(id);
    // Loading an asset removes such names; a definition from elsewhere that still has one stops
    // here, before anything is cached.
    if (node == made.Nodes.end()) throw engine::MissingKeyError("No task of the tree is called " + id);
    return *node->second;
  };
  for (const auto& [id, before] : tree.Data().Dependencies)
    for (const std::string& one : before) {
      named(id).Ins.push_back(&named(one));
      named(one).Outs.push_back(&named(id));
    }
  for (TaskTreeIndexData::Node* node : inOrder)
    if (node->Ins.empty()) calculateDepths(*node, 0);
  // The sort is stable, so tasks of equal depth keep their authored order. For c, a, b with c
  // waiting for a, the depths are 1, 0, 0, and the indices become a 0, b 1, c 2.
  std::ranges::stable_sort(inOrder, {}, &TaskTreeIndexData::Node::Depth);
  for (std::size_t i = 0; i < inOrder.size(); ++i) inOrder[i]->Index = std::int32_t(i);
  // The nodes are held by unique_ptr, so their addresses, and with them Ins and Outs, survive this
  // move.
  return nodeData_[tree.Data().Id] = std::move(made);
}
std::int32_t TaskTreeIndexCalculator::CalculateIndexFromTaskId(const ITaskTree& tree,
                                                               const std::string& taskId) {
  const auto& nodes = CreateData(tree).Nodes;
  auto found = nodes.find(taskId);
  // An unknown task gets 0, which is also the index of the first task.
  return found == nodes.end() ? 0 : found->second->Index;
}

bool TaskTreeTaskFinder::DoesAnyTasksDependOnTask(const TaskData& task) const {
  return std::ranges::any_of(data_.Dependencies,
                             [&](const auto& entry) { return contains(entry.second, task.Id); });
}
TaskData* TaskTreeTaskFinder::TryFindLastTask() const {
  // If several tasks have no followers, the first in authored order is taken. The player's
  // progress plays no part.
  for (const auto& task : data_.Tasks)
    if (task && !DoesAnyTasksDependOnTask(*task)) return task.get();
  return nullptr;
}

static engine::Value* find(engine::Table* table, const std::string& key) {
  return table ? table->find(key) : nullptr;
}
static engine::Table* tableOf(engine::Value* value) {
  return value ? value->asTable() : nullptr;
}
// The keys match those under which TaskTreePersistableState is stored. If a step is missing,
// trees_ is null, and the lookups below then find nothing instead of failing.
TaskTreeHashtableModifier::TaskTreeHashtableModifier(engine::Table& settings)
    : trees_(tableOf(find(tableOf(find(&settings, "tasktree")), "td"))) {}
engine::List* TaskTreeHashtableModifier::TryGetCompletedList(const std::string& taskTreeId) const {
  engine::Value* list = find(tableOf(find(trees_, taskTreeId)), "completed");
  return list ? list->asList() : nullptr;
}
bool TaskTreeHashtableModifier::IsCompleted(const std::string& taskTreeId,
                                            const std::string& completedId) const {
  const engine::List* list = TryGetCompletedList(taskTreeId);
  return list &&
         std::ranges::any_of(*list, [&](const engine::Value& id) { return id.text() == completedId; });
}
void TaskTreeHashtableModifier::RemoveCompletedId(const std::string& taskTreeId, const std::string& id) {
  engine::List* list = TryGetCompletedList(taskTreeId);
  if (!list) return;
  auto found = std::ranges::find_if(*list, [&](const engine::Value& one) { return one.text() == id; });
  if (found != list->end()) list->erase(found);
}

// --- the module ------------------------------------------------------------------------------------------

namespace {

class TaskEvents final : public ITaskEvents {};

class TaskTreeFactory final : public ITaskTreeFactory {
 public:
  TaskTreeFactory(IUserSettings& userSettings, ITaskEvents& taskEvents)
      : userSettings_(userSettings), taskEvents_(taskEvents) {}
  std::shared_ptr<ITaskTree> CreateFromAsset(const TaskTreeAsset& asset) override {
    // The id is the key of the saved state, so trees without one would share a single entry.
    if (asset.Data.Id.empty())
      throw engine::Error(fmt::format("no id set for task tree asset {}", engine::resources::nameOf(&asset)));
    return std::make_shared<TaskTree>(
        asset.Data, std::make_unique<TaskTreeStateStorage>(asset.Data.Id, userSettings_), taskEvents_);
  }

 private:
  IUserSettings& userSettings_;
  ITaskEvents& taskEvents_;
};

class CompletedTasks final : public ICompletedTasks {
 public:
  explicit CompletedTasks(IUserSettings& userSettings) : userSettings_(userSettings) {}
  bool IsCompleted(const std::string& taskTreeId, const std::string& taskId) const override {
    // Looks up with find, so asking about a tree the player never touched adds no entry to the
    // settings.
    const auto& trees = userSettings_.GetSettings<TaskTreePersistableState>()->TaskTreesData;
    auto tree = trees.find(taskTreeId);
    return tree != trees.end() && contains(tree->second.CompletedTaskIds, taskId);
  }

 private:
  IUserSettings& userSettings_;
};

}  // namespace

struct TaskTreeSystem {
  // The factory refers to the events, so they are declared first and destroyed last. Moving the
  // unique_ptr leaves the object itself in place.
  std::unique_ptr<ITaskEvents> taskEvents;
  std::unique_ptr<ITaskTreeFactory> factory;
  std::unique_ptr<ICompletedTasks> completedTasks;
};
struct TaskTreeSystemBuilder {
  static TaskTreeSystem Build(IUserSettings* userSettings) {
    auto events = std::make_unique<TaskEvents>();
    auto factory = std::make_unique<TaskTreeFactory>(*userSettings, *events);
    return {std::move(events), std::move(factory), std::make_unique<CompletedTasks>(*userSettings)};
  }
};
BUILDER(TaskTreeSystemBuilder)

}  // namespace QuellarModules::TaskSystem
