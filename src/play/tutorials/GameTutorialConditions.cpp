/*
 * Decides from the player's progress whether two lessons may run, and starts the next lesson when
 * a chest progression ends. The system's constructor hands both conditions to the registry and
 * then subscribes to the chest event. That event calls the runner, which goes through the
 * registered tutorials in order and tries the first one that may run. The conditions refer to the
 * models without owning them, so the models must live as long as the registry uses the conditions.
 */
#include "foundation/composition/Producer.h"
#include "meta/economy/chests/Chests.h"
#include "meta/world/tasks/Tasks.h"
#include "play/boosters/FreeBoosters.h"
#include "player/progress/MainProgression.h"
#include "ui/tutorials/ViewTutorials.h"

// What the game itself says about its lessons on screens.
namespace Dunmere::Tutorials {

using namespace QuellarModules::ViewTutorials;
using PlayFlow::IPreGameBoostersTutorialProgressionRequiredGetter;
using QuellarModules::Tasks::ITaskTreeProvider;

// The player has won the first level: there is something to tell about the town. Who has found its first task
// by himself needs no lesson, and the next task has a price.
class ChestProgressionTutorialCondition final : public ITutorialCondition {
 public:
  ChestProgressionTutorialCondition(const IChestsModel& chestsModel, ITaskTreeProvider& tasks)
      : chestsModel_(chestsModel), tasks_(tasks) {}
  bool CanRun() const override {
    // An exact match: a progression of 1 or 3 gives false. Both values are read again at each
    // call, so the first completed task turns the condition off. The provider must already have a
    // tree.
    return chestsModel_.ChestProgression() == 2 && tasks_.GetTaskTree()->GetCompletedTasks().empty();
  }

 private:
  const IChestsModel& chestsModel_;
  ITaskTreeProvider& tasks_;
};
TYPE(ChestProgressionTutorialCondition, TutorialConditionIdAttribute{"Dunmere/ChestProgression"})

class PreGameBoostersTutorialCondition final : public ITutorialCondition {
 public:
  PreGameBoostersTutorialCondition(const IMainProgressionModel& mainProgressionModel,
                                   IPreGameBoostersTutorialProgressionRequiredGetter& progressionRequired)
      : mainProgressionModel_(mainProgressionModel), progressionRequired_(progressionRequired.Get()) {}
  bool CanRun() const override { return mainProgressionModel_.Progress() == progressionRequired_; }

 private:
  const IMainProgressionModel& mainProgressionModel_;
  // Read once in the constructor; a later change in the getter has no effect here.
  std::int32_t progressionRequired_;
};
TYPE(PreGameBoostersTutorialCondition, TutorialConditionIdAttribute{"Dunmere/PreGameBoosters"})

class INextTutorialRunner {
 public:
  virtual ~INextTutorialRunner() = default;
  virtual void Run() = 0;
};
class NextTutorialRunner final : public INextTutorialRunner {
 public:
  NextTutorialRunner(std::unique_ptr<ITutorialDatabase> database, ITutorials& tutorials)
      : database_(std::move(database)), tutorials_(tutorials) {}
  void Run() override {
    // At most one tutorial is tried per call, and null entries are skipped. If the second and
    // third of three can run, the second is tried and the third waits for another call, so the
    // order in the database is the priority.
    for (const auto& definition : database_->RegisteredTutorials())
      if (definition && tutorials_.CanRunTutorialDefinition(*definition))
        return tutorials_.TryToRunTutorialDefinition(*definition);
  }

 private:
  std::unique_ptr<ITutorialDatabase> database_;
  ITutorials& tutorials_;
};

class TutorialsConditionsSystem final {
 public:
  TutorialsConditionsSystem(ITutorialConditionRegistry* conditions, ITutorials* tutorials,
                            IChestsModel* chests, IChestFlowEvents* chestFlowEvents,
                            IMainProgressionModel* mainProgression,
                            IPreGameBoostersTutorialProgressionRequiredGetter* progressionRequired,
                            ITaskTreeProvider* tasks)
      : next_(std::make_unique<TutorialDatabase>(), *tutorials) {
    conditions->AddCondition(std::make_shared<ChestProgressionTutorialCondition>(*chests, *tasks));
    conditions->AddCondition(
        std::make_shared<PreGameBoostersTutorialCondition>(*mainProgression, *progressionRequired));
    // No view comes then.
    chestEnded_ = chestFlowEvents->ChestProgressionEnded.add([this] { next_.Run(); });
  }

 private:
  NextTutorialRunner next_;
  // Declared after next_ and therefore destroyed before it, so the callback's token is gone before
  // the runner that the callback uses.
  engine::ScopedToken chestEnded_;
};
SERVICE(TutorialsConditionsSystem, ITutorialConditionRegistry, ITutorials, IChestsModel, IChestFlowEvents,
        IMainProgressionModel, IPreGameBoostersTutorialProgressionRequiredGetter, ITaskTreeProvider)

}  // namespace Dunmere::Tutorials
