#pragma once

#include <optional>
#include <set>

#include "foundation/configuration/Configuration.h"
#include "meta/economy/chests/Chests.h"
#include "play/mainlevels/MainProgression.h"

namespace Dunmere::Chests {

struct ChestRewardDefinition {
  float Location = 0;  // 0: where the chest before it was opened; 1: at the chest itself
  std::shared_ptr<RewardPackage> Rewards;
  void fields(Fields& f) { f("location", Location), f("Rewards", Rewards); }
};
struct ChestDefinition {
  std::string VisualId;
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
  std::int32_t Id = 0;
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
      : configGetter(std::move(configGetter)) {}
  ChestDefinitionResult GetChestsFromProgress(std::int32_t progress) const override;

 private:
  ChestRewardsGetter configGetter;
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
      : model(model), iconProvider(iconProvider) {}
  std::shared_ptr<Chest> CreateFromProgression(std::int32_t progression) override;
  std::shared_ptr<Chest> GetPreviousChest(const Chest* relativeToChest) override {
    return relativeToChest ? CreateFromProgression(relativeToChest->StartLevel) : nullptr;
  }

 private:
  void Complain(std::string what);  // once

  const IChestDefinitionRetriever& model;
  const IChestRewardIconProvider& iconProvider;
  std::set<std::string> complaints_;
};

class ChestsModel final : public IChestsModel {
 public:
  ChestsModel(const IMainProgressionModel& mainProgression, IChestRetriever& chestRetriever)
      : mainProgressionModel(mainProgression), chestRetriever(chestRetriever) {
    SyncProgression();
  }
  std::int32_t ChestProgression() const override { return chestProgression; }
  std::shared_ptr<Chests::Chest> Chest() const override { return chest; }
  void SetProgression(std::int32_t newProgress) override;
  void SyncProgression() override { SetProgression(mainProgressionModel.Progress() + 1); }
  bool IsChestBeingOpened() const override;
  std::shared_ptr<Chests::Chest> GetPreviousChest() const override {
    return chestRetriever.GetPreviousChest(chest.get());
  }

 private:
  const IMainProgressionModel& mainProgressionModel;
  IChestRetriever& chestRetriever;
  std::int32_t chestProgression = 0;
  std::shared_ptr<Chests::Chest> chest;
};

}  // namespace Dunmere::Chests
