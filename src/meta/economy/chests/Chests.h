#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "meta/economy/rewards/Rewards.h"

// Chests stand along the main levels; each holds rewards on the way to it.
namespace Dunmere::Chests {

struct ChestReward {
  std::int32_t LevelNumber = 0;  // whose win pays it
  std::string IconType;
  bool IsLastReward = false;  // the chest itself
  std::shared_ptr<RewardPackage> Reward;
};
struct Chest {
  std::int32_t Id = 0;
  std::string VisualId;
  std::int32_t StartLevel = 0, EndLevel = 0;
  std::vector<ChestReward> Rewards;  // on the way, in order
  const ChestReward* TryGetRewardFromProgression(std::int32_t progress) const {
    auto found = std::ranges::find(Rewards, progress, &ChestReward::LevelNumber);
    return found == Rewards.end() ? nullptr : &*found;
  }
};

// The chest that the player is working towards.
class IChestsModel {
 public:
  virtual ~IChestsModel() = default;
  virtual std::int32_t ChestProgression() const = 0;         // a level number; follows the main progression
  virtual std::shared_ptr<Chests::Chest> Chest() const = 0;  // may be none
  engine::Event<> ChestProgressionChanged, ChestChanged;
  virtual void SetProgression(std::int32_t newProgress) = 0;
  virtual void SyncProgression() = 0;
  virtual bool IsChestBeingOpened() const = 0;
  virtual std::shared_ptr<Chests::Chest> GetPreviousChest() const = 0;
};

// What follows a won level: its reward, that of the chest, and the way to the next one.
class IChestFlowFactory {
 public:
  virtual ~IChestFlowFactory() = default;
  virtual std::shared_ptr<QuellarModules::PuzzleGames::GameCore::IFlow> CreateFlow(
      std::shared_ptr<RewardPackage> levelRewards) = 0;
};

class IChestFlowEvents {
 public:
  virtual ~IChestFlowEvents() = default;
  engine::Event<> ChestProgressionEnded;  // the track has moved on
};

// What a level pays into the chest is seen by a picture of its kind.
class IChestRewardIconProvider {
 public:
  virtual ~IChestRewardIconProvider() = default;
  virtual std::string GetIconId(std::int32_t levelNumber) const = 0;
};

namespace ChestGameItems {
inline const GameItemId ChestKey{"Chests", "Key"};
}

}  // namespace Dunmere::Chests

using Dunmere::Chests::IChestFlowEvents;
using Dunmere::Chests::IChestFlowFactory;
using Dunmere::Chests::IChestsModel;
