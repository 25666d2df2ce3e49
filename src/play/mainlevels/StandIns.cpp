#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"
#include "meta/economy/chests/Chests.h"
#include "meta/economy/lives/Lives.h"
#include "meta/economy/shop/Shop.h"
#include "play/boosters/Boosters.h"
#include "play/mainlevels/MainLevels.h"
#include "play/mainlevels/MainProgression.h"
#include "play/mainlevels/OutOfContent.h"
#include "ui/screens/Flows.h"
#include "ui/screens/TabContent.h"

// What the main levels ask of modules that don't exist yet. Each class leaves when its module comes: a
// builder is preferred to them as soon as it stands.
namespace Dunmere::StandIns {

using QuellarModules::PuzzleGames::GameCore::IFlow;
using QuellarModules::ViewFramework::IView;
using QuellarModules::ViewFramework::IViewStack;

// The first tab of the home screen. The boot's list names it.
class ShopTab final : public MainScreen::TabContentController {
 public:
  explicit ShopTab(ITabContentControllerRegistry* tabs) { tabs->Register(this); }
  ITabButton* CreateTabButton() override { return AssetModels::Create<ITabButton>("Shop/ShopTabButton"); }
  std::int32_t Order() const override { return 1; }

 private:
  engine::Component* CreateContent() override {
    return AssetModels::Create<engine::Object>("Shop/ShopTabContent")->place();
  }
};
SERVICE(ShopTab, ITabContentControllerRegistry)

namespace {

class NothingHappens final : public IFlow {
 public:
  Step Run() override { co_return; }
};
std::shared_ptr<IFlow> nothing() {
  return std::make_shared<NothingHappens>();
}

// --- lives: there is always one ---------------------------------------------------------------------------

class EndlessLives final : public ILives, public IUncompletedLevelAttemptLivesConsumer {
 public:
  std::int32_t GetLivesCount() const override { return 1; }
  void FillAllLives(const std::string&) override {}
  void ConsumeOneLife(const std::string&) override {}
  bool IsOutOfLives() const override { return false; }
  bool TryConsume(std::int32_t) override { return false; }
};
SERVICE(EndlessLives)

class NoLivesViews final : public ILivesViewControllerFactory {
 public:
  std::shared_ptr<QuellarModules::Lives::ILivesViewController> CreateLivesViewController() override {
    class Closed final : public QuellarModules::Lives::ILivesViewController {
      Step ShowView() override { co_return; }
    };
    return std::make_shared<Closed>();
  }
};
SERVICE(NoLivesViews)

// --- the shop: closes at once -----------------------------------------------------------------------------

class ClosedShop final : public IShopViewFlowFactory {
 public:
  std::shared_ptr<IFlow> CreateFlow(std::shared_ptr<Purchase>) override { return nothing(); }
};
SERVICE(ClosedShop)

// --- rewards: given; all that is seen of them is the coins of a level -------------------------------------

class CoinsOnly final : public IRewardWidgetController {
 public:
  void Initialize(engine::Place* anchor, std::vector<IRewardTransactionTarget*>) override {
    auto* coins = AssetModels::Create<engine::Object>("MainLevels/MainLevelReward", anchor);
    coins->setLayer(anchor->object()->layer(), true);
  }
  void HidePackage() override {}
  void ShowItems() override {}
  Step RunOpenFlow(QuellarModules::VisualRewards::IRewardStateReader*) override { co_return; }
  Step RunOpen() override { co_return; }
  Step RunClaimFlow() override { co_yield FiberHelper::Wait(1.2f); }
};

class UnseenRewards final : public IVisualRewardFactory,
                            public IRewardFlowFactory,
                            public IRewardWidgetControllerFactory {
 public:
  std::shared_ptr<VisualReward> CreateVisualReward(std::shared_ptr<RewardPackage> rewardPackage) override {
    return std::make_shared<VisualReward>(VisualReward{std::move(rewardPackage), {}});
  }
  std::shared_ptr<IFlow> CreateFlow(std::shared_ptr<VisualReward>, IView*) override { return nothing(); }
  std::shared_ptr<IFlow> CreateAutoOpenFlow(std::shared_ptr<VisualReward>, IView*) override {
    return nothing();
  }
  std::shared_ptr<IFlow> CreateAutoOpenClaimFlow(std::shared_ptr<VisualReward>, IView*) override {
    return nothing();
  }
  std::shared_ptr<IRewardWidgetController> CreateRewardWidgetController(std::shared_ptr<VisualReward>,
                                                                        IView*) override {
    return std::make_shared<CoinsOnly>();
  }
};
SERVICE(UnseenRewards)

// --- chests: none; a won level pays its own reward --------------------------------------------------------

class NoChests final : public IChestsModel {
 public:
  explicit NoChests(IMainProgressionModel* mainProgression) : mainProgression_(*mainProgression) {
    SyncProgression();
  }
  std::int32_t ChestProgression() const override { return progression_; }
  std::shared_ptr<Chests::Chest> Chest() const override { return nullptr; }
  void SetProgression(std::int32_t newProgress) override {
    ChestChanged();
    progression_ = newProgress;
    ChestProgressionChanged();
  }
  void SyncProgression() override { SetProgression(mainProgression_.Progress() + 1); }
  bool IsChestBeingOpened() const override { return false; }
  std::shared_ptr<Chests::Chest> GetPreviousChest() const override { return nullptr; }

 private:
  IMainProgressionModel& mainProgression_;
  std::int32_t progression_ = 0;
};
SERVICE(NoChests, IMainProgressionModel)

class LevelRewardFlows final : public IChestFlowFactory {
 public:
  LevelRewardFlows(IMainLevelRewardFlowFactory* rewardFlows, IGameItemsDistributor* distributor,
                   IChestsModel* chests)
      : rewardFlows_(*rewardFlows), distributor_(*distributor), chests_(*chests) {}
  std::shared_ptr<IFlow> CreateFlow(std::shared_ptr<RewardPackage> levelRewards) override {
    return std::make_shared<Flow>(*this, std::move(levelRewards));
  }

 private:
  class Flow final : public IFlow {
   public:
    Flow(LevelRewardFlows& owner, std::shared_ptr<RewardPackage> rewards)
        : owner_(owner), rewards_(std::move(rewards)) {}
    Step Run() override {
      auto shown = owner_.rewardFlows_.Create(rewards_, nullptr);  // it remembers what the player had
      owner_.distributor_.Distribute({rewards_->GameItemsPackage, "Level Completed"});
      co_yield shown->Run();
      owner_.chests_.SyncProgression();
    }

   private:
    LevelRewardFlows& owner_;
    std::shared_ptr<RewardPackage> rewards_;
  };
  IMainLevelRewardFlowFactory& rewardFlows_;
  IGameItemsDistributor& distributor_;
  IChestsModel& chests_;
};
SERVICE(LevelRewardFlows, IMainLevelRewardFlowFactory, IGameItemsDistributor, IChestsModel)

// --- boosters: the player has none ------------------------------------------------------------------------

class NoBoosters final : public PlayFlow::IBoosterModel,
                         public PlayFlow::IPreGameBoostersViewControllerFactory {
 public:
  const PlayFlow::BoosterDefinitionList& Boosters() const override { return none_; }
  std::shared_ptr<IBoosterDefinition> GetBoosterDefinition(const PlayFlow::InventoryItem&) const override {
    return nullptr;
  }
  std::int32_t GetAmountInInventory(const PlayFlow::InventoryItem&) const override { return 0; }
  void ConsumeBooster(const PlayFlow::InventoryItem&, std::int32_t, const std::string&) override {}
  std::shared_ptr<PlayFlow::IPreGameBoostersViewController> Create(PlayFlow::IPreGameBoostersView*) override {
    class NoChoice final : public PlayFlow::IPreGameBoostersViewController {
      void Initialize() override {}
    };
    return std::make_shared<NoChoice>();
  }

 private:
  PlayFlow::BoosterDefinitionList none_;
};
SERVICE(NoBoosters)

}  // namespace
}  // namespace Dunmere::StandIns
