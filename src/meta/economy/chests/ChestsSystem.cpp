#include <algorithm>

#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"
#include "meta/economy/chests/ChestViews.h"
#include "meta/economy/chests/ChestsModel.h"
#include "player/settings/UserSettings.h"
#include "ui/views/CanvasViews.h"

namespace Dunmere::Chests {
namespace {

using MainLevels::IMainLevelRewardFlowFactory;
using MainLevels::IMainLevelRewardView;
using QuellarModules::CanvasViews::IInputController;
using QuellarModules::PuzzleGames::GameCore::IFlow;

class AssetModel final : public IAssetModel {
 public:
  IMainLevelRewardView* CreateChestKeyRewardView() override {
    return AssetModels::Create<IMainLevelRewardView>("Chests/ChestKeyRewardView");
  }
  ChestProgressionProgressBar* CreateSubProgressBar() override {
    return AssetModels::Create<ChestProgressionProgressBar>("Chests/SubProgressBar");
  }
  IMainLevelRewardView* CreateChestRewardView() override {
    return AssetModels::Create<IMainLevelRewardView>("Chests/ChestRewardView");
  }
  IVisualChestDatabase* GetVisualChestDatabase() override {
    return AssetModels::Get<VisualChestDatabase>("Chests/VisualChestDatabase");
  }
  IRewardDotDatabase* GetRewardDotDatabase() override {
    return AssetModels::Get<RewardDotDatabase>("Chests/RewardDotDatabase");
  }
};

class ChestAnimationController final : public IChestAnimationController {};
class ChestFlowEvents final : public IChestFlowEvents {};

// --- what is on screen follows the model -------------------------------------------------------------------

class ChestProgressionWidgetController final : public ComponentLifecycleHandler<IChestProgressionWidget> {
 public:
  ChestProgressionWidgetController(IAssetModel& assetModel, IChestsModel& chestsModel)
      : ComponentLifecycleHandler(InitializationTiming::Creation),
        assetModel(assetModel),
        chestsModel(chestsModel) {
    chest_ = chestsModel.ChestChanged.add([this] {
      auto previous = this->chestsModel.GetPreviousChest();
      for (IChestProgressionWidget* widget : widgets)
        widget->RefreshChest(this->chestsModel.Chest().get(), previous.get());
    });
    progression_ = chestsModel.ChestProgressionChanged.add([this] {
      for (IChestProgressionWidget* widget : widgets) RefreshProgression(*widget);
    });
  }
  void InitializeComponent(IChestProgressionWidget* widget) override {
    widgets.push_back(widget);
    widget->Initialize(&assetModel);
    widget->RefreshChest(chestsModel.Chest().get(), chestsModel.GetPreviousChest().get());
    RefreshProgression(*widget);
  }
  void TeardownComponent(IChestProgressionWidget* widget) override { std::erase(widgets, widget); }

  // One widget after the other. Screens may come and go meanwhile.
  Step AnimateFromToProgress(float fromProgress, float toProgress) {
    for (IChestProgressionWidget* widget : std::vector(widgets))
      if (std::ranges::find(widgets, widget) != widgets.end())
        co_yield widget->AnimateFromToProgress(fromProgress, toProgress);
  }

 private:
  void RefreshProgression(IChestProgressionWidget& widget) {
    widget.RefreshProgression(chestsModel.Chest().get(), chestsModel.ChestProgression(),
                              chestsModel.IsChestBeingOpened());
  }
  IAssetModel& assetModel;
  IChestsModel& chestsModel;
  std::vector<IChestProgressionWidget*> widgets;
  engine::ScopedToken chest_, progression_;
};

class VisualChestController final : public ComponentLifecycleHandler<IVisualChest> {
 public:
  explicit VisualChestController(IChestAnimationController& events)
      : ComponentLifecycleHandler(InitializationTiming::Creation) {
    opened_ = events.ChestOpened.add([this] { Tell(&IVisualChest::Open); });
    fell_ = events.FalledDown.add([this] { Tell(&IVisualChest::FallDown); });
    key_ = events.KeySpawned.add([this] { Tell(&IVisualChest::SpawnKey); });
  }
  void InitializeComponent(IVisualChest* chest) override { chests.push_back(chest); }
  void TeardownComponent(IVisualChest* chest) override { std::erase(chests, chest); }

 private:
  void Tell(void (IVisualChest::*moment)()) {
    for (IVisualChest* chest : chests) (chest->*moment)();
  }
  std::vector<IVisualChest*> chests;
  engine::ScopedToken opened_, fell_, key_;
};

class VisualChestInstantiatorController final : public ComponentLifecycleHandler<IVisualChestInstantiator> {
 public:
  VisualChestInstantiatorController(const IVisualChestDatabase& database, IChestsModel& chestsModel)
      : ComponentLifecycleHandler(InitializationTiming::Creation),
        visualChestDatabase(database),
        chestsModel(chestsModel) {
    changed_ = chestsModel.ChestChanged.add([this] {
      for (IVisualChestInstantiator* place : instantiators) RefreshInstantiator(*place);
    });
  }
  void InitializeComponent(IVisualChestInstantiator* place) override {
    instantiators.push_back(place);
    RefreshInstantiator(*place);
  }
  void TeardownComponent(IVisualChestInstantiator* place) override {
    place->RemoveChest();
    std::erase(instantiators, place);
  }

 private:
  void RefreshInstantiator(IVisualChestInstantiator& place) {
    auto chest = chestsModel.Chest();
    const VisualChestInfo* info = chest ? visualChestDatabase.TryGetChestInfo(chest->VisualId) : nullptr;
    if (!info) info = &visualChestDatabase.DefaultChest();
    place.CreateChest(AssetModels::Get<Object>(info->resourcePath));
  }
  const IVisualChestDatabase& visualChestDatabase;
  IChestsModel& chestsModel;
  std::vector<IVisualChestInstantiator*> instantiators;
  engine::ScopedToken changed_;
};

// --- after a won level -----------------------------------------------------------------------------------

struct Services {
  IMainLevelRewardFlowFactory& mainLevelRewardFlowFactory;
  IChestsModel& chestsModel;
  IMainProgressionModel& mainProgressionModel;
  IGameItemsDistributor& gameItemsDistributor;
  IChestAnimationController& chestAnimationController;
  ChestProgressionWidgetController& chestProgressionWidgetController;
  IAssetModel& assetModel;
  IChestFlowEvents& chestFlowEvents;
  IInputController& inputController;
  std::weak_ptr<char> running;  // while a flow does
};

class ChestFlow final : public IFlow {
 public:
  ChestFlow(Services& services, std::shared_ptr<RewardPackage> levelRewards)
      : services(services), levelRewards(std::move(levelRewards)) {}

  // Everything is the player's from the first moment, whenever the game is closed. Each reward is made before
  // its items are given: it counts up from what there was.
  Step Run() override {
    const auto running = std::make_shared<char>();
    services.running = running;
    StandAtWonLevel();
    auto levelReward = Give(levelRewards, nullptr, "Level Completed");
    auto chest = services.chestsModel.Chest();
    const ChestReward* found =
        chest ? chest->TryGetRewardFromProgression(services.mainProgressionModel.Progress()) : nullptr;
    if (!found) {
      std::vector<Step> both;
      both.push_back(levelReward->Run());
      both.push_back(AdvanceChestProgression());
      co_yield FiberHelper::RunParallel(std::move(both));
      co_return;
    }
    const ChestReward reward = *found;
    IMainLevelRewardView* view = services.assetModel.CreateChestRewardView();
    const Ref<Object> waiting(view->gameObject());
    waiting->setActive(false);
    co_yield Fiber::OnExit{[waiting] {
      if (waiting && !waiting->active()) engine::destroy(waiting.get());
    }};
    auto chestReward = Give(reward.Reward, view, "ChestRewards");
    co_yield levelReward->Run();
    if (reward.IsLastReward) co_yield OpenChest();
    waiting->setActive(true);
    co_yield chestReward->Run();
    co_yield AdvanceChestProgression();
  }

 private:
  // Progress from another phone may have come since the last level.
  void StandAtWonLevel() {
    const std::int32_t won = services.mainProgressionModel.Progress();
    if (services.chestsModel.ChestProgression() != won) services.chestsModel.SetProgression(won);
  }

  std::shared_ptr<IFlow> Give(std::shared_ptr<RewardPackage> reward, IMainLevelRewardView* view,
                              const char* origin) {
    auto shown = services.mainLevelRewardFlowFactory.Create(reward, view);
    services.gameItemsDistributor.Distribute({reward->GameItemsPackage, origin});
    shown->HoldBack();
    return shown;
  }

  Step OpenChest() {
    services.chestAnimationController.KeySpawned();
    auto nothing = std::make_shared<PresentsRewardPackage>();
    nothing->GameItemsPackage = std::make_shared<GameItemsPackage>();
    auto key =
        services.mainLevelRewardFlowFactory.Create(nothing, services.assetModel.CreateChestKeyRewardView());
    co_yield key->Run();
    services.chestAnimationController.ChestOpened();
    // No view stands above the home screen meanwhile.
    services.inputController.SetInputEnabled(false);
    co_yield Fiber::OnExit{[input = &services.inputController] { input->SetInputEnabled(true); }};
    co_yield FiberHelper::Wait(83.f / 24);
  }

  Step AdvanceChestProgression() {
    StandAtWonLevel();
    IChestsModel& chests = services.chestsModel;
    auto chest = chests.Chest();
    if (!chest) {
      chests.SyncProgression();
      co_return;
    }
    if (chests.ChestProgression() == chest->EndLevel) {
      chests.SyncProgression();  // to the next chest
      services.chestAnimationController.FalledDown();
      const auto now = float(chests.ChestProgression());
      co_yield services.chestProgressionWidgetController.AnimateFromToProgress(now - 1, now);
    } else {
      const auto won = float(chests.ChestProgression());
      co_yield services.chestProgressionWidgetController.AnimateFromToProgress(won, won + 1);
      chests.SyncProgression();
    }
    services.chestFlowEvents.ChestProgressionEnded();
  }

  Services& services;
  std::shared_ptr<RewardPackage> levelRewards;
};

class ChestFlowFactory final : public IChestFlowFactory {
 public:
  explicit ChestFlowFactory(Services services) : services(services) {}
  std::shared_ptr<IFlow> CreateFlow(std::shared_ptr<RewardPackage> levelRewards) override {
    return std::make_shared<ChestFlow>(services, std::move(levelRewards));
  }
  bool IsRunning() const { return !services.running.expired(); }

 private:
  Services services;
};

struct Parts {
  Parts(IMainProgressionModel& progression,
        QuellarModules::Configuration::IConfigGetter<ChestRewardsConfig> config,
        IChestRewardIconProvider& icons, IMainLevelRewardFlowFactory& rewardFlows,
        IGameItemsDistributor& distributor, IInputController& input, IUserSettings& settings)
      : definitions([config] { return config.Get(); }),
        retriever(definitions, icons),
        model(progression, retriever),
        flows({rewardFlows, model, progression, distributor, animations, widgets, assets, events, input}) {
    // The chest that is being opened stays until its flow moves the track on.
    synced = settings.SettingsSynced.add([this] {
      if (!flows.IsRunning()) model.SyncProgression();
    });
  }

  AssetModel assets;
  ChestDefinitionRetriever definitions;
  ChestRetriever retriever;
  ChestsModel model;
  ChestAnimationController animations;
  ChestProgressionWidgetController widgets{assets, model};
  ChestFlowEvents events;
  ChestFlowFactory flows;
  VisualChestController chests{animations};
  VisualChestInstantiatorController places{*assets.GetVisualChestDatabase(), model};
  engine::ScopedToken synced;
};

}  // namespace

struct ChestsSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IChestsModel* chestsModel;
  IChestFlowFactory* chestFlowFactory;
  IChestFlowEvents* chestFlowEvents;

  static ChestsSystem Build(IMainProgressionModel* mainProgression,
                            QuellarModules::Configuration::IConfigurationGetterFactory* configuration,
                            IChestRewardIconProvider* icons, IMainLevelRewardFlowFactory* rewardFlows,
                            IGameItemsDistributor* distributor,
                            QuellarModules::CanvasViews::IInputController* inputController,
                            IUserSettings* userSettings) {
    auto parts =
        std::make_shared<Parts>(*mainProgression, configuration->GetConfiguration<ChestRewardsConfig>(),
                                *icons, *rewardFlows, *distributor, *inputController, *userSettings);
    return {parts, &parts->model, &parts->flows, &parts->events};
  }
};
BUILDER(ChestsSystem)

}  // namespace Dunmere::Chests
