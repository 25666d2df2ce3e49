/*
 * Defines providers that load and show rewarded videos, requirements and cool-downs that limit
 * them, and the presenter that a game talks to. The presenter shares ownership of its providers
 * and owns its requirements, but only refers to music, cool-downs, analytics and clock, which must
 * outlive it. After registration a game asks CanShowRewardedVideo for a context and runs a showing
 * as a step. The callback tells how it ended; OnVideoRewardCompleted is raised only for a video
 * watched to the end.
 */
#pragma once

#include <functional>

#include "diagnostics/analytics/Analytics.h"
#include "foundation/fibers/Step.h"
#include "foundation/runtime/Platform.h"
#include "store/ads/AdConfig.h"
#include "store/ads/AdProviders.h"

// Advertisements that the player chooses to watch, for a reward.
namespace QuellarModules::Ads {

struct RewardedVideoParameters {
  // Written with Ads:: because the member takes the name of its type.
  Ads::AdGroupContext AdGroupContext;
  std::string RewardType;
  std::int32_t RewardAmount = 0;
};
struct VideoCompletedParameters {
  bool didComplete = false;  // watched to the end
  std::string forceCloseReason;
};
struct RewardedVideoEventData {
  std::string ProviderName;
};

// The presenter asks AreVideosEnabled and IsVideoAvailableForContext before it calls ShowVideo.
// ShowVideo takes its context by value, so a provider written as a coroutine still has it after
// the first suspension.
class IRewardedVideoProvider {
 public:
  virtual ~IRewardedVideoProvider() = default;
  virtual bool IsVideoAvailableForContext(const AdGroupContext& context) const = 0;
  virtual bool IsPreparingVideoForContext(const AdGroupContext& context) const = 0;
  virtual void RequestVideo() = 0;  // loads some; returns at once
  virtual std::int32_t Priority() const = 0;
  virtual std::string AdProviderDisplayName() const = 0;
  virtual bool AreVideosEnabled() const = 0;
  // Calls both before its step ends: the second once, when the video is closed.
  virtual Step ShowVideo(AdGroupContext context, std::function<void()> videoStarted,
                         std::function<void(const VideoCompletedParameters&)> videoCompleted) = 0;
};
// Asked anew at each check of a context; one refusal is enough to forbid the video.
class IRewardedVideoRequirement {
 public:
  virtual ~IRewardedVideoRequirement() = default;
  virtual bool MeetsRequirement(const AdGroupContext& context) const = 0;
};
class IMusicControlProvider {
 public:
  virtual ~IMusicControlProvider() = default;
  virtual void PauseMusic() = 0;
  virtual void ResumeMusic() = 0;
};

// How often each context shows a video.
class RewardedVideoCoolDowns final {
 public:
  RewardedVideoCoolDowns(const IAdConfigurationProvider& configuration, const IQuellarDateTime& clock)
      : configuration_(configuration), clock_(clock) {}
  bool IsPlacementEnabled(const AdGroupContext& context) const;
  // Meant for a video watched to the end: it restarts the cool-down and adds to the day's count.
  void VideoWasCompleted(const AdGroupContext& context);
  // Zero and negative seconds both mean that the context is free.
  bool IsInCooldown(const AdGroupContext& context) const { return SecondsLeft(context) > 0; }
  std::string GetTimeLeftString(const AdGroupContext& context) const;  // empty when there is none
  // Reads the stored record and the clock on each call, so a countdown is drawn by asking again.
  std::int32_t SecondsLeft(const AdGroupContext& context) const;

 private:
  const IAdConfigurationProvider& configuration_;
  const IQuellarDateTime& clock_;
};

class RewardedVideoAnalytics final {
 public:
  explicit RewardedVideoAnalytics(IAnalytics& analytics) : analytics_(analytics) {}
  void LogVideoImpression(const RewardedVideoParameters& data, const std::string& adProvider);
  void LogVideoCompleted(const RewardedVideoParameters& data, const std::string& adProvider,
                         const std::string& forceCloseReason);
  void LogVideoPlacementDisplayed(const RewardedVideoParameters& data);  // its button can be pressed

 private:
  IAnalytics& analytics_;
};
using IRewardedVideoAnalytics = RewardedVideoAnalytics;

class RewardedVideoPresenter final {
 public:
  RewardedVideoPresenter(IMusicControlProvider& music, RewardedVideoCoolDowns& coolDowns,
                         IRewardedVideoAnalytics& analytics, const IQuellarDateTime& clock)
      : music_(music), coolDowns_(coolDowns), analytics_(analytics), clock_(clock) {}
  // Raised after the caller's own callback and after the cool-down is stored.
  engine::Event<const RewardedVideoEventData&> OnVideoRewardCompleted;
  void RegisterRewardedVideoProvider(std::shared_ptr<IRewardedVideoProvider> provider) {
    providers_.Add(std::move(provider));
  }
  bool IsPlacementEnabled(const AdGroupContext& context) const {
    return coolDowns_.IsPlacementEnabled(context);
  }
  bool IsVideoAvailableForProvider(const std::string& providerName, const AdGroupContext& context) const;
  bool IsInCooldown(const AdGroupContext& context) const { return coolDowns_.IsInCooldown(context); }
  std::string GetTimeLeftString(const AdGroupContext& context) const {
    return coolDowns_.GetTimeLeftString(context);
  }
  // Needs all three: the requirements met, no cool-down, and an enabled provider with a video for
  // this context. IsPlacementEnabled is a separate question.
  bool CanShowRewardedVideo(const AdGroupContext& context) const;
  bool MeetsRequirements(const AdGroupContext& context) const;
  bool IsRequestingVideoForContext(const AdGroupContext& context) const;
  bool IsPlayingVideo() const { return isPlayingVideo_; }
  void RequestVideo();
  // Takes ownership. With no requirement registered, MeetsRequirements is true.
  void RegisterRequirement(std::unique_ptr<IRewardedVideoRequirement> requirement) {
    requirements_.push_back(std::move(requirement));
  }
  // Asks neither requirements nor cool-downs. Tells whether the video was watched to the end.
  Step ShowRewardedVideo(RewardedVideoParameters data, std::function<void(bool)> videoCompleted);
  // Tells nothing when no video comes in time.
  Step FetchAndShowRewardedVideo(RewardedVideoParameters data, std::function<void(bool)> videoCompleted,
                                 float timeoutSeconds);

 private:
  bool HasVideo(const AdGroupContext& context) const;
  // Called only for a video watched to the end, when the caller has already had its callback.
  void Completed(const IRewardedVideoProvider& provider, const RewardedVideoParameters& data,
                 const VideoCompletedParameters& outcome);

  IMusicControlProvider& music_;
  RewardedVideoCoolDowns& coolDowns_;
  IRewardedVideoAnalytics& analytics_;
  const IQuellarDateTime& clock_;
  AdProviders<IRewardedVideoProvider> providers_;
  std::vector<std::unique_ptr<IRewardedVideoRequirement>> requirements_;
  // Set just before the music pauses; the exit action that resumes the music clears it.
  bool isPlayingVideo_ = false;
};
using IRewardedVideoPresenter = RewardedVideoPresenter;

}  // namespace QuellarModules::Ads
