/*
 * Describes chests as they are configured and the steps that make a playable chest of them:
 * definitions are looked up by level, built into a Chest, and held by ChestsModel as the present
 * state. Each step knows the one before it by reference or getter and does not own it, so they
 * have to be created in that order and destroyed in reverse.
 */
#pragma once

#include <optional>
#include <set>

#include "foundation/configuration/Configuration.h"
#include "meta/economy/chests/Chests.h"
#include "player/progress/MainProgression.h"

namespace Dunmere::Chests {

struct ChestRewardDefinition {
  float Location = 0;  // 0: where the chest before it was opened; 1: at the chest itself
  std::shared_ptr<RewardPackage> Rewards;
  void fields(Fields& f) { f("location", Location), f("Rewards", Rewards); }
};
struct ChestDefinition {
  std::string VisualId;
  // The level whose win opens the chest. It is also the start level of the chest after it, so the
  // list needs no start of its own.
  std::int32_t OpenAtProgression = 0;
  std::vector<ChestRewardDefinition> Rewards;
  void fields(Fields& f) {
    f("visualId", VisualId), f("openAtProgression", OpenAtProgression), f("rewards", Rewards);
  }
};
struct ChestRewardsConfig {
  std::vector<ChestDefinition> Chests;
  void fields(Fields& f) { f("chests", Chests); }
};
using ChestRewardsGetter = std::function<std::shared_ptr<const ChestRewardsConfig>()>;

// The chest that a player at this level works towards, and the one before it.
struct ChestDefinitionResult {
  // The place in the list sorted by level, not a configured value: a chest added in the middle
  // shifts the ids after it.
  std::int32_t Id = 0;
  // Prev is empty at the first chest, Current once the progress is past the last one.
  std::optional<ChestDefinition> Prev, Current;
};
class IChestDefinitionRetriever {
 public:
  virtual ~IChestDefinitionRetriever() = default;
  virtual ChestDefinitionResult GetChestsFromProgress(std::int32_t progress) const = 0;
};
class ChestDefinitionRetriever final : public IChestDefinitionRetriever {
 public:
  explicit ChestDefinitionRetriever(ChestRewardsGetter configGetter)
      : configGetter_(std::move(configGetter)) {}
  ChestDefinitionResult GetChestsFromProgress(std::int32_t progress) const override;

 private:
  // Called anew for each look-up, so the configuration is not held between calls.
  ChestRewardsGetter configGetter_;
};

class IChestRetriever {
 public:
  virtual ~IChestRetriever() = default;
  virtual std::shared_ptr<Chest> CreateFromProgression(std::int32_t progression) = 0;  // may be none
  virtual std::shared_ptr<Chest> GetPreviousChest(const Chest* relativeToChest) = 0;
};
class ChestRetriever final : public IChestRetriever {
 public:
  ChestRetriever(const IChestDefinitionRetriever& model, const IChestRewardIconProvider& iconProvider)
      : model_(model), iconProvider_(iconProvider) {}
  std::shared_ptr<Chest> CreateFromProgression(std::int32_t progression) override;
  std::shared_ptr<Chest> GetPreviousChest(const Chest* relativeToChest) override {
    return relativeToChest ? CreateFromProgression(relativeToChest->StartLevel) : nullptr;
  }

 private:
  void Complain(std::string what);  // once

  const IChestDefinitionRetriever& model_;
  const IChestRewardIconProvider& iconProvider_;
  // Texts already logged. The same chest is built again on each change of progress and would
  // otherwise repeat its complaints.
  std::set<std::string> complaints_;
};

class ChestsModel final : public IChestsModel {
 public:
  ChestsModel(const IMainProgressionModel& mainProgression, IChestRetriever& chestRetriever)
      : mainProgressionModel_(mainProgression), chestRetriever_(chestRetriever) {
    // Runs before anyone can listen, so the events it raises reach nobody; whoever comes later has
    // to read the state first.
    SyncProgression();
  }
  std::int32_t ChestProgression() const override { return chestProgression_; }
  std::shared_ptr<Chests::Chest> Chest() const override { return chest_; }
  void SetProgression(std::int32_t newProgress) override;
  // The main progression counts won levels, and the track stands at the one to be played: a
  // Progress() of 20 gives 21.
  void SyncProgression() override { SetProgression(mainProgressionModel_.Progress() + 1); }
  bool IsChestBeingOpened() const override;
  std::shared_ptr<Chests::Chest> GetPreviousChest() const override {
    return chestRetriever_.GetPreviousChest(chest_.get());
  }

 private:
  const IMainProgressionModel& mainProgressionModel_;
  IChestRetriever& chestRetriever_;
  // Can lag behind the main progression on purpose: it stays at a won level until the flow has
  // shown its rewards.
  std::int32_t chestProgression_ = 0;
  std::shared_ptr<Chests::Chest> chest_;
};

}  // namespace Dunmere::Chests
