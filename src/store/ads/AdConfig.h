/*
 * Describes the advertisement rules as structs, filled through their fields methods, and hands out
 * one set of them. AdConfigContainer is what the getter delivers; AdConfigurationProvider takes
 * its Default and keeps it, so callers go on seeing the same rules. Rewarded videos have an entry
 * for each context, found by its text, while interstitials share one block. The structs only carry
 * values; comparing them with clocks and counters is left to the classes that read them.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "foundation/configuration/Configuration.h"

// When the game may show advertisements. Who shows them are the providers that a game registers.
namespace QuellarModules::Ads {

// The place of the game that offers a video. A text, in configuration and events too.
struct AdGroupContext {
  std::string text;
  AdGroupContext(std::string context) : text(std::move(context)) {}
  // Needed besides the constructor above: C++ allows one user-defined conversion per argument, so
  // a literal could not go through std::string first. The pointer must not be null.
  AdGroupContext(const char* context) : text(context) {}
  operator const std::string&() const { return text; }
  friend bool operator==(const AdGroupContext&, const AdGroupContext&) = default;

  static constexpr const char *POPUP = "Popup", *MAIN_MAP_BUTTON = "MainMapButton",
                              *QUELLAR_HUB = "QuellarHub", *OUT_OF_LIVES = "OutOfLives", *SHOP_VIEW = "Shop",
                              *LEVEL_OBJECTIVE = "LevelObjective", *LEVEL_START = "LevelStart",
                              *IN_LEVEL = "InLevel", *OUT_OF_MOVES = "OutOfMoves", *AFTERMATH = "Aftermath",
                              *REWARD_FLOW = "RewardFlow", *DEFAULT = "Default", *DEBUG = "Debug";
};

struct AcquisitionChannel {
  std::string ID, Network, Campaign, AdGroup, Creative, Label;
  // Each value goes with a text that names it. The texts are independent of the member names, as
  // dailyLimit below shows, so renaming a member leaves them as they are.
  void fields(Fields& f) {
    f("ID", ID), f("Network", Network), f("Campaign", Campaign), f("AdGroup", AdGroup);
    f("Creative", Creative), f("Label", Label);
  }
};
struct CountryCodeContainer {
  std::vector<std::string> CountryCodes;
  void fields(Fields& f) { f("CountryCodes", CountryCodes); }
};
struct InterstitialConfiguration {
  std::int32_t LevelRequiredForInterstitials = 0, MinimumSecondsBetweenInterstitials = 0,
               MinimumSecondsBeforeFirstAd = 0;  // since the installation
  void fields(Fields& f) {
    f("LevelRequiredForInterstitials", LevelRequiredForInterstitials);
    f("MinimumSecondsBetweenInterstitials", MinimumSecondsBetweenInterstitials);
    f("MinimumSecondsBeforeFirstAd", MinimumSecondsBeforeFirstAd);
  }
};
struct RewardedVideoContextConfiguration {
  std::string RewardedVideoContext;
  bool IsActive = false;
  std::int32_t CoolDownInSeconds = 0, LevelRequired = 0, DailyLimit = 0;  // 0 a day are 1 too
  void fields(Fields& f) {
    f("RewardedVideoContext", RewardedVideoContext), f("IsActive", IsActive);
    f("CoolDownInSeconds", CoolDownInSeconds), f("LevelRequired", LevelRequired), f("dailyLimit", DailyLimit);
  }
};
struct RewardedVideoConfiguration {
  std::vector<RewardedVideoContextConfiguration> Contexts;
  void fields(Fields& f) { f("RewardedVideoContextConfiguration", Contexts); }
};
struct AdConfiguration {
  // Written with Ads:: because the member takes the name of its type.
  Ads::RewardedVideoConfiguration RewardedVideoConfiguration;
  Ads::InterstitialConfiguration InterstitialConfiguration;
  std::vector<AcquisitionChannel> AcquisitionChannels;
  CountryCodeContainer Countries;
  void fields(Fields& f) {
    f("RewardedVideoConfiguration", RewardedVideoConfiguration);
    f("InterstitialConfiguration", InterstitialConfiguration), f("AquisitionChannels", AcquisitionChannels);
    f("Countries", Countries);
  }
};
struct AdConfigContainer {
  // May be null; ActiveConfiguration then answers with an empty configuration.
  std::shared_ptr<AdConfiguration> Default;
  void fields(Fields& f) { f("Default", Default); }
};

class AdConfigurationProvider final {
 public:
  explicit AdConfigurationProvider(Configuration::IConfigGetter<AdConfigContainer> getter)
      : getter_(getter) {}
  // As it is first found; a later one counts from the next start.
  const AdConfiguration& ActiveConfiguration() const;
  // Null when no entry has this text. Otherwise it points into the active configuration and lives
  // as long as this provider.
  const RewardedVideoContextConfiguration* GetRewardedVideoPlacementConfig(
      const AdGroupContext& context) const;

 private:
  const Configuration::IConfigGetter<AdConfigContainer> getter_;
  // Mutable because the const ActiveConfiguration fills it. Once set it is not replaced, which
  // keeps the references and pointers handed out valid.
  mutable std::shared_ptr<const AdConfiguration> active_;
};
using IAdConfigurationProvider = AdConfigurationProvider;

}  // namespace QuellarModules::Ads
