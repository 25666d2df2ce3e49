/*
 * Checks when interstitials and rewarded videos may be shown, and what players, music and
 * analytics notice of it. Two fake networks are registered with both presenters, and the one with
 * the higher priority is preferred while it can show something. The fixture itself plays the
 * providers of music, install time and payment, and moves the clock by hand. The last test counts
 * cool-downs directly, without showing a video.
 */
#include <gtest/gtest.h>

#include "foundation/configuration/Configuration.h"
#include "foundation/device/ActivityManager.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/json/JsonSerializer.h"
#include "foundation/runtime/DateHelper.h"
#include "store/ads/AdsSystem.h"
#include "support/Game.h"
#include "support/PlayerStubs.h"

namespace {

using namespace QuellarModules::Ads;
using engine::DateTime;

struct Config final : QuellarModules::Configuration::IConfigurationRepositoryGetter {
  // Ignores the type asked for and returns the ad section, so the getters here must not be used
  // for another configuration.
  std::shared_ptr<const void> GetConfig(const std::type_info&) const override { return section; }
  // The contexts differ on purpose: "Shop" has both limits, "InLevel" a cool-down longer than a
  // day, and "Popup" neither.
  std::shared_ptr<AdConfigContainer> section = JsonSerializer::Decode<AdConfigContainer>(R"({"Default": {
    "InterstitialConfiguration": {"MinimumSecondsBetweenInterstitials": 90, "MinimumSecondsBeforeFirstAd": 60},
    "RewardedVideoConfiguration": {"RewardedVideoContextConfiguration": [
      {"RewardedVideoContext": "Shop", "IsActive": true, "CoolDownInSeconds": 300, "dailyLimit": 3},
      {"RewardedVideoContext": "InLevel", "CoolDownInSeconds": 100000, "dailyLimit": 5},
      {"RewardedVideoContext": "Popup"}]}}})");
};

// A network that shows each kind for three frames.
struct Network final : IInterstitialProvider, IRewardedVideoProvider {
  Network(std::string name, std::int32_t priority) : name(std::move(name)), priority(priority) {}
  bool IsInterstitialAvailable() const override { return available; }
  bool IsRequestingInterstitial() const override { return false; }
  void RequestInterstitial() override { ++requests; }
  bool AreInterstitialsEnabled() const override { return enabled; }
  // Reports the start at once and the end three frames later, which gives the tests a time in
  // which the ad is on screen.
  Step ShowInterstitial(std::function<void()> started,
                        std::function<void(InterstitialCompletedParameters)> completed) override {
    started();
    ++shown;
    co_yield FiberHelper::WaitForFrames(3);
    completed({forced});
  }
  bool IsVideoAvailableForContext(const AdGroupContext&) const override { return available; }
  // An unavailable video counts as being prepared, so switching off both networks makes the
  // presenter report a request under way.
  bool IsPreparingVideoForContext(const AdGroupContext&) const override { return !available; }
  void RequestVideo() override { ++requests; }
  bool AreVideosEnabled() const override { return enabled; }
  Step ShowVideo(AdGroupContext, std::function<void()> started,
                 std::function<void(const VideoCompletedParameters&)> completed) override {
    started();
    ++shown;
    co_yield FiberHelper::WaitForFrames(3);
    completed({watched, ""});
  }
  std::int32_t Priority() const override { return priority; }
  std::string AdProviderDisplayName() const override { return name; }

  const std::string name;
  const std::int32_t priority;
  bool available = true, enabled = true, forced = false, watched = true;
  int requests = 0, shown = 0;
};

// The tests set installed and pays, and the presenters read them through the interfaces, so a
// change applies to the next attempt.
class Ads : public testing::Test, protected IMusicControlProvider, IInstallTime, IPayingUserProvider {
 protected:
  Ads() {
    game.setUtc(DateHelper::Date(2026, 5, 1));
    // The lower priority is registered first, so the preference for "high" can't come from the
    // order of registration.
    for (const auto& network : {low, high}) {
      ads.interstitialPresenter->Register(network);
      ads.rewardedVideoPresenter->RegisterRewardedVideoProvider(network);
    }
  }
  void PauseMusic() override { music = false; }
  void ResumeMusic() override { music = true; }
  std::int32_t GetSecondsSinceFirstInstall() const override { return installed; }
  bool IsPayingUser() const override { return pays; }
  // Clears the log first, so the names checked afterwards belong to this step alone.
  void run(Step step) {
    analytics.logged.clear();
    fibers.Run(std::move(step));
    ASSERT_TRUE(game.runUntil([&] { return fibers.IsDone(); }));
  }
  // Moves the clock without running frames.
  void pass(double seconds) { game.setUtc(engine::environment().utc() + TimeSpan::fromSeconds(seconds)); }

  Game game{{.scene = ""}};
  Config config;
  AnalyticsStub analytics;
  QuellarModules::Configuration::IConfigurationGetterFactory getters{&config};
  std::int32_t installed = 60;
  bool pays = false, music = true;
  // Build takes pointers to the fixture, the analytics and the getters, so those members stand
  // above this one and outlive it.
  AdsSystem ads = AdsSystemBuilder::Build(this, &analytics, &getters, this, this);
  const std::shared_ptr<Network> low = std::make_shared<Network>("low", 5),
                                 high = std::make_shared<Network>("high", 10);
  FiberRunner fibers;
};

TEST_F(Ads, InterstitialsKeepTheirDistance) {
  auto& presenter = *ads.interstitialPresenter;
  // The fixture has registered this network already, and a second time is refused.
  EXPECT_THROW(presenter.Register(low), engine::Error);
  // The rows build on each other, as time adds up. An install age of 59 is one second short of 60.
  // After the first ad, 89 seconds are short of 90; two more make 91, but a paying player still
  // sees none. The last row adds no time and shows one, so it was payment that stopped the row
  // before.
  struct {
    const char* what;
    double passed;
    std::int32_t installed;
    bool pays, shows;
  } cases[] = {{"new here", 0, 59, false, false},
               {"the first", 0, 60, false, true},
               {"too soon", 89, 999, false, false},
               {"a player who pays", 2, 999, true, false},
               {"the next", 0, 999, false, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    pass(c.passed);
    installed = c.installed;
    pays = c.pays;
    run(presenter.ShowInterstitial());
    EXPECT_EQ(analytics.names(), c.shows ? "interstitialImpression interstitialCompleted " : "");
  }
  EXPECT_EQ(high->shown, 2);
  EXPECT_EQ(low->shown, 0);
  EXPECT_EQ(presenter.TotalInterstitialsShown(), 2);
  pass(100);
  // The 90 seconds are over, but one network has nothing to show and the other is disabled.
  // Enabling the second is enough for it to step in despite its lower priority.
  high->available = false;
  low->enabled = false;
  run(presenter.FetchAndShowInterstitial(1));
  EXPECT_TRUE(analytics.logged.empty());
  low->enabled = true;
  run(presenter.FetchAndShowInterstitial(0));
  EXPECT_EQ(low->shown, 1);
  game.step(2);
  // After an ad, the game must not be left ignoring the next resume event.
  EXPECT_FALSE(ActivityManager::IgnoreNextOnResumeEventIfNoNewIntent());
}

TEST_F(Ads, AVideoPaysWhoWatchesItToTheEnd) {
  auto& presenter = *ads.rewardedVideoPresenter;
  std::string told;
  auto completed = [&](bool watched) { told += watched ? "watched " : "left "; };
  high->watched = false;
  // Started without run(), as the checks look at the game while the video plays. The fiber gets as
  // far as its first wait right here.
  fibers.Run(presenter.ShowRewardedVideo({"Shop", "Coin", 5}, completed));
  EXPECT_TRUE(presenter.IsPlayingVideo() && !music);
  ASSERT_TRUE(game.runUntil([&] { return fibers.IsDone(); }));
  EXPECT_FALSE(presenter.IsPlayingVideo() || !music);
  EXPECT_EQ(analytics.names(), "rewardedVideoImpression ");
  // A video left early is logged as an impression, but starts no cool-down, so the player may try
  // again.
  EXPECT_FALSE(presenter.IsInCooldown("Shop"));

  high->watched = true;
  run(presenter.ShowRewardedVideo({"Shop", "Coin", 5}, completed));
  EXPECT_EQ(analytics.names(), "rewardedVideoImpression rewardedVideoCompleted ");
  EXPECT_FALSE(presenter.CanShowRewardedVideo("Shop"));
  // Contexts cool down apart: the video for "Shop" doesn't block this one.
  EXPECT_TRUE(presenter.CanShowRewardedVideo("InLevel")) << "active or not";
  // Falls within the cool-down of 300 seconds. Of this try and the next, which finds no network
  // ready, just one calls back, with "left": four tries leave three words.
  run(presenter.FetchAndShowRewardedVideo({"Shop", "Coin", 5}, completed, .5f));
  high->available = low->available = false;
  run(presenter.ShowRewardedVideo({"Shop", "Coin", 5}, completed));
  EXPECT_TRUE(presenter.IsRequestingVideoForContext("Shop"));
  EXPECT_EQ(told, "left watched left ");
}

TEST_F(Ads, CoolDownsCountByContextAndDay) {
  const QuellarDateTime clock;
  RewardedVideoCoolDowns coolDowns(*ads.adConfigurationProvider, clock);
  // Rows share their state, so their order counts. "Shop" has 300 seconds left after its first
  // video. Two more at 600 reach its limit of 3, and the wait then lasts until midnight: 86400 -
  // 600 = 85800. "Popup" has no limits set, and one video already blocks it for the day; at 86400
  // a new day has begun, and its cool-down of 0 ended 86400 seconds ago, hence the negative
  // number.
  struct {
    // A context without configuration has 0 left even after a video, while a configured one gives
    // the smallest 32-bit number before its first.
    const char* context;
    double passed;  // since the midnight before
    int videos;
    std::int32_t left;
    std::string text;
  } cases[] = {{"Nowhere", 0, 1, 0, ""},       {"Shop", 0, 0, -2147483647 - 1, ""},
               {"Shop", 0, 1, 300, "05:00"},   {"Shop", 299, 0, 1, "00:01"},
               {"Shop", 300, 0, 0, ""},        {"Shop", 600, 2, 85800, "23:50:00"},
               {"Shop", 86399, 0, 1, "00:01"}, {"InLevel", 0, 1, 100000, "03:46:40"},
               {"Popup", 0, 1, 86400, "00:00"},     {"Popup", 86335, 0, 65, "01:05"},
               {"Popup", 86400, 0, -86400, ""}};
  const DateTime midnight = DateHelper::Date(2026, 5, 2);
  for (const auto& c : cases) {
    game.setUtc(midnight + TimeSpan::fromSeconds(c.passed));
    // Videos are counted at the row's time and before the check, so a row with videos shows the
    // state just after them.
    for (int i = 0; i < c.videos; ++i) coolDowns.VideoWasCompleted(c.context);
    EXPECT_EQ(coolDowns.SecondsLeft(c.context), c.left) << c.context << c.passed;
    EXPECT_EQ(coolDowns.GetTimeLeftString(c.context), c.text) << c.context << c.passed;
  }
}

}  // namespace
