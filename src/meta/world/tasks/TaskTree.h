/*
 * Models a story as tasks plus a map of prerequisites, and keeps that definition apart from the
 * player's progress. An asset supplies the definition; the factory joins it with a storage that
 * finds the matching state in the user settings by tree id. The resulting tree derives its answers
 * from these two at each call, and completing a task changes only the saved state. Separate
 * helpers answer questions about order and dependencies, or edit saved progress in its raw table.
 */
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/math/Math.h"
#include "engine/resources/Resources.h"
#include "engine/types/Types.h"
#include "foundation/prefs/UserSettings.h"
#include "player/progress/TaskEvents.h"

// The tasks of a story: each becomes open once those before it are done.
namespace QuellarModules::TaskSystem {

class TaskData {
 public:
  // Virtual functions let derived kinds of task add fields, and let the dynamic_casts further down
  // tell those kinds apart.
  virtual ~TaskData() = default;
  virtual void fields(Fields& f) { f("id", Id); }

  std::string Id;  // without dots, as those of trees
};
struct TaskTreeData {
  std::string Id;
  std::vector<std::shared_ptr<TaskData>> Tasks;  // their order counts wherever the first is taken
  // For example, an entry c with the list [a, b] keeps c closed until both a and b are completed.
  // A task with no entry is open from the start.
  std::map<std::string, std::vector<std::string>> Dependencies;  // which must be done before a task
  void fields(Fields& f) { f("id", Id), f("tasks", Tasks), f("dependencies", Dependencies); }
  TaskData* Find(const std::string& id) const;  // the first; null for none
};

struct TaskTreeStateData {
  std::vector<std::string> CompletedTaskIds;      // in the order of their completion
  std::vector<std::string> LastCompletedTaskIds;  // that nobody has been shown yet
  void fields(Fields& f) { f("completed", CompletedTaskIds), f("last", LastCompletedTaskIds); }
};
struct TaskTreePersistableState final : Quellar::IPersistableState<TaskTreePersistableState> {
  // Keyed by the id of the tree, which is how TaskTreeStateStorage finds its part.
  std::map<std::string, TaskTreeStateData> TaskTreesData;
  void fields(Fields& f) { f("td", TaskTreesData); }
  void MergeFromOther(const TaskTreePersistableState& newest, const TaskTreePersistableState* last) override;
};

class ITaskTree {
 public:
  using Tasks = std::vector<TaskData*>;
  virtual ~ITaskTree() = default;
  virtual Tasks GetTasks() const = 0;
  virtual Tasks GetActiveTasks() const = 0;
  virtual Tasks GetCompletedTasks() const = 0;
  virtual std::vector<std::string> GetActiveTaskIds() const = 0;
  virtual Tasks GetRoots() const = 0;
  virtual void CompleteTask(const std::string& taskId) = 0;  // tells it, then saves it
  virtual bool AnyLeft() const = 0;                          // is one active?
  virtual TaskData* GetTaskFromId(const std::string& taskId) const = 0;
  template <class T>
  T* GetTaskFromId(const std::string& taskId) const {
    // The result is null both for an unknown id and for a task of another type.
    return dynamic_cast<T*>(GetTaskFromId(taskId));
  }
  virtual std::int32_t Progress() const = 0;
  virtual std::int32_t NumTasks() const = 0;
  virtual float NormalizedProgress() const = 0;
  virtual bool IsTaskCompleted(const std::string& taskId) const = 0;
  virtual bool IsTaskActive(const std::string& taskId) const = 0;
  virtual const TaskTreeData& Data() const = 0;
  virtual const std::vector<std::string>& GetLastCompletedTaskIds() const = 0;
  virtual void ClearLastCompletedTask() = 0;
  virtual Tasks GetDependingTasks(const std::string& taskId) const = 0;
  virtual void UncompleteTask(const std::string& taskId) = 0;
  virtual TaskTreeStateData& GetStateData() = 0;
};

template <class T>
class IStateStorage {
 public:
  virtual ~IStateStorage() = default;
  virtual T& State() = 0;
  virtual void Save() = 0;
};
class TaskTreeStateStorage final : public IStateStorage<TaskTreeStateData> {
 public:
  TaskTreeStateStorage(std::string key, IUserSettings& userSettings)
      : key_(std::move(key)), userSettings_(userSettings) {}
  TaskTreeStateData& State() override {
    // Looked up at each call rather than kept, so it follows the settings if their content is
    // replaced. The brackets create an empty state for a tree not seen before, so even a mere
    // question can add an entry.
    return userSettings_.GetSettings<TaskTreePersistableState>()->TaskTreesData[key_];
  }
  void Save() override { userSettings_.SaveLocalSettings(); }

 private:
  std::string key_;
  IUserSettings& userSettings_;
};

// A definition with the player's progress on it. Nothing is kept: two trees of one id see the same.
class TaskTree final : public ITaskTree {
 public:
  TaskTree(const TaskTreeData& data, std::unique_ptr<IStateStorage<TaskTreeStateData>> progression,
           ITaskEvents& taskEvents)
      : data_(data), progression_(std::move(progression)), taskEvents_(taskEvents) {}
  Tasks GetTasks() const override;
  Tasks GetActiveTasks() const override;
  Tasks GetCompletedTasks() const override;
  std::vector<std::string> GetActiveTaskIds() const override;
  Tasks GetRoots() const override;
  void CompleteTask(const std::string& taskId) override;
  bool AnyLeft() const override { return !GetActiveTasks().empty(); }
  using ITaskTree::GetTaskFromId;
  TaskData* GetTaskFromId(const std::string& taskId) const override { return data_.Find(taskId); }
  // Counts tasks of the definition, not saved ids: an id whose task no longer exists adds nothing,
  // and an id saved twice counts once.
  std::int32_t Progress() const override { return std::int32_t(GetCompletedTasks().size()); }
  std::int32_t NumTasks() const override { return std::int32_t(data_.Tasks.size()); }
  float NormalizedProgress() const override { return float(Progress()) / float(NumTasks()); }
  bool IsTaskCompleted(const std::string& taskId) const override;
  bool IsTaskActive(const std::string& taskId) const override {
    // An id the tree doesn't know has nothing to wait for and so counts as active here;
    // GetActiveTasks asks only about tasks that exist.
    return !IsTaskCompleted(taskId) && AreDependenciesCompleted(taskId);
  }
  const TaskTreeData& Data() const override { return data_; }
  const std::vector<std::string>& GetLastCompletedTaskIds() const override {
    // This is the live list, not a copy. ClearLastCompletedTask empties it, so a caller who needs
    // the ids afterwards must copy them first.
    return progression_->State().LastCompletedTaskIds;
  }
  void ClearLastCompletedTask() override;
  Tasks GetDependingTasks(const std::string& taskId) const override;
  void UncompleteTask(const std::string& taskId) override;
  TaskTreeStateData& GetStateData() override { return progression_->State(); }
  bool IsTaskRoot(const TaskData& task) const;
  bool AreDependenciesCompleted(const std::string& taskId) const;

 private:
  template <class F>
  Tasks Those(F wanted) const;
  // Not owned: the definition must outlive the tree and the task pointers it hands out.
  const TaskTreeData& data_;
  std::unique_ptr<IStateStorage<TaskTreeStateData>> progression_;
  ITaskEvents& taskEvents_;
};

namespace Data {

// How the editor lays out a tree.
struct NodeState {
  std::string id;
  std::int32_t x = 0, y = 0, width = 4;
  void fields(Fields& f) { f("id", id), f("x", x), f("y", y), f("width", width); }
};
struct GraphState {
  float zoom = 1;
  engine::Vec2 viewPos;
  std::vector<NodeState> nodeStates;
  void fields(Fields& f) { f("zoom", zoom), f("viewPos", viewPos), f("nodeStates", nodeStates); }
  NodeState& GetNodeState(const std::string& id);
};
// A tree as it is authored.
class TaskTreeAsset final : public engine::resources::IAfterLoad {
 public:
  // Reads just the raw JSON and the editor's layout. Data is filled from the JSON in loaded, so it
  // holds no tasks until that has run.
  void fields(Fields& f) { f("json", json_), f("graphState", graphState_); }
  void loaded(const std::string& file) override;

  TaskTreeData Data;

 private:
  engine::Value json_;
  GraphState graphState_;
};

}  // namespace Data
using Data::TaskTreeAsset;

class ITaskTreeFactory {
 public:
  virtual ~ITaskTreeFactory() = default;
  virtual std::shared_ptr<ITaskTree> CreateFromAsset(const TaskTreeAsset& asset) = 0;
};
class ICompletedTasks {
 public:
  virtual ~ICompletedTasks() = default;
  virtual bool IsCompleted(const std::string& taskTreeId, const std::string& taskId) const = 0;
};

// --- questions about a definition ------------------------------------------------------------------------

class TaskTreeDependenciesResolver final {
 public:
  explicit TaskTreeDependenciesResolver(const TaskTreeData& data) : data_(data) {}
  std::vector<std::string> FindAllDependenciesOfTask(
      const std::string& startTaskId) const;  // the farthest first
  template <class T>
  std::vector<T*> ConvertDependenciesToTaskData(const std::vector<std::string>& ids) const {
    std::vector<T*> tasks;
    // Unknown ids and tasks of another type become null entries, so the result lines up with ids:
    // three ids give three pointers, and callers must check each.
    for (const std::string& id : ids) tasks.push_back(dynamic_cast<T*>(data_.Find(id)));
    return tasks;
  }

 private:
  const TaskTreeData& data_;
};

struct TaskTreeIndexData {
  struct Node {
    std::string Id;
    // Ins are the tasks this one waits for, Outs those that wait for it. These pointers own
    // nothing; the nodes belong to the map below.
    std::vector<Node*> Ins, Outs;
    std::int32_t Depth = 0, Index = 0;
  };
  std::map<std::string, std::unique_ptr<Node>> Nodes;
};
// Numbers the tasks by how many lie before them.
class TaskTreeIndexCalculator final {
 public:
  std::int32_t CalculateIndexFromTaskId(const ITaskTree& tree, const std::string& taskId);
  const TaskTreeIndexData& CreateData(const ITaskTree& tree);

 private:
  // Holds one entry per tree id for as long as the calculator lives. A map doesn't move its
  // elements, so references from CreateData stay valid when other trees are added.
  std::map<std::string, TaskTreeIndexData> nodeData_;
};

class TaskTreeTaskFinder final {
 public:
  explicit TaskTreeTaskFinder(const TaskTreeData& data) : data_(data) {}
  TaskData* TryFindLastTask() const;  // null for none
  bool DoesAnyTasksDependOnTask(const TaskData& task) const;

 private:
  const TaskTreeData& data_;
};

// Reads and edits a stored document as it lies in its table.
class TaskTreeHashtableModifier final {
 public:
  explicit TaskTreeHashtableModifier(engine::Table& settings);
  engine::List* TryGetCompletedList(const std::string& taskTreeId) const;  // null for none
  bool IsCompleted(const std::string& taskTreeId, const std::string& completedId) const;
  void RemoveCompletedId(const std::string& taskTreeId, const std::string& completedIdToRemove);

 private:
  // Points into the table given to the constructor, so that table must outlive this object. Null
  // if it holds no saved trees.
  engine::Table* trees_ = nullptr;
};

}  // namespace QuellarModules::TaskSystem

using QuellarModules::TaskSystem::ITaskTree;
using QuellarModules::TaskSystem::TaskData;
