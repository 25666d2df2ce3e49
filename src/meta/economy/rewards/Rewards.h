#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/types/Types.h"
#include "foundation/flows/FlowStack.h"
#include "meta/economy/items/GameItems.h"
#include "meta/economy/rewards/RewardTransactionTarget.h"

namespace engine {
class Place;
}
namespace QuellarModules::ViewFramework {
class IView;
}

// Items that the player receives and sees arrive.
namespace QuellarModules::VisualRewards {

using PuzzleGames::GameCore::IFlow;

// A reward as it is stored and passed on; its class tells how it is wrapped.
class RewardPackage {
 public:
  virtual ~RewardPackage() = default;
  virtual void fields(Fields& f) { f("Reward", GameItemsPackage); }

  std::shared_ptr<::GameItemsPackage> GameItemsPackage;
};

struct VisualRewardItem {
  std::int32_t StartAmount = 0, EndAmount = 0;  // what the player has of it, before and after
  GameItemAmount ItemAmount;
};
// A reward ready to be shown.
struct VisualReward {
  std::shared_ptr<VisualRewards::RewardPackage> RewardPackage;
  std::vector<VisualRewardItem> Items;
};
class IVisualRewardFactory {
 public:
  virtual ~IVisualRewardFactory() = default;
  // Before the items are given: it remembers what the player has.
  virtual std::shared_ptr<VisualReward> CreateVisualReward(std::shared_ptr<RewardPackage> rewardPackage) = 0;
};

// Shows a reward on a view of its own. `parentView`: flying items are placed below it.
class IRewardFlowFactory {
 public:
  virtual ~IRewardFlowFactory() = default;
  virtual std::shared_ptr<IFlow> CreateFlow(std::shared_ptr<VisualReward> reward,
                                            ViewFramework::IView* parentView) = 0;
  virtual std::shared_ptr<IFlow> CreateAutoOpenFlow(std::shared_ptr<VisualReward> reward,
                                                    ViewFramework::IView* parentView) = 0;
  virtual std::shared_ptr<IFlow> CreateAutoOpenClaimFlow(std::shared_ptr<VisualReward> reward,
                                                         ViewFramework::IView* parentView) = 0;
};

enum class RewardState : std::int32_t { WaitForInput = 0, Open = 1, Claim = 2 };
class IRewardStateReader {
 public:
  virtual ~IRewardStateReader() = default;
  virtual RewardState State() const = 0;
};

// Shows a reward inside somebody's view: Initialize, then perhaps open it, then let the items fly.
class IRewardWidgetController {
 public:
  virtual ~IRewardWidgetController() = default;
  virtual void Initialize(engine::Place* anchor, std::vector<IRewardTransactionTarget*> targets) = 0;
  virtual void HidePackage() = 0;
  virtual void ShowItems() = 0;
  virtual Step RunOpenFlow(IRewardStateReader* stateReader) = 0;
  virtual Step RunOpen() = 0;
  virtual Step RunClaimFlow() = 0;
  engine::Event<const ::GameItemId&> RewardIconEffectEnded;
};
class IRewardWidgetControllerFactory {
 public:
  virtual ~IRewardWidgetControllerFactory() = default;
  virtual std::shared_ptr<IRewardWidgetController> CreateRewardWidgetController(
      std::shared_ptr<VisualReward> reward, ViewFramework::IView* parentView) = 0;
};

}  // namespace QuellarModules::VisualRewards

namespace QuellarModules::RewardsPresents {

enum class PresentStyle : std::int32_t { Default = 0 };
ENUM(PresentStyle, Default)
// Looks like a present, or like the item if there is but one.
class PresentsRewardPackage final : public VisualRewards::RewardPackage {
 public:
  void fields(Fields& f) override {
    RewardPackage::fields(f);
    f("Style", Style);
  }

  PresentStyle Style = PresentStyle::Default;
};

}  // namespace QuellarModules::RewardsPresents

using QuellarModules::RewardsPresents::PresentsRewardPackage;
using QuellarModules::VisualRewards::IRewardFlowFactory;
using QuellarModules::VisualRewards::IRewardWidgetController;
using QuellarModules::VisualRewards::IRewardWidgetControllerFactory;
using QuellarModules::VisualRewards::IVisualRewardFactory;
using QuellarModules::VisualRewards::RewardPackage;
using QuellarModules::VisualRewards::VisualReward;
