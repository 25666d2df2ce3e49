/*
 * Declares what decides, sums up and presents a main level's coins. The model asks the amounts
 * getter for the base and for each power piece, and tells its listeners of every change. The
 * aftermath controller is made for one level number and drives that model through the end of the
 * level, while the reward flow factory turns the resulting package into a screen. The classes keep
 * references to their services, which therefore have to outlive them.
 */
#pragma once

#include "play/mainlevels/MainLevels.h"
#include "play/stages/Aftermath.h"
#include "player/progress/MainProgression.h"
#include "player/progress/UnpaidLevel.h"
#include "ui/views/ViewPresentation.h"

// The coins that a won main level pays.
namespace Dunmere::MainLevels {

using QuellarModules::ViewFramework::IViewPresentation;
using QuellarModules::ViewFramework::IViewStack;

class IMainLevelRewardAmountsGetter {
 public:
  virtual ~IMainLevelRewardAmountsGetter() = default;
  virtual std::int32_t GetBaseLevelRewardAmount(const BoardEngine::LevelData& levelData) const = 0;
  // Coins for a single piece, added on top of the base.
  virtual std::int32_t GetPowerPieceRewardAmount(const BoardEngine::Piece& powerPiece) const = 0;
};
class MainLevelRewardAmountsGetter final : public IMainLevelRewardAmountsGetter {
 public:
  explicit MainLevelRewardAmountsGetter(IMainProgressionModel* mainProgression)
      : mainProgression_(*mainProgression) {}
  std::int32_t GetBaseLevelRewardAmount(const BoardEngine::LevelData& levelData) const override;
  std::int32_t GetPowerPieceRewardAmount(const BoardEngine::Piece& powerPiece) const override;

 private:
  IMainProgressionModel& mainProgression_;
};

// The running sum of one reward. All changes go through SetAmount, so no listener misses one.
class MainLevelRewardModel final : public IMainLevelRewardModel {
 public:
  explicit MainLevelRewardModel(IMainLevelRewardAmountsGetter* amounts) : amounts_(*amounts) {}
  // Drops whatever was added before and leaves the base amount only.
  void Reset(const BoardEngine::LevelData& levelData) override {
    SetAmount(amounts_.GetBaseLevelRewardAmount(levelData));
  }
  std::int32_t Amount() const override { return amount_; }
  void SetAmount(std::int32_t amount) override {
    // Stored before the listeners are told, because they read it back through Amount. They are
    // told even if the amount is the same as before.
    amount_ = amount;
    AmountChanged();
  }
  void AddPowerPiece(const BoardEngine::Piece& powerPiece) override {
    // A hard level at 300 with a piece of id "m" comes to 303.
    SetAmount(amount_ + amounts_.GetPowerPieceRewardAmount(powerPiece));
  }
  std::shared_ptr<RewardPackage> GetReward() const override;

 private:
  IMainLevelRewardAmountsGetter& amounts_;
  std::int32_t amount_ = 0;
};

// Between one attempt's end and the reward. From the moment in which the level is won its coins are safe, and
// those that are still added.
class MainLevelAftermathController final : public play::IAftermathResponder,
                                           public play::IAftermathVisualResponder {
 public:
  // The level number is fixed for the controller's life; it marks which unpaid level the
  // controller may write to.
  MainLevelAftermathController(std::int32_t levelNumber, UnpaidLevel& unpaidLevel,
                               IMainLevelRewardModel& rewardModel, IAssetModel& assets)
      : levelNumber_(levelNumber), unpaidLevel_(unpaidLevel), rewardModel_(rewardModel), assets_(assets) {}
  void LevelWon(play::ILevelStage& lastStage) override;
  // Counts from the base again, so it has to come before the power pieces detonate: coins that
  // they had already added would be lost.
  void AftermathStarted(play::IAftermath&, play::ILevelStage& lastStage) override { Count(lastStage); }
  // The piece must not be null. After LevelWon the new sum also reaches the unpaid level, through
  // the listener on the model.
  void PowerPieceDetonated(BoardEngine::Piece* powerPiece) override {
    rewardModel_.AddPowerPiece(*powerPiece);
  }
  engine::RectPlace* CreateAftermathReward() override { return assets_.CreateMainLevelReward(); }
  play::IAftermathFlyingAnimation* CreateAftermathFlyingReward() override {
    return assets_.CreateFlyingMainLevelReward();
  }
  Step CleanUp() { co_return; }

 private:
  void Count(play::ILevelStage& lastStage);

  const std::int32_t levelNumber_;
  std::int32_t owed_ = 0;  // for an earlier level; as a rule nothing
  UnpaidLevel& unpaidLevel_;
  IMainLevelRewardModel& rewardModel_;
  IAssetModel& assets_;
  // Both listeners capture this controller, so their tokens are kept as its members and not beyond
  // it.
  engine::ScopedToken bonusAdded_, amountChanged_;
};

// Makes one flow for each reward. A flow refers back to its factory for the services and must not
// outlive it.
class MainLevelRewardFlowFactory final : public IMainLevelRewardFlowFactory {
 public:
  MainLevelRewardFlowFactory(IAssetModel* assets, IViewStack* viewStack, IViewPresentation* presentation,
                             IRewardWidgetControllerFactory* rewardWidgets, IVisualRewardFactory* rewards)
      : assets_(*assets),
        viewStack_(*viewStack),
        presentation_(*presentation),
        rewardWidgets_(*rewardWidgets),
        rewards_(*rewards) {}
  // Without a custom view the flow makes one from the assets, and only when it runs.
  std::shared_ptr<IMainLevelRewardFlow> Create(std::shared_ptr<RewardPackage> reward,
                                               IMainLevelRewardView* customView) override;

 private:
  // Nested, so that it can use the private services, and defined in the source file, as callers
  // only need the interface.
  class Flow;
  IAssetModel& assets_;
  IViewStack& viewStack_;
  IViewPresentation& presentation_;
  IRewardWidgetControllerFactory& rewardWidgets_;
  IVisualRewardFactory& rewards_;
};

}  // namespace Dunmere::MainLevels
