/*
 * Connects the chest model to the screen and plays what follows a won level. Three lifecycle
 * handlers keep lists of live widgets, chests and places, and pass model changes and animation
 * moments on to them. A flow hands out the rewards of the level and of the chest first, then shows
 * them, and moves the track on at the end. Flow and handlers meet in the model: setting its
 * progression rebuilds the track and the chests, so the order of that call and the animation
 * matters. Parts owns all of it and fixes the order of construction.
 */
#include <algorithm>

#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/prefs/UserSettings.h"
#include "meta/economy/chests/ChestViews.h"
#include "meta/economy/chests/ChestsModel.h"
#include "player/progress/UnpaidLevel.h"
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
        assetModel_(assetModel),
        chestsModel_(chestsModel) {
    // The widget copies what it needs, so the chests need to live only for the length of this
    // call. Progress is not refreshed here, as the model raises ChestProgressionChanged right
    // after.
    chest_ = chestsModel.ChestChanged.add([this] {
      auto previous = this->chestsModel_.GetPreviousChest();
      for (IChestProgressionWidget* widget : widgets_)
        widget->RefreshChest(this->chestsModel_.Chest().get(), previous.get());
    });
    progression_ = chestsModel.ChestProgressionChanged.add([this] {
      for (IChestProgressionWidget* widget : widgets_) RefreshProgression(*widget);
    });
  }
  void InitializeComponent(IChestProgressionWidget* widget) override {
    widgets_.push_back(widget);
    // The same order as after a change: assets, then the track, then the progress that gives its
    // dots their pictures. A widget that arrives late missed the events and takes the present
    // state from here.
    widget->Initialize(&assetModel_);
    widget->RefreshChest(chestsModel_.Chest().get(), chestsModel_.GetPreviousChest().get());
    RefreshProgression(*widget);
  }
  void TeardownComponent(IChestProgressionWidget* widget) override { std::erase(widgets_, widget); }

  // One widget after the other. Screens may come and go meanwhile.
  Step AnimateFromToProgress(float fromProgress, float toProgress) {
    // Goes through a copy, since widgets_ may change while an animation runs. Each one is looked
    // up again before its turn, as it may have been torn down; one that came meanwhile is not
    // animated.
    for (IChestProgressionWidget* widget : std::vector(widgets_))
      if (std::ranges::find(widgets_, widget) != widgets_.end())
        co_yield widget->AnimateFromToProgress(fromProgress, toProgress);
  }

 private:
  void RefreshProgression(IChestProgressionWidget& widget) {
    widget.RefreshProgression(chestsModel_.Chest().get(), chestsModel_.ChestProgression(),
                              chestsModel_.IsChestBeingOpened());
  }
  IAssetModel& assetModel_;
  IChestsModel& chestsModel_;
  std::vector<IChestProgressionWidget*> widgets_;
  // Declared last and so destroyed first: the listeners are gone before the list they go through.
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
  void InitializeComponent(IVisualChest* chest) override { chests_.push_back(chest); }
  void TeardownComponent(IVisualChest* chest) override { std::erase(chests_, chest); }

 private:
  // Takes the moment as a pointer to a member of the interface, so the three events share one
  // loop. The list must not change during it.
  void Tell(void (IVisualChest::*moment)()) {
    for (IVisualChest* chest : chests_) (chest->*moment)();
  }
  std::vector<IVisualChest*> chests_;
  engine::ScopedToken opened_, fell_, key_;
};

class VisualChestInstantiatorController final : public ComponentLifecycleHandler<IVisualChestInstantiator> {
 public:
  VisualChestInstantiatorController(const IVisualChestDatabase& database, IChestsModel& chestsModel)
      : ComponentLifecycleHandler(InitializationTiming::Creation),
        visualChestDatabase_(database),
        chestsModel_(chestsModel) {
    changed_ = chestsModel.ChestChanged.add([this] {
      for (IVisualChestInstantiator* place : instantiators_) RefreshInstantiator(*place);
    });
  }
  void InitializeComponent(IVisualChestInstantiator* place) override {
    instantiators_.push_back(place);
    RefreshInstantiator(*place);
  }
  void TeardownComponent(IVisualChestInstantiator* place) override {
    // The chest does not hang below its place in the scene, so it would not go with it.
    place->RemoveChest();
    std::erase(instantiators_, place);
  }

 private:
  void RefreshInstantiator(IVisualChestInstantiator& place) {
    auto chest = chestsModel_.Chest();
    // Both no chest and an unknown visual id end at the default one, so a place is not left empty
    // after the last chest.
    const VisualChestInfo* info = chest ? visualChestDatabase_.TryGetChestInfo(chest->VisualId) : nullptr;
    if (!info) info = &visualChestDatabase_.DefaultChest();
    place.CreateChest(AssetModels::Get<Object>(info->resourcePath));
  }
  const IVisualChestDatabase& visualChestDatabase_;
  IChestsModel& chestsModel_;
  std::vector<IVisualChestInstantiator*> instantiators_;
  engine::ScopedToken changed_;
};

// --- after a won level -----------------------------------------------------------------------------------

struct Services {
  IMainLevelRewardFlowFactory& mainLevelRewardFlowFactory;
  IChestsModel& chestsModel;
  MainLevels::UnpaidLevel& unpaidLevel;
  IGameItemsDistributor& gameItemsDistributor;
  IChestAnimationController& chestAnimationController;
  ChestProgressionWidgetController& chestProgressionWidgetController;
  IAssetModel& assetModel;
  IChestFlowEvents& chestFlowEvents;
  IInputController& inputController;
  // Holds no ownership: the flow keeps the only strong pointer in its coroutine, so this expires
  // however the flow ends.
  std::weak_ptr<char> running;  // while a flow does
};

class ChestFlow final : public IFlow {
 public:
  ChestFlow(Services& services, std::shared_ptr<RewardPackage> levelRewards)
      : services_(services), levelRewards_(std::move(levelRewards)) {}

  // Everything is the player's from the first moment, whenever the game is closed. Each reward is made before
  // its items are given: it counts up from what there was.
  Step Run() override {
    // Lives in the coroutine's frame. Until it goes, a sync of the settings does not move the
    // track.
    const auto running = std::make_shared<char>();
    services_.running = running;
    StandAtWonLevel();
    auto chest = services_.chestsModel.Chest();
    const ChestReward* found = chest ? chest->TryGetRewardFromProgression(wonLevel_) : nullptr;
    // No chest reward at this level: the reward of the level and the move of the track are shown
    // side by side.
    if (!found) {
      auto levelReward = Give(levelRewards_, nullptr, "Level Completed");
      services_.unpaidLevel.Clear();
      std::vector<Step> both;
      both.push_back(levelReward->Run());
      both.push_back(AdvanceChestProgression());
      co_yield FiberHelper::RunParallel(std::move(both));
      co_return;
    }
    const ChestReward reward = *found;
    // Made now because the reward flow needs its view on creation, and that has to happen before
    // the items are given. It stays hidden until the level's own reward, and the chest's opening
    // if there is one, are over.
    IMainLevelRewardView* view = services_.assetModel.CreateChestRewardView();
    const Ref<Object> waiting(view->gameObject());
    waiting->setActive(false);
    // If the flow ends before the view was shown, nobody else would remove it. Once active it is
    // left alone here.
    co_yield Fiber::OnExit{[waiting] {
      if (waiting && !waiting->active()) engine::destroy(waiting.get());
    }};
    auto levelReward = Give(levelRewards_, nullptr, "Level Completed");
    auto chestReward = Give(reward.Reward, view, "ChestRewards");
    // Only after both gifts have been handed out does the level stop counting as unpaid; the
    // showing comes later.
    services_.unpaidLevel.Clear();
    co_yield levelReward->Run();
    if (reward.IsLastReward) co_yield OpenChest();
    waiting->setActive(true);
    co_yield chestReward->Run();
    co_yield WithoutInput(AdvanceChestProgression());
  }

 private:
  // Progress from another phone may have come since the last level.
  void StandAtWonLevel() {
    if (services_.chestsModel.ChestProgression() != wonLevel_)
      services_.chestsModel.SetProgression(wonLevel_);
  }

  std::shared_ptr<IFlow> Give(std::shared_ptr<RewardPackage> reward, IMainLevelRewardView* view,
                              const char* origin) {
    auto shown = services_.mainLevelRewardFlowFactory.Create(reward, view);
    // The package must not be null. For chest gifts ChestRetriever sees to that by dropping those
    // without one.
    services_.gameItemsDistributor.Distribute({reward->GameItemsPackage, origin});
    shown->HoldBack();
    return shown;
  }

  Step OpenChest() {
    services_.chestAnimationController.KeySpawned();
    // The key is shown by an ordinary reward flow, which wants a package; an empty one gives the
    // player nothing, and so nothing is distributed.
    auto nothing = std::make_shared<PresentsRewardPackage>();
    nothing->GameItemsPackage = std::make_shared<GameItemsPackage>();
    auto key =
        services_.mainLevelRewardFlowFactory.Create(nothing, services_.assetModel.CreateChestKeyRewardView());
    co_yield key->Run();
    services_.chestAnimationController.ChestOpened();
    // 83 / 24 is about 3.46. The wait is a fixed number and does not read the length of the
    // opening clip, so the two have to be kept in step by hand.
    co_yield WithoutInput(FiberHelper::Wait(83.f / 24));
  }

  // While no view stands above the home screen, which would take presses that lead nowhere yet.
  Step WithoutInput(Step step) {
    services_.inputController.SetInputEnabled(false);
    // Bound to the end of the fiber, so input also comes back when the step is cut short. It
    // captures the controller itself and does not depend on the flow.
    co_yield Fiber::OnExit{[input = &services_.inputController] { input->SetInputEnabled(true); }};
    co_yield std::move(step);
  }

  Step AdvanceChestProgression() {
    // Rewards were on screen since the first call, and the progression may have been synced
    // elsewhere in that time.
    StandAtWonLevel();
    IChestsModel& chests = services_.chestsModel;
    auto chest = chests.Chest();
    if (!chest) {
      chests.SyncProgression();
      co_return;
    }
    if (chests.ChestProgression() == chest->EndLevel) {
      // Synced before the animation, as the way to be shown lies on the next chest's track, which
      // exists only after this call. With level 20 won, the new track moves from 20 to 21.
      chests.SyncProgression();  // to the next chest
      // Comes after the sync so that the new chest is already there to hear it; the old one is
      // marked as leaving and ignores it.
      services_.chestAnimationController.FalledDown();
      const auto now = float(chests.ChestProgression());
      co_yield services_.chestProgressionWidgetController.AnimateFromToProgress(now - 1, now);
    } else {
      const auto won = float(chests.ChestProgression());
      co_yield services_.chestProgressionWidgetController.AnimateFromToProgress(won, won + 1);
      // Synced after the animation here: the chest stays the same, and an earlier refresh would
      // set the bars and dots to their final state before they could move.
      chests.SyncProgression();
    }
    services_.chestFlowEvents.ChestProgressionEnded();
  }

  // Refers to the factory's own copy, through which IsRunning() sees the flow. The factory has to
  // outlive its flows.
  Services& services_;
  std::shared_ptr<RewardPackage> levelRewards_;
  // Read when the flow is made, since Run() clears the unpaid level long before the track is
  // moved. It relies on services_ being declared above it.
  const std::int32_t wonLevel_ = services_.unpaidLevel.Number();
};

class ChestFlowFactory final : public IChestFlowFactory {
 public:
  explicit ChestFlowFactory(Services services) : services_(services) {}
  std::shared_ptr<IFlow> CreateFlow(std::shared_ptr<RewardPackage> levelRewards) override {
    return std::make_shared<ChestFlow>(services_, std::move(levelRewards));
  }
  // Follows the flow that started last, as each new one overwrites the pointer.
  bool IsRunning() const { return !services_.running.expired(); }

 private:
  Services services_;
};

// Every pointer is used without a test, so all of them have to be set.
struct ChestsNeeds {
  IMainProgressionModel* mainProgression;
  QuellarModules::Configuration::IConfigurationGetterFactory* configuration;
  IChestRewardIconProvider* icons;
  IMainLevelRewardFlowFactory* rewardFlows;
  IGameItemsDistributor* distributor;
  IInputController* inputController;
  IUserSettings* userSettings;
  MainLevels::UnpaidLevel* unpaidLevel;
};

struct Parts {
  explicit Parts(const ChestsNeeds& needs)
      : definitions(
            [config = needs.configuration->GetConfiguration<ChestRewardsConfig>()] { return config.Get(); }),
        retriever(definitions, *needs.icons),
        model(*needs.mainProgression, retriever),
        flows({*needs.rewardFlows, model, *needs.unpaidLevel, *needs.distributor, animations, widgets, assets,
               events, *needs.inputController}) {
    // The track stays at a won level until its flow moves it on.
    if (needs.unpaidLevel->Number() > 0) model.SetProgression(needs.unpaidLevel->Number());
    // The unpaid level covers the time before the flow has paid, IsRunning() the time after, when
    // the number is already cleared. A sync in either would carry the track past the won level
    // before its move is shown.
    synced = needs.userSettings->SettingsSynced.add([this, unpaidLevel = needs.unpaidLevel] {
      if (!flows.IsRunning() && unpaidLevel->Number() == 0) model.SyncProgression();
    });
  }

  // Members are built in this order and destroyed in reverse, whatever the order of the
  // initializers. Each one refers only to those above it, so a new member has to go below what it
  // uses.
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
  // Its listener captures this, so it goes first, and a Parts object must stay where it was made.
  engine::ScopedToken synced;
};

}  // namespace

struct ChestsSystem {
  // Typed as void to keep Parts private to this file; the shared pointer still destroys it as what
  // it is. The bare pointers beside it are good only as long as this one is held.
  std::shared_ptr<void> parts;  // owns the rest
  IChestsModel* chestsModel;
  IChestFlowFactory* chestFlowFactory;
  IChestFlowEvents* chestFlowEvents;

  static ChestsSystem Build(ChestsNeeds needs) {
    auto parts = std::make_shared<Parts>(needs);
    return {parts, &parts->model, &parts->flows, &parts->events};
  }
};
BUILDER(ChestsSystem)

}  // namespace Dunmere::Chests
