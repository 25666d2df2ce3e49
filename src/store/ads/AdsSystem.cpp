/*
 * Reads the advertisement configuration and wires the presenters for videos and interstitials
 * together. Build puts the objects that refer to each other into a single shared block, adds the
 * two interstitial requirements and returns plain pointers into that block. The pointers are valid
 * as long as a copy of parts is held.
 */
#include "store/ads/AdsSystem.h"

#include "foundation/composition/Producer.h"
#include "foundation/reflection/SchemaAttributes.h"

namespace QuellarModules::Ads {

TYPE(AdConfigContainer, Configuration::ConfigProvider{"AdConfig"})
TYPE(InterstitialConfiguration, JsonSchemaGeneration::RequireAllAttribute())
TYPE(RewardedVideoConfiguration, JsonSchemaGeneration::RequireAllAttribute())
BUILDER(AdsSystemBuilder)

const AdConfiguration& AdConfigurationProvider::ActiveConfiguration() const {
  static const AdConfiguration none;
  // A null Default leaves active_ empty, so the getter is asked again on the next call; the first
  // one found stays.
  if (!active_) active_ = getter_.Get()->Default;
  return active_ ? *active_ : none;
}
const RewardedVideoContextConfiguration* AdConfigurationProvider::GetRewardedVideoPlacementConfig(
    const AdGroupContext& context) const {
  const auto& contexts = ActiveConfiguration().RewardedVideoConfiguration.Contexts;
  auto found =
      std::ranges::find(contexts, context.text, &RewardedVideoContextConfiguration::RewardedVideoContext);
  return found == contexts.end() ? nullptr : &*found;
}

// The arguments must not be null. The objects behind music, analytics, installTime and payingUser
// must outlive the result, which keeps references to them.
AdsSystem AdsSystemBuilder::Build(IMusicControlProvider* music, IAnalytics* analytics,
                                  Configuration::IConfigurationGetterFactory* configuration,
                                  IInstallTime* installTime, IPayingUserProvider* payingUser) {
  struct Parts {
    Parts(IMusicControlProvider& music, IAnalytics& analytics,
          Configuration::IConfigGetter<AdConfigContainer> getter)
        : configuration(getter),
          videoAnalytics(analytics),
          videos(music, coolDowns, videoAnalytics, clock),
          interstitials(clock, analytics) {}
    // Members are built in this order, whatever the constructor lists: clock and configuration
    // stand first because coolDowns, which the videos use, takes references to both.
    const IQuellarDateTime clock;
    IAdConfigurationProvider configuration;
    RewardedVideoCoolDowns coolDowns{configuration, clock};
    IRewardedVideoAnalytics videoAnalytics;
    IRewardedVideoPresenter videos;
    IInterstitialPresenter interstitials;
  };
  auto parts =
      std::make_shared<Parts>(*music, *analytics, configuration->GetConfiguration<AdConfigContainer>());
  parts->interstitials.RegisterRequirement(
      std::make_unique<InterstitialTimeRequirement>(parts->configuration, *installTime, parts->clock));
  parts->interstitials.RegisterRequirement(
      std::make_unique<InterstitialNotPayingUserRequirement>(*payingUser));
  return {parts, &parts->videos, &parts->interstitials, &parts->configuration, &parts->videoAnalytics};
}

}  // namespace QuellarModules::Ads
