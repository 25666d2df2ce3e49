/*
 * Wires the main levels together: views and data made or fetched by asset path, a factory for the
 * flows of a level, and a starter for the play button. Build makes the transition controller
 * before the flow factory, because the flows' services take a pointer to it. One shared counter
 * goes both into those services and to the starter, which refuses to start a level while the
 * counter is above zero.
 */
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "play/mainlevels/EndScreens.h"
#include "play/mainlevels/MainLevelFlow.h"
#include "play/mainlevels/Widgets.h"

namespace Dunmere::MainLevels {

class AssetModel final : public IAssetModel {
 public:
  IAttemptEndedView* CreateOutOfMovesView() override {
    return AssetModels::Create<IAttemptEndedView>("MainLevels/OutOfMovesView");
  }
  LevelCompleteView* CreateLevelCompleteView() override {
    return AssetModels::Create<LevelCompleteView>("MainLevels/LevelCompleteView");
  }
  play::IAftermathFlyingAnimation* CreateFlyingMainLevelReward() override {
    return AssetModels::Create<play::IAftermathFlyingAnimation>("MainLevels/FlyingMainLevelReward");
  }
  engine::RectPlace* CreateMainLevelReward() override {
    // Created as a plain object, of which the caller gets the rect.
    return AssetModels::Create<engine::Object>("MainLevels/MainLevelReward")->rect();
  }
  MainLevelRewardView* CreateMainLevelRewardView() override {
    return AssetModels::Create<MainLevelRewardView>("MainLevels/MainLevelRewardView");
  }
  IMainLevelAftermathView* CreateMainLevelAftermathView() override {
    return AssetModels::Create<IMainLevelAftermathView>("MainLevels/MainLevelAftermathView");
  }
  ILevelCompleteTextDatabase* GetLevelCompleteTextDatabase() override {
    return AssetModels::Get<ILevelCompleteTextDatabase>("MainLevels/LevelCompleteTextDatabase");
  }
};
SERVICE(AssetModel)

class MainLevelFlowFactory final : public IMainLevelFlowFactory {
 public:
  explicit MainLevelFlowFactory(const MainLevelServices& services) : services_(services) {}
  std::shared_ptr<IFiberRunnable> Create() override { return std::make_shared<MainLevelFlow>(services_); }
  // Gives null when the unpaid level's number is 0, so the result must be checked before it is
  // run. Otherwise the level is counted as won here, when the flow is made, and not when it runs.
  std::shared_ptr<IFiberRunnable> CreateForWonLevel() override {
    if (services_.unpaidLevel->Number() == 0) return nullptr;
    services_.unpaidLevel->CountAsWon();
    return std::make_shared<WonLevelFlow>(services_);
  }

 private:
  // A copy, since Build passes in a temporary. What its pointers lead to must still outlive the
  // factory.
  MainLevelServices services_;
};

class MainLevelStarter final : public IMainLevelStarter {
 public:
  MainLevelStarter(IMainLevelFlowFactory& flows, IFlowRunner& flowRunner, std::shared_ptr<int> running)
      : flows_(flows), flowRunner_(flowRunner), running_(std::move(running)) {}
  bool TryStartLevel() override {
    // The counter is only read here; this class does not raise it when it starts a flow.
    if (*running_ > 0) return false;  // a second press, or a level that the game itself has started
    flowRunner_.Run(flows_.Create());
    return true;
  }

 private:
  IMainLevelFlowFactory& flows_;
  IFlowRunner& flowRunner_;
  std::shared_ptr<int> running_;
};

// Members are destroyed in reverse order: the starter goes before the factory it refers to, and
// the factory before the transition controller that its services point to. Keep that order when
// adding to them.
struct MainLevelsSystem {
  std::unique_ptr<MainLevelNameWidgetController> nameWidgetController;
  std::unique_ptr<MainLevelRewardWidgetController> rewardWidgetController;
  std::unique_ptr<MainLevelCollectGoalWidgetController> collectGoalWidgetController;
  std::unique_ptr<LevelCompleteTextWidgetController> levelCompleteTextWidgetController;
  std::shared_ptr<MainFlowTransitionController> transitionController;
  std::unique_ptr<IMainLevelFlowFactory> mainLevelFlowFactory;
  std::unique_ptr<IMainLevelStarter> mainLevelStarter;

  static MainLevelsSystem Build(MainLevelsNeeds needs) {
    MainLevelsSystem system;
    system.nameWidgetController =
        std::make_unique<MainLevelNameWidgetController>(*needs.levels, *needs.mainProgression);
    system.rewardWidgetController = std::make_unique<MainLevelRewardWidgetController>(*needs.rewardModel);
    system.collectGoalWidgetController = std::make_unique<MainLevelCollectGoalWidgetController>(
        *needs.levelAttempts, *needs.levelStages, *needs.levels);
    system.levelCompleteTextWidgetController =
        std::make_unique<LevelCompleteTextWidgetController>(*needs.assets->GetLevelCompleteTextDatabase());
    system.transitionController = std::make_shared<MainFlowTransitionController>(
        *needs.fullScreenStack, *needs.fullscreenTransition, *needs.transitionViews);
    auto running = std::make_shared<int>(0);
    system.mainLevelFlowFactory = std::make_unique<MainLevelFlowFactory>(
        MainLevelServices{needs, system.transitionController.get(), running});
    // The starter refers to the factory object on the heap and not to the unique_ptr, so the
    // reference still holds after the system has been moved out to the caller.
    system.mainLevelStarter =
        std::make_unique<MainLevelStarter>(*system.mainLevelFlowFactory, *needs.flowRunner, running);
    return system;
  }
};
BUILDER(MainLevelsSystem)

}  // namespace Dunmere::MainLevels
