/*
 * Works out the coins of a won level, keeps them recorded as unpaid while they still grow, and
 * shows the player the reward. The amounts getter sets the base by the level's data, the model
 * holds the running sum, and the aftermath controller copies each change of it into the unpaid
 * level. The reward flow comes afterwards: it takes a finished package, shows it in a view and
 * runs the claim.
 */
#include "play/mainlevels/MainLevelRewards.h"

#include <fmt/format.h>

#include "board/battles/BattleData.h"
#include "board/battles/Padlocks.h"
#include "foundation/composition/Producer.h"
#include "play/mainlevels/EndScreens.h"

namespace Dunmere::MainLevels {

using DunmereGameBoard::LevelDifficulty;

SERVICE(MainLevelRewardAmountsGetter, IMainProgressionModel)
SERVICE(MainLevelRewardModel, IMainLevelRewardAmountsGetter)
SERVICE(MainLevelRewardFlowFactory, IAssetModel, IViewStack, IViewPresentation,
        IRewardWidgetControllerFactory, IVisualRewardFactory)

std::int32_t MainLevelRewardAmountsGetter::GetBaseLevelRewardAmount(
    const BoardEngine::LevelData& levelData) const {
  auto* battle = levelData.GetData<DunmereGameBoard::BattleData>();
  // The battle rate starts at progress 30, which is level 31. Before that, or without stages, a
  // battle pays by its difficulty like other levels.
  if (battle && !battle->Stages.empty() && mainProgression_.Progress() > 29) return 1000;
  auto* basic = levelData.GetData<DunmereGameBoard::LevelBasicData>();
  const LevelDifficulty levelDifficulty = basic ? basic->Difficulty : LevelDifficulty::Normal;
  switch (levelDifficulty) {
    case LevelDifficulty::Normal:
      return 100;
    case LevelDifficulty::Hard:
      return 300;
    case LevelDifficulty::VeryHard:
      return 500;
  }
  // A level that was won pays, whatever its document says.
  engine::logError(fmt::format("levelDifficulty is out of range: {}; the level pays as a normal one",
                               static_cast<std::int32_t>(levelDifficulty)));
  return 100;
}

std::int32_t MainLevelRewardAmountsGetter::GetPowerPieceRewardAmount(
    const BoardEngine::Piece& powerPiece) const {
  const std::string& id = powerPiece.Definition().id;
  // Ids other than these two pay one coin, so a new kind of piece needs no entry to be counted.
  return id == "m" ? 3 : id == "b" ? 2 : 1;
}

// Builds a new package at each call with the amount of that moment; coins added later are not in
// it.
std::shared_ptr<RewardPackage> MainLevelRewardModel::GetReward() const {
  auto reward = std::make_shared<PresentsRewardPackage>();
  reward->GameItemsPackage = std::make_shared<GameItemsPackage>();
  reward->GameItemsPackage->Items.push_back({{"Inventory", "Coin"}, amount_});
  return reward;
}

void MainLevelAftermathController::LevelWon(play::ILevelStage& lastStage) {
  // Read before Set below overwrites the unpaid level with this one. Owed 100, a base of 300 and a
  // bonus of 20 are stored as 420.
  owed_ = unpaidLevel_.Coins();
  Count(lastStage);
  unpaidLevel_.Set(levelNumber_, rewardModel_.Amount());
  // Added after the first full amount is stored. The number is compared at each change because the
  // model can be set again for other purposes; once the unpaid level bears another number, this
  // listener must not overwrite it.
  amountChanged_ = rewardModel_.AmountChanged.add([this] {
    if (unpaidLevel_.Number() == levelNumber_) unpaidLevel_.Set(levelNumber_, rewardModel_.Amount());
  });
}

// The coins of a battle's targets are paid too; the last shots may still be under way.
void MainLevelAftermathController::Count(play::ILevelStage& lastStage) {
  // Reset replaces the sum, so a second count starts from the base and doesn't pay the same coins
  // twice. It has to come before the additions, which it would wipe out.
  rewardModel_.Reset(*lastStage.Data());
  auto add = [this](std::int32_t coins) { rewardModel_.SetAmount(rewardModel_.Amount() + coins); };
  // The debt comes from the field, since the unpaid level may by now hold this level's own coins.
  add(owed_ + lastStage.StageInformation().EarlierBonusReward);
  auto* bonus = lastStage.GameBoard().GetSystem<DunmereGameBoard::BonusRewardProviderSystem>();
  if (!bonus) return;
  add(bonus->RewardAmount);
  // The bonus so far is added above and the later ones arrive through this listener, so neither
  // part is counted twice.
  bonusAdded_ = bonus->RewardAdded.add(add);
}

class MainLevelRewardFlowFactory::Flow final : public IMainLevelRewardFlow {
 public:
  Flow(MainLevelRewardFlowFactory& owner, std::shared_ptr<RewardPackage> reward,
       IMainLevelRewardView* customView)
      : owner_(owner),
        visualReward_(owner.rewards_.CreateVisualReward(std::move(reward))),
        customView_(customView) {}
  Step Run() override;
  // Puts the counters under the reward back to each item's start amount, matched by item id. A
  // counter whose item isn't in the reward is left as it is.
  void HoldBack() override {
    for (IRewardTransactionTarget* target : TargetsBelow())
      for (const auto& item : visualReward_->Items)
        if (item.ItemAmount.Id == target->GameItemId()) target->SetAmount(item.StartAmount);
  }

 private:
  std::vector<IRewardTransactionTarget*> TargetsBelow() const;
  MainLevelRewardFlowFactory& owner_;
  std::shared_ptr<VisualReward> visualReward_;
  IMainLevelRewardView* customView_;
};

std::shared_ptr<IMainLevelRewardFlow> MainLevelRewardFlowFactory::Create(
    std::shared_ptr<RewardPackage> reward, IMainLevelRewardView* customView) {
  return std::make_shared<Flow>(*this, std::move(reward), customView);
}

// Those of the highest view that has any.
std::vector<IRewardTransactionTarget*> MainLevelRewardFlowFactory::Flow::TargetsBelow() const {
  for (IView* below : owner_.viewStack_.ViewsFromTop())
    if (auto found = below->gameObject()->getAllBelow<IRewardTransactionTarget>(true); !found.empty())
      return found;
  // No view with a target is no error: the reward then has only the targets of its own view.
  return {};
}

Step MainLevelRewardFlowFactory::Flow::Run() {
  IMainLevelRewardView* view = customView_ ? customView_ : owner_.assets_.CreateMainLevelRewardView();
  // The view can be gone whenever the fiber resumes, so this reference is asked before the view is
  // touched again.
  engine::Ref<engine::Object> object(view->gameObject());
  auto widget = owner_.rewardWidgets_.CreateRewardWidgetController(visualReward_, view);
  auto targets = view->gameObject()->getAllBelow<IRewardTransactionTarget>();
  // Gathered before the view is pushed: once on the stack, it could itself be the highest view
  // with targets, and its own would be listed twice.
  std::ranges::copy(TargetsBelow(), std::back_inserter(targets));
  widget->Initialize(view->RewardAnchor(), std::move(targets));
  widget->HidePackage();
  widget->ShowItems();
  co_yield owner_.viewStack_.PushView(view, true);
  while (object && !view->WasContinueClicked()) co_yield nullptr;
  // If the view went away during the wait, no claim is run and there is nothing left to close.
  if (!object) co_return;
  co_yield widget->RunClaimFlow();
  // A key or a gift may come while it goes: the town doesn't flash up between them.
  if (object) owner_.presentation_.CloseAndDestroyView(view, true);
}

}  // namespace Dunmere::MainLevels
