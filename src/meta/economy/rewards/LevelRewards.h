#pragma once

#include "foundation/flows/FlowStack.h"
#include "meta/economy/rewards/Rewards.h"
#include "ui/views/ViewStack.h"

namespace BoardEngine {
class LevelData;
class Piece;
}  // namespace BoardEngine
namespace engine {
class RectPlace;
}

namespace Dunmere::MainLevels {

using QuellarModules::PuzzleGames::GameCore::IFlow;
using QuellarModules::ViewFramework::IView;

// The coins for the level that was won last, as they grow while its power pieces go off.
class IMainLevelRewardModel {
 public:
  virtual ~IMainLevelRewardModel() = default;
  virtual void Reset(const BoardEngine::LevelData& levelData) = 0;
  virtual std::int32_t Amount() const = 0;
  virtual void SetAmount(std::int32_t amount) = 0;
  virtual void AddPowerPiece(const BoardEngine::Piece& powerPiece) = 0;
  engine::Event<> AmountChanged;
  virtual std::shared_ptr<RewardPackage> GetReward() const = 0;
};

class IMainLevelRewardView : public virtual IView {
 public:
  virtual engine::RectPlace* RewardAnchor() const = 0;
  virtual bool WasContinueClicked() const = 0;

 protected:
  ~IMainLevelRewardView() = default;
};
class IMainLevelRewardFlow : public IFlow {
 public:
  // Counters show what there was before the reward, until it flies to them.
  virtual void HoldBack() = 0;
};
class IMainLevelRewardFlowFactory {
 public:
  virtual ~IMainLevelRewardFlowFactory() = default;
  // Shows the reward; it gives nothing. Without a view of its own, that of the main levels.
  virtual std::shared_ptr<IMainLevelRewardFlow> Create(std::shared_ptr<RewardPackage> reward,
                                                       IMainLevelRewardView* customView) = 0;
};

}  // namespace Dunmere::MainLevels

using Dunmere::MainLevels::IMainLevelRewardFlowFactory;
using Dunmere::MainLevels::IMainLevelRewardModel;
