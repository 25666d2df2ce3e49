/*
 * Supplies two conditions for tutorials and starts a suitable one when chest progression ends. The
 * system registers both conditions with the shared registry and then subscribes to the chest
 * event. When that fires, the runner goes through the tutorial database and starts the first
 * definition that the tutorials service says can run. The conditions read the player's progress at
 * the time they are asked, so nothing here has to be told when it changes.
 */
#include "foundation/composition/Producer.h"
#include "meta/economy/chests/Chests.h"
#include "play/boosters/FreeBoosters.h"
#include "play/mainlevels/MainProgression.h"
#include "ui/tutorials/ViewTutorials.h"

// What the game itself says about its lessons on screens.
namespace Dunmere::Tutorials {

using namespace QuellarModules::ViewTutorials;
using PlayFlow::IPreGameBoostersTutorialProgressionRequiredGetter;

// The player has won the first level: there is something to tell about the town.
class ChestProgressionTutorialCondition final : public ITutorialCondition {
 public:
  explicit ChestProgressionTutorialCondition(const IChestsModel& chestsModel) : chestsModel(chestsModel) {}
  // An exact match, not a minimum: at 1 it is too early, and at 3 the chance has passed.
  bool CanRun() const override { return chestsModel.ChestProgression() == 2; }

 private:
  const IChestsModel& chestsModel;
};
TYPE(ChestProgressionTutorialCondition, TutorialConditionIdAttribute{"Dunmere/ChestProgression"})

class PreGameBoostersTutorialCondition final : public ITutorialCondition {
 public:
  // The required progress is fetched once, here, and stored as a number, while the model is kept
  // by reference and must outlive the condition.
  PreGameBoostersTutorialCondition(const IMainProgressionModel& mainProgressionModel,
                                   IPreGameBoostersTutorialProgressionRequiredGetter& progressionRequired)
      : mainProgressionModel(mainProgressionModel), progressionRequired(progressionRequired.Get()) {}
  // Holds just while progress equals the required value; a player who is already beyond it isn't
  // offered the lesson.
  bool CanRun() const override { return mainProgressionModel.Progress() == progressionRequired; }

 private:
  const IMainProgressionModel& mainProgressionModel;
  std::int32_t progressionRequired;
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
      : database(std::move(database)), tutorials(tutorials) {}
  // At most one tutorial starts per call, so the order of the database decides which goes first.
  // Empty entries are skipped, and if no definition can run, nothing happens.
  void Run() override {
    for (const auto& definition : database->RegisteredTutorials())
      if (definition && tutorials.CanRunTutorialDefinition(*definition))
        return tutorials.TryToRunTutorialDefinition(*definition);
  }

 private:
  // Owned by the runner, whereas the tutorials service is just referenced and has to outlive it.
  std::unique_ptr<ITutorialDatabase> database;
  ITutorials& tutorials;
};

class TutorialsConditionsSystem final {
 public:
  // The pointers are dereferenced here, so none may be null. Both conditions are registered before
  // the subscription is made, so they are known by the time the event can start a tutorial.
  TutorialsConditionsSystem(ITutorialConditionRegistry* conditions, ITutorials* tutorials,
                            IChestsModel* chests, IChestFlowEvents* chestFlowEvents,
                            IMainProgressionModel* mainProgression,
                            IPreGameBoostersTutorialProgressionRequiredGetter* progressionRequired)
      : next_(std::make_unique<TutorialDatabase>(), *tutorials) {
    conditions->AddCondition(std::make_shared<ChestProgressionTutorialCondition>(*chests));
    conditions->AddCondition(
        std::make_shared<PreGameBoostersTutorialCondition>(*mainProgression, *progressionRequired));
    // No view comes then.
    chestEnded_ = chestFlowEvents->ChestProgressionEnded.add([this] { next_.Run(); });
  }

 private:
  NextTutorialRunner next_;
  // Declared after the runner and so destroyed before it: the subscription ends while the runner
  // that its callback uses still exists.
  engine::ScopedToken chestEnded_;
};
SERVICE(TutorialsConditionsSystem, ITutorialConditionRegistry, ITutorials, IChestsModel, IChestFlowEvents,
        IMainProgressionModel, IPreGameBoostersTutorialProgressionRequiredGetter)

}  // namespace Dunmere::Tutorials
