#pragma once

#include "store/ads/Interstitials.h"
#include "store/ads/RewardedVideos.h"

namespace QuellarModules::Ads {

// Composed by a game that has advertisements; this one has none.
struct AdsSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IRewardedVideoPresenter* rewardedVideoPresenter;
  IInterstitialPresenter* interstitialPresenter;
  IAdConfigurationProvider* adConfigurationProvider;
  IRewardedVideoAnalytics* rewardedVideoAnalytics;
};
struct AdsSystemBuilder {
  static AdsSystem Build(IMusicControlProvider* music, IAnalytics* analytics,
                         Configuration::IConfigurationGetterFactory* configuration, IInstallTime* installTime,
                         IPayingUserProvider* payingUser);
};

}  // namespace QuellarModules::Ads
