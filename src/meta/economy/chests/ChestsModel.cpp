/*
 * Works out from a level number which chest the player is heading for, and tells listeners when
 * that chest or the progress changes. ChestDefinitionRetriever picks the configured chest and the
 * one before it, ChestRetriever turns the relative places of its gifts into levels, and
 * ChestsModel keeps the result. Gifts that cannot be placed are logged and left out, so the
 * rewards of a finished chest have strictly rising levels.
 */
#include "meta/economy/chests/ChestsModel.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/core/Environment.h"
#include "foundation/composition/Producer.h"
#include "meta/economy/items/GameItemInfos.h"

namespace Dunmere::Chests {

TYPE(ChestRewardsConfig, QuellarModules::Configuration::ConfigProvider{"ChestRewards"})

class ChestRewardIconProvider final : public IChestRewardIconProvider {
 public:
  // The names have to match ids in the database of reward dots. A level that is not listed gets
  // "Pvp".
  std::string GetIconId(std::int32_t levelNumber) const override {
    switch (levelNumber) {
      case 1:
      case 20:
      case 100:
        return "Kraken";
      case 40:
        return "JellyFish";
      case 60:
      case 80:
        return "Crab";
      default:
        return "Pvp";
    }
  }
};
struct ChestsProvidersSystem {
  std::unique_ptr<IChestRewardIconProvider> ChestRewardIconProvider;
  // Chests:: is needed because the member of the same name hides the class in here.
  static ChestsProvidersSystem Build() { return {std::make_unique<Chests::ChestRewardIconProvider>()}; }
};
BUILDER(ChestsProvidersSystem)

ChestDefinitionResult ChestDefinitionRetriever::GetChestsFromProgress(std::int32_t progress) const {
  std::vector<ChestDefinition> chests = configGetter_()->Chests;
  std::ranges::stable_sort(chests, {}, &ChestDefinition::OpenAtProgression);
  // With chests at 10 and 20, progress 10 finds the first with Id 0, and 11 the second with Id 1
  // and the first as Prev. At 21 there is no Current, Prev is the second and Id stays 1. An empty
  // list gives 0.
  auto current = std::ranges::find_if(
      chests, [&](const ChestDefinition& chest) { return chest.OpenAtProgression >= progress; });
  ChestDefinitionResult result;
  if (current != chests.begin()) result.Prev = *std::prev(current);
  if (current != chests.end()) result.Current = *current;
  result.Id = std::max(0, std::int32_t(current - chests.begin()) - (current == chests.end() ? 1 : 0));
  return result;
}

void ChestRetriever::Complain(std::string what) {
  if (complaints_.insert(what).second) engine::logError(what);
}

std::shared_ptr<Chest> ChestRetriever::CreateFromProgression(std::int32_t progression) {
  ChestDefinitionResult found = model_.GetChestsFromProgress(progression);
  if (!found.Current) return nullptr;
  auto chest = std::make_shared<Chest>();
  chest->Id = found.Id;
  chest->VisualId = found.Current->VisualId;
  chest->StartLevel = found.Prev ? found.Prev->OpenAtProgression : 0;
  chest->EndLevel = found.Current->OpenAtProgression;
  std::ranges::stable_sort(found.Current->Rewards, {}, &ChestRewardDefinition::Location);
  for (const ChestRewardDefinition& gift : found.Current->Rewards) {
    const std::string where = fmt::format("A gift of the chest at level {}", chest->EndLevel);
    // Written as a negated range so that NaN, which fails every comparison, is turned away too.
    if (!(gift.Location >= 0 && gift.Location <= 1)) {
      Complain(fmt::format("{} lies at {}, not between 0 and 1", where, gift.Location));
      continue;
    }
    if (!gift.Rewards || !gift.Rewards->GameItemsPackage) {
      Complain(where + " is empty");
      continue;
    }
    if (const std::string unknown = UnknownItems(*gift.Rewards->GameItemsPackage); !unknown.empty())
      Complain(fmt::format("{} holds {}, which does not exist", where, unknown));
    // From 10 to 20 a location of 0.25 gives 2.5 levels, rounded down to level 12. The difference
    // and the sum are taken in 64 bits, and min() keeps float rounding from going past the chest.
    const float levels = gift.Location * float(std::int64_t{chest->EndLevel} - chest->StartLevel);
    const auto level = std::int32_t(
        std::min<std::int64_t>(chest->EndLevel, chest->StartLevel + std::int64_t(std::floor(levels))));
    // A location of 0 falls on the start level and is dropped here, as is a second gift on the
    // same level.
    if (level <= (chest->Rewards.empty() ? chest->StartLevel : chest->Rewards.back().LevelNumber)) {
      Complain(
          fmt::format("{} falls on level {}, not after the one before it: it is never given", where, level));
      continue;
    }
    chest->Rewards.push_back({level, iconProvider_.GetIconId(level), level == chest->EndLevel, gift.Rewards});
  }
  return chest;
}

void ChestsModel::SetProgression(std::int32_t newProgress) {
  auto next = chestRetriever_.CreateFromProgression(newProgress);
  // Without a chest the ids say nothing, so ChestChanged is raised then too. The same id keeps the
  // present object.
  if (!next || !chest_ || next->Id != chest_->Id) {
    chest_ = std::move(next);
    ChestChanged();
  }
  // Set after ChestChanged, whose listeners therefore still read the old progress; the event below
  // always follows and brings them up to date.
  chestProgression_ = newProgress;
  ChestProgressionChanged();
}

bool ChestsModel::IsChestBeingOpened() const {
  const ChestReward* reward = chest_ ? chest_->TryGetRewardFromProgression(chestProgression_) : nullptr;
  // Standing at the chest's level is not enough: with Progress() at 19 level 20 is still to be
  // played, with 20 it is won and the track waits there.
  return reward && reward->IsLastReward && chestProgression_ != mainProgressionModel_.Progress() + 1;
}

}  // namespace Dunmere::Chests
